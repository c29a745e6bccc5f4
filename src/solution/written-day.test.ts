import { expect, test } from 'vitest';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import { factsOfDays } from './written-day';

test.each([
  ['2022-01-01', '2022-12-31', ''],
  ['2022-01-01', '2022-03-31', '100'],
  ['2022-06-01', '2022-06-30', '200'],
])(
  'a rifle that was zeroed at 200 m for a summer leaves the zero from %s to %s as %j',
  (from, until, value) => {
    const { rifle, load, ledger, calculate } = createShooter();
    const { solution } = calculate(400);
    const zeroedAt = (zeroDistanceM: number, month: string) => ({
      ...{ rifleId: rifle.id, loadId: load.id, zeroDistanceM, isNew: true },
      at: `2022-${month}-10T10:00:00.000Z`,
    });
    const document: LocalData = {
      ...createDefaultData(),
      ...{
        rifles: [{ ...rifle, zeroDistanceM: 100 }],
        loads: [load],
        calibration: ledger,
        lastSolution: solution,
      },
      zeroings: [{ ...zeroedAt(100, '09'), replaced: [zeroedAt(100, '01'), zeroedAt(200, '05')] }],
    };
    const facts = factsOfDays(document, solution, [from, until], {});
    expect(facts.find(({ key }) => key === 'zero')?.value).toBe(value);
  },
);
