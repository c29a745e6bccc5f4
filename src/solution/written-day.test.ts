/*
 * Checks what can be said of a shot when only a span of days is known: a zero that changed within
 * it is left open, and the earliest day that fits the shooter's words is picked. Both tests add to
 * copies of one document.
 */
import { expect, test } from 'vitest';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import { dayAmong, factsOfDays } from './written-day';

const { rifle, load, ledger, calculate } = createShooter();
const { solution } = calculate(400);
const held: LocalData = {
  ...createDefaultData(),
  ...{
    rifles: [{ ...rifle, zeroDistanceM: 100 }],
    loads: [load],
    calibration: ledger,
    lastSolution: solution,
  },
};

test.each([
  ['2022-01-01', '2022-12-31', ''],
  ['2022-01-01', '2022-03-31', '100'],
  ['2022-06-01', '2022-06-30', '200'],
])(
  'a rifle that was zeroed at 200 m for a summer leaves the zero from %s to %s as %j',
  (from, until, value) => {
    const zeroedAt = (zeroDistanceM: number, month: string) => ({
      ...{ rifleId: rifle.id, loadId: load.id, zeroDistanceM, isNew: true },
      at: `2022-${month}-10T10:00:00.000Z`,
    });
    // It is 100 m from 10 January, 200 m from 10 May and 100 m again from 10 September. Both ends
    // of the year give 100, so only the days of change between them leave it open.
    const zeroings = [{ ...zeroedAt(100, '09'), replaced: [zeroedAt(100, '01'), zeroedAt(200, '05')] }];
    const facts = factsOfDays({ ...held, zeroings }, solution, [from, until], {});
    expect(facts.find(({ key }) => key === 'zero')?.value).toBe(value);
  },
);

test('a hit from a box is of a day on which that was filled, whatever else came along from a shot that is recorded again', () => {
  const box = { id: 'may', loadId: load.id, loadedAt: '2022-05-07', lot: 'May', powderChargeGrains: 39 };
  const document = { ...held, reloadBatches: [box] as never };
  const said = { recipe: 'may', click: '¼ MOA' };
  // 1 January would also come back if no day fitted, so 7 May shows a real match.
  expect(dayAmong(document, solution, ['2022-01-01', '2022-12-31'], said)).toBe('2022-05-07');
});
