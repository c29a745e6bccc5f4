import { expect, test } from 'vitest';
import { placesAmong, untimedRounds } from './same-rounds';

const MORNING = 'December 26, 2026 at 9:13 AM';
const SPEEDS = [2611.4, 2598.7, 2605.2, 2620.9, 2602.3];
const fired = (speeds: readonly number[], date = MORNING, from = 0) =>
  speeds.map((v0Fps, i) => ({ date, time: `9:1${from + i}:07 AM`, v0Fps }));
/** As the device tells them in metres per second. */
const metric = SPEEDS.map((fps) => Number((fps * 0.3048).toFixed(1)) / 0.3048);

test.each([
  ['in metres per second', fired(metric), [0, 1, 2, 3, 4]],
  ['in whole feet', fired(SPEEDS.map(Math.round)), [0, 1, 2, 3, 4]],
  ['as the last part, and others after it', fired([...SPEEDS.slice(3), 2608], MORNING, 3), [3, 4, null]],
  ['backwards', fired(SPEEDS).reverse(), [4, 3, 2, 1, 0]],
  ['of a file that a spreadsheet has saved', fired(SPEEDS, '26.12.2026 09:13'), [0, 1, 2, 3, 4]],
  [
    'at the same times, written otherwise',
    fired(SPEEDS).map((round) => ({ ...round, time: `0${round.time.replace(' AM', '')}` })),
    [0, 1, 2, 3, 4],
  ],
  ['without their times, in metres per second', untimedRounds(metric.slice(1, 4)), [1, 2, 3]],
  ['within a longer list without times', untimedRounds([2590, ...SPEEDS]), [null, 0, 1, 2, 3, 4]],
  ['of another day', fired(SPEEDS, 'December 27, 2026 at 9:13 AM'), [null, null, null, null, null]],
  [
    'of another day without their times',
    untimedRounds(SPEEDS).map((round) => ({ ...round, date: '2026-12-27' })),
    [null, null, null, null, null],
  ],
  ['that only begin alike', untimedRounds([2611.4, 2598.7, 2612]), [null, null, null]],
  ['by one alone, where the next file goes on', fired([SPEEDS[4]!, 2608], MORNING, 4), [4, null]],
  [
    'except where a clock that began anew gives the same times to others',
    fired([2640, 2650, 2605.2, 2660, 2655]),
    [null, null, null, null, null],
  ],
  ['one by one', untimedRounds([2598.7]), [null]],
])('knows the rounds again %s', (_, rounds, places) => {
  expect(placesAmong(fired(SPEEDS), rounds)).toEqual(places);
});
