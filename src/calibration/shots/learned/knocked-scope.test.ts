import { expect, test } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import { createShooter } from '../../testing/outing';
import { learnedMisses } from './learned-miss';
import { leastToDial } from './told-miss';

/** A competitor who had hit everywhere. */
function createCompetitor() {
  const shooter = createShooter({ trueBcG7: 0.3, conditions: { windSpeedKmh: 0 } });
  for (const distanceM of [100, 400, 600, 800])
    shooter.enterResult(shooter.fire(distanceM), { shotCount: '5' });
  const document = () => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  });
  return {
    shoot: (distanceM: number, lowMoa: number) =>
      shooter.enterResult(shooter.fire(distanceM), { shotCount: '1' }, lowMoa),
    /** How many clicks more than calculated the page has her dial up. */
    addedAt(distanceM: number) {
      const { solution } = shooter.calculate(distanceM);
      const miss = learnedMisses(document(), solution).find(({ turret }) => turret === 'elevation');
      const isToDial = miss?.neededClicks && !miss.isUnconfirmed;
      return isToDial ? leastToDial(miss.neededClicks, miss.side) - solution.elevationClicks : 0;
    },
  };
}

test.each([-3, 2, 3])(
  'a single shot at each of three distances, all %i MOA low, changes the clicks for every distance',
  (lowMoa) => {
    const { shoot, addedAt } = createCompetitor();
    for (const distanceM of [400, 600]) shoot(distanceM, lowMoa);
    expect(addedAt(500)).toBe(0);
    shoot(800, lowMoa);
    for (const distanceM of [300, 500, 700]) {
      expect(Math.abs(addedAt(distanceM) - 4 * lowMoa), `at ${distanceM} m`).toBeLessThanOrEqual(2);
    }
  },
);
