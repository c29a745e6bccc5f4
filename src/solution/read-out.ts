/*
 * Puts a solution into words, with what has changed since the shooter last took in the clicks and
 * what speaks against them, and has it spoken. All of it is worked out from one document, read at
 * the start. Only when the speech has run to its end are the clicks noted as seen, which is what
 * later changes are measured against. The ports bring in the store, the speech and what is known
 * of rounds and load development.
 */
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { contradictedResult, learnedMisses } from '../calibration/shots/learned/learned-miss';
import { toldZero } from '../calibration/shots/zero/told-zero';
import { isMissOnlyDialled, isZeroLost, isZeroOfOther } from '../calibration/shots/zero/zero-texts';
import type { DocumentStore } from '../document/document-store';
import type { LocalData } from '../document/local-data';
import { activeLoad } from '../records/active-pair';
import { newerCopyOf } from '../records/profiles/newer-copy';
import type { Box } from '../records/rounds/boxes';
import type { Developed } from '../records/velocity/retold-velocities';
import { gravestOf, type RoundsCaution } from '../reloading/book/rounds-at-hand';
import { buildSolutionAnnouncement, type SpokenDoubt } from './announcement';
import { correctionsOf } from './beside-clicks';
import { openCautions } from './calibration-cautions';
import { conditionNotices } from './condition-notices';
import { distanceDoubt } from './distance-doubt';
import { firingContext } from './firing-context';
import { flightNotices } from './flight-notices';
import { seenByGroup } from './seen-by-group';
import { changesSinceSeen, clicksOf, clicksWereSeen } from './seen-clicks';
import type { SpeechResult } from './speech-playback';
import { unsureVelocity } from './temperature-notices';
import { toldClicks } from './told-clicks';
import { openInUse } from './velocity-in-use';

export interface ReadOutPorts {
  documents: Pick<DocumentStore, 'latest' | 'update'>;
  /** What load development says of a load. */
  developedOf(loadId: string): Developed;
  /** What speaks against the next shot. */
  cautionsNow(document: LocalData): readonly RoundsCaution[];
  /** The box that the next shot comes from, where its rounds aren’t what the load has now. */
  otherBoxNow(document: LocalData): Box | undefined;
  speakText(text: string): Promise<Pick<SpeechResult, 'status'>>;
}

/** Says the clicks aloud. Whoever has heard them to their end knows what they were worked out for. */
export async function readOut(
  { documents, developedOf, cautionsNow, otherBoxNow, speakText }: ReadOutPorts,
  solution: BallisticSolution,
): Promise<void> {
  const document = documents.latest();
  const { settings, seenClicks } = document;
  // Worked out once, before speaking, and used for the text as well as for what is noted as seen.
  // So what is noted is what was heard, even if the document changes meanwhile.
  const told = toldClicks(document, solution);
  // Doubts are handed over in this order: cautions about the rounds, another box, then those of
  // the screen. Cautions marked as beside are left out.
  const text = buildSolutionAnnouncement(solution, settings, {
    shotAngleDeg: solution.inputs.environment.shotAngleDeg,
    changes: changesSinceSeen(seenClicks, { ...clicksOf(document, solution), told }, settings),
    doubts: [
      ...gravestOf(cautionsNow(document)).flatMap(({ aloud, isBeside }) => (isBeside ? [] : aloud)),
      ...(otherBoxNow(document) ? [{ doubt: 'for other rounds' } as const] : []),
      ...doubtsOf(document, solution, developedOf(document.activeLoadId)),
    ],
    corrections: correctionsOf(document, solution),
    misses: learnedMisses(document, solution),
  });
  const { status } = await speakText(text);
  // Speech that was broken off, or failed, leaves the former clicks as the seen ones, so the next
  // reading still tells what changed.
  if (status === 'completed') clicksWereSeen(documents, solution, told);
}

/** All that the screen warns of beside the clicks. */
function doubtsOf(document: LocalData, solution: BallisticSolution, developed: Developed): SpokenDoubt[] {
  const misses = learnedMisses(document, solution);
  const load = activeLoad(document);
  // One miss that holds everywhere is enough to say “same miss” in place of “miss”; the two are
  // never named together. A contradicted result alone, without learned misses, counts as “miss”.
  const isEverywhere = misses.some(({ everywhere }) => everywhere);
  const others = {
    'newer copy': !!load && newerCopyOf(load, document) !== undefined,
    calibration: openCautions(firingContext(document), document.settings).length > 0,
    zero:
      toldZero(document, solution)?.state === 'unknown' ||
      isZeroLost(document, solution) ||
      isZeroOfOther(document, solution) ||
      isMissOnlyDialled(document, solution),
    'same miss': isEverywhere,
    miss: !isEverywhere && (misses.length > 0 || contradictedResult(document, solution) !== null),
  };
  // Keys come in the order they are written above, so that is also the order in which these doubts
  // are handed on.
  const named = (Object.keys(others) as (keyof typeof others)[]).filter((doubt) => others[doubt]);
  const context = firingContext(document);
  const unsure = unsureVelocity(solution, context, seenByGroup(document, solution));
  // The sources differ in shape: a distance may bring no notice, one or several, hence the
  // flattening, and a velocity in use may bring null, which is filtered out before its words are
  // read.
  const notices = [
    ...conditionNotices(document),
    ...[distanceDoubt(document, solution) ?? []].flat(),
    ...flightNotices(solution, context, document.settings, misses),
    ...[openInUse(document, developed)].filter((open) => open !== null),
  ];
  return [
    ...notices.map(({ aloud }) => aloud),
    ...(unsure?.aloud ? [unsure.aloud] : []),
    ...named.map((doubt) => ({ doubt })),
  ];
}
