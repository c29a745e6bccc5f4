/*
 * Checks when an accepted load still counts as the tested one, and what is told of the tested
 * round once it doesn't. Each case puts a stored recipe into the load's provenance and edits one
 * thing at most beside it.
 */
import { expect, test } from 'vitest';
import type { LoadProfile } from '../record-types';
import { changedSinceAccepted } from './changed-since-accepted';

test.each([
  ['Kestrel N 150', 41.2, ''],
  ['Fielding Kestrel N150', 41.2, ''],
  ['Kestrel N 160', 41.2, 'that had 41.2 gr Kestrel N 150.'],
  ['Kestrel N 150', 41.4, 'that had 41.2 gr Kestrel N 150.'],
])('a load of %s, %s gr, says what was accepted: %j', (powder, powderChargeGrains, told) => {
  const powderCharge = { canonicalDecimal: '41.2', enteredText: '41.2', unit: 'gr' };
  const recipe = { powder: { label: 'Kestrel N 150' }, powderCharge };
  const load = { powder, powderChargeGrains, acceptedLoadProvenance: { recipe } } as unknown as LoadProfile;
  // Every text ends with an empty one, so this alone proves nothing where no change is expected;
  // the next check does.
  expect(changedSinceAccepted({ ...load, primer: '', brass: '' }).endsWith(told)).toBe(true);
  expect(changedSinceAccepted({ ...load, primer: '', brass: '' }) === '').toBe(told === '');
});

test('the lot of a powder that got its true name since is the one that was accepted', () => {
  const recipe = {
    powder: { label: 'Pell 5' },
    powderCharge: { canonicalDecimal: '41.2', enteredText: '41.2', unit: 'gr' },
  };
  const load = { powder: 'Orrin 3 lot 9', powderChargeGrains: 41.2, primer: '', brass: '' };
  // The names on record carry a lot and the tested label has none. They pair up only once lots are
  // cut off on both sides: Pell 5 with Orrin 3.
  const partNames = [['Pell 5 lot 9', 'Orrin 3 lot 9']];
  const accepted = { ...load, partNames, acceptedLoadProvenance: { recipe } } as unknown as LoadProfile;
  expect(changedSinceAccepted(accepted)).toBe('');
});

test.each([
  ['Norvik lot 5', 'Norvik lot 5', true],
  ['Norvik lot 5', 'Norvik', true],
  ['Norvik', 'Norvik (lot 5), 2x fired', true],
  ['Norvik lot 5, fired once', 'Norvik, lot 5', true],
  ['Norvik lot 5', 'Ridge lot 5', false],
])('cases “%s” that were tested are those of “%s”: %s', (label, brass, isSame) => {
  const powderCharge = { canonicalDecimal: '41.2', enteredText: '41.2', unit: 'gr' };
  const recipe = {
    powder: { label: 'Harrier' },
    primer: { label: 'LR lot 2' },
    brass: { label },
    powderCharge,
  };
  // Powder, charge and primer equal the tested ones, so the cases alone decide whether anything is
  // said.
  const load = { powder: 'Harrier', powderChargeGrains: 41.2, primer: 'LR lot 2', brass };
  const accepted = { ...load, acceptedLoadProvenance: { recipe } } as unknown as LoadProfile;
  expect(changedSinceAccepted(accepted) === '').toBe(isSame);
});
