/*
 * Checks which rifle and load a solution is calculated with, once visibility, chambering and
 * calibration have had their say. Each test spreads a change over one shared document and reads
 * the context derived from it: the active pair, the pair with calibrated values laid over it, and
 * the reasons that block or weaken a result. The context is remembered by the identity of the
 * records it reads, so changes are made by copying and never in place.
 */
import { expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../ballistics/testing/firing-solution-examples';
import { dopeRecordId } from '../calibration/shots/entry/save-result';
import { storedLedger } from '../calibration/testing/ledger-fixture';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import type { StoredRecord } from '../document/local-data';
import { firingContext } from './firing-context';

const document = {
  ...createDefaultData(),
  rifles: [exampleRifle],
  loads: [exampleLoad],
  activeRifleId: exampleRifle.id,
  activeLoadId: exampleLoad.id,
};

/**
 * The reverting events are filtered out of the copy below, which leaves the applied profile
 * standing.
 */
const ledger = storedLedger();
/** A coefficient of 0.29 is in force, where the load says 0.3. */
const calibration = {
  ...ledger,
  calibrationWorkflowEvents: ledger.calibrationWorkflowEvents.filter(({ type }) => type !== 'reverted'),
};

test('typing a condition works nothing out again, an edited record does', () => {
  const context = firingContext(document);
  const typed = { ...document, environment: { ...document.environment, temperatureC: 5 } };
  expect(firingContext(typed)).toBe(context);
  // The copied load has equal contents, but the array around it is new, and that is enough for a
  // fresh context.
  expect(firingContext({ ...typed, loads: [{ ...exampleLoad }] })).not.toBe(context);
});

// An archived rifle takes its load along, since a load counts only with a visible rifle. A wrong
// chambering drops the load alone.
test.each<[what: string, change: object, names: (string | undefined)[]]>([
  ['a complete pair', {}, ['Range rifle', 'Match load']],
  ['an archived rifle', { rifles: [{ ...exampleRifle, archivedAt: '2026-05-01' }] }, [undefined, undefined]],
  [
    'a load of another chambering',
    { loads: [{ ...exampleLoad, cartridge: '.308' }] },
    ['Range rifle', undefined],
  ],
])('%s', (_, change, names) => {
  const { activeRifle, activeLoad, compatibleLoads, profileReadiness } = firingContext({
    ...document,
    ...change,
  });
  expect([activeRifle?.name, activeLoad?.name]).toEqual(names);
  expect(compatibleLoads).toHaveLength(names[1] ? 1 : 0);
  // An incomplete pair gives a single reason, whether one half is missing or both.
  expect(profileReadiness).toHaveLength(names[1] ? 0 : 1);
});

test('the calibration decides the value that it found, and a new one in the record ends that', () => {
  const context = firingContext({ ...document, calibration });
  // The load is marked verified because its calibrated value is in force, while activeLoad keeps
  // the 0.3 of the record.
  expect(context.calibratedLoad).toEqual({ ...exampleLoad, bcG7: 0.29, verified: true });
  expect(context.calibratedRifle).toEqual(exampleRifle);
  expect(context).toMatchObject({ activeLoad: exampleLoad, lapsedValues: [] });

  // 0.31 is neither the 0.3 that the calibration started from nor the 0.29 it found, so the record
  // wins and the calibrated value is listed as lapsed.
  const measured = { ...exampleLoad, bcG7: 0.31 };
  expect(firingContext({ ...document, calibration, loads: [measured] })).toMatchObject({
    calibratedLoad: measured,
    lapsedValues: [{ key: 'bcG7', calibratedValue: 0.29, recordValue: 0.31, isNewBullet: false }],
  });
});

test('an applied profile with an impossible value blocks the calculation with its reason', () => {
  // A coefficient of 3 lies far above the upper limit of 0.9. Applying it throws, and the message
  // becomes the only entry of profileReadiness.
  const events = calibration.calibrationWorkflowEvents.map((event) =>
    event.type === 'applied'
      ? { ...event, profileVersion: { ...event.profileVersion, values: { bcG7: 3 } } }
      : event,
  );
  const context = firingContext({
    ...document,
    calibration: { ...calibration, calibrationWorkflowEvents: events },
  });
  expect(context.profileReadiness).toEqual(['Applied calibration profile bcG7 must be from 0.05 to 0.9.']);
});

// Only a velocity known to be measured after the calibration silences its 12 °C. An empty date
// proves no such order, so the temperature stays.
test.each([
  ['on a later day', '2099-12-01', []],
  ['before', '2025-12-01', [12]],
  ['on a day that nobody knows', '', [12]],
])('the temperature of a calibration tells of no velocity that was measured %s', (when, firedOn, atC) => {
  const shooter = createShooter({ conditions: { temperatureC: 12 } });
  shooter.calibrate();
  const session = { id: when, loadId: exampleLoad.id, meanFps: 2700, facts: { firedOn } };
  const chronographSessions = [session] as unknown as typeof document.chronographSessions;
  const context = firingContext({ ...document, calibration: shooter.ledger, chronographSessions });
  expect(context.calibratedAtC()).toEqual(atC);
});

test('a calibration rests on no result that was put away, until the shooter trusts it without that', () => {
  const shooter = createShooter();
  shooter.calibrate();
  const blind = shooter.ledger.dopeObservations.at(-1)!;
  // The load starts as unverified, so a true here can come only from the calibration.
  const state = (lifecycle: string, confirmedChanges: string[] = []) => {
    // The record's id is derived from the observation, which is how putting the record away
    // reaches the result in the ledger.
    const dopeRecords = [{ id: dopeRecordId(blind.id), lifecycle: { state: lifecycle } }] as StoredRecord[];
    const { outdatedValues, calibratedLoad } = firingContext({
      ...document,
      ...{
        calibration: shooter.ledger,
        dopeRecords,
        confirmedChanges,
        loads: [{ ...exampleLoad, verified: false }],
      },
    });
    return { outdatedValues, isVerified: calibratedLoad?.verified };
  };
  expect(state('active')).toEqual({ outdatedValues: [], isVerified: true });
  const { outdatedValues, isVerified } = state('trashed');
  expect([outdatedValues, isVerified]).toMatchObject([
    [{ overturned: [{ distanceM: 500, by: '' }], isKept: false }],
    false,
  ]);
  // Confirming the id of the outdated value keeps it listed but sets isKept, and with that the
  // load counts as verified again.
  const kept = state('trashed', [outdatedValues[0]!.id]);
  expect(kept).toMatchObject({ outdatedValues: [{ isKept: true }], isVerified: true });
});
