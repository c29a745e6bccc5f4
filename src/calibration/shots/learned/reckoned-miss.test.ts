/*
 * Hands reckonedMiss made-up groups, those since the last zeroing apart from those before it, and
 * checks how far the older ones hold back or pull the correction for one distance.
 */
import { expect, test } from 'vitest';
import { RADIANS_PER_MOA } from '../../../ballistics/angles';
import type { SeenMiss } from './causes-of-miss';
import { reckonedMiss } from './reckoned-miss';

/**
 * Angles are given in MOA, a positive lowMoa being a low hit. The scatter shrinks with the root of
 * the shot count: 0.43 for one shot, about 0.19 for five.
 */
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

test('one group since the scope was zeroed moves no clicks against several from before, until another one agrees', () => {
  const before = {
    isSure: true,
    groups: [seen(800, 24, 0, 5), seen(600, 15.6, 0.1, 5), seen(400, 8, 0.1, 5)],
  };
  const askedMoa = (...groups: SeenMiss[]) =>
    reckonedMiss([{ isSure: true, groups }, before], seen(500, 11.6, 0, 5)).likelyRads[0]! / RADIANS_PER_MOA;
  const high = seen(850, 26.4, -2.6, 5);
  expect(askedMoa(high)).toBeCloseTo(0);
  // Alone, the 2.6 MOA high group moves nothing; with a second one 2.5 high, more than 2 MOA come
  // off.
  expect(askedMoa(seen(700, 19.6, -2.5, 5), high)).toBeLessThan(-2);
});
