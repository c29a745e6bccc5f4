/*
 * Checks what is asked about a case length, CBTO or COAL, by itself and beside the other lengths
 * or the cartridge of its round. One table holds both the slips, with the number offered instead,
 * and the lengths that must pass without a question.
 */
import { expect, test } from 'vitest';
import { type MeasuredLength, type RoundBeside, roundLengthDoubt } from './plausible-lengths';

/**
 * The case length of 48.77 mm leaves room up to 49.07 for a grown case and down to 46.27, so 48.9
 * and 48 pass while 50 and 42.6 don't.
 */
const CREEDMOOR = { cartridge: '6,5 Creedmoor' };
const WIN = { cartridge: '.308 Win' };

// A COAL of 2.8 becomes inches, because 28 mm would be shorter than the case. A neighbour that is
// empty, zero or itself a slip, such as a COAL of 2.8 beside 56, raises no doubt.
test.each<[MeasuredLength, number, RoundBeside, string | null, string?]>([
  ['caseLengthMm', 5.1, {}, 'shorter than any case. Centimetres?', '51'],
  ['caseLengthMm', 3.87, { cartridge: '7.62x39' }, 'shorter than any case. Centimetres?', '38.7'],
  ['caseLengthMm', 2.01, WIN, 'shorter than any case. Inches?', '51.05'],
  ['caseLengthMm', 50, CREEDMOOR, 'longer than the case of a 6,5 Creedmoor may be, 48.77 mm. Is it right?'],
  ['caseLengthMm', 38.7, CREEDMOOR, 'shorter than the case of a 6,5 Creedmoor, 48.77 mm. Is it right?'],
  ['caseLengthMm', 72, { coalMm: 71 }, 'no shorter than the whole round, whose COAL is 71 mm. Is it right?'],
  ['cbtoMm', 5.6, {}, 'shorter than any cartridge. Centimetres?', '56'],
  ['cbtoMm', 2.2, { coalMm: 71 }, 'shorter than any cartridge. Inches?', '55.88'],
  ['cbtoMm', 75, { coalMm: 71 }, 'no shorter than the whole round, whose COAL is 71 mm. Is it right?'],
  ['cbtoMm', 42.6, CREEDMOOR, 'shorter than the case of a 6,5 Creedmoor, 48.77 mm. Is it right?'],
  ['cbtoMm', 48, CREEDMOOR, null],
  ['coalMm', 2.8, WIN, 'shorter than any cartridge. Inches?', '71.12'],
  ['coalMm', 51, WIN, 'no longer than the case of a .308 Win. Is it right?'],
  ['coalMm', 5.6, { cbtoMm: 43 }, 'shorter than any cartridge. Centimetres?', '56'],
  ['coalMm', 5.6, { cartridge: '.223 Rem' }, 'shorter than any cartridge. Centimetres?', '56'],
  ['caseLengthMm', 48.9, CREEDMOOR, null],
  ['caseLengthMm', 48.5, { ...CREEDMOOR, coalMm: 71.1, cbtoMm: 55.9 }, null],
  ['coalMm', 71, { caseLengthMm: 48.5, cbtoMm: 75 }, null],
  ['coalMm', 81, CREEDMOOR, null],
  ['caseLengthMm', 99, { cartridge: '.50 BMG' }, null],
  ['cbtoMm', 56, { coalMm: null }, null],
  ['cbtoMm', 56, { coalMm: 0 }, null],
  ['cbtoMm', 56, { coalMm: 2.8 }, null],
  ['coalMm', 71, { cbtoMm: 560 }, null],
  ['cbtoMm', 0, { coalMm: 71 }, null],
])('a %s of %d beside %j', (name, mm, beside, message, instead) => {
  const doubt = roundLengthDoubt(name, mm, beside);
  // Compared whole, so a changed word in the message fails here.
  expect(doubt?.message ?? null).toBe(message && `${mm} mm is ${message}`);
  expect(doubt?.instead).toBe(instead);
});
