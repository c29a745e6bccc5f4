/*
 * Plays whole outings with two loads that share one rifle and scope, and checks what the shooter
 * is told to dial afterwards. Groups go into the ledger, words on the zero go into the zeroings,
 * and both flow through learnedMisses and the corrections beside the clicks into a signed dial for
 * each turret. Events are told apart by their times, so the order of the calls in a test is the
 * story that it tells. Many expectations allow one click, because dials are whole clicks and each
 * may have been rounded.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Environment } from '../ballistics/environment/environment';
import { exampleLoad } from '../ballistics/testing/firing-solution-examples';
import { fireSolution } from '../calibration/shots/entry/fire';
import { learnedMisses } from '../calibration/shots/learned/learned-miss';
import { withMissStanding, withWordOnZero } from '../calibration/shots/zero/word-on-zero';
import { zeroText } from '../calibration/shots/zero/zero-texts';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import { nowIso } from '../shared/times';
import { sidedTextOf } from '../ui/form/sides';
import { correctionsOf, dialByResults, largeClicks, signed } from './beside-clicks';

type Load = typeof exampleLoad;

const MATCH: Load = { ...exampleLoad, verified: false, bcG7: 0.316, muzzleVelocityFps: 2723.1 };
/**
 * A lower coefficient and a higher velocity give it another flight than the match load, so what
 * one load shows can’t simply be copied to the other.
 */
const HUNTING: Load = {
  ...MATCH,
  id: 'load-2',
  name: 'Hunting load',
  bcG7: 0.194,
  muzzleVelocityFps: 2854.3,
};
/**
 * One click is 1 cm at 100 m and grows with the distance: 3 cm at 300 m, 5 cm at 500 m. The
 * centimetres and clicks in the tests below follow from that.
 */
const TENTHS = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;

// Only Date is faked. Each test starts at the same moment, and real timers go on working.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T08:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/** Somebody with two loads for one rifle, and a scope that clicks in tenths of a milliradian. */
function withOneScope(conditions: Partial<Environment> = {}) {
  // Every call moves the clock on by a minute, so that no two events that ask for the time share
  // one.
  const now = () => {
    vi.setSystemTime(Date.now() + 60_000);
    return nowIso();
  };
  const calm = { windSpeedKmh: 0, temperatureC: 12, pressureHpa: 1015 };
  const shooter = createShooter({ now, conditions: { ...calm, ...conditions } });
  shooter.rifle = { ...shooter.rifle, ...TENTHS };
  // Kept out here because the document is built anew for each question; what was said of the zero
  // would be lost otherwise.
  let { zeroings } = createDefaultData();
  const document = (): LocalData => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [MATCH, HUNTING], calibration: shooter.ledger, zeroings },
  });
  // The load stays chosen on the shooter afterwards, so each helper that needs a load goes through
  // here first.
  const solve = (load: Load, distanceM: number) => {
    shooter.load = load;
    return shooter.calculate(distanceM);
  };
  return {
    shoot(load: Load, distanceM: number, dialledUp: number, highCm: number, rightCm = 0, shotCount = 5) {
      const fired = { ...solve(load, distanceM), staleReasons: [], currentTargetId: 'QNT-000000000000' };
      const dial = { elevationDial: `${dialledUp}`, windDial: '0', usedAt: now() };
      shooter.take(fireSolution(shooter.ledger, { ...fired, ...dial }));
      // Impacts are given as signed centimetres, high and right being positive, and turned into
      // the text that a form would hold.
      const impactVertical = sidedTextOf(`${highCm}`);
      const impactHorizontal = sidedTextOf(`${rightCm}`);
      const hit = { impactVertical, impactHorizontal, shotCount: `${shotCount}` };
      shooter.enterResult(shooter.ledger.shotEvents.at(-1)!, hit);
    },
    /** Turns the scope by the clicks that the load asks for at the zero, and says so. */
    zeroWith(load: Load) {
      // The clock moves before and after, so that the word on the zero lies clearly between the
      // groups around it.
      now();
      ({ zeroings } = withWordOnZero(document(), solve(load, 100).solution, true));
      now();
    },
    /** Says that the scope is as it was when this load missed there. */
    leave(load: Load) {
      ({ zeroings } = withMissStanding(document(), solve(load, 100).solution));
      now();
    },
    told: (load: Load) => zeroText(document(), solve(load, 100).solution),
    /** What the page has her dial, up and right being positive. */
    dialled(load: Load, distanceM: number) {
      const { solution } = solve(load, distanceM);
      const misses = learnedMisses(document(), solution);
      const corrections = correctionsOf(document(), solution);
      // A miss that the results tell decides the dial of its turret; without one, the solution’s
      // clicks with their corrections stand.
      const on = (turret: 'elevation' | 'wind') =>
        signed(dialByResults(turret, misses) ?? largeClicks(turret, solution, corrections));
      return { up: on('elevation'), right: on('wind') };
    },
  };
}

