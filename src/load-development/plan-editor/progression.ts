import { isAboveMaximum } from '../../records/charges/known-charge';
import { errorText } from '../../shared/error-text';
import { roundTo } from '../../shared/numbers';
import { isSameContent } from '../../shared/same-content';
import { GRAINS_PER_GRAM } from '../../shared/units';
import { readTypedNumber } from '../../ui/form/typed-number';
import { inUnit, typedWithin } from '../../ui/form/typed-unit';
import { progressionUnitOptions } from '../model/plans/units';
import type { DevelopmentStep, DevelopmentTestPoint } from '../model/records/plan-types';
import {
  type DecimalProgression,
  nearestCanonicalDecimalProgressionEnds,
  type ProgressionEnd,
  resolveCanonicalDecimalProgression,
} from '../model/values/decimal-progression';
import { canonicalDecimalDifference } from '../model/values/decimals';
import { createDevelopmentId } from '../model/values/ids';
import { createCanonicalDevelopmentQuantity } from '../model/values/quantity';
import type { PlanEditorState, ProgressionControls } from '../store/plan-commits/plan-editor-draft';
import { type Edit, judged } from './inputs';
import { enterPoint, MOST_SHOTS } from './points';
import { completeInteger } from './rule-inputs';
import { changeStep, findStep, progressionKey } from './steps';

const MOST_POINTS = 30;
const NO_END = 'Enter an end value, or edit Number of points to make count authoritative.';

/** The ladder that the step's points form already. */
export function defaultProgression({ testPoints, variable }: DevelopmentStep): ProgressionControls {
  const quantities = testPoints.flatMap(({ quantity }) => (quantity ? [quantity] : []));
  const [first, second] = quantities;
  return {
    start: first?.enteredText ?? '',
    end: quantities.at(-1)?.enteredText ?? '',
    increment:
      first && second ? canonicalDecimalDifference(first.canonicalDecimal, second.canonicalDecimal) : '',
    count: String(testPoints.length || 5),
    shots: String(testPoints[0]?.shotsPlanned ?? 5),
    unit: testPoints[0]?.quantity?.unit || testPoints[0]?.unit || defaultUnit(variable),
    deriveFrom: 'count',
  };
}

const defaultUnit = (variable: DevelopmentStep['variable']): string =>
  variable === 'custom' ? 'count' : progressionUnitOptions(variable)[0]!;

export const isProgressionPending = (
  { unappliedInputKeys }: Pick<PlanEditorState, 'unappliedInputKeys'>,
  stepId: string,
): boolean => unappliedInputKeys.includes(progressionKey(stepId));

/** What the controls show: what was typed until it is applied, and from then on what the points say. */
export function progressionOf(
  state: Pick<PlanEditorState, 'progressionByStepId' | 'unappliedInputKeys'>,
  step: DevelopmentStep,
): ProgressionControls {
  const kept = state.progressionByStepId[step.id];
  if (kept && isProgressionPending(state, step.id)) return kept;
  const shown = defaultProgression(step);
  return kept ? { ...kept, ...shown, deriveFrom: kept.deriveFrom } : shown;
}

function resolved(controls: ProgressionControls): DecimalProgression {
  const { start, increment, end, count, deriveFrom } = controls;
  const ladder = { startText: start, incrementText: increment, maximumCount: MOST_POINTS };
  if (deriveFrom === 'count') {
    return resolveCanonicalDecimalProgression({ ...ladder, count: completeInteger(count) });
  }
  if (!end.trim()) throw new Error(NO_END);
  return resolveCanonicalDecimalProgression({ ...ladder, endText: endMeant(controls) });
}

/** A calculated increment is rounded down to hundredths, and the ladder falls short by so much at each point. */
const ROUNDED = /[.,]\d\d/;

/**
 * Whoever types an end in grams means the charge that reads so there: the last one before it, as far as only rounding lies between. The
 * ladder never goes beyond what was typed.
 */
function endMeant(controls: ProgressionControls): string {
  const { increment, end, unit } = controls;
  const typed = inUnit(end, unit);
  const within = typedWithin(end, unit);
  if (within === 0) return typed;
  const step = Number(increment.replace(',', '.'));
  const near = reachableEnds(controls).find(({ end: reached, count }) => {
    const missing = roundTo((Number(typed) - Number(reached)) * Math.sign(step), 3);
    const lost = ROUNDED.test(increment) ? count / 100 : 0;
    return missing >= 0 && missing <= Math.min(within + lost, Math.abs(step) / 2);
  });
  return near?.end ?? typed;
}

/** With the end that follows from the number of points, or the other way round. */
function withDerived(controls: ProgressionControls): ProgressionControls {
  try {
    const { end, count } = resolved(controls);
    return controls.deriveFrom === 'count' ? { ...controls, end } : { ...controls, count: String(count) };
  } catch {
    return controls;
  }
}

