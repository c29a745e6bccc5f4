import { expect, test } from 'vitest';
import { changesSinceSeen, type SeenClicks } from './seen-clicks';

const METRIC = { distanceUnit: 'm', velocityUnit: 'fps' } as const;

const clicks = (calculatedAt: string, change: Partial<SeenClicks> = {}): SeenClicks => ({
  calculatedAt,
  rifleId: 'r1',
  rifleName: 'Match 308',
  loadId: 'l1',
  loadName: '175 match',
  values: {
    muzzleVelocityFps: 2650,
    bcG7: 0.243,
    zeroDistanceM: 200,
    sightHeightMm: 50,
    clickUnit: 'moa',
    clickValue: 0.25,
  },
  shotAngleDeg: 0,
  ...change,
});
const { values } = clicks('');
const OLD = { rifleId: 'r2', rifleName: 'Old', loadId: 'l2', loadName: '180 RN' };

const told = (seen: SeenClicks[], now: SeenClicks) =>
  changesSinceSeen(seen, now, METRIC).map(({ input, was, now: is, isOfOther }) =>
    `${isOfOther ? 'its ' : ''}${input} ${was} > ${is}`.replaceAll('\u00a0', ' '),
  );

test.each<[string, Partial<SeenClicks>, string[]]>([
  ['nothing', {}, []],
  ['less than anybody sees', { values: { ...values, muzzleVelocityFps: 2650.3 } }, []],
  ['the zero', { values: { ...values, zeroDistanceM: 100 } }, ['zero distance 200 m > 100 m']],
  ['the turret', { values: { ...values, clickUnit: 'mil', clickValue: 0.1 } }, ['click 0.25 MOA > 0.1 MIL']],
  [
    'the load and the angle',
    { loadId: 'l3', loadName: '168 match', shotAngleDeg: 25 },
    ['load 175 match > 168 match', 'shot angle 0° > 25°'],
  ],
])('since the last clicks: %s', (_, change, expected) => {
  expect(told([clicks('1')], clicks('2', change))).toEqual(expected);
  // Once these have been seen themselves, they are still compared with those before.
  expect(told([clicks('2', change), clicks('1')], clicks('2', change))).toEqual(expected);
  expect(told([], clicks('2', change))).toEqual([]);
});

test('another record of the same name is told, with what of it moves the clicks', () => {
  const twin = clicks('3', { loadId: 'l2', values: { ...values, muzzleVelocityFps: 2550 } });
  const expected = ['load 175 match > 175 match', 'its muzzle velocity 2650 fps > 2550 fps'];
  expect(told([clicks('2')], twin)).toEqual(expected);
  // Also where both were in use before.
  expect(told([clicks('2'), { ...twin, calculatedAt: '1' }], twin)).toEqual(expected);
  expect(told([clicks('2')], clicks('3', { rifleId: 'r2' }))).toEqual(['rifle Match 308 > Match 308']);
});

test('a rifle that comes back is compared with what it was when it was last in use', () => {
  const changed = clicks('3', { values: { ...values, zeroDistanceM: 100, bcG7: 0.25 } });
  expect(told([clicks('2', OLD), clicks('1')], changed)).toEqual([
    'rifle Old > Match 308',
    'its zero distance 200 m > 100 m',
    'load 180 RN > 175 match',
    'its G7 BC 0.243 > 0.250',
  ]);
});
