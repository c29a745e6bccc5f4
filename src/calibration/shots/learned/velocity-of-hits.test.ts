/*
 * Checks that hits at several distances reveal the velocity a load really flies with, although its
 * record says 2700 fps. doubtAfter computes the impacts from the real velocity, enters them and
 * returns the text of the doubt, from which fittedFps reads the number. Too little evidence, or
 * groups that contradict each other, must name no velocity.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../../../ballistics/angles';
import type { Environment } from '../../../ballistics/environment/environment';
import { exampleLoad } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import { sidedTextOf } from '../../../ui/form/sides';
import { createShooter, impactCm } from '../../testing/outing';
import { unmeasuredText, velocityDoubt } from './velocity-doubt';
import { withVelocityOfHits } from './velocity-of-hits';

/** Groups of a load that is faster or slower than its record says, with what its doubt tells after the last one. */
function doubtAfter(fps: number, distancesM: readonly number[], strayCm = 0): string {
  const conditions: Partial<Environment> = { windSpeedKmh: 20, windFromClock: 12, shotAngleDeg: -25 };
  const shooter = createShooter({ conditions });
  // What a level wind does there tells of no velocity.
  shooter.enterResult(shooter.fire(800), { impactVertical: '-30' });
  // The shooter holds this same object, so the later shots are level and calm. Only such results
  // count towards the velocity.
  Object.assign(conditions, { windSpeedKmh: 0, shotAngleDeg: 0 });
  shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
  const shots = distancesM.map((distanceM, index) => {
    const shot = shooter.fire(distanceM);
    const { actualInitialDial: dial, snapshot } = shot;
    const dialRad = dial.elevationClicks * clickRadians(dial);
    const flown = { ...exampleLoad, muzzleVelocityFps: fps };
    // The angle was dialled for the recorded velocity but is flown with the real one. The stray
    // shifts the first group alone, so no single velocity fits them all.
    const cm = impactCm(dialRad, flown, snapshot.environment) + (index === 0 ? strayCm : 0);
    shooter.enterResult(shot, { impactVertical: sidedTextOf(cm.toFixed(1)), shotCount: '3' });
    return shot;
  });
  const document = {
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  };
  const last = shots.at(-1)!;
  const doubt = withVelocityOfHits(document, last.snapshot.calculation, velocityDoubt(document, last.id));
  return unmeasuredText(doubt!);
}

/**
 * Without that sentence this is NaN, which is not less than 6, so the test below fails.
 */
const fittedFps = (text: string) => Number(/Your hits fit about (\d+) fps\./.exec(text)?.[1]);

test.each([2600, 2640, 2800])('groups of a load that flies with %d fps ask for that velocity', (fps) => {
  expect(Math.abs(fittedFps(doubtAfter(fps, [600, 750, 900])) - fps)).toBeLessThan(6);
});

test.each<[string, ...Parameters<typeof doubtAfter>]>([
  ['hits so near that many velocities explain them', 2550, [300]],
  ['hits that no one velocity explains', 2600, [600, 750, 900], 60],
])('no velocity is named for %s', (_, ...given) => {
  // The velocity must still be asked about, only without a number from the hits.
  expect(doubtAfter(...given)).toMatch(/^Is 2700 fps right\? (?!.*Your hits)/);
});