/** Why the ladder can't be applied as it stands, and the ends that it does reach: of charges, none that is more than the published maximum. */
export function progressionProblem(
  controls: ProgressionControls,
  mostGrains = Number.POSITIVE_INFINITY,
): { message: string; ends: readonly ProgressionEnd[] } | null {
  try {
    resolved(controls);
    return null;
  } catch (error) {
    return {
      message: errorText(error, 'The exact progression is incomplete.'),
      ends:
        controls.deriveFrom === 'end'
          ? reachableEnds(controls).filter(({ end }) => !isAboveMaximum(Number(end), mostGrains))
          : [],
    };
  }
}

function reachableEnds({ start, increment, end, unit }: ProgressionControls): ProgressionEnd[] {
  try {
    const { below, above } = nearestCanonicalDecimalProgressionEnds({
      startText: start,
      incrementText: increment,
      requestedEndText: inUnit(end, unit),
      maximumCount: MOST_POINTS,
    });
    return [below, above].filter((each) => each !== null);
  } catch {
    return [];
  }
}

/** Controls that say again what the points say need no applying: whoever touched one by mistake is free. */
const changed =
  (step: DevelopmentStep, controls: ProgressionControls): Edit =>
  (state) =>
    judged(
      { ...state, progressionByStepId: { ...state.progressionByStepId, [step.id]: controls } },
      progressionKey(step.id),
      isSameContent(controls, { ...controls, ...defaultProgression(step), deriveFrom: controls.deriveFrom }),
    );

/** What decides the length of the ladder: the last of the two that was typed. */
const DERIVE_FROM: Partial<Record<keyof ProgressionControls, ProgressionControls['deriveFrom']>> = {
  end: 'end',
  count: 'count',
};

export type ProgressionField = Exclude<keyof ProgressionControls, 'deriveFrom' | 'ofGrams'>;

/** Whether a charge took the place of its own number in grams, by an answer or by the unit behind it. */
function wasInGrams(before: string, text: string): boolean {
  const grams = readTypedNumber(before);
  const grains = readTypedNumber(text);
  return !!grams && !!grains && Math.abs(grains - grams * GRAINS_PER_GRAM) < 0.01;
}

export const enterProgression =
  (stepId: string, field: ProgressionField, text: string): Edit =>
  (state) => {
    const step = findStep(state, stepId);
    if (!step) return state;
    const before = progressionOf(state, step);
    const isLadder = field !== 'shots' && field !== 'unit';
    const grains = inUnit(text, 'gr');
    const isOfGrams = isLadder && before.unit === 'gr' && wasInGrams(before[field], grains);
    const controls: ProgressionControls = {
      ...before,
      ...(isOfGrams && { ofGrams: [...(before.ofGrams ?? []), grains] }),
      [field]: text,
      deriveFrom: DERIVE_FROM[field] ?? before.deriveFrom,
    };
    return changed(step, isLadder ? withDerived(controls) : controls)(state);
  };

/** The points' numbers as they stand, in another unit: whoever chose it meant them, too. */
export const enterUnit =
  (stepId: string, unit: string): Edit =>
  (state) => {
    const points = findStep(state, stepId)?.testPoints ?? [];
    const inUnit = points.reduce((each, { id }) => enterPoint(stepId, id, 'unit', unit)(each), state);
    return enterProgression(stepId, 'unit', unit)(inUnit);
  };

/** Back to what the points say. */
export const resetProgression =
  (stepId: string): Edit =>
  (state) => {
    const step = findStep(state, stepId);
    return step ? changed(step, defaultProgression(step))(state) : state;
  };

/** Fills the step's points. Fails with the sentence for what is missing; those that stay keep their ids and notes. */
export const applyProgression =
  (stepId: string): Edit =>
  (state) => {
    const step = findStep(state, stepId);
    if (!step) return state;
    const controls = progressionOf(state, step);
    const shotsPlanned = completeInteger(controls.shots);
    if (shotsPlanned === null || shotsPlanned < 1 || shotsPlanned > MOST_SHOTS) {
      throw new Error(`Shots per point must be a whole number from 1 to ${MOST_SHOTS}.`);
    }
    const { values } = resolved(controls);
    const { variable, testPoints: before } = step;
    const testPoints = values.map(
      (value, order): DevelopmentTestPoint => ({
        ...before[order],
        id: before[order]?.id ?? createDevelopmentId('test_point'),
        order,
        label: `Point ${order + 1}`,
        value,
        quantity: createCanonicalDevelopmentQuantity({ enteredText: value, unit: controls.unit, variable }),
        unit: controls.unit.trim() || null,
        shotsPlanned,
        notes: before[order]?.notes ?? '',
      }),
    );
    const filled = changeStep(step.id, () => ({ testPoints }))(state);
    const replaced = new Set(before.map(({ id }) => id));
    const isOfReplaced = (key: string) => key.startsWith('point.') && replaced.has(key.split('.')[1]!);
    const pointInputByPointId = Object.fromEntries(
      Object.entries(filled.pointInputByPointId).filter(([id]) => !replaced.has(id)),
    );
    return {
      ...filled,
      pointInputByPointId,
      progressionByStepId: { ...filled.progressionByStepId, [step.id]: withDerived(controls) },
      unappliedInputKeys: filled.unappliedInputKeys.filter(
        (key) => key !== progressionKey(step.id) && !isOfReplaced(key),
      ),
    };
  };