/**
 * Groups here are fired with the wind turret at 0. Impacts are in centimetres.
 */
type Group = readonly [distanceM: number, dialledUp: number, highCm: number, rightCm?: number];

const DISTANCES = [200, 300, 400, 500, 600, 800];

// The match load first hits at 100 m and settles at 300 m. Then the scope is turned for the
// hunting load and later back, and what was learned must move along by just those clicks.
test('what groups had shown of a load goes on to count once the scope was turned for another one, and back', () => {
  const { shoot, zeroWith, dialled } = withOneScope();
  const upEverywhere = () => DISTANCES.map((distanceM) => dialled(MATCH, distanceM).up);
  shoot(MATCH, 100, 0, 0);
  shoot(MATCH, 300, 13, -6);
  shoot(MATCH, 300, 15, -0.5);
  const before = upEverywhere();
  /** Of a click that has just been rounded up, nothing may be left. */
  const expectTurned = (clicks: number) => {
    // Compares every distance with its dial before the turning, including those at which nothing
    // was fired.
    for (const [index, up] of upEverywhere().entries())
      expect(Math.abs(up - clicks - before[index]!), `at ${DISTANCES[index]} m`).toBeLessThanOrEqual(1);
  };
  // Both groups ask for the same dial: 13 clicks and 6 cm low make 13 + 2 = 15, and 15 clicks and
  // 0.5 cm low need no further click.
  expect(dialled(MATCH, 300).up).toBe(15);
  shoot(HUNTING, 100, 0, -4, 3);
  zeroWith(HUNTING);
  // The hunting load went 4 cm low at 100 m, so the scope was turned up by 4 clicks, and the match
  // load needs 15 - 4 = 11.
  expect(dialled(MATCH, 300).up).toBe(11);
  expectTurned(-4);
  zeroWith(MATCH);
  expect(dialled(MATCH, 300).up).toBe(15);
  expectTurned(0);
});

test.each<[what: string, groups: readonly Group[], farM: number]>([
  ['at one distance', [[300, 14, -4]], 300],
  [
    'at two',
    [
      [300, 14, -2.5],
      [500, 32, -9],
    ],
    800,
  ],
])(
  'what a load missed by farther away %s, and not at the zero, outlasts a knock and the next zero',
  (_, groups, farM) => {
    const { shoot, zeroWith, dialled } = withOneScope();
    // 0.4 cm is less than half a click at 100 m, so there is nothing to dial for it.
    shoot(MATCH, 100, 0, -0.4);
    // Taken before the groups farther away, this is the dial without what they teach. The dial
    // after the new zero must stay above it.
    const calculated = dialled(MATCH, farM).up;
    for (const group of groups) shoot(MATCH, ...group);
    const shown = dialled(MATCH, farM).up;
    // Just over one click high, which zeroWith then has turned out of the scope.
    shoot(MATCH, 100, 0, 1.2);
    zeroWith(MATCH);
    const since = dialled(MATCH, farM).up;
    expect(since).toBeGreaterThan(calculated);
    // Part of it may have been that zero’s.
    expect(Math.abs(since - shown)).toBeLessThanOrEqual(1);
  },
);

