/*
 * Takes a simulated shooter through calibrations, edits, corrections and changes of barrel, and
 * checks which calibrated values still count, which have lapsed and which stand in doubt. The
 * longest test follows the possible sequences of up to three steps after a first calibration and
 * compares the ledger's answers with a plain memory of what was found. Steps change their shooter
 * in place, so each branch works on a copy. The other tests take single rules: temperature,
 * corrected results, a renamed bullet, another scope and a new barrel.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { replacedText } from '../ledger/shot-results';
import { entriesOf } from '../shots/entry/correction';
import { saveShotResult } from '../shots/entry/save-result';
import { createShooter } from '../testing/outing';
import { CALCULATOR_NAMES, type CalculatorKey } from './calculator-values';
import { calibratedBcG7, calibratedValues } from './calibrated-values';

type Shooter = ReturnType<typeof createShooter>;

/** What the shooter remembers of a calibration: what it found, and what rifle and load said that day. */
interface Remembered {
  bcG7: number;
  rifle: RifleProfile;
  load: LoadProfile;
}

interface Month {
  shooter: Shooter;
  /**
   * Oldest first. A revert takes the last one off, and the one before it counts again.
   */
  standing: readonly Remembered[];
  /** Nothing was decided since the last calibration was applied. */
  canRevert: boolean;
  /**
   * The names of the steps taken, shown when a check fails so that the sequence can be repeated.
   */
  story: readonly string[];
}

/** The same month again, to go on in another way. */
function copyOf({ shooter: { rifle, load, ledger, now }, ...month }: Month): Month {
  // Only the shooter needs to be made anew: the lists are replaced at each step and never added to
  // in place, so copies can share them.
  return { ...month, shooter: Object.assign(createShooter({ load, ledger, now }), { rifle }) };
}

/**
 * The rifle is replaced, not altered, because what is remembered of a calibration still points to
 * the rifle of that day.
 */
const editRifle = (change: (rifle: RifleProfile) => Partial<RifleProfile>) => (month: Month) => {
  const { shooter } = month;
  shooter.rifle = { ...shooter.rifle, ...change(shooter.rifle) };
  return month;
};
const editLoad = (change: (load: LoadProfile) => Partial<LoadProfile>) => (month: Month) => {
  const { shooter } = month;
  shooter.load = { ...shooter.load, ...change(shooter.load) };
  return month;
};

/** Each edit made twice is taken back. Null: the step can't be taken now. */
const STEPS: Readonly<Record<string, (month: Month) => Month | null>> = {
  'new scope and zero': editRifle(({ clickUnit }) =>
    clickUnit === 'moa'
      ? { clickUnit: 'mil', clickValue: 0.1, zeroDistanceM: 200 }
      : { clickUnit: 'moa', clickValue: 0.25, zeroDistanceM: 100 },
  ),
  'new velocity': editLoad(({ muzzleVelocityFps }) => ({
    muzzleVelocityFps: muzzleVelocityFps === 2700 ? 2750 : 2700,
  })),
  'new coefficient': editLoad(({ bcG7 }) => ({ bcG7: bcG7 === 0.3 ? 0.31 : 0.3 })),
  'new bullet': editLoad(({ bullet }) => ({ bullet: bullet === 'Other' ? '140 gr match' : 'Other' })),

  /** A Range Day whose results say that the bullets fly worse than ever before. */
  calibrate(month) {
    const { shooter, standing } = month;
    // Counts the proposals in the ledger, reverted ones too, so that no coefficient comes twice:
    // 0.27 with none, 0.25 with one, 0.23 with two.
    const bcG7 = 0.27 - shooter.ledger.calibrationProposals.length / 50;
    shooter.trueBcG7 = bcG7;
    // Nearer, no group could tell one of these from the next.
    shooter.calibrate([500, 700, 800]);
    return {
      ...month,
      standing: [...standing, { bcG7, rifle: shooter.rifle, load: shooter.load }],
      canRevert: true,
    };
  },

  revert(month) {
    // One revert for each calibration applied: a second in a row is no step, and the sequence ends
    // there.
    if (!month.canRevert) return null;
    month.shooter.decide('revert');
    return { ...month, standing: month.standing.slice(0, -1), canRevert: false };
  },
};

