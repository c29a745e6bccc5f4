import { isSameContent } from '../../shared/same-content';
import { isSamePowder } from '../model/plans/published-limits';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { contentOf } from './editing-state';
import {
  BRANCH,
  LIMIT_FIELDS,
  type PlanField,
  pointFields,
  REASON,
  RECIPE_FIELDS,
  ruleField,
  SOURCE,
  stepFields,
  TEMPLATE,
  TITLE,
} from './fields';
import { ruleInputsOf } from './rule-inputs';
import { findStep } from './steps';

const LOAD_FIELDS: readonly PlanField[] = [...RECIPE_FIELDS, SOURCE, ...LIMIT_FIELDS];

const fieldsOfPoints = ({ steps }: PlanEditorState) =>
  steps.flatMap((step) => step.testPoints.map(({ id }, i) => pointFields(step, id, i + 1)));

const allFields = (state: PlanEditorState): PlanField[] => [
  ...[TITLE, ...LOAD_FIELDS, REASON, BRANCH, TEMPLATE],
  ...state.steps.flatMap(({ id, analysisRule }) => [
    ...Object.values(stepFields(id)),
    ...ruleInputsOf(analysisRule.strategy).map((input) => ruleField(id, input)),
  ]),
  ...fieldsOfPoints(state).flatMap((fields) => Object.values(fields)),
];

/** What a save depends on. */
const entered = (state: PlanEditorState) => [contentOf(state), [...state.unappliedInputKeys].sort()];

/**
 * What was typed over one revision, typed over a newer one: what another phone changed elsewhere stays. Null where more
 * than texts was changed, or where a text could mean something else by now, as a charge does beside another powder.
 */
export function typedAgain(
  revision: PlanEditorState,
  typed: PlanEditorState,
  newer: PlanEditorState,
): PlanEditorState | null {
  const changed = allFields(revision).filter(({ load }) => load(typed) !== load(revision));
  const enterInto = (state: PlanEditorState) =>
    changed.reduce((next, { load, edit }) => edit(load(typed))(next), state);
  const isAsBefore = ({ load }: PlanField) => load(newer) === load(revision);
  const conditions = [
    () => isSameContent(entered(enterInto(revision)), entered(typed)),
    () => !revision.fixedRecipe.powderName.trim() || isSamePowder(revision.fixedRecipe, newer.fixedRecipe),
    () => changed.every((field) => !LOAD_FIELDS.includes(field) || isAsBefore(field)),
    () => fieldsOfPoints(revision).every(({ unit }) => isAsBefore(unit)),
    () =>
      revision.steps.every(({ id, variable, customVariable }) => {
        const step = findStep(newer, id);
        return step?.variable === variable && step.customVariable === customVariable;
      }),
  ];
  return conditions.every((holds) => holds()) ? enterInto(newer) : null;
}
