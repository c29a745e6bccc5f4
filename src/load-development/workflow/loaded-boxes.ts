import type { Question } from '../../core/asking';
import { chargeBeside } from '../../records/charges/charge-words';
import { isAboveMaximum } from '../../records/charges/known-charge';
import { notedOfRounds } from '../model/evidence/remarks';
import { withPowderByNow } from '../model/plans/powder';
import { printedAbove, type WrittenAbove, wordsOfStep } from '../model/plans/printed-words';
import {
  boxText,
  type ChargeWarnings,
  chargeLine,
  isDummy,
  joinedWarnings,
  type RoundCharge,
  roundCharges,
} from '../model/plans/round-charge';
import { noteAboveMaximum, weightAboveMaximum } from '../model/plans/same-charge';
import type { DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentBatch, DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { ownRunLabel } from '../model/runs/runs';
import { type DevelopmentQuantity, developmentQuantityLabel, grainsOf } from '../model/values/quantity';
import { type PointNames, pointNames } from '../run-editor/points';
import { latestLimits, type RevisionAtHand } from './limits';
import { type Plans, profileOf } from './plan-words';
import { powdersOfPlans } from './published-by-plans';

// What is said of rounds on paper, in boxes and on the shelf once less is published than they hold.

interface Above {
  charge: DevelopmentQuantity;
  maximum: DevelopmentQuantity;
}

/** The rounds of a step with the limits that hold by now. */
export function roundsByNow(place: RevisionAtHand, step: DevelopmentStep): RoundCharge[] {
  const latestOf = latestLimits(place);
  return roundCharges(withPowderByNow(place.revision, place.snapshot.powders), step).map((round) => ({
    ...round,
    limits: latestOf(step, round)?.safetyEnvelope ?? round.limits,
  }));
}

const aboveIn = ({ charge, limits: { publishedMaxCharge: maximum } }: RoundCharge): Above | undefined =>
  maximum && charge && isAboveMaximum(grainsOf(charge), grainsOf(maximum)) ? { charge, maximum } : undefined;

/** The charges of a step that are above their maximum by now, by test point. */
export const aboveMaximum = (place: RevisionAtHand, step: DevelopmentStep): Map<string, Above> =>
  new Map(
    roundsByNow(place, step).flatMap((round) => {
      const above = aboveIn(round);
      return above ? [[round.point.id, above]] : [];
    }),
  );

/** Of a charge, or of what is written beside it and would be read as one. */
function warningOf(round: RoundCharge, written: WrittenAbove | undefined): string | undefined {
  const most = developmentQuantityLabel(round.limits.publishedMaxCharge);
  if (aboveIn(round)) return `ABOVE THE PUBLISHED ${most}`;
  const weight = weightAboveMaximum(round);
  const above = weight ? { charge: weight, most } : written;
  return above && `“${above.charge}” IS ABOVE THE PUBLISHED ${above.most}`;
}

type Noted = Plans & Pick<LoadDevelopmentSnapshot, 'developmentBatches'>;

type NotedRun = Pick<DevelopmentRun, 'id' | 'notes' | 'results'>;

/** What was noted of one run's rounds, by test point. */
export const notedOfRun = (snapshot: Noted, run: NotedRun): ChargeWarnings =>
  notedOfRounds(
    run,
    snapshot.developmentBatches.filter(({ runId }) => runId === run.id),
    powdersOfPlans(snapshot),
  );

/**
 * What stands beside the rounds of a plan by now, wherever they are shown or printed: what is to be warned of, and of one run's
 * rounds what was noted of them.
 */
export function saidOfCharges(
  place: RevisionAtHand & { snapshot: Pick<LoadDevelopmentSnapshot, 'developmentBatches'> },
  run?: NotedRun | null,
): ChargeWarnings {
  const { revision, snapshot } = place;
  const steps = revision.steps.map((step) => ({ step, rounds: roundsByNow(place, step) }));
  const bulletGrains = profileOf(place)?.projectile.weightGrains;
  const all = steps.flatMap(({ rounds }) => rounds);
  const ofTitle = printedAbove([revision.title], all, bulletGrains);
  const warnings = Object.fromEntries(
    steps.flatMap(({ step, rounds }) => {
      const ofStep = printedAbove(wordsOfStep(step), rounds, bulletGrains) ?? ofTitle;
      return rounds.flatMap((round) => {
        const warning = warningOf(round, printedAbove([round.point.notes], [round], bulletGrains) ?? ofStep);
        return warning ? [[round.point.id, warning]] : [];
      });
    }),
  );
  return run ? joinedWarnings(warnings, notedOfRun(snapshot, run)) : warnings;
}

/** What is confirmed of a box. */
export interface LoadedRounds {
  rounds: number | null;
  notes: string;
}

/** What the test points of a run are called, with all that there is to say of their charges by now. */
export function namesOfRun(
  run: DevelopmentRun,
  snapshot: Noted & Pick<LoadDevelopmentSnapshot, 'runs'>,
): PointNames | undefined {
  const { revision } = loadedFrom(run.id, snapshot);
  const plan = snapshot.plans.find(({ id }) => id === run.planId);
  return revision && pointNames(revision, plan && saidOfCharges({ plan, revision, snapshot }, run));
}

type Box = Pick<DevelopmentBatch, 'testPointId' | 'confirmations'>;

/**
 * The boxes of the plan with the same charge of the same powder. A run that is repeated has boxes of its own, and a note that says nothing of
 * powder says no more there.
 */
function boxesAlike(
  { plan, snapshot }: Parameters<typeof boxQuestion>[0],
  round: RoundCharge,
): DevelopmentBatch[] {
  const { developmentBatches = [], runs = [], revisions } = snapshot;
  return developmentBatches.filter(({ planId, runId, testPointId }) => {
    const { revision, step } = planId === plan.id ? loadedFrom(runId, { runs, revisions }) : {};
    const loaded = revision && step && roundCharges(revision, step);
    const other = loaded?.find(({ point }) => point.id === testPointId);
    return other && chargeLine(other) === chargeLine(round);
  });
}

/**
 * Whether the same note was answered for when these boxes were confirmed. Another maximum is another question, and what other plans and
 * phones say has no time: where that counts, it is asked anew.
 */
function isAnswered(
  place: RevisionAtHand,
  boxes: readonly Box[],
  { rounds, notes }: LoadedRounds,
  maximumIn: (place: RevisionAtHand) => DevelopmentQuantity | null | undefined,
): boolean {
  const most = maximumIn(place)?.canonicalDecimal;
  const mostAt = (time: string) => {
    const revisions = place.snapshot.revisions.filter(({ createdAt }) => createdAt <= time);
    const snapshot = { ...place.snapshot, revisions, begun: undefined, elsewhere: undefined };
    return maximumIn({ ...place, snapshot })?.canonicalDecimal;
  };
  return boxes.some(({ confirmations }) =>
    confirmations.some(
      (said) =>
        said.notes === notes.trim() &&
        said.actualRoundsLoaded >= (rounds ?? Number.POSITIVE_INFINITY) &&
        mostAt(said.loadedAt) === most,
    ),
  );
}

/** Of one box: its rounds may hold more than is published by now, as planned or by what is noted there. */
export function boxQuestion(
  place: RevisionAtHand & {
    step: DevelopmentStep | null;
    snapshot: Partial<Pick<LoadDevelopmentSnapshot, 'developmentBatches' | 'runs'>>;
  },
  box: Box,
  loaded: LoadedRounds,
): Question | null {
  const { testPointId } = box;
  const { rounds, notes } = loaded;
  if (rounds === 0) return null;
  const { revision, step } = place;
  const round = step && roundCharges(revision, step).find(({ point }) => point.id === testPointId);
  if (!round) return null;
  const above = aboveMaximum(place, step).get(testPointId);
  if (above) {
    const [charge, most] = [above.charge, above.maximum].map((each) => developmentQuantityLabel(each));
    return {
      title: `Were these rounds loaded with ${charge}?`,
      message: `By now ${most} is the most that is published. If they aren’t loaded yet, don’t load them. If they are, don’t fire them: take them apart.`,
      confirm: 'LOADED, NOT TO BE FIRED',
      cancel: 'DON’T CONFIRM',
      isDestructive: true,
      isCancelFirst: true,
    };
  }
  const maximumIn = (then: RevisionAtHand) =>
    latestLimits(then)(step, round)?.safetyEnvelope.publishedMaxCharge;
  const maximum = maximumIn(place);
  const weight = maximum && noteAboveMaximum(notes, round.charge, maximum);
  if (!weight) {
    const other = otherChargeQuestion(notes, round);
    const question = other ?? (maximum ? sameChargeQuestion(notes, round) : null);
    // What reads like another charge may be true of this very box.
    const boxes = () => (other ? [box] : [box, ...boxesAlike(place, round)]);
    return question && isAnswered(place, boxes(), loaded, maximumIn) ? null : question;
  }
  const most = developmentQuantityLabel(maximum);
  return {
    title: `Do these rounds hold more than ${most}?`,
    message: `Your note says “${weight}”, and ${most} is the most that is published. Don’t fire rounds that hold more: take them apart and load them anew.`,
    confirm: `NO, ${most.toUpperCase()} AT MOST`,
    cancel: 'DON’T CONFIRM',
    isDestructive: true,
    isCancelFirst: true,
  };
}

/** What was written of a whole run may tell of what is in its rounds, too. */
export const wordsOfRun = ({ label, notes }: DevelopmentRun, step: DevelopmentStep | null): string[] =>
  [ownRunLabel(label, step), notes].filter((text) => text.trim());

/** Of the words above all boxes: the first with a known maximum stands for the others. */
function questionOfRun(
  place: RevisionAtHand & { step: DevelopmentStep | null },
  boxes: readonly (LoadedRounds & { box: Box })[],
  words: readonly string[],
): Question | null {
  const { step } = place;
  if (!step || words.length === 0) return null;
  const loaded = new Set(boxes.flatMap(({ box, rounds }) => (rounds === 0 ? [] : box.testPointId)));
  const held = roundsByNow(place, step).find(
    ({ point, limits }) => loaded.has(point.id) && limits.publishedMaxCharge,
  );
  return held ? sameChargeQuestion(words.join('”, “'), held) : null;
}

/**
 * Before boxes count as loaded, however many at once: each is a line of one question, and so is what was written of their run. `notes` are
 * the texts that it asks about.
 */
export function boxesQuestion(
  place: RevisionAtHand & { step: DevelopmentStep | null },
  boxes: readonly (LoadedRounds & { box: Box })[],
  ofRun: readonly string[] = [],
): { question: Question; notes: string[] } | null {
  const rounds = place.step ? roundsByNow(place, place.step) : [];
  const asked = boxes.flatMap(({ box, ...loaded }) => {
    const question = boxQuestion(place, box, loaded);
    const round = rounds.find(({ point }) => point.id === box.testPointId);
    return question && round ? { question, name: boxText(round), notes: loaded.notes } : [];
  });
  const above = questionOfRun(place, boxes, ofRun);
  const isOne = boxes.length === 1;
  const questions = [
    ...(above ? [above] : []),
    ...asked.map(({ name, question }) =>
      isOne ? question : { ...question, message: `${name}: ${question.message}` },
    ),
  ];
  const [first, ...others] = questions;
  if (!first) return null;
  const isDoubtful = questions.some(({ isDestructive }) => isDestructive);
  const isOfOneBox = others.length === 0 && (isOne || !above);
  return {
    notes: [...(above ? ofRun : []), ...asked.map(({ notes }) => notes)],
    question: isOfOneBox
      ? first
      : {
          title: isOne ? 'Does this box hold its planned charge?' : 'Does each box hold its planned charge?',
          message: questions.map(({ message }) => message).join('\n\n'),
          confirm: 'YES, AS PLANNED',
          cancel: 'DON’T CONFIRM',
          isDestructive: isDoubtful,
          isCancelFirst: isDoubtful,
        },
  };
}

/** The label, the target and the results go on telling the planned charge, whatever the note says. */
function otherChargeQuestion(notes: string, { charge, powder }: RoundCharge): Question | null {
  const other = charge && chargeBeside(notes, grainsOf(charge), { powder });
  if (!other) return null;
  const planned = developmentQuantityLabel(charge);
  return {
    title: `Were these rounds loaded with ${planned}?`,
    message: `Your note says “${other}”. The box, its target and its results say ${planned}, and so will the load that you accept. If they hold something else, take them apart, or plan a test point for them.`,
    confirm: `YES, ${planned.toUpperCase()}`,
    cancel: 'DON’T CONFIRM',
    isDestructive: true,
    isCancelFirst: true,
  };
}

/** No rule reads all that people write of powder: whoever notes something says that the charge is the planned one all the same. */
function sameChargeQuestion(notes: string, round: RoundCharge): Question | null {
  if (!notes.trim() || !round.charge || isDummy(round)) return null;
  const planned = developmentQuantityLabel(round.charge);
  return {
    title: `Is it ${[planned, round.powder].filter(Boolean).join(' of ')} in each round?`,
    message: `Your note says “${notes.trim()}”.`,
    confirm: `YES, ${planned.toUpperCase()}`,
    cancel: 'DON’T CONFIRM',
  };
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
