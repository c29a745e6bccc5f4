import { expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../ballistics/firing-solution-examples';
import { storedLedger } from '../calibration/testing/ledger-fixture';
import { createDefaultData } from '../document/defaults';
import { firingContext } from './firing-context';

const document = {
  ...createDefaultData(),
  rifles: [exampleRifle],
  loads: [exampleLoad],
  activeRifleId: exampleRifle.id,
  activeLoadId: exampleLoad.id,
};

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
  expect(firingContext({ ...typed, loads: [{ ...exampleLoad }] })).not.toBe(context);
});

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
  expect(profileReadiness).toHaveLength(names[1] ? 0 : 1);
});

test('the calibration decides what is calculated with, and the edits it overrides are named', () => {
  const remounted = { ...exampleRifle, clickUnit: 'moa' as const, clickValue: 0.125 };
  const context = firingContext({ ...document, calibration, rifles: [remounted] });
  expect(context.calibratedLoad?.bcG7).toBe(0.29);
  expect(context.calibratedRifle).toMatchObject({ clickUnit: 'mil', clickValue: 0.1 });
  expect(context.activeRifle).toBe(remounted);
  expect(context.baselineProfileVersionId).toBe('applied');
  expect(context.overriddenEdits.map(({ key }) => key)).toEqual(['clickUnit', 'clickValue']);
});

test('an applied profile with an impossible value blocks the calculation with its reason', () => {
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