function expectRightClicks({ shooter, standing, story }: Month): void {
  const { rifle, load, ledger } = shooter;
  // Only the latest calibration counts. If the load has moved on from it, an earlier one doesn't
  // step in, even where the load is back to what it was then.
  const latest = standing.at(-1);
  // The coefficient belongs to the recorded G7 BC and the bullet. A new velocity or scope doesn't
  // end it but puts it in doubt.
  const isOfThisLoad = latest?.load.bcG7 === load.bcG7 && latest.load.bullet === load.bullet;
  const calibratedG7 = isOfThisLoad ? expect.closeTo(latest.bcG7, 5) : null;
  const calculated = shooter.calculate(600);
  expect(calculated.rifle, story.join(', ')).toEqual(rifle);
  // The coefficient is the one value that a calibration changes here; all others must reach the
  // calculator as recorded.
  expect(calculated.load, story.join(', ')).toEqual({ ...load, bcG7: calibratedG7 ?? load.bcG7 });
  expect(calibratedBcG7({ rifles: [rifle], calibration: ledger }, load)).toEqual(calibratedG7);
  const { lapsed, doubtful } = calibratedValues(ledger, rifle, load);
  expect(lapsed, story.join(', ')).toHaveLength(latest && !isOfThisLoad ? 1 : 0);
  // Without a calibration that counts, the records are compared with themselves, so no doubt is
  // expected.
  const before = latest && isOfThisLoad ? { ...latest.rifle, ...latest.load } : { ...rifle, ...load };
  // A rifle is zeroed anew all the time.
  const isChanged = (key: CalculatorKey) =>
    key !== 'zeroDistanceM' && before[key] !== { ...rifle, ...load }[key];
  // The order is checked too: changes come in the order of the calculator's names. After a new
  // scope these are the click unit and click value, without the zero distance that changed with
  // them.
  expect(
    doubtful.flatMap(({ changes }) => changes.map(({ key }) => key)),
    story.join(', '),
  ).toEqual((Object.keys(CALCULATOR_NAMES) as CalculatorKey[]).filter(isChanged));

  // The profile version kept with a shot must hold the very values that its clicks were calculated
  // from.
  const { ballisticProfileVersion, calculation } = shooter.fire(600).snapshot;
  expect(calculation.inputs, story.join(', ')).toMatchObject(ballisticProfileVersion.values);
}

test('after any month of calibrations and edits the clicks are right, and the next Range Day can be applied', () => {
  // The first calibration isn't part of the story, since all months share it.
  let months = [STEPS.calibrate!({ shooter: createShooter(), standing: [], canRevert: false, story: [] })!];
  for (let step = 1; step <= 3; step += 1) {
    months = months.flatMap((month) =>
      Object.entries(STEPS).flatMap(([name, take]) => {
        const next = take({ ...copyOf(month), story: [...month.story, name] });
        // An empty list makes flatMap drop a step that can't be taken.
        return next ?? [];
      }),
    );
    // The check fires a shot, so it gets a copy and the month goes on without that shot.
    for (const month of months) expectRightClicks(copyOf(month));
  }
  // The three rounds give 6, 35 and 201 months. The bound catches steps that wrongly return null
  // and leave little to check.
  expect(months.length).toBeGreaterThan(150);
});

// 2650 at -11 °C fits the cold and raises no doubt. At 14 °C, two degrees below the calibration's
// 16, the same drop is too large, and 2750 in the cold goes the wrong way.
test.each([
  ['a colder day explains', 2650, -11, []],
  ['no warmth explains', 2650, 14, ['muzzleVelocityFps']],
  ['is faster on a colder day', 2750, -11, ['muzzleVelocityFps']],
])('a velocity that %s', (_, muzzleVelocityFps, muzzleVelocityTemperatureC, doubted) => {
  const shooter = createShooter({ load: { ...exampleLoad, muzzleVelocityTemperatureC: 16 } });
  shooter.calibrate([500, 700, 800]);
  const load = { ...shooter.load, muzzleVelocityFps, muzzleVelocityTemperatureC };
  const { doubtful } = calibratedValues(shooter.ledger, shooter.rifle, load);
  expect(doubtful.flatMap(({ changes }) => changes.map(({ key }) => key))).toEqual(doubted);
});

test.each([
  ['a result that it was fitted to', 1, { impactVertical: '-14.5' }, '400 m was corrected since'],
  ['the blind one that proved it', 2, { impactVertical: '-14.5' }, '500 m was corrected since'],
  [
    'one that turned out to be a mistake',
    2,
    { inspectionState: 'not_inspected' },
    '500 m was corrected since',
  ],
  ['a note, which no calibration was made of', 1, { notes: 'Wind from the dam' }, ''],
] as const)(
  'a value says where its results were corrected since it was applied: %s',
  (_, index, typed, where) => {
    const shooter = createShooter();
    shooter.calibrate();
    const told = () =>
      calibratedValues(shooter.ledger, shooter.rifle, shooter.load).outdated.map(({ overturned }) =>
        replacedText(overturned),
      );
    // Nothing may be told before the correction, or the text after it would prove nothing.
    expect(told()).toEqual([]);
    const result = shooter.ledger.dopeObservations[index]!;
    // Only the typed field differs from the stored result, so the outcome depends on that one
    // alone.
    const entries = { ...entriesOf(result), ...typed };
    shooter.take(saveShotResult(shooter.ledger, result.shotEventId, entries, shooter.now(), result.id));
    expect(told()).toEqual(where ? [where] : []);
    // Both patterns are tied to the start, so a summary in doubt can't pass as a plain applied
    // one.
    expect(shooter.card().summary).toMatch(where ? /^APPLIED, IN DOUBT · / : /^APPLIED · /);
  },
);

