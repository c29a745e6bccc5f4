import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { sidedTextOf } from '../../ui/form/sides';
import { createShooter } from '../testing/outing';
import { fireSolution } from './entry/fire';
import { learnedMisses } from './learned/learned-miss';
import { zeroOfLoad } from './zero/zero-of-load';

// At 100 m, a click of a quarter is 0.73 cm.
test.each([
  ['a turret that moves 4 % less than it says', 80, 0, 55.9, 0, false],
  ['the same at a corner of its box', 80, 80, 55.9, 55.9, false],
  ['the same where its load is high, nearer than the zero', 80, 0, 60.5, 0, false, 200],
  ['a scope that was set by guess and hits', 80, 0, 0, 0, true],
  ['the same, not yet at the centre', 80, 0, 29, 0, true],
  ['a load that goes low', 0, 0, -4, 0, true],
])(
  '%s: a dial of %d up and %d right with a hit %d cm high and %d cm right is told as a miss: %s',
  (_, up, right, highCm, rightCm, isMiss, zeroDistanceM = 100) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    shooter.rifle = { ...shooter.rifle, zeroDistanceM };
    shootAt100(shooter, up, right, highCm, rightCm);
    expect(isMissTold(shooter)).toBe(isMiss);
  },
);

test('whoever dials what an earlier group has asked for, and goes beside by as much, has zeroed the scope since', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  shootAt100(shooter, 0, 0, -20, 0);
  expect(isMissTold(shooter)).toBe(true);
  shootAt100(shooter, 28, 0, 20, 0);
  expect(isMissTold(shooter)).toBe(false);
});

type Shooter = ReturnType<typeof createShooter>;

function shootAt100(shooter: Shooter, up: number, right: number, highCm: number, rightCm: number): void {
  const { solution, ...pair } = shooter.calculate(100);
  const dial = { elevationDial: `${up}`, windDial: `${right}` };
  const fired = { ...pair, ...dial, solution, staleReasons: [], currentTargetId: 'QNT-000000000000' };
  shooter.take(fireSolution(shooter.ledger, { ...fired, usedAt: shooter.now() }));
  shooter.enterResult(shooter.ledger.shotEvents.at(-1)!, {
    impactVertical: sidedTextOf(`${highCm}`),
    impactHorizontal: sidedTextOf(`${rightCm}`),
  });
}

function isMissTold(shooter: Shooter): boolean {
  const document: LocalData = {
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  };
  const { solution } = shooter.calculate(100);
  return zeroOfLoad(document, solution)?.state === 'misses' || learnedMisses(document, solution).length > 0;
}
