/*
 * Tables of made-up names hold the rules for telling powders apart: first how two names are
 * related, then which of some known powders a text names, and last whether it names one that isn't
 * the rounds' own. Each row is a test by itself and shares no state with the others, so rows may
 * be added in whatever order.
 */
import { expect, test } from 'vitest';
import { type PowderKinship, powderKinship } from './powder-names';
import { otherPowderIn, powdersNamedIn } from './powders-in-words';

// “N 510” is alike to “N 150” because both have the same digits, and “N 15” because one digit is
// left out, but 150 and 160 differ in a digit and stay others. Lots must be off before numbers are
// compared: 2024 with a digit left out is 204, so “Harrier lot Sept 2024” would otherwise be alike
// to “Norrvik 204”.
test.each<[string, string, PowderKinship]>([
  ['Kestrel N 150', 'n-150', 'same'],
  ['Grün 12', 'Gruen 12', 'same'],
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
  ['Harrier', 'Harreir', 'alike'],
  ['Harrier', 'Kestrel', 'other'],
  ['Kestral N7', 'Kestrel N7', 'alike'],
  ['Kestrel N07', 'Kestrel N7', 'same'],
  ['Kestrel N8', 'Kestrel N7', 'other'],
  ['Kestrel Harrier', 'Harrier lot 2', 'same'],
  ['Kestrel Harrier', 'Harrier, new can', 'same'],
  ['Kestrel 15, lot 12', 'Harrier', 'other'],
  // Whoever went on with a tin of another powder may have written that down as the lot.
  ...['Kestrel 15 lot Brimley 7', 'Kestrel 15 (lot Brimley 7)', 'Kestrel 15, batch brimley 7'].flatMap(
    (name): [string, string, PowderKinship][] => [
      [name, 'Kestrel 15', 'same'],
      [name, 'Brimley 7', 'alike'],
      [name, 'Harrier', 'other'],
    ],
  ),
  ['Harrier lot HB-150', 'N 150', 'other'],
  ['Harrier lot Sept 2024', 'Norrvik 204', 'other'],
  ['Kestrel VRP', 'VRP (i stedet for 203-B)', 'same'],
  ['203-B', 'VRP / 203-B', 'same'],
  ['Heron Long/Short', 'Heron Short', 'same'],
  // A word more may make another product, with a table of its own; what tells of the tin doesn't.
  ...['Magnum', 'Short Cut', 'SC', 'Pistol', 'XL', 'Plus', 'S'].map(
    (word): [string, string, PowderKinship] => [`Fenn 9 ${word}`, 'Fenn 9', 'alike'],
  ),
  ['Fenn 9 SC', 'Fenn 9 SSC', 'alike'],
  ['Fenn Rifle 9', 'Fenn 9', 'alike'],
  ['Magnum Harrier', 'Harrier', 'alike'],
  ['Kestrel', 'Kestrel N7', 'alike'],
  ['Varget Magnum', 'Varget', 'alike'],
  ...['lot 7', 'old', '(2024)', '2024', 'new can', 'alte Dose'].map(
    (tin): [string, string, PowderKinship] => [`Fenn 9 ${tin}`, 'Fenn 9', 'same'],
  ),
])('%s and %s: %s', (one, other, kinship) => {
  // Kinship has no direction, but some of the rules behind it do, such as which name is the
  // abbreviated one. Asking both ways round fails a rule that was tried in one order only.
  expect([powderKinship(one, other), powderKinship(other, one)]).toEqual([kinship, kinship]);
});

const MERLIN = 'Kestrel Merlin';

// A text, the powders to choose from, and those it names. A maker alone leaves all of its powders
// possible, while a number behind it narrows them down. Where one name fits exactly, its misspelt
// neighbour drops out, but two spellings of one powder both stay.
test.each<[string, string[], string[]]>([
  ['Measure 168 Longshore Harrier 46,5 gr', ['Harrier', 'Kestrel N 150'], ['Harrier']],
  ['Winter: N 150 46.5 gr', ['Kestrel N 150'], ['Kestrel N 150']],
  ['Winter: kestrel n150, 46.5 gr', ['N 150'], ['N 150']],
  ['Kestrel 22', ['Kestrel 22', 'Kestrel Norvik 560'], ['Kestrel 22']],
  ['Measure, lot 168 Harrier', ['Bushveld 16'], []],
  ['Scale, check weight 50 g', ['Harrier'], []],
  ['Press for the get-together', ['Harrier'], []],
  ['43,6 gr in de “N7”-lading', ['Kestrel N 7', 'Harrier 9'], ['Kestrel N 7']],
  ['N7-lading 43,6 gr', ['Kestrel N 7', 'Harrier 9'], ['Kestrel N 7']],
  ['G7 0.243, 9 shots, N70', ['Kestrel N7', 'Viking 7', 'Harrier 9'], []],
  // Powders of one maker.
  ['Kestrel N 140', ['Kestrel N 150', 'Kestrel N 140', MERLIN], ['Kestrel N 140']],
  ['Kestrel Merlin 43 gr', ['Kestrel N 150', MERLIN], [MERLIN]],
  ['Kestrel N 140 or N 150', ['Kestrel N 150', 'Kestrel N 140'], ['Kestrel N 150', 'Kestrel N 140']],
  ['Kestrel N 150', ['Kestrel N 150', 'N150', MERLIN], ['Kestrel N 150', 'N150']],
  ['Kestrel N7', ['Kestral N7', 'Kestrel N7', 'Kestrel N8'], ['Kestrel N7']],
  ['Kestrel 43 gr', ['Kestrel N 150', MERLIN], ['Kestrel N 150', MERLIN]],
  // Its owner wrote down no more of that tin.
  ['Shoulder bump: 0.05 mm', ['H'], []],
])('“%s” tells of %j: %j', (text, powders, named) => {
  // The order counts here, and it is that of the given powders: “Kestrel N 140 or N 150” gives N
  // 150 first if that is listed first.
  expect(powdersNamedIn(text, powders)).toEqual(named);
});

// 4350 alone fits both makers, so it names no other powder, and neither does a slip in the own
// name. The maker's word decides, even without the number. With “B 4350” as the own name, Borel
// may be what the B stands for.
test.each([
  ['Last ten with Borel 4350', 'Ardent 4350', 'Borel 4350'],
  ['last ten borel', 'Ardent 4350', 'Borel 4350'],
  ['new tin of 4350', 'Ardent 4350', undefined],
  ['Ardent 4350, lot 12', 'Ardent 4350', undefined],
  ['ardnet 4350', 'Ardent 4350', undefined],
  ['Borel 4350', 'B 4350', undefined],
])('“%s” beside %s names another powder with the same number: %s', (text, own, other) => {
  // No find at all gives undefined here too, and of several meant powders only the first is
  // compared.
  expect(otherPowderIn(text, [own], [own, 'Borel 4350'])?.meant[0]).toBe(other);
});
