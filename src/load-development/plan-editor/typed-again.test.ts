/*
 * Checks that typedAgain carries what was typed over one revision into another state of the plan,
 * and that it gives null where the two cannot be joined. Both sides grow out of the one state
 * `before`, by texts entered into fields or by an added point.
 */
import { expect, test } from 'vitest';
import { createReadyPlan } from '../model/testing/plan-fixture';
import { editingStateOf } from './editing-state';
import { LIMIT_FIELDS, RECIPE_FIELDS, TITLE } from './fields';
import type { PlanField } from './plan-field';
import { pointFields } from './step-fields';
import { addPoint } from './steps';
import { typedAgain } from './typed-again';

const { plan, revision } = createReadyPlan();
const before = editingStateOf(plan, revision);
const [step] = revision.steps as [(typeof revision.steps)[0]];
/**
 * Places count from 1, so place 1 reads testPoints[0].
 */
const value = (place: number) => pointFields(step, step.testPoints[place - 1]!.id, place).value;
const powder = RECIPE_FIELDS.find(({ key }) => key === 'recipe.powderName')!;
const maximum = LIMIT_FIELDS.at(-1)!;
const entered = (...texts: [PlanField, string][]) =>
  texts.reduce((state, [field, text]) => field.enter(text)(state), before);

test('what was typed over an old revision stands beside what another phone has changed', () => {
  const typed = entered([value(1), '40.1'], [TITLE, 'Finer ladder']);
  const theirs = entered([value(2), '40.9'], [maximum, '43.5']);
  const joined = typedAgain(before, typed, theirs)!;
  expect([value(1), value(2), TITLE, maximum].map((field) => field.load(joined))).toEqual([
    ...['40.1', '40.9', 'Finer ladder', '43.5'],
  ]);
});

// In the last row the other side has changed nothing. Null comes from the added point itself:
// entering field texts into `before` cannot bring forth a point, so the contents differ.
test.each([
  ['both have changed one charge', entered([value(1), '40.1']), entered([value(1), '39.9'])],
  ['the charge was typed for another powder', entered([value(1), '40.1']), entered([powder, 'Kestrel'])],
  ['the charges there are for another powder', entered([powder, 'Kestrel']), entered([value(1), '40.1'])],
  ['a test point was added', addPoint(step.id)(before), before],
])('nothing is taken along where %s', (_, typed, theirs) => {
  expect(typedAgain(before, typed, theirs)).toBeNull();
});
