/*
 * Checks how a session's rounds are matched against the chronograph's own readings, and what its
 * warning lines then say. Raw, accepted and rejected velocities go through asCorrected and
 * placesLeftOut, and otherFiguresLines turns the result into text under default settings. The text
 * cases compare only the first line, and undefined stands for no line at all.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../document/defaults';
import { spreadFps } from '../records/velocity/session-figures';
import { asCorrected, otherFiguresLines, placesLeftOut } from './left-out';

const { settings } = createDefaultData();
/**
 * Deviations from the mean of 2703 are -3, -1, -2, 0, -3 and 9: their squares add up to 104, and
 * the root of 104 / 5 is 4.6.
 */
const six = [2700, 2702, 2701, 2703, 2700, 2712];

test.each([
  [
    six,
    six.slice(0, 5),
    'ALL 6 ROUNDS: mean 2703 fps, SD 4.6 fps, ES 12 fps. The other figures leave out 2712 fps.',
  ],
  // Of two rounds of one velocity, only one may be missing; what was out of range stands in neither list.
  [
    [2700, 2700],
    [2700],
    'ALL 2 ROUNDS: mean 2700 fps, SD 0 fps, ES 0 fps. The other figures leave out 2700 fps.',
  ],
  [six, six, undefined],
  [
    [...six, 1372.4],
    [...six, 1372.4],
    'PROBABLY MISREAD: 1372.4 fps, far from the other rounds, but the figures count it. WITHOUT IT: mean 2703 fps, SD 4.6 fps, ES 12 fps.',
  ],
  [undefined, six, undefined],
])(
  'says what the rounds of %j amount to where only %j count',
  (rawVelocitiesFps, acceptedVelocitiesFps, text) => {
    expect(otherFiguresLines({ rawVelocitiesFps, acceptedVelocitiesFps }, settings)[0]?.text).toBe(text);
  },
);

// In the second case 845.3 is only 1.6 from 846.9 and 864.9 is 18 away, yet the neighbours 846 and
// 847.1 decide. In the last case no reading is open, so 850 becomes a fifth round.
test.each([
  [[846, 846.9, 847.1, 845.3], [], [846, 846.9, 847.1, 845.3], 'CORRECTED: #2 864.9 → 846.9 fps.'],
  // The last one was left out as well, and is nearer than what was measured.
  [[846, 846.9, 847.1], [], [846, 846.9, 847.1, 845.3], 'CORRECTED: #2 864.9 → 846.9 fps.'],
  [[846, 847.1, 845.3], [866], [846, 866, 847.1, 845.3], 'CORRECTED: #2 864.9 → 866 fps.'],
  [[846, 864.9, 847.1, 845.3, 850], [], [846, 864.9, 847.1, 845.3, 850], undefined],
])('a reading that was corrected to count as in %j, with %j left out, is no other round', (...row) => {
  const [acceptedVelocitiesFps, rejectedVelocitiesFps, rounds, text] = row;
  const velocities = {
    rawVelocitiesFps: [846, 864.9, 847.1, 845.3],
    acceptedVelocitiesFps,
    rejectedVelocitiesFps,
  };
  expect(asCorrected(velocities)).toEqual(rounds);
  expect(placesLeftOut(velocities)).toHaveLength(rounds.length - acceptedVelocitiesFps.length);
  expect(otherFiguresLines(velocities, settings)[0]?.text).toBe(text);
});

test('one round has no spread, whatever its record keeps', () => {
  // The same 0 goes in both times, so the number of counting rounds alone decides between null and
  // 0.
  expect(spreadFps(0, { acceptedVelocitiesFps: [2700] })).toBeNull();
  expect(spreadFps(0, { acceptedVelocitiesFps: [2700, 2700] })).toBe(0);
});