test.each([
  ['hit, as they did before the scope was knocked', 0, 0],
  ['went low, as the first ones after it', 4, 4],
])(
  'groups between a hit and a miss at the zero count for the zero that they fit: they %s',
  (_, lowClicks) => {
    const { shoot, leave, dialled } = withOneScope();
    shoot(MATCH, 100, 0, 0);
    // All dials are read before the first of these groups is fired, so that none is altered by the
    // one before it.
    const places = [400, 500, 650, 700].map((distanceM) => ({ distanceM, up: dialled(MATCH, distanceM).up }));
    // The same angle at each distance: 4 clicks low are 16 cm at 400 m and 20 cm at 500 m.
    for (const { distanceM, up } of places) shoot(MATCH, distanceM, up, (-lowClicks * distanceM) / 100);
    shoot(MATCH, 100, 0, -4);
    // The scope isn’t turned, so the 4 clicks missing at the zero have to be dialled everywhere.
    // In the first case they come on top of the hits, in the second the groups had shown them
    // already and they must not be added twice.
    leave(MATCH);
    for (const { distanceM, up } of places)
      expect(Math.abs(dialled(MATCH, distanceM).up - up - 4), `at ${distanceM} m`).toBeLessThanOrEqual(1);
  },
);

test('what a load did before the scope was zeroed with it counts without the clicks that the scope was turned by', () => {
  const { shoot, zeroWith, dialled } = withOneScope({ temperatureC: 8, pressureHpa: 900 });
  shoot(MATCH, 100, 0, 0);
  shoot(HUNTING, 300, 13, -19, 9, 3);
  // 19 cm at 300 m are a little over 6 clicks: 13 + 6 = 19. Turning the scope up by 4 clicks for
  // the same load then leaves 15.
  expect(dialled(HUNTING, 300).up).toBe(19);
  shoot(HUNTING, 100, 0, -4, 3);
  zeroWith(HUNTING);
  expect(dialled(HUNTING, 300).up).toBe(15);
});

test.each<[what: string, moved: readonly Group[]]>([
  ['turned', []],
  ['mounted anew and turned', [[100, 0, 8]]],
])('however often a scope is %s for one load, the other one goes on to hit as far beside it', (_, moved) => {
  const { shoot, zeroWith, dialled } = withOneScope();
  shoot(MATCH, 100, 0, 0);
  // 3.5 cm low at 100 m is dialled as 4 whole clicks, while 20 clicks hit at 300 m. Both must hold
  // however the scope is turned for the other load.
  shoot(HUNTING, 100, 0, -3.5);
  shoot(HUNTING, 300, 20, 0);
  for (const group of moved) shoot(MATCH, ...group);
  // Four rounds, so that a small error in taking over each turning would add up and show.
  for (let times = 0; times < 4; times += 1) {
    for (const highCm of [1, 1.5]) shoot(MATCH, 100, 0, highCm);
    zeroWith(MATCH);
    expect(dialled(HUNTING, 100).up).toBe(4);
    expect(Math.abs(dialled(HUNTING, 300).up - 20)).toBeLessThanOrEqual(1);
  }
});

test.each<[what: string, groups: readonly Group[]]>([
  ['at the zero', [[100, 0, 0]]],
  [
    'everywhere',
    [
      [100, 0, 0],
      [300, 13, -6],
      [300, 15, -0.5],
    ],
  ],
])(
  'a scope that comes loose after its load had hit %s is off on both turrets, at every distance',
  (_, groups) => {
    const { shoot, dialled } = withOneScope();
    for (const [distanceM, up, highCm] of groups) shoot(MATCH, distanceM, up, highCm);
    const { up } = dialled(MATCH, 300);
    // At 300 m, 27 cm high are 9 clicks and 42 cm to the right are 14, which is what the next dial
    // must take back.
    shoot(MATCH, 300, up, 27, 42, 3);
    expect(dialled(MATCH, 300)).toEqual({ up: up - 9, right: -14 });
    // A breeze that nobody felt may have done a click of it.
    const atZero = dialled(MATCH, 100);
    expect(Math.abs(atZero.right + 14)).toBeLessThanOrEqual(1);
    expect(Math.abs(atZero.up + 9)).toBeLessThanOrEqual(1);
  },
);

test('no group from farther away takes back what a load was seen to miss by at the zero itself', () => {
  const { shoot, leave, dialled } = withOneScope();
  // About one click high, twice. As the scope is left so, the dial at the zero is -1.
  for (const highCm of [1, 1.2]) shoot(MATCH, 100, 0, highCm);
  leave(MATCH);
  // Fired with 7 clicks at 200 m, where a click is 2 cm, these go from half a click to two clicks
  // low. They may raise the dial there but not at 100 m.
  for (const lowCm of [1, 1, 3, 4, 4]) shoot(MATCH, 200, 7, -lowCm);
  expect(dialled(MATCH, 200).up).toBeGreaterThan(7);
  expect(dialled(MATCH, 100).up).toBe(-1);
});

