import { expect, test } from 'vitest';
import type { DevelopmentStep, FiringOrder } from '../records/plan-types';
import { ladder } from '../testing/plan-fixture';
import { firedIn, firingOrderOf, inFiringOrder, orderNotice } from './firing-order';

const charges = (firingOrder: FiringOrder, ...values: string[]) => ladder(values, { firingOrder });
const depths = (firingOrder: FiringOrder, ...values: string[]) =>
  ladder(values, { firingOrder, variable: 'coal_mm' });
const primers = (firingOrder: FiringOrder, ...values: string[]) =>
  ladder(values, { firingOrder, variable: 'primer' });
const valuesOf = ({ testPoints }: DevelopmentStep) => testPoints.map(({ value }) => value).join(' ');

test.each<[step: DevelopmentStep, order: FiringOrder, values: string]>([
  [charges('ascending', '42', '42.5', '41', '41.5'), 'ascending', '41 41.5 42 42.5'],
  [charges('round_robin', '42.5', '42', '41.5'), 'round_robin', '41.5 42 42.5'],
  [charges('descending', '41', '42', '41.5'), 'descending', '42 41.5 41'],
  [charges('custom', '42', '41', '43'), 'custom', '42 41 43'],
  [depths('ascending', '71.0', '70.8', '70.6'), 'descending', '71.0 70.8 70.6'],
  [depths('ascending', '71.0', '70.6', '70.8'), 'custom', '71.0 70.6 70.8'],
  [depths('descending', '70.6', '70.8', '71.0'), 'descending', '71.0 70.8 70.6'],
  [depths('round_robin', '71.0', '70.8'), 'round_robin', '71.0 70.8'],
  [primers('ascending', 'Large 210', 'Large 200'), 'ascending', 'Large 210 Large 200'],
])('a plan saves its points as they are fired, and calls that so: %#', (step, order, values) => {
  const saved = inFiringOrder(step);
  expect([saved.firingOrder, valuesOf(saved)]).toEqual([order, values]);
  expect(firingOrderOf(saved.testPoints, saved.firingOrder)).toBe(order);
  expect(saved.testPoints.map((point) => point.order)).toEqual(step.testPoints.map((_, i) => i));
  expect(inFiringOrder(saved)).toBe(saved);
});

test('whoever chooses an order sees the points in it, and each keeps its own notes', () => {
  const step = depths('descending', '71.0', '70.8');
  const [first, second] = step.testPoints;
  const named = {
    ...step,
    testPoints: [
      { ...first!, label: 'Point 1', notes: 'Jam' },
      { ...second!, label: 'Best so far' },
    ],
  };
  const { testPoints } = firedIn(named, 'ascending');
  expect(testPoints.map(({ value, label, notes }) => [value, label, notes])).toEqual([
    ['70.8', 'Best so far', ''],
    ['71.0', 'Point 2', 'Jam'],
  ]);
});

test.each<[step: DevelopmentStep, told: string]>([
  [charges('ascending', '42', '42.5', '41'), 'but 42 gr, 42.5 gr, 41 gr. '],
  [charges('descending', '42.5', '42'), 'but 42.5 gr, 42 gr. '],
  [charges('randomized', '41', '42'), 'but all mixed. '],
  [primers('randomized', 'Large 210', 'Large 200'), 'FIRE IN THIS ORDER'],
  [charges('round_robin', '41', '42'), ''],
  [charges('randomized', '41'), ''],
  [depths('descending', '71.0', '70.8'), ''],
])(
  'whoever loads charges that are not worked up, or rounds that are to be mixed, is told first: %#',
  (step, told) => {
    if (told) expect(orderNotice(step)).toContain(told);
    else expect(orderNotice(step)).toBe('');
  },
);
