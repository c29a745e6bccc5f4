/*
 * Plays through seeded random seasons and checks that the words told about a miss never contradict
 * the clicks told with it. `season` fires six groups, enters where each would have hit by a
 * slightly different load, and returns the elevation misses learned at four distances in one last
 * air. The test reads the side and the fired clicks back out of each text and compares them with
 * what is asked for.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../../../ballistics/angles';
import type { Environment } from '../../../ballistics/environment/environment';
import { createDefaultData } from '../../../document/defaults';
import { isNearlyAt } from '../../../shared/near';
import { seededRandom } from '../../../testing/seeded-random';
import { sidedTextOf } from '../../../ui/form/sides';
import { createShooter, impactCm } from '../../testing/outing';
import { learnedText } from '../result-texts';
import { learnedMisses } from './learned-miss';
import { leastToDial } from './told-miss';

/** Groups of a season in ever other air, with luck, a velocity that is a little off, and powder that the cold slows down. */
function season(seed: number) {
  // All chance comes from this one generator, so the order of the draws belongs to each season:
  // one more draw in between changes everything after it.
  const random = seededRandom(seed);
  const between = (least: number, most: number) => least + random() * (most - least);
  const conditions: Partial<Environment> = {};
  const shooter = createShooter({ conditions });
  const [fasterFps, perDegreeFps] = [between(-30, 30), between(0, 2.5)];
  // Writes into the object that `createShooter` was given, since a new object would not reach the
  // shooter.
  const changeAir = () =>
    Object.assign(conditions, {
      temperatureC: between(-10, 35),
      pressureHpa: between(880, 1020),
      windSpeedKmh: random() < 0.5 ? 0 : between(5, 25),
      windFromClock: random() < 0.5 ? 3 : 9,
    });
  for (let group = 0; group < 6; group += 1) {
    changeAir();
    const shot = shooter.fire([200, 400, 600, 800][Math.floor(random() * 4)]!);
    const { actualInitialDial: dial, snapshot } = shot;
    // With 10 fps more than recorded and 2 fps per degree, a group at 5 °C leaves at 10 + 2 * (5 -
    // 15), so 10 fps slower than its record.
    const faster = fasterFps + perDegreeFps * (snapshot.environment.temperatureC - 15);
    const load = { ...shooter.load, muzzleVelocityFps: shooter.load.muzzleVelocityFps + faster };
    // At most 0.1 mrad either way, which is 2 cm at 200 m and 8 cm at 800 m.
    const luckRad = between(-1, 1) * 1e-4;
    const cm = impactCm(dial.elevationClicks * clickRadians(dial) + luckRad, load, snapshot.environment);
    shooter.enterResult(shot, { impactVertical: sidedTextOf(cm.toFixed(1)), shotCount: '5' });
  }
  changeAir();
  const document = {
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  };
  return [200, 400, 600, 800].flatMap((distanceM) => {
    const { solution } = shooter.calculate(distanceM);
    return learnedMisses(document, solution).flatMap((miss) =>
      miss.turret === 'elevation' ? { solution, miss } : [],
    );
  });
}

test('no group that hit low is told as the reason for clicks that are no more than it was fired with, nor one that hit high for more', () => {
  const told = Array.from({ length: 60 }, (_, seed) => season(seed + 1)).flat();
  // Without this, seasons that teach nothing would let the loop below pass unchecked.
  expect(told.length).toBeGreaterThan(50);
  for (const { solution, miss } of told) {
    const text = learnedText(miss);
    const [, fired = '', side] = /, (\d+) UP hit .* (low|high) at/.exec(text) ?? [];
    if (!side) continue;
    if (!miss.neededClicks) {
      expect(miss.side, text).toBe(side);
      continue;
    }
    const asked = leastToDial(miss.neededClicks, miss.side);
    const isHere = isNearlyAt(miss.shot.target.distanceM, solution.distanceM);
    // Clicks of different distances can't be compared, so a group shot elsewhere is measured
    // against those calculated for here. Fired here with 40 UP and low, 42 asked for gives 2 and
    // the sign 1; an equal number gives 0 and fails for either side.
    const more = asked - (isHere ? Number(fired) : solution.elevationClicks);
    expect(Math.sign(more), `${solution.elevationClicks} UP calculated, ${asked} asked for. ${text}`).toBe(
      side === 'low' ? 1 : -1,
    );
  }
});
