/*
 * Calculates whole solutions and checks which of their warnings solutionNotices shows as due and
 * which it leaves to the basis. Each row changes the environment and the zero, while the load
 * stays unverified.
 */
import { expect, test } from 'vitest';
import { createDefaultEnvironment } from '../ballistics/environment/environment';
import { calculateBallistics } from '../ballistics/firing-solution';
import { exampleLoad, exampleRifle } from '../ballistics/testing/firing-solution-examples';
import { solutionNotices } from './solution-basis';

const ZERO = /^Zero used current atmosphere/;
const JUMP = /^Aerodynamic jump/;
const UNVERIFIED = /not yet marked as DOPE verified/;
const FAR = /^Long-range solution requires confirmation/;

// A wind from nine o'clock counts in full: 40 km/h × 0.024 is 0.96 MOA of jump. With the target at
// its own 600 m zero, the bullet has hardly fallen beyond that zero, so the unverified velocity
// stays in the basis.
test.each([
  ['a hunter’s shot', { targetDistanceM: 200 }, 100, []],
  ['a head wind', { targetDistanceM: 200, windSpeedKmh: 40 }, 100, []],
  ['a strong crosswind', { targetDistanceM: 200, windSpeedKmh: 40, windFromClock: 9 }, 100, [JUMP]],
  ['a far zero', { targetDistanceM: 600 }, 600, [ZERO]],
  ['a far target', { targetDistanceM: 800 }, 100, [UNVERIFIED]],
  // What isn't known to be harmless always stands in sight.
  ['one beyond all', { targetDistanceM: 1600 }, 100, [/transonic|Mach|subsonic/i, FAR, UNVERIFIED]],
])('for %s, only what may move the hit stands in sight', (_, change, zeroDistanceM, due) => {
  const environment = { ...createDefaultEnvironment(), ...change };
  const rifle = { ...exampleRifle, zeroDistanceM };
  const solution = calculateBallistics(rifle, { ...exampleLoad, verified: false }, environment);
  const notices = solutionNotices(solution);
  expect(notices.due.map(({ warning }) => warning)).toEqual(due.map((text) => expect.stringMatching(text)));
  // Each warning must land in exactly one of the two lists.
  expect(notices.basis.length + notices.due.length).toBe(solution.warnings.length);
});
