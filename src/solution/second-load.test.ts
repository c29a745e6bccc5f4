/*
 * Tests how several loads on one rifle, and one scope on two rifles, bear on the clicks that a
 * shooter is told to dial. Each test builds a record with recordOf, then shoots, edits the rifle
 * or answers a question, and reads clicks and warnings back from the same document. That document
 * is replaced at each step, so the order of the calls is part of each test. The clock is faked and
 * moves on by a minute with each call of now, which gives the events a definite order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Environment } from '../ballistics/environment/environment';
import { calculateBallistics } from '../ballistics/firing-solution';
import { exampleLoad, exampleRifle } from '../ballistics/testing/firing-solution-examples';
import { fireSolution } from '../calibration/shots/entry/fire';
import { learnedMisses } from '../calibration/shots/learned/learned-miss';
import { withWordOnZero } from '../calibration/shots/zero/word-on-zero';
import { isZeroLost, zeroText } from '../calibration/shots/zero/zero-texts';
import { createShooter } from '../calibration/testing/outing';
import type { Core } from '../core/core';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import type { DialogRequest } from '../platform/dialogs';
import { rifles } from '../records/document-parts';
import type { LoadProfile, RifleProfile } from '../records/record-types';
import { settleRifle } from '../records/rifle/settle-rifle';
import { nowIso } from '../shared/times';
import { METRES_PER_FOOT } from '../shared/units';
import { sidedTextOf } from '../ui/form/sides';
import { correctionsOf, dialByResults, largeClicks, signed } from './beside-clicks';
import { askZeroedWith, zeroWithoutLoad } from './zeroed-with';

/**
 * With 0.1 mil a click moves the hit by 1 cm per 100 m, which makes the heights in these tests
 * easy to turn into clicks.
 */
const TENTHS = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
const RIFLE: RifleProfile = { ...exampleRifle, ...TENTHS, sightHeightMm: 52, twistInches: 7.5 };
/**
 * Velocities are thought of in metres per second and stored in feet: 925 / 0.3048 is about 3035
 * fps.
 */
const OWN: LoadProfile = {
  ...exampleLoad,
  ...{ name: 'Own', verified: false, bcG7: 0.272, muzzleVelocityFps: 925 / METRES_PER_FOOT },
};
/**
 * Keeps the rifleId of OWN, so both loads belong to one rifle; this one leaves the muzzle 30 m/s
 * slower.
 */
const SHOP: LoadProfile = {
  ...OWN,
  ...{ id: 'load-2', name: 'Shop', bcG7: 0.29, muzzleVelocityFps: 895 / METRES_PER_FOOT },
};

/**
 * The component id is the same wherever this is used, so it is one scope that moves between
 * rifles; only the time of mounting differs.
 */
const scopePart = (attachedAt: string) =>
  [{ componentId: 'heron', role: 'scope', attachedAt }] as RifleProfile['componentAttachments'];
const SECOND_RIFLE: RifleProfile = {
  ...{ ...RIFLE, id: 'rifle-2', name: 'Second rifle', scope: 'Heron 5-25' },
  componentAttachments: scopePart('2026-02-01T00:00:00.000Z'),
};
const OF_SECOND_RIFLE: LoadProfile = { ...OWN, id: 'load-3', rifleId: SECOND_RIFLE.id };

// Only Date is faked, so timers and promises run as usual. The fixed start keeps the times the
// same on each run.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T08:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/** Every call is a minute later. */
function now(): string {
  // Moves the faked clock itself, so whatever reads Date afterwards is later, too. The first call
  // in a test gives 08:01.
  vi.setSystemTime(Date.now() + 60_000);
  return nowIso();
}

type Wind = readonly [metresPerSecond: number, fromClock: number];
const CALM: Wind = [0, 12];