// The told text blames a change since a hit only if there was one. 8 cm to the left that were
// there before the zeroing are nothing new; after a group without them, they are. Likewise, 13
// clicks hit at 300 m, while 15 clicks that went 6 cm low were no hit.
test.each<[what: string, mayBeKnocked: boolean, before: readonly Group[], last: Group]>([
  ['beside as far as before it was zeroed', false, [[100, 0, -12, -8]], [100, 0, 0.5, -8]],
  ['beside after it was zeroed', true, [[100, 0, -12]], [100, 0, 0.5, -8]],
  ['high after a miss farther away', false, [[300, 15, -6]], [100, 0, 4]],
  ['high after a hit farther away', true, [[300, 13, 0]], [100, 0, 4]],
])('a load that goes %s at the zero had hit before: %s', (_, mayBeKnocked, before, last) => {
  const { shoot, zeroWith, told } = withOneScope();
  for (const [distanceM, up, highCm, rightCm] of before) {
    shoot(MATCH, distanceM, up, highCm, rightCm, 3);
    // Only a group at 100 m is followed by zeroing; those farther away leave the scope as it was.
    if (distanceM === 100) zeroWith(MATCH);
  }
  const [distanceM, up, highCm, rightCm] = last;
  shoot(MATCH, distanceM, up, highCm, rightCm, 5);
  expect(/It had hit before/.test(told(MATCH))).toBe(mayBeKnocked);
});

// Loose screws are suspected when the first group after the zeroing is off, or when the scope has
// been off three times. One hit in between is enough to clear the second miss, but not the third.
test.each<[what: string, isLoose: boolean, next: readonly Group[]]>([
  ['hits', false, [[100, 0, 0]]],
  ['is off at once', true, [[100, 0, -6, 5]]],
  [
    'is off after it had hit',
    false,
    [
      [100, 0, 0],
      [100, 0, -6, 5],
    ],
  ],
  [
    'is off for the third time',
    true,
    [
      [100, 0, 0],
      [100, 0, -6, 5],
      [100, 0, 0],
      [100, 0, 7],
    ],
  ],
])('a scope that was knocked, was zeroed and %s has loose screws: %s', (_, isLoose, next) => {
  const { shoot, zeroWith, told } = withOneScope();
  const shootAndZero = ([distanceM, up, highCm, rightCm]: Group) => {
    // Zeroing waits until the next group is about to be fired, so the last miss is still standing
    // when the text is checked.
    if (/had hit before/.test(told(MATCH))) zeroWith(MATCH);
    shoot(MATCH, distanceM, up, highCm, rightCm, 3);
  };
  // Each story begins with a hit and then a knock of 9 cm up and 14 cm to the right.
  for (const group of [[100, 0, 0], [100, 0, 9, 14], ...next] as const) shootAndZero(group);
  expect(/check the screws/.test(told(MATCH))).toBe(isLoose);
  // The screws belong to the scope, so the load that was never fired is told the same.
  expect(/check the screws/.test(told(HUNTING))).toBe(isLoose);
});

test('a large group since a zeroing is heard beside those from a zero at which its load was never seen to hit', () => {
  const { shoot, zeroWith, dialled } = withOneScope({ temperatureC: 22, pressureHpa: 1003 });
  // Dials what the page says at that moment, so each group is fired with what the earlier ones
  // have taught.
  const atDialled = (distanceM: number, highCm: number, shotCount: number) =>
    shoot(MATCH, distanceM, dialled(MATCH, distanceM).up, highCm, 0, shotCount);
  // About two and a half clicks high both times, so this load has no hit at the zero to be
  // measured against.
  for (const highCm of [2.5, 2.6]) atDialled(100, highCm, 5);
  // The scope was knocked.
  atDialled(400, -35, 3);
  // 14 cm at 200 m are 7 clicks, and the 35 cm at 400 m were nearly 9: both groups are low by a
  // similar angle.
  atDialled(200, -14, 5);
  zeroWith(MATCH);
  const { up } = dialled(MATCH, 700);
  // By 12 clicks.
  atDialled(700, -87, 8);
  // More than 8 of the 12 clicks must be taken over, so the older groups may soften what the new
  // one says but not outweigh it.
  expect(dialled(MATCH, 700).up - up).toBeGreaterThan(8);
});
