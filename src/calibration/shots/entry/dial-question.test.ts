/*
 * Checks when a miss is put down to a forgotten turret, and which dial is then asked about. One
 * simulated shooter fires through fireSolution, saves the results of the earlier shots, and hands
 * the last shot to dialQuestion with a hit that is read but not saved. All helpers share that
 * shooter, so the order of calls is the order of shots in the ledger.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import type { RifleProfile } from '../../../records/record-types';
import { sidedTextOf } from '../../../ui/form/sides';
import { MEASURED } from '../../testing/measured-entries';
import { createShooter } from '../../testing/outing';
import { dialQuestion } from './dial-question';
import { enteredHit } from './entered-hit';
import { fireSolution } from './fire';

// Of a shot that is entered on a later day, nobody knows what came before it.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T08:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/** A shooter with clicks of 1 cm at 100 m, who enters each group but the last. */
function createDialler() {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  shooter.rifle = { ...shooter.rifle, clickUnit: 'mil', clickValue: 0.1 };
  // Built anew on each call, since shots and rifle edits replace what the shooter holds; a
  // document made once would miss them.
  const document = () => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  });
  const fire = (distanceM: number, dial?: number) => {
    const solved = shooter.calculate(distanceM);
    const elevationDial = `${dial ?? solved.solution.elevationClicks}`;
    const fired = { ...solved, staleReasons: [], currentTargetId: 'QNT-000000000000', usedAt: shooter.now() };
    shooter.take(fireSolution(shooter.ledger, { ...fired, elevationDial, windDial: '0' }));
    return shooter.ledger.shotEvents.at(-1)!;
  };
  return {
    fire,
    edit: (change: Partial<RifleProfile>) => {
      shooter.rifle = { ...shooter.rifle, ...change };
    },
    shoot: (distanceM: number, clicksHigh: number) =>
      void shooter.enterResult(fire(distanceM), {
        impactVertical: sidedTextOf((clicksHigh * distanceM) / 100),
        shotCount: '5',
      }),
    /** Which dial is asked about, once a group went so many clicks high. */
    askedAfter(distanceM: number, clicksHigh: number, dial?: number) {
      const shot = fire(distanceM, dial);
      const impactVertical = sidedTextOf((clicksHigh * distanceM) / 100);
      // Read from the entries without being saved, so the ledger still has no result for this shot
      // when the question is asked.
      const hit = enteredHit(shot, { ...MEASURED, impactVertical, shotCount: '3' });
      return dialQuestion(document(), shot, hit)?.confirm;
    },
  };
}

// 300 m asks for 13 UP.
test.each<[told: string, before: readonly (readonly [number, number])[], last: [number, number], string?]>([
  ['as low as the dial was to lift it', [], [300, -13], 'IT STOOD AT 0'],
  ['the same after a hit at the zero', [[100, 0]], [300, -13], 'IT STOOD AT 0'],
  ['a little lower, with a load that drops more', [], [300, -15], 'IT STOOD AT 0'],
  ['half as low', [[100, 0]], [300, -6]],
  ['as low once more, after its shooter has said that the turret was turned', [[300, -13]], [300, -13]],
  ['as high at the zero as the dial before', [[300, 0]], [100, 13], 'IT STOOD AT 13 UP'],
  ['higher', [[300, 0]], [100, 18]],
  ['twice as low as the dial', [[300, 0]], [300, -26], 'IT STOOD AT 13 DOWN'],
  ['a click or two low, with as small a dial', [], [130, -1]],
])('%s', (_, before, last, asked) => {
  // At 300 m, 13 clicks low on a dial of 13 would have needed 26. Had the turret stood at 0, the
  // same group would have needed 13, just what the solution asks for, so 0 is offered. For 26 low
  // the sum is 39, and 13 DOWN brings it back to 13.
  const { shoot, askedAfter } = createDialler();
  for (const [distanceM, clicksHigh] of before) shoot(distanceM, clicksHigh);
  expect(askedAfter(...last)).toBe(asked);
});

test.each([
  [1.3, 0, 'IT STOOD AT 13 UP'],
  [1.2, -1, 'IT STOOD AT 12 UP'],
  [1.3, -12, undefined],
])('recorded as %d UP, and %d clicks high: the turret may read that: %s', (dial, clicksHigh, asked) => {
  // A reading of 1.2 taken as clicks, with a group one click low, needs 2.2; standing at 12 it
  // would have needed 13, as expected. With 1.3 and 12 low the need is 13.3, near enough to 13
  // that the recorded dial explains itself.
  expect(createDialler().askedAfter(300, clicksHigh, dial)).toBe(asked);
});

test('a scope that was just put on may be off by as much as the dial before', () => {
  const { shoot, askedAfter, edit } = createDialler();
  shoot(300, 0);
  // The same two shots without this change ask about 13 UP, so the silence below comes from the
  // remount alone.
  edit({ scope: 'Next scope', remountedAt: '2026-05-01T08:10:00.000Z' });
  expect(askedAfter(100, 13)).toBeUndefined();
});