/** The record of somebody with these loads for one rifle, and perhaps another rifle. */
function recordOf(loads: readonly LoadProfile[], others: readonly RifleProfile[] = []) {
  const conditions = { temperatureC: 18, pressureHpa: 985, humidityPct: 55 };
  const shooter = createShooter({ now, conditions });
  let document: LocalData = { ...createDefaultData(), rifles: [RIFLE, ...others], loads: [...loads] };
  // Looks the rifle up in the document as it is now, so an edited scope or zero distance counts
  // from the next call on. The load's rifle has to be in the record. Wind comes in metres per
  // second: 5 becomes 18 km/h.
  const solve = (load: LoadProfile, distanceM: number, [metresPerSecond, windFromClock]: Wind = CALM) => {
    const rifle = document.rifles.find(({ id }) => id === load.rifleId)!;
    const air: Environment = {
      ...shooter.calculate(distanceM).solution.inputs.environment,
      ...{ windSpeedKmh: 3.6 * metresPerSecond, windFromClock },
    };
    return { rifle, load, solution: calculateBallistics(rifle, load, air) };
  };
  // Stands in for the dialogs: it presses the button with this label at once. A label that isn't
  // offered presses nothing, and the question stays unanswered.
  const pressing = (answer: string) => ({
    show: ({ buttons }: DialogRequest) => buttons?.find(({ label }) => label === answer)?.onPress?.(),
  });
  return {
    /** Without a height, nobody has entered where it went. */
    shoot(
      load: LoadProfile,
      distanceM: number,
      dialledUp: number,
      highCm?: number,
      shotCount = 5,
      wind = CALM,
    ) {
      const fired = solve(load, distanceM, wind);
      const { windClicks, windDirection } = fired.solution;
      // The shooter works on the document's ledger, and the result goes back into the document
      // below. Without both steps, earlier shots or words on the zero would be lost.
      Object.assign(shooter, { rifle: fired.rifle, load, ledger: document.calibration });
      shooter.take(
        fireSolution(shooter.ledger, {
          ...{ ...fired, staleReasons: [], currentTargetId: 'QNT-000000000000', usedAt: now() },
          ...{
            elevationDial: `${dialledUp}`,
            windDial: `${windDirection === 'LEFT' ? '-' : ''}${windClicks}`,
          },
        }),
      );
      const impactVertical = sidedTextOf(`${highCm}`);
      // A height of 0 is a hit and gets entered; only a missing one leaves the shot without a
      // result.
      if (highCm !== undefined)
        shooter.enterResult(shooter.ledger.shotEvents.at(-1)!, { impactVertical, shotCount: `${shotCount}` });
      document = { ...document, calibration: shooter.ledger };
    },
    add(load: LoadProfile) {
      document = { ...document, loads: [...document.loads, { ...load, createdAt: now() }] };
    },
    say(load: LoadProfile, isNew: boolean) {
      document = withWordOnZero(document, solve(load, 100).solution, isNew);
      now();
    },
    /** Saves the rifle with this, and gives that answer to what is asked. */
    edit(change: Partial<RifleProfile>, answer: string) {
      // The edited rifle has to be the first of the list, which is RIFLE in these records. Its
      // change is laid over the settled rifle once more, and rifles.edited gets the lists from
      // before and after.
      const before = document.rifles;
      const typed = { ...before[0]!, ...change, updatedAt: now() };
      settleRifle(pressing(answer) as Core['platform']['dialogs'], document, typed, (settled) => {
        const [said, ...rest] = settled(document).rifles;
        const after = [{ ...said!, ...change, updatedAt: typed.updatedAt }, ...rest];
        document = { ...document, rifles: rifles.edited!(before, after) as RifleProfile[] };
      });
    },
    /** Calculates, and names the load that the scope is zeroed with where that is asked. */
    calculate(load: LoadProfile, distanceM: number, answer: string): boolean {
      document = { ...document, lastSolution: solve(load, distanceM).solution };
      // Asked before the dialog is answered, since the answer may change the document that this
      // reads. The solution has to be in the document by then.
      const isAsked = zeroWithoutLoad(document) !== '';
      const documents = {
        latest: () => document,
        update(change: (current: LocalData) => LocalData) {
          document = change(document);
        },
      };
      if (isAsked) askZeroedWith({ documents, platform: { dialogs: pressing(answer) } } as unknown as Core);
      return isAsked;
    },
    isLost: (load: LoadProfile) => isZeroLost(document, solve(load, 400).solution),
    told: (load: LoadProfile) => zeroText(document, solve(load, 400).solution),
    /** What the page has its reader dial. */
    up(load: LoadProfile, distanceM: number, wind?: Wind): number {
      const { solution } = solve(load, distanceM, wind);
      // What was learned from results goes first, and the corrected calculation steps in only
      // where there is none. With ?? a result of 0 clicks still counts.
      const byResults = dialByResults('elevation', learnedMisses(document, solution));
      return signed(byResults ?? largeClicks('elevation', solution, correctionsOf(document, solution)));
    },
  };
}

type Shooting = ReturnType<typeof recordOf>;

/** A load that is slower than its record says, and was never shot at the zero. */
function shootFar({ shoot }: Shooting) {
  // Each height is a whole number of clicks, or nearly so: at 610 m a click is 6.1 cm, so 18.3 cm
  // low is 3 clicks; at 1050 m, 73.5 cm is 7.
  shoot(OWN, 610, 36, -18.3, 3, [5, 2]);
  shoot(OWN, 735, 50, -22, 3, [6, 2.5]);
  shoot(OWN, 880, 68, -35.2, 1, [3, 9]);
  shoot(OWN, 1050, 93, -73.5, 2, [5, 9]);
}

const NEAR = [100, 150, 300];
/**
 * The first two repeat the distance and wind of a shot; the last has the same wind from the other
 * side, where nobody has shot.
 */
const FAR: readonly (readonly [distanceM: number, wind: Wind])[] = [
  [610, [5, 2]],
  [1050, [5, 9]],
  [1050, [5, 3]],
];
/**
 * No wind is given, so these are calculated for calm air.
 */
const upNear = ({ up }: Shooting) => NEAR.map((distanceM) => up(OWN, distanceM));
const upFar = ({ up }: Shooting) => FAR.map(([distanceM, wind]) => up(OWN, distanceM, wind));

