/*
 * Checks that a session's mean reads the same among its figures, in its load and in its words,
 * using rounds whose exact mean and its tenth round to different tenths of a metre per second.
 */
import { expect, test } from 'vitest';
import { createDefaultSettings } from '../../document/settings';
import { sessionFigures } from '../names/session-words';
import { figuresInFull, meanForLoad, toldVelocity } from './session-figures';

/** Their mean is 826.547 m/s, and 2711.8 fps, which are 826.6 m/s. */
const rounds = [2711.7, 2711.8, 2711.8];
const session = { acceptedVelocitiesFps: rounds, meanFps: 2711.8 };

test.each([
  ['mps', '826.5 m/s (2711.8 fps)'],
  ['fps', '2711.8 fps'],
] as const)(
  'a session’s mean reads alike in %s wherever it is told, also in its load',
  (velocityUnit, told) => {
    const units = { ...createDefaultSettings(), velocityUnit };
    for (const fps of [figuresInFull(session).mean, meanForLoad(session)]) {
      expect(toldVelocity(fps!, units).replaceAll('\u00a0', ' ')).toBe(told);
    }
    const [, mean = ''] = sessionFigures(session as never, units);
    expect(told).toContain(mean.replace('mean ', '').replaceAll('\u00a0', ' '));
  },
);

test('a load gets no more decimals of a mean than that takes, and a corrected mean as it stands', () => {
  // The exact mean 2700.333 and its tenth 2700.3 both come to 823.1 m/s, so the shorter one is
  // enough.
  expect(meanForLoad({ acceptedVelocitiesFps: [2700, 2700, 2701], meanFps: 2700.3 })).toBe(2700.3);
  // 2650 is not the tenth of these rounds' mean, 2711.8, so the record's own figure wins over the
  // rounds.
  expect(meanForLoad({ ...session, meanFps: 2650 })).toBe(2650);
  expect(meanForLoad({})).toBeNull();
});
