/*
 * Checks that a wind which may blow level or follow the slope is not mistaken for a scope that is
 * off or a wrong velocity. afterGroup fires one group on a steep slope with the clicks for either
 * wind, enters a miss measured in shares of the level wind, and hands back the ledger, document
 * and notice for the tests to question. The two tests between its users build their own shooter
 * and change the shared conditions from slope to level between shots, so the order of those lines
 * matters.
 */
import { expect, test } from 'vitest';
import { clickRadians, RADIANS_PER_MOA } from '../../../ballistics/angles';
import { levelWindClicks } from '../../../ballistics/slope-wind';
import { createDefaultData } from '../../../document/defaults';
import { sidedTextOf } from '../../../ui/form/sides';
import { predictedElevationMoa } from '../../profiles/predicted-elevation';
import { createShooter } from '../../testing/outing';
import { fireSolution } from '../entry/fire';
import { zeroOfLoad } from '../zero/zero-of-load';
import { contradictedResult, learnedMisses, quietMiss } from './learned-miss';
import { repeatedMiss } from './repeated-miss';
import { velocityDoubt } from './velocity-doubt';

/**
 * A group in a tail wind at a slope, with the clicks for one that follows it, or for a level one; and how far it missed, in times of
 * what a level wind makes.
 */
function afterGroup(distanceM: number, dialled: 'slope' | 'level', missed = 0) {
  const conditions = { shotAngleDeg: -40, windSpeedKmh: 40, windFromClock: 6 };
  const shooter = createShooter({ conditions });
  // A group at 200 m is thus shot at the zero, where a miss could be put down to the scope, and
  // one at 400 m beyond it, where it could be put down to the velocity.
  shooter.rifle = { ...shooter.rifle, zeroDistanceM: 200 };
  const { solution, ...pair } = shooter.calculate(distanceM);
  // Rounding to whole clicks leaves up to half a click between the dial and the solution.
  const onSlope = Math.round(solution.elevationRadSigned / clickRadians(solution.inputs));
  const elevationClicks = dialled === 'slope' ? onSlope : levelWindClicks(solution)!;
  const shot = { ...pair, solution, staleReasons: [], currentTargetId: 'QNT-000000000000' };
  const { ledger } = shooter.take(
    fireSolution(shooter.ledger, {
      ...shot,
      elevationDial: `${elevationClicks}`,
      windDial: '0',
      usedAt: shooter.now(),
    }),
  );
  const fired = ledger.shotEvents[0]!;
  // An angle times the distance in centimetres: with 0.0002 rad at 400 m and missed = 1 that is 8
  // cm, on the side away from the sign of levelWindRad. Zero means a hit, whichever clicks were
  // dialled.
  const highCm = -missed * solution.levelWindRad! * distanceM * 100;
  const { notice } = shooter.enterResult(fired, { impactVertical: sidedTextOf(highCm) });
  const document = {
    ...createDefaultData(),
    rifles: [shooter.rifle],
    loads: [shooter.load],
    calibration: shooter.ledger,
  };
  return {
    shooter,
    solution,
    document,
    fired,
    message: notice!.message,
  };
}

test.each([
  [200, 'slope'],
  [200, 'level'],
  [400, 'slope'],
  [400, 'level'],
] as const)(
  'whoever hits at %i m with the clicks for a %s wind has nothing to correct',
  (distanceM, dialled) => {
    const { shooter, solution, document, fired, message } = afterGroup(distanceM, dialled);
    expect(message).not.toContain('To zero the scope');
    // A load with no zero on record passes too; what must not happen is a zero that misses.
    expect(zeroOfLoad(document, solution)?.state).not.toBe('misses');
    expect(velocityDoubt(document, fired.id)).toBeNull();
    expect(repeatedMiss(shooter.ledger, solution, shooter.load)).toBeNull();
    const { observedCorrection } = shooter.ledger.dopeObservations[0]!;
    const predicted = predictedElevationMoa(shooter.rifle, shooter.load, fired, 'profile');
    const click = clickRadians(solution.inputs) / RADIANS_PER_MOA;
    // The observed correction and the prediction may differ by the rounding of the dial, but not
    // by a whole click.
    expect(Math.abs(observedCorrection!.elevation.moa - predicted)).toBeLessThan(click);
  },
);

test('what a level wind may have done contradicts no group that was shot in calm air', () => {
  const conditions = { shotAngleDeg: -20, windSpeedKmh: 21.6, windFromClock: 0.5 };
  const shooter = createShooter({ conditions });
  shooter.enterResult(shooter.fire(880), { impactVertical: '-45', shotCount: '3' });
  // The shooter was given this very object, so changing it puts the next shot on level ground in
  // calm air.
  Object.assign(conditions, { shotAngleDeg: 0, windSpeedKmh: 0 });
  const shot = shooter.fire(800);
  shooter.enterResult(shot, { impactVertical: '-40', shotCount: '3' });
  const document = {
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  };
  // Both groups are low by nearly the same angle, 45 cm at 880 m being 0.51 mrad and 40 cm at 800
  // m 0.50 mrad, so the calm one has nothing against it.
  expect(contradictedResult(document, shot.snapshot.calculation)).toBeNull();
});

test('a group that missed by just what a level wind does tells so, and is no reason for other clicks', () => {
  const conditions = { shotAngleDeg: 35, windSpeedKmh: 25, windFromClock: 6 };
  const shooter = createShooter({ conditions });
  const document = () => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  });
  const onSlope = shooter.fire(500);
  const { calculation } = onSlope.snapshot;
  // The miss is made from the solution itself, so it matches the level wind exactly, but for the
  // rounding of the text.
  const impactVertical = sidedTextOf(-calculation.levelWindRad! * 500 * 100);
  shooter.enterResult(onSlope, { impactVertical, impactHorizontal: '0', shotCount: '3' });
  const quiet = quietMiss(document(), calculation);
  expect(quiet?.isForLevelWind).toBe(true);
  expect(quiet?.why).toBe(
    `That agrees with ${levelWindClicks(calculation)}\u00a0UP, the clicks for level wind: it blew level there. If it does so now, dial those for level wind.`,
  );
  Object.assign(conditions, { shotAngleDeg: 0, windSpeedKmh: 0 });
  const level = shooter.fire(600);
  shooter.enterResult(level, { impactVertical: '-25', impactHorizontal: '0', shotCount: '3' });
  // The question is still about the slope, yet just the calm group is listed: the one on the slope
  // is explained by its wind and must not count as a second miss.
  expect(learnedMisses(document(), calculation).map(({ shot }) => shot.id)).toEqual([level.id]);
});

// One share of the level wind is explained by a wind that blew level. With two, one share is left
// over that no such wind accounts for, and that is put down to the velocity.
test.each([
  [200, 1, undefined],
  [400, 1, undefined],
  [400, 2, 'high'],
] as const)(
  'at %i m, a miss by %i times what a level wind makes tells of a velocity that hits %s',
  (distanceM, missed, side) => {
    const { shooter, solution, document, fired, message } = afterGroup(distanceM, 'slope', missed);
    expect(message).not.toContain('To zero the scope');
    // Undefined stands for no repeated miss at all, since the side of null is asked for with a
    // question mark.
    expect(repeatedMiss(shooter.ledger, solution, shooter.load)?.side).toBe(side);
    expect(velocityDoubt(document, fired.id)?.side).toBe(side);
  },
);
