/*
 * Checks which temperature a chronograph session ends up with once its load is edited. A small
 * document is normalized, its load changed, and the result handed over together with the load as
 * it stood before.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../document/normalize';
import { withWarmthAtShots } from './measured-warmth';

const TIMES = { createdAt: '2026-05-01T12:00:00.000Z', updatedAt: '2026-05-01T12:00:00.000Z' };

// The load says 20 before the edit. Saving a new name must not overrule a noted 2 but fills in a
// missing one, while 4 differs from 20 and so counts as entered.
test.each<[what: string, facts: object, change: object, atC: number]>([
  ['stays as it was measured when its load is renamed', { temperatureC: 2 }, { name: 'Winter' }, 2],
  ['comes from the load where nobody noted it', {}, { name: 'Winter' }, 20],
  ['is corrected at the load', { temperatureC: 2 }, { muzzleVelocityTemperatureC: 4 }, 4],
])('how warm it was for some shots %s', (_, facts, change, atC) => {
  const load = { id: 'l', rifleId: 'r', name: 'Match', muzzleVelocityFps: 2700, ...TIMES };
  const session = { id: 's', loadId: 'l', source: 'manual', meanFps: 2697, facts, ...TIMES };
  const document = normalizeData({
    rifles: [{ id: 'r', name: 'Tikka', ...TIMES }],
    loads: [{ ...load, muzzleVelocityTemperatureC: 20 }],
    chronographSessions: [session],
  });
  const loads = document.loads.map((each) => ({ ...each, ...change }));
  const [shots] = withWarmthAtShots({ ...document, loads }, document.loads[0]!).chronographSessions;
  expect(shots).toMatchObject({ facts: { temperatureC: atC } });
});
