import { expect, test } from 'vitest';
import { RADIANS_PER_MOA } from '../../../ballistics/angles';
import type { SeenMiss } from './causes-of-miss';
import { reckonedMiss } from './reckoned-miss';

const seen = (distanceM: number, askedMoa: number, lowMoa: number, shotCount: number): SeenMiss => ({
  ...{ distanceM, askedRad: askedMoa * RADIANS_PER_MOA, missedRad: lowMoa * RADIANS_PER_MOA, shotCount },
  scatterRad: (0.43 / Math.sqrt(shotCount)) * RADIANS_PER_MOA,
  ...{ liftRad: 0, warmerC: 0, formerDialRad: 0 },
});

test('single shots from a former zero outweigh no group of now', () => {
  const here = seen(300, 4.6, 0.1, 5);
  const now = { isSure: true, groups: [seen(700, 19.2, 0.3, 5), here] };
  const pulled = [seen(100, 0, 7, 2), seen(700, 19.2, 2.4, 1), seen(80, 0, 3.1, 2)];
  const { likelyRads } = reckonedMiss([now, { isSure: false, groups: pulled }], here);
  for (const rad of likelyRads) expect(Math.abs(rad) / RADIANS_PER_MOA).toBeLessThan(0.5);
});
