import { expect, test } from 'vitest';
import { judgeField } from '../../ui/form/fields';
import { charge, createReadyPlan, ladder } from '../model/testing/plan-fixture';
import { editingStateOf } from './editing-state';
import { measuredFields } from './fields';

const powders = ladder(['N 150', 'N 140'], { variable: 'powder' });
const withPowder = (typed: Record<string, string>) => {
  const limits = { charge: '43', publishedMaxCharge: '44', ...typed };
  const [own, { value, ...other }] = powders.testPoints as [
    (typeof powders.testPoints)[0],
    (typeof powders.testPoints)[0],
  ];
  const entered = Object.fromEntries(Object.entries(limits).map(([member, text]) => [member, charge(text)]));
  const powder = {
    name: 'N 140',
    charge: null,
    publishedStartCharge: null,
    publishedMaxCharge: null,
    ...entered,
  };
  return { ...powders, testPoints: [own, { ...other, value, powder }] };
};

test.each([
  ['nothing', {}, []],
  ['a charge', { charge: '2.95' }, ['Point 2, Powder charge (gr)', '45.5']],
  ['a published start', { publishedStartCharge: '2.6' }, ['Point 2, Published start (gr)', '40.1']],
  ['a published maximum', { publishedMaxCharge: '2.7' }, ['Point 2, Published maximum (gr)', '41.7']],
  ['a subsonic load', { charge: '11' }, []],
])('before a plan is saved, whoever typed grams is asked: %s', (_, typed, expected) => {
  const { plan, revision } = createReadyPlan([withPowder(typed)]);
  const state = editingStateOf(plan, revision);
  const found = measuredFields(state).flatMap((field) => {
    const problem = judgeField(field, field.load(state), state, false);
    return problem ? [field.fullName, problem.instead] : [];
  });
  expect(found).toEqual(expected);
});

test.each([
  ['Use 44 gr here', '“44 gr” is written here, and 42.5 gr is the most that is published. Is it right?'],
  ['Cold barrel, 5 rounds from box 44', undefined],
])('before a ladder is saved, its owner is asked about the note “%s”, which is printed', (notes, asked) => {
  const step = ladder(['41', '41.5']);
  const noted = step.testPoints.map((point, i) => ({ ...point, notes: i === 1 ? notes : '' }));
  const { plan, revision } = createReadyPlan([{ ...step, testPoints: noted }]);
  const state = editingStateOf(plan, revision);
  const found = measuredFields(state).flatMap(
    (field) => judgeField(field, field.load(state), state, false) ?? [],
  );
  expect(found.map(({ message }) => message)).toEqual(asked ? [asked] : []);
});
