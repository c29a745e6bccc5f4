/*
 * Checks when two sightings count as the same one, and until when shots with another barrel limit
 * what was seen with the present one.
 */
import { expect, test } from 'vitest';
import { mountedOn } from '../../../records/rifle/mounted';
import { createEmptyCalibrationLedger } from '../../ledger/ledger';
import { at, rifle, shot } from '../../testing/ledger-fixture';
import { isSameSighting, lastShotWithOther } from './sighting';

const mounted = (scope: string, ...partNames: string[][]) =>
  mountedOn({
    scope,
    barrelLengthMm: 610,
    componentAttachments: [],
    ...(partNames.length > 0 && { partNames }),
  });

test('a scope that was only renamed keeps the zero, and another one in its place has its own', () => {
  const before = mounted('Longview');
  const names = ['Longview', 'Hawk'];
  expect(isSameSighting(before, mounted('Hawk', names))).toBe(true);
  expect(isSameSighting(before, mounted('Tor', names))).toBe(false);
});

// The new barrel came at(10). A shot at(5) is older and gives its own time; one at(20) came later
// with the old barrel still on record, so the result stops at at(10).
test.each([
  ['fired before a new barrel', at(5), at(5)],
  ['that a phone recorded which had not heard of it', at(20), at(10)],
])('what was seen with a barrel outlives a shot %s', (_, usedAt, expected) => {
  const ledger = { ...createEmptyCalibrationLedger(), shotEvents: [shot('shot', 100, { usedAt })] };
  const now = { ...mounted(''), remountedAt: at(10) };
  expect(lastShotWithOther(ledger, rifle.id, now)).toBe(expected);
});
