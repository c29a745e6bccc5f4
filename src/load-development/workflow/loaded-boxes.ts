import { besideNickname, saidWords } from '../../records/charges/maximum-in-words';
import { asOtherBullet, asSameBullet } from '../../records/charges/names/bullet-question';
import { HOT } from '../../records/charges/numbers/charge-words';
import { heldByNote, type OpenNote, openNotes } from '../../records/charges/open-notes';
import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import type { KeptAnswer } from '../../ui/form/fields';
import { notCountedIds } from '../model/analysis/counted-together';
import { notedOfBoxes } from '../model/evidence/remarks';
import { hasMaximum, named } from '../model/plans/plan-powders';
import { powderText, withPowderByNow } from '../model/plans/powder';
import { printedAbove, type WrittenAbove, wordsOfStep } from '../model/plans/printed-words';
import { isMore } from '../model/plans/published-limits';
import {
  boxText,
  type ChargeWarnings,
  type HeldInstead,
  heldText,
  joinedWarnings,
  type RoundCharge,
  roundCharges,
  unloadedText,
} from '../model/plans/round-charge';
import { moreInWords, weightAboveMaximum } from '../model/plans/same-charge';
import type { DevelopmentPlan, DevelopmentRevision, DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentBatch, DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { heldInsteadText, isAnyHeldOtherwise, roundsAsHeld } from '../model/runs/held-charge';
import { chargeText, grainsOf } from '../model/values/quantity';
import { type PointNames, pointNames } from '../run-editor/points';
import { knownBeside } from './kept-words';
import { latestLimits } from './limits';
import { withLandsSince } from './measured-lands';
import { maximaIn, type Plans, profileOf, type RevisionAtHand } from './plan-words';
import { isPlannedLotOfOther, openLot } from './powder-as-lot';
import { isOneFor } from './powder-kin';
import { countingInstead, knownOfRounds, lessForOneWeight } from './published-for-plans';
import { noticeOfCharges } from './still-published';

// What is said of rounds on paper, in boxes and on the shelf once less is published than they hold.

/** The rounds of a step, or as they were loaded for a run of it, with the limits that hold by now. */
export function roundsByNow(
  place: RevisionAtHand,
  step: DevelopmentStep,
  results: DevelopmentRun['results'] = [],
): RoundCharge[] {
  const latestOf = latestLimits(place);
  const planned = roundCharges(withPowderByNow(withLandsSince(place), place.snapshot.powders), step);
  return roundsAsHeld(planned, results).map((round) => ({
    ...round,
    limits: latestOf(step, round)?.safetyEnvelope ?? round.limits,
  }));
}

/** The powder in the rounds of a test point, where somebody names another one; undefined where that may be the same. */
export function otherPowderAt(
  place: RevisionAtHand & { step: DevelopmentStep | null; run: Pick<DevelopmentRun, 'results'> },
  name: string,
  testPointId: string,
): string | undefined {
  const { snapshot, step, run } = place;
  const rounds = step ? roundsByNow(place, step, run.results) : [];
  const own = rounds.find(({ point }) => point.id === testPointId)?.powder;
  const isOne = !own || isOneFor(snapshot)(named(name), named(own));
  return isOne ? undefined : own;
}

interface Above {
  /** "41.5 gr", "perhaps 41.5 gr" */
  held: string;
  /** "41.2 gr" */
  most: string;
}

/** What rounds hold, or may hold, that is more than is published by now. */
export function aboveMaximum(round: RoundCharge): Above | undefined {
  const { charge, mayHold, limits } = round;
  const { publishedMaxCharge: maximum } = limits;
  if (!maximum) return undefined;
  const most = chargeText(maximum);
  if (mayHold && isMore(mayHold, maximum)) return { held: heldText(round), most };
  // Of boxes that exist, only what fits into their cases is worth a warning.
  const written = charge ? undefined : moreInWords(round, maximum, HOT);
  return written ? { held: `perhaps ${written}`, most } : undefined;
}

/** Why nobody may fire them: "ABOVE THE PUBLISHED 41.2 gr"; empty where they may. */
function dangerOf(round: RoundCharge): string {
  if (round.instead?.isUnknown) return 'NOT TO BE FIRED';
  const above = aboveMaximum(round);
  if (above)
    return `${round.charge || round.instead?.isOfSome ? '' : 'MAY BE '}ABOVE THE PUBLISHED ${above.most}`;
  // The plan's own maximum is for the powder that isn't in them.
  return round.instead?.isOtherPowder && !hasMaximum(round.limits) ? 'WITHOUT A KNOWN MAXIMUM' : '';
}

/** The same of all rounds of a step, or as they were loaded for a run of it, by test point. */
export const notToFire = (
  place: RevisionAtHand & { snapshot: Noted },
  step: DevelopmentStep,
  run?: OfRun,
): ChargeWarnings => ({
  ...(run && openTexts(place.snapshot, run)),
  ...Object.fromEntries(
    roundsByNow(place, step, run?.results).flatMap((round) => {
      const danger = dangerOf(round);
      return danger ? [[round.point.id, danger]] : [];
    }),
  ),
});

interface Warned {
  warning: string;
  /** It is of these words, and not of the charge itself. */
  written?: WrittenAbove;
}

/** Of a charge, or of what is written beside it and would be read as one. */
function warningOf(round: RoundCharge, written: WrittenAbove | undefined): Warned | undefined {
  const danger = dangerOf(round);
  if (danger) return { warning: danger };
  const most = chargeText(round.limits.publishedMaxCharge);
  const weight = weightAboveMaximum(round);
  const above = weight ? { charge: weight, most, text: '' } : written;
  return above && { warning: writtenText(above), written: above };
}

const writtenText = ({ charge, most }: WrittenAbove): string => `“${charge}” IS ABOVE THE PUBLISHED ${most}`;

type Noted = Plans & Pick<LoadDevelopmentSnapshot, 'developmentBatches'>;

/** Of which run something is told. */
type OfRun = Pick<DevelopmentRun, 'id' | 'planId' | 'revisionId' | 'stepId' | 'results'>;

/** The rounds of a run by what is published now; none where its plan is gone. */
function roundsOfRun(snapshot: Plans, { planId, revisionId, stepId, results }: OfRun) {
  const plan = snapshot.plans.find(({ id }) => id === planId);
  const revision = snapshot.revisions.find(({ id }) => id === revisionId);
  const step = revision?.steps.find(({ id }) => id === stepId);
  if (!plan || !revision || !step) return undefined;
  const place = { plan, revision, snapshot };
  return { place, rounds: roundsByNow(place, step, results) };
}

/** What rounds held in place of the planned charge and powder, by test point. */
function heldInRun(snapshot: Plans, run: OfRun): ChargeWarnings {
  const { rounds = [] } = (isAnyHeldOtherwise(run.results) && roundsOfRun(snapshot, run)) || {};
  return Object.fromEntries(
    rounds.flatMap((round) => (round.instead ? [[round.point.id, toldInstead(round, round.instead)]] : [])),
  );
}

/**
 * What was written of rounds, at their box or their results, and may mean more than is published by now, by test point: it may have been allowed
 * when it was written. Where they surely hold too much, nothing hangs on it.
 */
export function openNotesOf(snapshot: Noted, run: OfRun): ReadonlyMap<string, OpenNote> {
  const boxes = snapshot.developmentBatches.filter(({ runId }) => runId === run.id);
  const written = [...boxes, ...run.results].filter(({ notes }) => notes.trim() !== '');
  const revision = snapshot.revisions.find(({ id }) => id === run.revisionId);
  const isLotSaid =
    boxes.some(({ powderLot }) => powderLot) || (revision && isPlannedLotOfOther({ revision, snapshot }));
  const { place, rounds = [] } = ((written.length > 0 || isLotSaid) && roundsOfRun(snapshot, run)) || {};
  if (!place) return new Map();
  const own = profileOf(place);
  const known = own ? knownOfRounds(own, snapshot, place.revision) : {};
  return new Map(
    rounds.flatMap((round) => {
      const { id } = round.point;
      if (dangerOf(round) || unloadedText(round)) return [];
      const isOfPoint = ({ testPointId }: { testPointId: string }) => testPointId === id;
      const ofLot = openLot(boxes.find(isOfPoint)?.powderLot, round, place);
      const ofNotes = written.filter(isOfPoint).flatMap(({ notes }) => {
        const beside = knownBeside(notes, rounds, id, known);
        // Which other boxes they name was asked when they were written.
        return openNotes([notes], { ...beside, isFound: !!round.instead, roundsNamed: undefined });
      });
      return [...(ofLot ? [ofLot] : []), ...ofNotes].map((note) => [id, note] as const);
    }),
  );
}

/** Why nobody may fire them before their owner has answered that. Beside results, it tells of fired ones. */
const openText = (note: OpenNote): string => `PERHAPS ${heldByNote(note)}, AND TOO MUCH`;

const openTexts = (snapshot: Noted, run: OfRun): ChargeWarnings =>
  Object.fromEntries([...openNotesOf(snapshot, run)].map(([id, note]) => [id, openText(note)]));

const toldInstead = (round: RoundCharge, instead: HeldInstead): string =>
  [`LOADED WITH ${heldInsteadText(instead)}`, dangerOf(round)].filter(Boolean).join(', ');

const notedAtBoxesOf = (snapshot: Noted, run: OfRun): ChargeWarnings =>
  joinedWarnings(
    notedOfBoxes(snapshot.developmentBatches.filter(({ runId }) => runId === run.id)),
    openTexts(snapshot, run),
  );

/** What was said of one run's rounds, by test point. */
export const notedOfRun = (snapshot: Noted, run: OfRun): ChargeWarnings =>
  joinedWarnings(heldInRun(snapshot, run), notedAtBoxesOf(snapshot, run));

/**
 * What to write on the boxes of a run, by test point: what is in them, and not what was planned. A page that tells of the plan has both
 * (`saidOfCharges`).
 */
export function textsOnBoxes(
  place: RevisionAtHand & { snapshot: Noted },
  step: DevelopmentStep,
  run: OfRun,
): ReadonlyMap<string, string> {
  const said = saidOfCharges(place, run);
  const noted = notedAtBoxesOf(place.snapshot, run);
  return new Map(
    roundsByNow(place, step, run.results).map((round) => {
      const { id } = round.point;
      const warning = round.instead ? [dangerOf(round), noted[id]].filter(Boolean).join(' · ') : said[id];
      return [id, boxText({ ...round, warning })];
    }),
  );
}

/** The same beside what several runs have shown together: another charge or lot is named only where its rounds count there. */
export function notedOfRuns(
  snapshot: LoadDevelopmentSnapshot,
  runs: readonly DevelopmentRun[],
): ChargeWarnings {
  const notCounted = new Set(notCountedIds(runs, snapshot));
  const left = runs.flatMap(({ id: runId, results }) =>
    results.filter(({ id }) => notCounted.has(id)).map(({ testPointId }) => `${runId} ${testPointId}`),
  );
  const boxes = snapshot.developmentBatches
    .filter(({ runId }) => runs.some(({ id }) => id === runId))
    .map((box) =>
      left.includes(`${box.runId} ${box.testPointId}`) ? { ...box, powderLot: undefined } : box,
    );
  const isCounted = ({ id }: DevelopmentRun['results'][number]) => !notCounted.has(id);
  const held = runs
    .map((run) => heldInRun(snapshot, { ...run, results: run.results.filter(isCounted) }))
    .reduce(joinedWarnings, {});
  return joinedWarnings(held, notedOfBoxes(boxes));
}

/** What is written of a step is printed before it has test points, too: until then, a warning of that goes by the step's id. */
const withAnyPoint = (step: DevelopmentStep): DevelopmentStep =>
  step.testPoints.length > 0
    ? step
    : {
        ...step,
        testPoints: [
          {
            id: step.id,
            order: 0,
            label: 'Point 1',
            value: null,
            quantity: null,
            unit: null,
            shotsPlanned: 0,
            notes: '',
          },
        ],
      };

/** Each key that is typed at a run draws its rounds again, and what is said of them changes only with the records. */
function rememberedAt<Answer>(work: (place: RevisionAtHand) => Answer): (place: RevisionAtHand) => Answer {
  const answers = remembered((snapshot: Plans) =>
    remembered((plan: DevelopmentPlan) =>
      remembered((revision: DevelopmentRevision) => work({ plan, revision, snapshot })),
    ),
  );
  return ({ plan, revision, snapshot }) => answers(snapshot)(plan)(revision);
}

/** What is to be warned of at the rounds of a plan, by test point. */
const warnedIn = rememberedAt((place): ReadonlyMap<string, Warned> => {
  const { revision } = place;
  const steps = revision.steps.map((step) => ({ step, rounds: roundsByNow(place, withAnyPoint(step)) }));
  const own = profileOf(place);
  const known = own ? knownOfRounds(own, place.snapshot, revision) : {};
  const writtenIn = (words: readonly unknown[], rounds: readonly RoundCharge[]) =>
    printedAbove(words, (said) => knownBeside(said, rounds, '', known));
  const all = steps.flatMap(({ rounds }) => rounds);
  const ofTitle = writtenIn([revision.title], all);
  return new Map(
    steps.flatMap(({ step, rounds }) => {
      const ofStep = writtenIn(wordsOfStep(step), rounds) ?? ofTitle;
      return rounds.flatMap((round) => {
        const warned = warningOf(round, writtenIn([round.point.notes], [round]) ?? ofStep);
        return warned ? [[round.point.id, warned] as const] : [];
      });
    }),
  );
});

/**
 * What stands beside the rounds of a plan by now, wherever they are shown or printed: what is to be warned of, and of one run's
 * rounds what was noted of them.
 */
export function saidOfCharges(
  place: RevisionAtHand & { snapshot: Pick<LoadDevelopmentSnapshot, 'developmentBatches'> },
  run?: OfRun | null,
): ChargeWarnings {
  const warnings = Object.fromEntries([...warnedIn(place)].map(([id, { warning }]) => [id, warning]));
  return run ? joinedWarnings(warnings, notedOfRun(place.snapshot, run)) : warnings;
}

/** Whether the owner was asked about these words beside the same maximum, and has kept them. */
const isKeptBy = (answers: readonly string[], { charge, most, text }: WrittenAbove): boolean =>
  text !== '' && answers.some((answer) => [text, `“${charge}”`, most].every((part) => answer.includes(part)));

/**
 * For whoever takes up a plan again, maybe with a sheet that was printed before its maximum was entered or lowered: what its words give more
 * of. Empty where its charges are refused, which says more.
 */
export function noticeOfWords(
  place: Parameters<typeof saidOfCharges>[0],
  steps = place.revision.steps,
): string {
  const { plan, revision } = place;
  const warned = warnedIn(place);
  const warnedAt = ({ id, testPoints }: DevelopmentStep) =>
    [id, ...testPoints.map((point) => point.id)].flatMap((each) => warned.get(each) ?? []);
  const lines = steps.flatMap((step) => {
    const said = new Set(warnedAt(step).map(({ warning }) => warning));
    return said.size > 0 ? `• ${step.name}: ${[...said].join(', ')}` : [];
  });
  if (lines.length === 0 || noticeOfCharges(place, steps)) return '';
  const { answers = [] } = place.snapshot;
  const isKept = steps.flatMap(warnedAt).every(({ written }) => written && isKeptBy(answers, written));
  const mended = !isKept && plan.activeRevisionId === revision.id ? ' Write them anew in the plan.' : '';
  const told = isKept
    ? 'You have kept words in this plan that give more powder than is published.'
    : 'Words of this plan give more powder than is published by now.';
  return [`${told} Don’t load by them, nor by a sheet that was printed with them.${mended}`, ...lines].join(
    '\n',
  );
}

/** Whoever has called a higher maximum right for their rifle has asked nobody else who loads by this plan. */
export const higherConfirmed = rememberedAt((place): string[] =>
  maximaIn(place.revision).flatMap(({ powder, maximum }) => {
    const counting = countingInstead(place, powder, maximum);
    const own = chargeText(maximum);
    return counting && grainsOf(counting.maximum) > grainsOf(maximum)
      ? `This plan gives ${own} as the most for ${powderText(powder) || 'its powder'}. ${saidWords(counting.said)} That counts, because somebody has compared the two. If you haven’t, load no more than ${own}.`
      : [];
  }),
);

/** Where another plan gives less for what may be the same bullet under a nickname, nothing is refused: it is told until its owner has said. */
export const nicknamesAt = rememberedAt((place): { message: string; answers: readonly KeptAnswer[] }[] => {
  const profile = profileOf(place);
  if (!profile) return [];
  const rounds = place.revision.steps.flatMap((step) => roundCharges(place.revision, step));
  const byPowder = grouped(rounds, ({ powder }) => powder);
  const told = [...byPowder].flatMap(([powder, ofPowder]) => {
    const most = Math.max(0, ...ofPowder.map(({ mayHold }) => (mayHold ? grainsOf(mayHold) : 0)));
    return lessForOneWeight(place, named(powder), most) ?? [];
  });
  const { model: bullet, weightGrains: bulletWeightGrains } = profile.projectile;
  const own = { bullet, bulletWeightGrains };
  return [...new Map(told.map((said) => [besideNickname(said), said]))].map(([message, said]) => ({
    message,
    answers: [asSameBullet(own, said) ?? [], asOtherBullet(own, said)].flat(),
  }));
});

/** What the test points of a run are called, with all that there is to say of their charges by now. */
export function namesOfRun(
  run: DevelopmentRun,
  snapshot: Noted & Pick<LoadDevelopmentSnapshot, 'runs'>,
): PointNames | undefined {
  const { revision } = loadedFrom(run.id, snapshot);
  const plan = snapshot.plans.find(({ id }) => id === run.planId);
  return revision && pointNames(revision, plan && saidOfCharges({ plan, revision, snapshot }, run));
}

export type Records = Pick<
  LoadDevelopmentSnapshot,
  'plans' | 'profiles' | 'revisions' | 'runs' | 'developmentBatches'
>;

/** What a run was made of, when its rounds were loaded. */
export function loadedFrom(runId: string | null, { runs, revisions }: Pick<Records, 'runs' | 'revisions'>) {
  const run = runs.find(({ id }) => id === runId);
  const revision = revisions.find(({ id }) => id === run?.revisionId);
  return { run, revision, step: revision?.steps.find(({ id }) => id === run?.stepId) };
}

/** What other boxes with the same code hold, where it is something else: earlier releases gave out some codes twice. */
export function mistakableFor(box: DevelopmentBatch, snapshot: Records): string[] {
  const alike = snapshot.developmentBatches.filter(({ batchCode }) => batchCode === box.batchCode);
  const heldIn = ({ runId, testPointId, testPointLabel }: DevelopmentBatch): string => {
    const { revision, step } = loadedFrom(runId, snapshot);
    const rounds = revision && step ? roundCharges(revision, step) : [];
    const round = rounds.find(({ point }) => point.id === testPointId);
    return round ? boxText(round) : testPointLabel;
  };
  const held = alike.length > 1 ? new Set(alike.map(heldIn)) : new Set<string>();
  held.delete(heldIn(box));
  return [...held];
}
