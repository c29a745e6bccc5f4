/*
 * Covers how a profile version is built and sealed, which one is in force for a rifle and load,
 * and what a calculation uses before any is. The head is read from the ledger's applied and
 * reverted events, not from its list of versions. The baseline tests go from an empty ledger to a
 * stored one whose events have already decided.
 */
import { describe, expect, test } from 'vitest';
import { baselineCalibrationProfileVersion } from '../profiles/baseline-profile';
import { at, load, profileVersion, rifle, storedLedger } from '../testing/ledger-fixture';
import {
  appendCalibrationProfileVersion,
  createEmptyCalibrationLedger,
  normalizeCalibrationLedger,
} from './ledger';
import type { CalibrationLedger, CalibrationWorkflowEvent } from './ledger-types';
import { createCalibrationProfileVersion, currentCalibrationProfileHead } from './profile-versions';

describe('a new version', () => {
  const input = {
    id: 'v',
    rifleId: 'r',
    loadId: 'l',
    createdAt: at(1),
    reason: 'Why',
    values: { bcG7: 0.3 },
  };

  test('names what it lacks, and carries null where nothing came before it', () => {
    const version = createCalibrationProfileVersion({
      ...input,
      parentVersionId: '',
      sourceProposalId: undefined,
    });
    // Missing links become null instead of staying absent, so the fingerprinted content has the
    // same keys either way.
    expect(version).toMatchObject({ parentVersionId: null, sourceProposalId: null });
    expect(Object.isFrozen(version.values)).toBe(true);
    expect(() => createCalibrationProfileVersion({ ...input, reason: ' ' })).toThrow(
      'Profile version reason',
    );
    expect(() => createCalibrationProfileVersion({ ...input, createdAt: 'May' })).toThrow(
      'Profile version creation time',
    );
  });

  test('has the fingerprint of its whole content', () => {
    const { fingerprint } = createCalibrationProfileVersion(input);
    // The spread makes a new object, which shows that the fingerprint hangs on content and not on
    // identity. The creation time is part of that content.
    expect(createCalibrationProfileVersion({ ...input }).fingerprint).toBe(fingerprint);
    expect(createCalibrationProfileVersion({ ...input, reason: 'Else' }).fingerprint).not.toBe(fingerprint);
  });
});

test('the head is the version of the latest event of that rifle and load, ties by event id', () => {
  const event = (id: string, minute: number, versionId: string, loadId = load.id) =>
    ({
      id,
      type: 'applied',
      at: at(minute),
      profileVersion: profileVersion(versionId, { loadId }),
    }) as CalibrationWorkflowEvent;
  const headOf = (...calibrationWorkflowEvents: CalibrationWorkflowEvent[]) =>
    currentCalibrationProfileHead(
      { ...createEmptyCalibrationLedger(), calibrationWorkflowEvents },
      rifle.id,
      load.id,
    )?.id;
  // Minute 9 would win, but the event belongs to `load-2` and is filtered out before the latest is
  // taken.
  expect(headOf(event('a', 9, 'of another load', 'load-2'))).toBeUndefined();
  // Sorted, these run c, a, b: minute 4 first, then the tie at minute 5 by id. Taking the last one
  // as passed in would give 'older'.
  expect(headOf(event('b', 5, 'tie'), event('a', 5, 'earlier id'), event('c', 4, 'older'))).toBe('tie');
});

describe('the baseline of a calculation', () => {
  const empty = createEmptyCalibrationLedger();
  const baseline = (ledger: CalibrationLedger, minute: number) =>
    baselineCalibrationProfileVersion(ledger, rifle, load, at(minute));

  test('is one version for the same values, whenever it is asked for', () => {
    const first = baseline(empty, 1);
    expect(baseline(empty, 2).id).toBe(first.id);
    // Once the ledger holds the version, that very object comes back with its time at(1), not a
    // new copy stamped at(2).
    expect(baseline(appendCalibrationProfileVersion(empty, first), 2)).toBe(first);
    expect(baselineCalibrationProfileVersion(empty, { ...rifle, clickValue: 0.2 }, load).id).not.toBe(
      first.id,
    );
  });

  test('takes the published coefficient while none was measured', () => {
    // A coefficient of 0 counts as not measured, so 0.31 takes its place while the other values
    // stay.
    const { values } = baselineCalibrationProfileVersion(empty, rifle, { ...load, bcG7: 0 });
    expect(values).toEqual({ ...profileVersion('any').values, bcG7: 0.31 });
  });

  test('is the version in force once there is one', () => {
    // The same rifle and load now give the version that the stored events put in force, instead of
    // one made from their own values.
    expect(baseline(normalizeCalibrationLedger(storedLedger()), 1).id).toBe('reverted');
  });
});
