import { expect, test } from 'vitest';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { flightNotices } from './flight-notices';

test.each<[string, { mach: number; muzzleVelocityFps?: number; elevationRadSigned?: number }, string[]]>([
  ['a fast bullet', { mach: 1.4 }, []],
  ['one that has slowed down', { mach: 0.85 }, ['slow bullet']],
  ['one that has long been slower than sound', { mach: 0.7 }, ['slow bullet']],
  ['a quiet load', { mach: 0.9, muzzleVelocityFps: 1050 }, []],
  [
    'feet that were typed as metres',
    { mach: 0.78, elevationRadSigned: 0.0465 },
    ['slow bullet', 'too many clicks'],
  ],
])('%s: %j', (_, { muzzleVelocityFps = 2700, ...flight }, doubts) => {
  const solution = {
    elevationRadSigned: 0.01,
    elevationClicks: 640,
    ...flight,
    inputs: { muzzleVelocityFps },
  };
  const notices = flightNotices(solution as BallisticSolution);
  expect(notices.map(({ aloud }) => aloud.doubt)).toEqual(doubts);
});
