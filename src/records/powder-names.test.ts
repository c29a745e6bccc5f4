/*
 * Checks how two powder names relate and whether a text names a given powder. The rows give
 * spellings, nicknames, slips of the hand and plain words that mustn't be taken for a powder.
 */
import { expect, test } from 'vitest';
import { isPowderNamedIn, type PowderKinship, powderKinship } from './powder-names';

test.each<[string, string, PowderKinship]>([
  ['Kestrel N 150', 'n-150', 'same'],
  ['N150 lot 7', 'N 150', 'same'],
  ['N 150', '', 'same'],
  ['KT N150', 'Kestrel N 150', 'same'],
  ['BL-16', 'Bushveld 16', 'same'],
  ['BL-15', 'Bushveld 16', 'other'],
  ['KV 140', 'Kestrel N 140', 'alike'],
  ['N 15', 'N 150', 'alike'],
  ['N 510', 'N 150', 'alike'],
  ['N 150', 'N 160', 'other'],
  ['S341', 'Bushveld 341', 'alike'],
  ['S34l', 'S341', 'alike'],
  ['N 14O', 'KV 140', 'alike'],
  ['N1S0', 'N150', 'alike'],
  ['Harrier', 'Harier', 'alike'],
  ['Harrier', 'Harriet', 'alike'],
  ['Harrier', 'Kestrel', 'other'],
])('%s and %s: %s', (one, other, kinship) => {
  // Asked both ways round, since the kinship of two names may not depend on which comes first.
  expect([powderKinship(one, other), powderKinship(other, one)]).toEqual([kinship, kinship]);
});

// The 168 of a bullet or lot must not pass for “Bushveld 16”, though it begins with the same
// digits.
test.each([
  ['Measure 168 Longshore Harrier 46,5 gr', 'Harrier', true],
  ['Measure 168 Longshore Harrier 46,5 gr', 'Kestrel N 150', false],
  ['Winter: N 150 46.5 gr', 'Kestrel N 150', true],
  ['Winter: kestrel n150, 46.5 gr', 'N 150', true],
  ['Measure, lot 168 Harrier', 'Bushveld 16', false],
  ['Scale, check weight 50 g', 'Harrier', false],
  ['Press for the get-together', 'Harrier', false],
])('“%s” tells of %s: %s', (text, powder, isNamed) => {
  expect(isPowderNamedIn(text, powder)).toBe(isNamed);
});
