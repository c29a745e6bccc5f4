import { expect, test } from 'vitest';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import { distanceDoubt } from './distance-doubt';

test.each<[shotAtM: number[], distanceM: number, doubt: string | undefined]>([
  // Feet that were typed as metres, or a zero too many.
  [[], 2500, 'too many clicks'],
  [[250], 2500, 'too many clicks'],
  [[150, 300], 1500, 'other distance'],
  [[300], 30, 'other distance'],
  [[300, 31], 30, undefined],
  // There it is zeroed.
  [[1000], 100, undefined],
  // It flies well so far, and somebody has to be there for the first time.
  [[60], 600, undefined],
  [[300], 1500, undefined],
  [[300], 50, undefined],
  [[], 30, undefined],
])('after shots at %j m, clicks for %d m are doubted as: %s', (shotAtM, distanceM, doubt) => {
  const shooter = createShooter();
  for (const shotM of shotAtM) shooter.fire(shotM);
  const document = { ...createDefaultData(), calibration: shooter.ledger };
  expect(distanceDoubt(document, shooter.calculate(distanceM).solution)?.aloud.doubt).toBe(doubt);
});
