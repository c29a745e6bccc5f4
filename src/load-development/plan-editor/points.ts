import { textOf } from '../../shared/stored-values';
import { readTypedCount } from '../../ui/form/typed-number';
import type { DevelopmentStep, DevelopmentTestPoint } from '../model/records/plan-types';
import {
  createCanonicalDevelopmentQuantity,
  type DevelopmentQuantity,
  developmentQuantityLabel,
  semanticOf,
} from '../model/values/quantity';
import type { PlanEditorState, PointControls } from '../store/plan-commits/plan-editor-draft';
import { type Edit, judged } from './inputs';
import { changeStep, findStep } from './steps';

export const MOST_SHOTS = 200;

/** What a point's inputs show: their texts as they were typed, else what the point says. */
export function pointControls(
  { pointInputByPointId }: Pick<PlanEditorState, 'pointInputByPointId'>,
  point: DevelopmentTestPoint,
): PointControls {
  const { quantity, value, shotsPlanned } = point;
  const unit = quantity?.unit ?? point.unit ?? '';
  const typed = pointInputByPointId[point.id];
  if (!typed) return { value: quantity?.enteredText ?? textOf(value), unit, shots: String(shotsPlanned) };
  // Another variable may have given the point another unit since.
  return typed.unit.trim() === unit ? typed : { ...typed, unit };
}

export const changePoint = (stepId: string, pointId: string, change: Partial<DevelopmentTestPoint>): Edit =>
  changeStep(stepId, ({ testPoints }) => ({
    testPoints: testPoints.map((point) => (point.id === pointId ? { ...point, ...change } : point)),
  }));

export const pointKey = (pointId: string, field: keyof PointControls): string => `point.${pointId}.${field}`;

export function readShots(text: string): number | null {
  const shots = readTypedCount(text);
  return shots !== null && Number.isInteger(shots) && shots >= 1 && shots <= MOST_SHOTS ? shots : null;
}

/** A charge, a length or a temperature must be an exact number; the name of a primer need not. */
export const mustBeNumber = ({ variable }: Pick<DevelopmentStep, 'variable'>): boolean =>
  semanticOf(variable) !== 'custom';

/** A label that repeats the former value would name another charge than the rounds have. */
const labelBeside = ({ label, order, quantity }: DevelopmentTestPoint, next: DevelopmentQuantity | null) =>
  quantity && label === developmentQuantityLabel(quantity) && label !== developmentQuantityLabel(next)
    ? `Point ${order + 1}`
    : label;

export const enterPoint =
  (stepId: string, pointId: string, field: keyof PointControls, text: string): Edit =>
  (state) => {
    const step = findStep(state, stepId);
    const point = step?.testPoints.find(({ id }) => id === pointId);
    if (!step || !point) return state;
    const controls = { ...pointControls(state, point), [field]: text };
    const kept = {
      ...state,
      pointInputByPointId: { ...state.pointInputByPointId, [pointId]: controls },
    };
    if (field === 'shots') {
      const shotsPlanned = readShots(text);
      const marked = judged(kept, pointKey(pointId, 'shots'), shotsPlanned !== null);
      return shotsPlanned === null ? marked : changePoint(stepId, pointId, { shotsPlanned })(marked);
    }
    const { value, unit } = controls;
    const quantity = createCanonicalDevelopmentQuantity({
      enteredText: value,
      unit,
      variable: step.variable,
    });
    const isValid = value.trim() === '' || !mustBeNumber(step) || quantity !== null;
    // The unit alone is never wrong: once the value is right, nothing may stay marked.
    const marked = judged(judged(kept, pointKey(pointId, 'value'), isValid), pointKey(pointId, 'unit'), true);
    return changePoint(stepId, pointId, {
      value: value.trim() || null,
      unit: unit.trim() || null,
      quantity,
      label: labelBeside(point, quantity),
    })(marked);
  };

export type PointText = 'label' | 'notes' | 'powderName';

export const enterPointText = (stepId: string, pointId: string, member: PointText, text: string): Edit =>
  changePoint(stepId, pointId, { [member]: text });
