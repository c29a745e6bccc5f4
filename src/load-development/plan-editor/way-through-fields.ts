import { fieldProblem } from '../../ui/form/fields';
import type { Obstacle } from '../model/plans/executable';
import { type PowderPlan, pointPowder, saysOwnCharges } from '../model/plans/plan-powders';
import { isByTheApp } from '../model/plans/point-words';
import { depthMeasure, oddestRound } from '../model/plans/round-lengths';
import { unnamedPoints } from '../model/plans/same-charge';
import { mayBeLadder } from '../model/plans/units';
import type { DevelopmentQuantity } from '../model/values/quantity';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { asEntered, oddCharge } from './charge-doubts';
import {
  chargePlaceKey,
  depthOfStep,
  LIMIT_FIELDS,
  REASON,
  RECIPE_FIELDS,
  recipeTextKey,
  SOURCE,
  TITLE,
} from './fields';
import type { PlanField } from './plan-field';
import { mustBeNumber, pointKey } from './points';
import { pointsWithLimits, powderKey } from './powder-places';
import { ruleInputsOf } from './rule-inputs';
import { firstOpenStep, isNameless } from './same-charge-question';
import {
  pointFields,
  pointTextKey,
  powderFields,
  progressionFields,
  ruleField,
  stepFields,
} from './step-fields';
import { depthKey } from './steps';

// The way through the editor's fields: which are looked at, which comes next, and which one the owner is led to.

/** Looked at before a revision is made: a point that was left out of a maximum would let every charge through. */
export const measuredFields = (state: PlanEditorState): PlanField[] => [
  TITLE,
  ...RECIPE_FIELDS,
  SOURCE,
  ...LIMIT_FIELDS,
  ...state.steps.flatMap((step) => {
    const { name, customVariable, instructions } = stepFields(step.id);
    const odd = [oddestRound(state, step), oddCharge(state, step)].map((each) => each?.pointId);
    // A hundred points have hardly a word of their own.
    const written = step.testPoints.flatMap((point, i) => {
      const { value, label, notes } = pointFields(step, point.id, i + 1);
      return [
        ...(mustBeNumber(step) && !odd.includes(point.id) ? [] : [value]),
        ...(isByTheApp(point.label) ? [] : [label]),
        ...(point.notes ? [notes] : []),
      ];
    });
    const rule = ruleInputsOf(step.analysisRule.strategy).map((input) => ruleField(step.id, input));
    const depth = depthMeasure(state, step);
    return [
      ...[name, customVariable, instructions, ...written],
      ...(depth ? [depthOfStep(step.id, depth)] : []),
      ...rule,
    ];
  }),
  ...state.steps.filter(saysOwnCharges).flatMap((step) => {
    const withLimits = pointsWithLimits(asEntered(state), step);
    return step.testPoints.flatMap(({ id }, i) => {
      const { powder, limits } = powderFields(step, id, i + 1);
      return [...powder, ...(withLimits.includes(id) ? limits : [])];
    });
  }),
  REASON,
];

const requiredFields = ({ steps }: PlanEditorState): PlanField[] => [
  TITLE,
  ...steps.flatMap(({ id }) => {
    const { name, customVariable } = stepFields(id);
    return [name, customVariable];
  }),
];

/** The first field that holds up the commit. */
export function fieldToMend(state: PlanEditorState): string | undefined {
  const [key] = state.unappliedInputKeys;
  if (key) return key.endsWith('.progression') ? `${key}.start` : key;
  return requiredFields(state).find((field) => fieldProblem(field, field.load(state), state))?.key;
}

/** The first field in which one of these texts stands. */
export const fieldWith = (words: readonly string[], state: PlanEditorState): string | undefined =>
  measuredFields(state).find((field) => words.includes(field.load(state).trim()))?.key;

/** Where the owner says which powder, and how much of it, is in the rounds that they were asked about. */
export function openPowderKey(state: PlanEditorState): string | undefined {
  const step = firstOpenStep(state);
  if ((step && isNameless(state)) || step?.variable === 'powder_charge_grains')
    return recipeTextKey('powderName');
  const [point] = step && saysOwnCharges(step) ? unnamedPoints(step) : [];
  return point ? pointTextKey(point.id, 'powderName') : step && chargePlaceKey(step.id);
}

/** Where the responsibility notice is accepted: it is no field, but the user is led there like to one. */
export const NOTICE_KEY = 'notice';

/** Where the plan is mended so that it may be loaded. */
export function placeToMend({ at }: Obstacle): string {
  if (typeof at === 'string') {
    const [start, maximum] = LIMIT_FIELDS.map(({ key }) => key);
    return {
      source: SOURCE.key,
      notice: NOTICE_KEY,
      powder: recipeTextKey('powderName'),
      limits: start!,
      maximum: maximum!,
    }[at];
  }
  if ('stepId' in at) return (at.of === 'depth' ? depthKey : chargePlaceKey)(at.stepId);
  if (at.of === 'value') return pointKey(at.pointId, 'value');
  return powderKey(at.pointId, at.of === 'powder' ? 'charge' : 'publishedMaxCharge');
}

/** Where a published maximum was entered: in the plan's own limits, or at the test point of its powder. */
export function maximumKey({ steps }: PowderPlan, maximum: DevelopmentQuantity): string {
  const ofPoints = steps
    .filter(saysOwnCharges)
    .flatMap((step) =>
      step.testPoints.filter((point) => pointPowder(step, point).publishedMaxCharge === maximum),
    );
  return ofPoints[0] ? powderKey(ofPoints[0].id, 'publishedMaxCharge') : LIMIT_FIELDS.at(-1)!.key;
}

/** The way of the keyboard's "next": through the recipe, and from point to point down a ladder. */
export const keysInOrder = ({ steps }: PlanEditorState): string[] => [
  ...[TITLE, ...RECIPE_FIELDS, SOURCE, ...LIMIT_FIELDS].map(({ key }) => key),
  ...steps.flatMap((step) => [
    ...(mayBeLadder(step) ? progressionFields(step).map(({ key }) => key) : []),
    ...step.testPoints.flatMap(({ id }, i) => [
      pointKey(id, 'value'),
      ...(saysOwnCharges(step)
        ? Object.values(powderFields(step, id, i + 1)).flatMap((fields) => fields.map(({ key }) => key))
        : []),
    ]),
    chargePlaceKey(step.id),
    ...(depthMeasure({ steps }, step) ? [depthKey(step.id)] : []),
  ]),
];
