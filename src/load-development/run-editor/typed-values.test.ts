/*
 * Pins down how typed text becomes velocities, statistics and moments. A velocity list stays text
 * throughout: it is converted between the unit of the field and the stored form, read into fps,
 * and stripped of what a save has used, while whatever can't be used is named to the user. The
 * tests of moments depend on the time zone, which they set through TZ.
 */
import { afterEach, expect, test, vi } from 'vitest';
import {
  listShownIn,
  listTypedIn,
  parseVelocityList,
  typedVelocities,
  velocitiesLeft,
  velocityListProblem,
} from '../../chronograph/velocity-lists';
import { readRunTime, shownRunTime } from './run-times';
import { velocityStatistics } from './velocities';

// Takes back the stubbed TZ, so that no test inherits the zone of the one before.
afterEach(() => void vi.unstubAllEnvs());

test.each<[string | null, number[]]>([
  [null, []],
  [' \n ', []],
  ['850;851 849,852', [850, 851, 849, 852]],
  ['850,5', [850, 5]],
  ['850.5\n850, abc', [850.5, 850]],
  ['-3 1e2 Infinity 0x10', [-3, 100]],
])('the velocities in %j', (text, velocities) => {
  // Parsing alone doesn't judge whether a number is plausible: -3 and 100 come through here, while
  // typedVelocities drops 27 and 27125.
  expect(parseVelocityList(text)).toEqual(velocities);
});

test('what can’t be read, and what came after the press on SAVE, stays in the list', () => {
  expect(velocityListProblem('812 8l5 819')).toContain(': 8l5');
  expect(velocitiesLeft('812 8l5 819', '812 8l5 819')).toBe('8l5');
  // The second text is what was saved. It accounts for one 812 only, so the equal one typed later
  // survives, together with the unfinished 81.
  expect(velocitiesLeft('812\n815\n812\n81', '812\n815\n')).toBe('812 81');
});

test.each([
  ['2712,2715, 2709', [2712, 2715, 2709], '', undefined],
  ['2712 2715,5', [2712, 2715.5], '', undefined],
  ['2712 27 27125', [2712], '27 27125', expect.stringContaining(': 27, 27125')],
  ['2,622 2,614, 2,615', [2622, 2614, 2615], '', undefined],
])('no shot is made of what can’t be a velocity: %j', (text, velocities, left, problem) => {
  // A comma has three readings in these rows: it separates 2712,2715, is the decimal point of
  // 2715,5 and groups the thousands of 2,622.
  expect(typedVelocities(text)).toEqual(velocities);
  expect(velocitiesLeft(text, text)).toBe(left);
  expect(velocityListProblem(text)).toEqual(problem);
});

test('a decimal comma is read as one, also in metres per second', () => {
  // Metres per second are divided by 0.3048 and rounded to three decimals: 802.5 gives 2632.874
  // fps.
  expect(typedVelocities(listTypedIn('802,5 804,803,5', 'mps'))).toEqual([2632.874, 2637.795, 2636.155]);
});

test.each([
  ['742 m/s, 748 m/s, 745 m/s', 'fps'],
  ['742 m/s, 748, 745', 'fps'],
  ['742m/s 748m/s 745 mps', 'fps'],
  ['742 m/s\n2454.068 fps 745 m/s', 'fps'],
  ['742 748 745 m/s', 'fps'],
  ['742 m/s, 748, 745', 'mps'],
  ['2434.383 fps, 2454.068, 2444.226', 'mps'],
] as const)('a unit behind some of the velocities holds for their neighbours: %j', (typed, unit) => {
  const list = listTypedIn(typed, unit);
  // Each row writes the same three shots, 742, 748 and 745 m/s, so one expected list serves them
  // all.
  expect(typedVelocities(list)).toEqual([2434.383, 2454.068, 2444.226]);
  expect(velocityListProblem(list)).toBeUndefined();
  expect(velocitiesLeft(list, list)).toBe('');
  // Showing a list and reading it back in the same unit must not shift any velocity.
  expect(typedVelocities(listTypedIn(listShownIn(list, unit), unit))).toEqual(typedVelocities(list));
});

test('only what is no velocity is named and left, whatever its unit', () => {
  const list = '742 m/s, 74 m/s, 8l2, 27 fps';
  expect(velocityListProblem(list)).toMatch(/: 74 m\/s, 8l2, 27$/);
  // With true the list is still being typed, and "748 m" may be on its way to "748 m/s".
  expect(velocityListProblem('742 m/s, 748 m', true)).toBeUndefined();
});

