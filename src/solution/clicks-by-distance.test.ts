import { expect, test } from 'vitest';
import { learnedMisses } from '../calibration/shots/learned-miss';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import { dialByResults, signed } from './beside-clicks';

type Shooter = ReturnType<typeof createShooter>;

/** What to dial there, by results or without. */
function dialAt(shooter: Shooter, distanceM: number): number {
  const { solution } = shooter.calculate(distanceM);
  const document = {
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  };
  const byResults = dialByResults('elevation', learnedMisses(document, solution));
  return byResults ? signed(byResults) : solution.elevationClicks;
}

test.each([
  // As by clicks of half the size.
  [
    [0, -6.5, -22.4],
    [0, 12.5, 30],
  ],
  [
    [-0.1, -9, -24],
    [0, 14, 31],
  ],
  // As by a load that is slower than its box says.
  [
    [0, -3.6, -9.9],
    [0, 10.5, 24.5],
  ],
])(
  'after groups %j cm high at 100, 200 and 300 m, each distance is dialled as its own group asks',
  (highCm, asked) => {
    const shooter = createShooter({
      load: { ...createShooter().load, bcG7: 0.263 },
      conditions: { windSpeedKmh: 0, temperatureC: 5, pressureHpa: 1005 },
    });
    shooter.rifle = { ...shooter.rifle, sightHeightMm: 45 };
    for (const [index, cm] of highCm.entries()) {
      const impactVertical = `${cm}` as const;
      shooter.enterResult(shooter.fire(100 * (index + 1)), { impactVertical, shotCount: '5' });
    }
    for (const [index, clicks] of asked.entries())
      expect(Math.abs(dialAt(shooter, 100 * (index + 1)) - clicks)).toBeLessThanOrEqual(1);
    const dials = Array.from({ length: 21 }, (_, index) => dialAt(shooter, 100 + 10 * index));
    expect(dials).toEqual([...dials].sort((one, other) => one - other));
  },
);
