import { MANUAL_DEVELOPMENT_ANALYSIS_RULE } from '../model/plans/analysis-rule';
import { firedIn, inFiringOrder } from '../model/plans/firing-order';
import { isByTheApp } from '../model/plans/point-words';
import { depthMeasure } from '../model/plans/round-lengths';
import { unwritten } from '../model/plans/same-charge';
import { moveDevelopmentStep } from '../model/plans/steps';
import { mayBeLadder, progressionUnitOptions } from '../model/plans/units';
import type { DevelopmentStep, DevelopmentTestPoint, FiringOrder } from '../model/records/plan-types';
import { createDevelopmentId } from '../model/values/ids';
import {
  createCanonicalDevelopmentQuantity,
  type DevelopmentQuantity,
  semanticOf,
} from '../model/values/quantity';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { UNDEFINED } from '../templates/proposed-words';
import { type Edit, edited, judged, typed } from './inputs';

/** The steps anew, without the texts of steps and points that are gone: nobody could correct them any more. */
function withSteps(state: PlanEditorState, changed: readonly DevelopmentStep[]): PlanEditorState {
  const steps = changed.map((step, order) => (step.order === order ? step : { ...step, order }));
  if (isSameSet(state.steps, steps)) return edited({ ...state, steps });
  const stepIds = new Set(steps.map(({ id }) => id));
  const pointIds = new Set(steps.flatMap(({ testPoints }) => testPoints.map(({ id }) => id)));
  /** Keys are "step.ID.…" and "point.ID.…"; ids hold no dot. */
  const isThere = (key: string) => {
    const [kind, id = ''] = key.split('.');
    return kind === 'step' ? stepIds.has(id) : kind !== 'point' || pointIds.has(id);
  };
  const only = <Value>(entries: Readonly<Record<string, Value>>, isKept: (key: string) => boolean) =>
    Object.fromEntries(Object.entries(entries).filter(([key]) => isKept(key)));
  return edited({
    ...state,
    steps,
    progressionByStepId: only(state.progressionByStepId, (id) => stepIds.has(id)),
    pointInputByPointId: only(state.pointInputByPointId, (id) => pointIds.has(id)),
    rawInputByKey: only(state.rawInputByKey, isThere),
    unappliedInputKeys: state.unappliedInputKeys.filter(isThere),
  });
}

/** Whether no step and no point has come or gone: so it is with nearly every key that is typed. */
const isSameSet = (before: readonly DevelopmentStep[], after: readonly DevelopmentStep[]): boolean =>
  before.length === after.length &&
  after.every((step, i) => {
    const old = before[i]!;
    return (
      old.id === step.id &&
      (old.testPoints === step.testPoints ||
        (old.testPoints.length === step.testPoints.length &&
          step.testPoints.every(({ id }, place) => id === old.testPoints[place]!.id)))
    );
  });

export const findStep = ({ steps }: Pick<PlanEditorState, 'steps'>, stepId: string) =>
  steps.find(({ id }) => id === stepId);

export const changeStep =
  (stepId: string, change: (step: DevelopmentStep) => Partial<DevelopmentStep>): Edit =>
  (state) =>
    withSteps(
      state,
      state.steps.map((step) => (step.id === stepId ? { ...step, ...change(step) } : step)),
    );

export const chooseFiringOrder = (stepId: string, order: FiringOrder): Edit =>
  changeStep(stepId, (step) => firedIn(step, order));

/** As a revision keeps them: whoever loads and shoots goes by the list. */
export const withFiringOrder: Edit = (state) => {
  const steps = state.steps.map(inFiringOrder);
  return steps.every((step, i) => step === state.steps[i]) ? state : { ...state, steps };
};

export const depthKey = (stepId: string): string => `step.${stepId}.depth`;

/** How deep the bullets of a step sit, where an earlier one has varied that. */
export const enterDepth =
  (stepId: string, text: string): Edit =>
  (state) => {
    const step = findStep(state, stepId);
    const measure = step && depthMeasure(state, step);
    if (!measure) return state;
    const seated = createCanonicalDevelopmentQuantity({ ...measure, enteredText: text }) ?? undefined;
    const kept = typed(state, depthKey(stepId), text, text.trim() === '' || seated !== undefined);
    return changeStep(stepId, () => ({ seated }))(kept);
  };

/** The owner takes over what they chose of the earlier step's results. */
export const takeDepth =
  (stepId: string, seated: DevelopmentQuantity): Edit =>
  (state) =>
    changeStep(stepId, () => ({ seated }))(judged(state, depthKey(stepId), true));

export const moveStep =
  (stepId: string, direction: -1 | 1): Edit =>
  (state) =>
    withSteps(state, moveDevelopmentStep(state.steps, stepId, direction));

export const removeStep =
  (stepId: string): Edit =>
  (state) =>
    withSteps(
      state,
      state.steps.filter(({ id }) => id !== stepId),
    );

export const progressionKey = (stepId: string): string => `step.${stepId}.progression`;