test('a coefficient stays with its bullet when that gets another name, and with no other bullet', () => {
  const shooter = createShooter();
  shooter.calibrate();
  const { ledger, rifle, load } = shooter;
  const renamed = { ...load, bullet: 'Long Grey' };
  const calibrated = (now: typeof load) => 'bcG7' in calibratedValues(ledger, rifle, now).calibrated;
  // By its name alone this is another bullet; the pair of old and new name in the next case is
  // what makes it the same.
  expect(calibrated(renamed)).toBe(false);
  expect(calibrated({ ...renamed, partNames: [[load.bullet, 'Long Grey']] })).toBe(true);
});

test('a calibration knows how warm it was when it was shot, as long as it is used', () => {
  const shooter = createShooter({ conditions: { temperatureC: -20 } });
  shooter.calibrate();
  const { ledger, rifle, load } = shooter;
  expect(calibratedValues(ledger, rifle, load).shotIn).toMatchObject([{ temperatureC: -20 }]);
  // A new recorded coefficient ends the calibration, and its temperature goes with it.
  expect(calibratedValues(ledger, rifle, { ...load, bcG7: 0.4 }).shotIn).toEqual([]);
});

test('a click that was another scope’s was no mistake, and one that was corrected may have been', () => {
  const shooter = createShooter();
  // The scope is named before calibrating, so that the calibration has one to compare with later.
  shooter.rifle = { ...shooter.rifle, scope: 'Ridge 10x' };
  shooter.calibrate();
  const { ledger, rifle, load } = shooter;
  const doubtful = (change: Partial<RifleProfile>) =>
    calibratedValues(ledger, { ...rifle, ...change }, load).doubtful.length;
  const other = { clickUnit: 'mil', clickValue: 0.1, sightHeightMm: 61 } as const;
  // One entry for the calibration, though three values changed.
  expect(doubtful(other)).toBe(1);
  expect(doubtful({ ...other, scope: 'Tor R1' })).toBe(0);
});

test('each barrel has the coefficient that was found with it, and with a new one the last stands in doubt', () => {
  const shooter = createShooter();
  const mount = (componentId: string) => {
    const barrel = { role: 'barrel', componentId, attachedAt: '' };
    shooter.rifle = { ...shooter.rifle, componentAttachments: [barrel] };
  };
  const state = (confirmed: string[] = []) => {
    const { calibrated, doubtful } = calibratedValues(shooter.ledger, shooter.rifle, shooter.load, {
      confirmedChanges: confirmed,
    });
    // Changes that were confirmed are marked as kept and don't count as open.
    const open = doubtful.filter(({ isKept }) => !isKept).flatMap(({ changes }) => changes);
    return { bcG7: calibrated.bcG7, open };
  };
  const calibrate = (bcG7: number) => {
    shooter.trueBcG7 = bcG7;
    shooter.calibrate([500, 700, 800]);
    // Returns what is expected, not what the ledger says, so that later states can be compared
    // with it.
    return { bcG7: expect.closeTo(bcG7, 4), open: [] };
  };
  const unnamed = calibrate(0.27);
  mount('first');
  expect(state(), 'a barrel that was only recorded since is the same').toEqual(unnamed);
  const ofFirst = calibrate(0.26);
  mount('second');
  const { open } = state();
  expect(open).toMatchObject([{ key: 'barrel', before: { part: 'first' }, now: { part: 'second' } }]);
  // Confirming the change of barrel leaves the first barrel's coefficient in use and clears the
  // doubt.
  expect(state(open.map(({ id }) => id))).toEqual(ofFirst);
  const ofSecond = calibrate(0.24);
  // Back on the first barrel its 0.26 counts again, although 0.24 was applied later.
  mount('first');
  expect(state()).toEqual(ofFirst);
  mount('second');
  expect(state()).toEqual(ofSecond);
  mount('first');
  // The calibration runs before the state is read, as the argument of expect is evaluated first.
  expect(calibrate(0.25)).toEqual(state());
  shooter.decide('revert');
  // The revert takes back 0.25, and the barrel returns to its own earlier 0.26, not to the 0.24 of
  // the other.
  expect(state()).toEqual(ofFirst);
});