// The far shots alone leave 0, 1 and 11 clicks nearby. Adding a load afterwards has to keep these
// exactly, while one that was there from the start may move them to 1, 3 and 12.
test('a second load that nobody has shot changes no clicks of the first one, and hardly any where both were there before', () => {
  const alone = recordOf([OWN]);
  shootFar(alone);
  const [near, far] = [upNear(alone), upFar(alone)];
  expect(near).toEqual([0, 1, 11]);
  alone.add(SHOP);
  expect([upNear(alone), upFar(alone), alone.told(OWN)]).toEqual([near, far, '']);

  const both = recordOf([OWN, SHOP]);
  shootFar(both);
  const more = upNear(both).map((clicks, index) => clicks - near[index]!);
  // At the zero itself, in the middle and farther away.
  expect(more).toEqual([1, 2, 1]);
});

test.each([
  ['IT WAS ALWAYS ON', false],
  ['IT IS A NEW ONE', true],
])('a scope that is named after its load was said to hit: %s', (answer, isNew) => {
  const record = recordOf([OWN, SHOP, OF_SECOND_RIFLE], [SECOND_RIFLE]);
  shootFar(record);
  record.say(OWN, false);
  // Taken after the word on the zero and before the scope is changed, as the measure for both
  // answers.
  const known = [upNear(record), upFar(record)];
  record.edit({ scope: 'Heron 5-25', componentAttachments: scopePart(now()) }, answer);
  expect(record.isLost(OWN)).toBe(isNew);
  if (!isNew) expect([upNear(record), upFar(record), record.told(OWN)]).toEqual([...known, '']);
  // The load flies as before, whatever it is aimed with.
  record.say(OWN, true);
  // One click of play at each far distance, since the new word on the zero may shift the rounding.
  for (const [index, clicks] of upFar(record).entries())
    expect(Math.abs(clicks - known[1]![index]!)).toBeLessThanOrEqual(1);
});

test('a scope that was shot on another rifle is in doubt until somebody sees a hit with it here', () => {
  const record = recordOf([OWN, OF_SECOND_RIFLE], [SECOND_RIFLE]);
  record.edit({ scope: 'Heron 5-25', componentAttachments: scopePart(now()) }, 'IT IS A NEW ONE');
  record.say(OWN, true);
  expect(record.isLost(OWN)).toBe(false);
  // No height is given, so the shot counts without a result: having been fired on the other rifle
  // is enough to raise the doubt.
  record.shoot(OF_SECOND_RIFLE, 300, 10);
  const doubt = record.told(OWN);
  expect(doubt).toContain('was shot on Second rifle');
  record.shoot(OWN, 300, 10);
  // Firing at 300 m without a result settles nothing. The next shot has a height of 0 at the zero
  // distance, and that ends the doubt.
  expect([record.told(OWN), record.isLost(OWN)]).toEqual([doubt, true]);
  record.shoot(OWN, 100, 0, 0);
  expect(record.isLost(OWN)).toBe(false);
});

test('whoever zeroes the scope at another distance is asked with which load: the others follow from that', () => {
  const record = recordOf([OWN, SHOP]);
  record.shoot(OWN, 100, 0, 0);
  record.shoot(SHOP, 100, 0, 5);
  // 5 cm high at 100 m is 5 clicks, and down is negative.
  expect(record.up(SHOP, 100)).toBe(-5);
  record.edit({ zeroDistanceM: 200 }, 'IT IS ZEROED THERE');
  expect([OWN, SHOP].map(record.isLost)).toEqual([true, true]);
  // The label is the load's name in capitals. One answer settles the zero for both loads: OWN
  // comes to 0, and SHOP keeps its 5 clicks down.
  expect(record.calculate(SHOP, 200, 'OWN')).toBe(true);
  expect([OWN, SHOP].map((load) => record.up(load, 200))).toEqual([0, -5]);
  expect([OWN, SHOP].map(record.isLost)).toEqual([false, false]);
  // The zero has its load by now, so nothing is asked and SHOP is never pressed.
  expect(record.calculate(OWN, 200, 'SHOP')).toBe(false);
});

test('a load that misses beside the one that the scope is zeroed with has that in its clicks at once', () => {
  const record = recordOf([OWN, SHOP]);
  record.say(OWN, true);
  const calculated = record.up(SHOP, 300);
  record.shoot(SHOP, 100, 0, -3.5);
  expect(record.told(SHOP)).toContain(
    'The scope is zeroed with Own: leave it as it is. Shop needs 4 UP / 0 at 100 m',
  );
  // 3.5 cm low at 100 m is 3.5 clicks. The text rounds that to 4, while the two rounded numbers at
  // 300 m lie 3 apart.
  expect(record.up(SHOP, 300) - calculated).toBe(3);
  // One that had hit there may have been knocked.
  record.shoot(SHOP, 100, 0, 0);
  record.shoot(SHOP, 100, 0, -9);
  expect(record.told(SHOP)).not.toContain('leave it');
});