/** A length that is still to be entered isn't one in grains. What was entered is never converted. */
export const chooseVariable =
  (stepId: string, variable: DevelopmentStep['variable']): Edit =>
  (state) => {
    const units = progressionUnitOptions(variable);
    // A ladder that was begun can't be applied to names, and would keep the plan from being saved.
    const open = mayBeLadder({ variable }) ? state : judged(state, progressionKey(stepId), true);
    // Names need none, and only their owner knows what else is measured. A length without one could be any.
    const isMeasured = semanticOf(variable) !== 'custom';
    const isLeft = ({ value, unit }: DevelopmentTestPoint) =>
      value !== null || (unit ? units.includes(unit) : !isMeasured);
    const ladder = state.progressionByStepId[stepId];
    const progressionByStepId =
      !ladder || units.includes(ladder.unit)
        ? state.progressionByStepId
        : { ...state.progressionByStepId, [stepId]: { ...ladder, unit: units[0]! } };
    return changeStep(stepId, ({ variable: before, customVariable, testPoints }) => {
      // The unit of a charge would make one of whatever is measured now.
      const isNoCharge = variable === 'custom' && before === 'powder_charge_grains';
      // Beside values that stand in grains, "30 count" would be another measure.
      const unitOfOthers = testPoints.find(({ value }) => value !== null)?.unit;
      const isOpen = (point: DevelopmentTestPoint) => !isLeft(point) || (isNoCharge && point.value === null);
      return {
        variable,
        customVariable: variable === 'custom' ? customVariable || 'Configuration' : null,
        testPoints: testPoints.map((point) =>
          isOpen(point) ? { ...point, unit: isNoCharge ? (unitOfOthers ?? 'count') : units[0]! } : point,
        ),
      };
    })({ ...open, progressionByStepId });
  };

const newPoint = (order: number, like?: DevelopmentTestPoint): DevelopmentTestPoint => ({
  id: createDevelopmentId('test_point'),
  order,
  label: `Point ${order + 1}`,
  value: null,
  quantity: null,
  unit: like?.unit ?? null,
  shotsPlanned: like?.shotsPlanned ?? 5,
  notes: '',
});

export const addPoint = (stepId: string): Edit =>
  changeStep(stepId, ({ testPoints }) => ({
    testPoints: [...testPoints, newPoint(testPoints.length, testPoints[0])],
  }));

export const removePoint = (stepId: string, pointId: string): Edit =>
  changeStep(stepId, ({ testPoints }) => ({
    testPoints: testPoints.filter(({ id }) => id !== pointId).map((point, order) => ({ ...point, order })),
  }));

/** Their places, and the names that the app has given them by these. */
const numbered = (points: readonly DevelopmentTestPoint[]): DevelopmentTestPoint[] =>
  points.map((point, order) => ({
    ...point,
    order,
    label: isByTheApp(point.label) ? `Point ${order + 1}` : point.label,
  }));

const newStep = (order: number): DevelopmentStep => ({
  id: createDevelopmentId('step'),
  testDefinitionVersionId: createDevelopmentId('test_definition'),
  factorDefinitionId: createDevelopmentId('factor_definition'),
  order,
  name: `Custom step ${order + 1}`,
  kind: 'custom',
  variable: 'custom',
  customVariable: 'Configuration',
  firingOrder: 'custom',
  chronographExpected: false,
  targetExpected: true,
  optional: false,
  instructions: UNDEFINED,
  analysisRule: { ...MANUAL_DEVELOPMENT_ANALYSIS_RULE },
  testPoints: [0, 1, 2].map((place) => newPoint(place)),
});

export const addStep: Edit = (state) =>
  withSteps(state, [...state.steps, unwritten(newStep(state.steps.length))]);

/** One charge of a ladder alone, to be shot once more. */
export const confirmationOf = (charge: DevelopmentQuantity): DevelopmentStep => ({
  ...newStep(0),
  name: 'Confirmation',
  kind: 'confirmation',
  variable: 'powder_charge_grains',
  customVariable: null,
  chronographExpected: true,
  instructions: '',
  testPoints: [{ ...newPoint(0), value: charge.enteredText, quantity: charge, unit: charge.unit }],
});

/** Whoever presses twice wants it once. */
export const addConfirmation =
  (step: DevelopmentStep): Edit =>
  (state) => {
    const [charge] = step.testPoints.map(({ value }) => value);
    const isThere = state.steps.some(
      ({ kind, testPoints }) => kind === step.kind && testPoints.some(({ value }) => value === charge),
    );
    if (isThere) return state;
    const added = { ...step, name: freeName(state.steps, step.name), order: state.steps.length };
    return withSteps(state, [...state.steps, unwritten(added)]);
  };

/** A button leads to each step by its name. */
function freeName(steps: readonly DevelopmentStep[], wanted: string): string {
  const isTaken = (name: string) => steps.some((each) => each.name === name);
  let name = wanted;
  for (let count = 2; isTaken(name); count += 1) name = `${wanted} ${count}`;
  return name;
}

/** Tests some points of a step in another one, right behind it. Few points show no flat spot: which one is better, their owner sees. */
export const setApart =
  (stepId: string, pointIds: readonly string[]): Edit =>
  (state) =>
    withSteps(
      state,
      state.steps.flatMap((step) => {
        if (step.id !== stepId) return step;
        const isApart = ({ id }: DevelopmentTestPoint) => pointIds.includes(id);
        const own = {
          ...step,
          id: createDevelopmentId('step'),
          testDefinitionVersionId: createDevelopmentId('test_definition'),
          name: freeName(state.steps, step.name),
          analysisRule: { ...MANUAL_DEVELOPMENT_ANALYSIS_RULE },
          testPoints: numbered(step.testPoints.filter(isApart)),
        };
        return [{ ...step, testPoints: numbered(step.testPoints.filter((point) => !isApart(point))) }, own];
      }),
    );

/** Whether removing the step would lose something that somebody entered. */
export const holdsEntries = ({ testPoints, name, instructions }: DevelopmentStep): boolean =>
  !/^Custom step \d+$/.test(name) ||
  instructions !== UNDEFINED ||
  testPoints.some((point) => point.value !== null || point.notes !== '' || !/^Point \d+$/.test(point.label));