test('a list in metres per second stays one, in whichever unit it is shown and whenever it is saved', () => {
  const typed = listTypedIn('832.5 831 8', 'mps');
  expect(listShownIn(typed, 'mps')).toBe('832.5 831 8');
  // The space at the end has to survive the round trip, or the next number typed would run into
  // this one.
  expect(listShownIn(listTypedIn('832.5 ', 'mps'), 'mps')).toBe('832.5 ');
  expect(listShownIn(typed, 'fps')).toBe('832.5 831 8 m/s');
  expect(listShownIn('790,2 m/s ', 'fps')).toBe('790,2 m/s ');
  expect(listShownIn('790,2 m/s ', 'mps')).toBe('790,2 ');
  // A list typed in another unit than the field's is labelled and not converted, so the user finds
  // the digits they typed.
  expect(listShownIn('2700 2712', 'mps')).toBe('2700 2712 fps');
  expect(typedVelocities(typed)).toEqual([2731.299, 2726.378]);
  expect(velocityListProblem(typed)).toBe('Not a velocity in m/s, and not saved: 8');
  expect(velocityListProblem(typed, true)).toBeUndefined();
  expect(velocitiesLeft(typed, '832.5 831 m/s')).toBe('8 m/s');
  expect(velocitiesLeft(typed, typed)).toBe('8 m/s');
  expect(listTypedIn('', 'mps')).toBe('');
});

test('nobody is told of a number while they type it', () => {
  expect(velocityListProblem('2712 27', true)).toBeUndefined();
  // Only the last number is spared during typing: 27 has another one behind it, so it is finished
  // and gets named.
  expect(velocityListProblem('27 2712', true)).toContain(': 27');
});

test('statistics are rounded to what can be read', () => {
  expect(velocityStatistics([])).toBe('N 0 · AVG - · SD - · ES -');
  expect(velocityStatistics([812.1])).toBe('N 1 · AVG 812.1 · SD - · ES 0');
  // The mean is 812.333 and the squared deviations add up to 0.667. Divided by n - 1 = 2, that
  // gives an SD of 0.577, shown as 0.58.
  expect(velocityStatistics([812, 812, 813])).toBe('N 3 · AVG 812.33 · SD 0.58 · ES 1');
  const metric = { velocityUnit: 'mps' };
  expect(velocityStatistics([], metric)).toBe('N 0 · AVG - · SD - · ES -');
  expect(velocityStatistics([2700], metric)).toBe(
    'N 1 · AVG 823\u00a0m/s · SD - · ES 0\u00a0m/s (2700\u00a0·\u00a0-\u00a0·\u00a00\u00a0fps)',
  );
  // 7.07 fps are 2.155 m/s, shown as 2.2. The bare dots of the pattern stand for separators such
  // as non-breaking spaces.
  expect(velocityStatistics([2700, 2710], metric)).toMatch(
    /SD 2\.2.m\/s · ES 3.m\/s \(2705.·.7\.07.·.10.fps\)$/,
  );
});

test.each([
  ['2026-08-21', '2026-08-21T00:00:00.000Z'],
  ['21.8.2026', '2026-08-21T00:00:00.000Z'],
  [' 2026/8/21 14:30 ', '2026-08-21T18:30:00.000Z'],
  ['2026-08-21 14:30:05', '2026-08-21T18:30:05.000Z'],
  // One evening in New York is midnight in UTC, and no whole day for that.
  ['2026-08-21 20:00', '2026-08-22T00:00:00.001Z'],
  ['2026-02-30', null],
  ['2026-08-21 24:30', null],
  ['8/21/2026', '2026-08-21T00:00:00.000Z'],
  ['26 aug 2006 14:30', '2006-08-26T18:30:00.000Z'],
  ['5/8-06', null],
  ['yesterday', null],
  ['', null],
])('the moment %j', (typed, stored) => {
  // New York is four hours behind UTC in August, so 14:30 typed there is stored as 18:30Z.
  vi.stubEnv('TZ', 'America/New_York');
  expect(readRunTime(typed)).toBe(stored);
});

test('a day is the same day in every zone, a time is one of the phone’s own', () => {
  for (const [zone, time] of [
    ['Pacific/Kiritimati', '2026-08-22 14:00'],
    ['America/Los_Angeles', '2026-08-21 17:00'],
  ]) {
    vi.stubEnv('TZ', zone);
    // Midnight UTC to the millisecond marks a whole day and is shown without a time. The one extra
    // millisecond below makes it a moment, which each zone shows by its own clock.
    expect(shownRunTime('2026-08-21T00:00:00.000Z')).toBe('2026-08-21');
    expect(shownRunTime('2026-08-22T00:00:00.001Z')).toBe(time);
  }
  // Text that is no moment is shown as it stands.
  expect(shownRunTime('last Tuesday')).toBe('last Tuesday');
  expect(shownRunTime(null)).toBe('');
});
