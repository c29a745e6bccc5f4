/*
 * Enters results with one shooter and asks isCheckedByGroup again after each step; every step
 * builds on the same ledger, so their order matters.
 */
import { expect, test } from 'vitest';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import { isCheckedByGroup } from './checked-by-group';

test('a group checks the clicks for such air, about as far as it was shot', () => {
  const conditions = { temperatureC: 20 };
  const shooter = createShooter({ conditions });
  const isChecked = (distanceM: number) => {
    const { solution, load } = shooter.calculate(distanceM);
    return isCheckedByGroup({ ...createDefaultData(), loads: [load], calibration: shooter.ledger }, solution);
  };
  shooter.enterResult(shooter.fire(300), { shotCount: '1' });
  expect(isChecked(300)).toBe(false);
  shooter.enterResult(shooter.fire(300), { shotCount: '3' });
  // The distance has only a lower bound: a group at 300 m also covers 200 m, but not 600 m.
  expect([200, 300, 350, 600].map(isChecked)).toEqual([true, true, true, false]);
  // 30 degrees now lie between this air and the group’s.
  conditions.temperatureC = -10;
  expect(isChecked(300)).toBe(false);
});
