/*
 * Shoots a long, clean record from 100 to 900 m, either with one scope throughout or with a scope
 * that is replaced afterwards, then adds two groups at 600 m that are off by nearly the same
 * angle. After each, the clicks asked for at 400, 600 and 800 m are compared with those from
 * before. A lone group may shift them by one click at most; the second must bring the full change.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import { createShooter } from '../../testing/outing';
import { learnedMisses } from './learned-miss';
import { leastToDial } from './told-miss';

test.each(['the same scope', 'the next scope'])(
  'with %s, one group against many changes no clicks, and a second one like it does',
  (scope) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    const mil = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
    const shoot = (distanceM: number, lowMoa = 0) =>
      shooter.enterResult(shooter.fire(distanceM), { shotCount: '5' }, lowMoa);
    // The document is built anew at each call, so it holds the ledger as it is by then. Where no
    // confirmed miss asks for clicks, this is 0.
    const addedAt = (distanceM: number) => {
      const { rifle, load, ledger: calibration } = shooter;
      const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
      const { solution } = shooter.calculate(distanceM);
      const miss = learnedMisses(document, solution).find(({ isUnconfirmed }) => !isUnconfirmed);
      return miss?.neededClicks ? leastToDial(miss.neededClicks, miss.side) - solution.elevationClicks : 0;
    };
    if (scope === 'the same scope') shooter.rifle = { ...shooter.rifle, ...mil };
    for (const distanceM of [100, 200, 300, 400, 500, 600, 700, 800, 900]) shoot(distanceM);
    if (scope === 'the next scope') {
      const { clickUnit, clickValue, sightHeightMm, componentAttachments } = shooter.rifle;
      const until = shooter.now();
      const former = { clickUnit, clickValue, sightHeightMm, componentAttachments, scope: 'First', until };
      // The old mount ends at the very moment the new one starts, so the nine groups so far belong
      // to the former scope.
      shooter.rifle = {
        ...shooter.rifle,
        ...mil,
        scope: 'Next',
        remountedAt: until,
        formerMounted: [former],
      };
    }
    shoot(100);
    const before = [400, 600, 800].map(addedAt);
    const changes = () => [400, 600, 800].map((distanceM, index) => addedAt(distanceM) - before[index]!);
    shoot(600, -2.3);
    for (const change of changes()) expect(Math.abs(change)).toBeLessThanOrEqual(1);
    // The two groups average 2.35 MOA, about 0.68 mrad, which is 6.8 clicks of 0.1 mil: hence 7
    // fewer, give or take one.
    shoot(600, -2.4);
    for (const change of changes()) expect(Math.abs(change + 7)).toBeLessThanOrEqual(1);
  },
);
