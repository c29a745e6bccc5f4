/*
 * Checks how the values of a profile version replace those of a rifle and load, what the
 * provenance says about it, and which versions are refused. The cases go through one helper that
 * puts the given values into a version for the fixture's pair, so that only the values differ
 * between them.
 */
import { describe, expect, test } from 'vitest';
import type { CalibrationProfileValues } from '../ledger/ledger-types';
import { load, profileVersion, rifle } from '../testing/ledger-fixture';
import { applyCalibrationProfileVersion } from './apply-profile';

const apply = (values: CalibrationProfileValues) =>
  applyCalibrationProfileVersion(rifle, load, profileVersion('applied', { values }));

// Numeric text is taken as a number, so '600' gives 600. A null and a unit in the wrong case leave
// the record's own value, and a number right on its lower bound is accepted.
test.each<[values: CalibrationProfileValues, changed: object]>([
  [profileVersion('baseline').values, {}],
  [{ bcG7: 0.29 }, { bcG7: 0.29 }],
  [
    { zeroDistanceM: '600', clickUnit: 'moa', clickValue: 0.25 },
    { zeroDistanceM: 600, clickUnit: 'moa', clickValue: 0.25 },
  ],
  [{ zeroDistanceM: null, clickUnit: 'MOA' }, {}],
  [
    { bcG7: 0.05, sightHeightMm: 0 },
    { bcG7: 0.05, sightHeightMm: 0 },
  ],
])('%j changes %j', (values, changed) => {
  const applied = apply(values);
  // Rifle and load are merged in the same order on both sides, so a key that both have shows the
  // load's value in each.
  expect({ ...applied.rifle, ...applied.load }).toEqual({ ...rifle, ...load, ...changed });
});

test('lists every key that the version holds, in a fixed order, and leaves the records alone', () => {
  // The null is listed because the key is present, though the rifle keeps its own distance; a key
  // that the calculator doesn't know is dropped.
  const { provenance } = apply({ muzzleVelocityFps: 2800, zeroDistanceM: null, other: 1 });
  expect(provenance.appliedKeys).toEqual(['zeroDistanceM', 'muzzleVelocityFps']);
  // Equal fingerprints show that the null changed nothing in the rifle, while 2800 in place of
  // 2700 gives the load another one.
  expect(provenance.effectiveRifleFingerprint).toBe(provenance.sourceRifleFingerprint);
  expect(provenance.effectiveLoadFingerprint).not.toBe(provenance.sourceLoadFingerprint);
  expect(load.muzzleVelocityFps).toBe(2700);
});

describe('refuses', () => {
  test.each<[values: CalibrationProfileValues, message: string]>([
    [{ bcG7: 0.95 }, 'Applied calibration profile bcG7 must be from 0.05 to 0.9.'],
    [{ clickValue: 0 }, 'Applied calibration profile clickValue must be from 0.000001 to 10.'],
    [
      { muzzleVelocityFps: 'fast' },
      'Applied calibration profile muzzleVelocityFps must be from 300 to 5000.',
    ],
  ])('%j', (values, message) => {
    // An Error object compares the whole message, where a plain string would also match a part of
    // it.
    expect(() => apply(values)).toThrow(new Error(message));
  });

  test('a version or a load of something else', () => {
    const version = profileVersion('applied');
    expect(() => applyCalibrationProfileVersion(rifle, { ...load, rifleId: 'other' }, version)).toThrow(
      'The load does not belong to the supplied rifle.',
    );
    // This load still names the right rifle, so it passes the first check and fails at the second.
    expect(() => applyCalibrationProfileVersion(rifle, { ...load, id: 'other' }, version)).toThrow(
      'The applied calibration profile does not match this rifle/load pair.',
    );
  });
});
