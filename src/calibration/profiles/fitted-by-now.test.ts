/*
 * Simulates Range Days with a shooter whose real scope may differ from the one on record, then
 * checks which coefficient `calibratedValues` gives once the record changes. Impacts are computed
 * from the true sight and the true drag, while the dial comes from the record, so a wrong record
 * leaves its error in the fitted value. A test calibrates first, corrects or remounts the scope,
 * and reads the state again from the same ledger.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../../ballistics/angles';
import { rifles } from '../../records/document-parts';
import type { RifleProfile } from '../../records/record-types';
import { sightOf } from '../../records/rifle/sight';
import { sidedTextOf } from '../../ui/form/sides';
import type { UsedSolutionShotEvent } from '../ledger/ledger-types';
import { createShooter, impactCm, rifle } from '../testing/outing';
import { calibratedValues } from './calibrated-values';

const TRUE_G7 = 0.26;
const TENTH_MIL = { clickUnit: 'mil', clickValue: 0.1 } as const;

/** Somebody whose scope is `truth`, whatever the record of the rifle says of it. */
function createOwner(truth: Partial<RifleProfile>) {
  const shooter = createShooter({ trueBcG7: TRUE_G7, conditions: { windSpeedKmh: 0 } });
  const enter = (shot: UsedSolutionShotEvent) => {
    // The clicks were chosen by the record, but the angle they turn is the true scope's. With
    // 0.245 per click, 40 clicks turn 9.8 units, whatever the record claims.
    const turnedRad = shot.actualInitialDial.elevationClicks * clickRadians({ ...rifle, ...truth });
    // Read when the result is entered, so a test that sets `trueBcG7` between two calibrations
    // changes the later impacts and not the earlier ones.
    const load = { ...shooter.load, bcG7: shooter.trueBcG7 };
    const cm = impactCm(turnedRad, load, shot.snapshot.environment, { ...rifle, ...truth });
    shooter.enterResult(shot, { impactVertical: sidedTextOf(cm.toFixed(6)) });
  };
  return {
    shooter,
    /** Only its record was wrong. */
    correct(change: Partial<RifleProfile>) {
      const { correctedSight } = shooter.rifle;
      // The sight on record joins the earlier wrong ones, so after two corrections shots dialled
      // with either can still be recognised.
      const wrong = [sightOf(shooter.rifle), ...(correctedSight?.wrong ?? [])];
      const right = { ...shooter.rifle, ...change };
      shooter.rifle = { ...right, correctedSight: { right: sightOf(right), wrong } };
    },
    /** The scope is another one, or sits otherwise. */
    remount(change: Partial<RifleProfile>) {
      const updatedAt = shooter.now();
      const typed = {
        ...shooter.rifle,
        ...change,
        correctedSight: undefined,
        remountedAt: updatedAt,
        updatedAt,
      };
      [shooter.rifle] = rifles.edited!([shooter.rifle], [typed]) as [RifleProfile];
    },
    // `meanwhile` runs between the two fit shots: a correction made there leaves the 400 m shot
    // dialled by the old record and the 600 m one by the new. The proposal comes before the 800 m
    // shot, which therefore has no part in the fit.
    calibrate(meanwhile = () => {}) {
      shooter.startDay({ 400: 'calibration_fit', 600: 'calibration_fit', 800: 'blind_holdout' });
      enter(shooter.fire(400));
      meanwhile();
      enter(shooter.fire(600));
      shooter.propose();
      enter(shooter.fire(800));
      shooter.completeDay();
      for (const action of ['evaluate', 'review', 'apply'] as const) shooter.decide(action);
    },
    state: () => calibratedValues(shooter.ledger, shooter.rifle, shooter.load),
  };
}

/**
 * Three digits allow less than 0.0005 either way. The empty arrays must match in length, so a
 * single doubt or lapse fails the test.
 */
const RIGHT = { calibrated: { bcG7: expect.closeTo(TRUE_G7, 3) }, doubtful: [], lapsed: [] };

test.each<[what: string, truth: Partial<RifleProfile>]>([
  ['measured click', { clickValue: 0.245 }],
  ['sight height', { sightHeightMm: 58 }],
])('a calibration says by the right %s what its results say by that', (_, truth) => {
  const { shooter, correct, calibrate, state } = createOwner(truth);
  calibrate();
  const clicksBefore = shooter.calculate(1000).solution.elevationClicks;
  expect(state().calibrated.bcG7).not.toBeCloseTo(TRUE_G7, 3);
  correct(truth);
  expect(state()).toMatchObject(RIGHT);
  expect(shooter.calculate(1000).solution.elevationClicks).not.toBe(clicksBefore);
});

test.each<[what: string, truth: Partial<RifleProfile>, next: Partial<RifleProfile>]>([
  ['sight height', { sightHeightMm: 58 }, TENTH_MIL],
  ['measured click', { clickValue: 0.245 }, { ...TENTH_MIL, sightHeightMm: 40 }],
])(
  'a %s that was corrected stays so for what was shot with it, whichever scope is on next',
  (_, truth, next) => {
    const { shooter, correct, remount, calibrate, state } = createOwner(truth);
    calibrate();
    correct(truth);
    const former = sightOf(shooter.rifle);
    // The second pass puts the corrected scope back on, which must not change the reading either.
    for (const sight of [next, former]) {
      remount(sight);
      expect(state()).toMatchObject(RIGHT);
    }
  },
);

test('a click that is corrected during a Range Day spoils neither its fit nor its blind shot, and leaves no doubt', () => {
  const { shooter, correct, calibrate, state } = createOwner({});
  shooter.rifle = { ...rifle, ...TENTH_MIL };
  calibrate(() => correct(sightOf(rifle)));
  expect(state()).toMatchObject(RIGHT);
});

test('a correction by which the results fit nothing any more leaves the value, and stands in doubt itself', () => {
  const { correct, calibrate, state } = createOwner({});
  calibrate();
  correct(TENTH_MIL);
  // No coefficient fits by the false click, so the applied one stays in use, read with the sight
  // it was fitted with. That sight now differs from the record, which is what `changes` lists.
  expect(state()).toMatchObject({
    calibrated: RIGHT.calibrated,
    doubtful: [{ isRefuted: true, changes: [{ key: 'clickUnit' }, { key: 'clickValue' }] }],
  });
  correct(sightOf(rifle));
  expect(state()).toMatchObject(RIGHT);
});

test('the next calibration follows one that says something else by now, also once that is reverted or the click measured again', () => {
  const { shooter, correct, calibrate, state } = createOwner({ clickValue: 0.245 });
  calibrate();
  correct({ clickValue: 0.247 });
  for (const bcG7 of [0.24, 0.23]) {
    shooter.trueBcG7 = bcG7;
    calibrate();
    correct({ clickValue: 0.245 });
    // A calibration that lost its link to the one before would count as lapsed, since the load's
    // record still holds the value from before both, and `bcG7` would be missing here.
    expect(state().calibrated).toEqual({ bcG7: expect.closeTo(bcG7, 3) });
    // Once 0.24 is reverted, the first calibration stands again, and the 0.23 one has to build on
    // that.
    if (bcG7 === 0.24) shooter.decide('revert');
  }
});
