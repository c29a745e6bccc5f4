import { expect, test } from 'vitest';
import { createDefaultData } from '../document/defaults';
import { spreadFps } from '../records/velocity/session-figures';
import { otherFiguresLines } from './left-out';

const { settings } = createDefaultData();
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

test('one round has no spread, whatever its record keeps', () => {
  expect(spreadFps(0, { acceptedVelocitiesFps: [2700] })).toBeNull();
  expect(spreadFps(0, { acceptedVelocitiesFps: [2700, 2700] })).toBe(0);
});
