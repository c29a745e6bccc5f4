/*
 * Checks what is told of a round whose bullet was seated to another length than the recipe's, and
 * when a round counts as too long. Both tables start from one recipe and change a few of its
 * lengths. The expected figures follow from two distances that seating leaves alone: from the
 * ogive to the tip, and the CBTO at which the bullet touches the rifling.
 */
import { expect, test } from 'vitest';
import { excessDoubt, excessOf } from './length-doubts';
import { type Lengths, type RoundLength, toldLengths } from './round-lengths';

const length = (enteredText: string, unit = 'mm') => ({
  canonicalDecimal: enteredText.replace(',', '.'),
  enteredText,
  unit,
});

/**
 * From ogive to tip this bullet has 71.50 - 55.60 = 15.90 mm, and its jump is 56.11 - 55.60 = 0.51
 * mm, or 20 thou.
 */
const recipe: Lengths = {
  coal: length('71,50'),
  cbto: length('55.60'),
  jump: length('20', 'thou'),
  landsContactCbto: length('56.11'),
};
/**
 * 40 thou are 1.016 mm, so the CBTO is 56.11 - 1.016 = 55.094 mm and the COAL 15.90 mm more,
 * 70.994 mm. With no lands contact, 55.60 + 0.508 = 56.108 mm stands in for it and rounds to the
 * same.
 */
const seated = { coal: '70.99 mm (worked out)', cbto: '55.09 mm (worked out)', jump: '40 thou' };

test.each<[string, Lengths, Lengths, object]>([
  ['a deeper jump', { jump: length('40', 'thou') }, recipe, seated],
  [
    'the same jump, kept beside lengths of the recipe',
    { ...recipe, jump: length('40', 'thou') },
    recipe,
    seated,
  ],
  [
    'another CBTO in inches',
    { cbto: length('2.169', 'in') },
    recipe,
    { coal: '70.99 mm (worked out)', cbto: '2.169 in', jump: '40 thou (worked out)' },
  ],
  [
    'another COAL',
    { coal: length('71') },
    recipe,
    { coal: '71 mm', cbto: '55.1 mm (worked out)', jump: '40 thou (worked out)' },
  ],
  [
    'no lands contact, but the jump of a known CBTO',
    { jump: length('40', 'thou') },
    { ...recipe, landsContactCbto: null },
    seated,
  ],
  [
    'nothing but a COAL to go by',
    { jump: length('40', 'thou') },
    { coal: length('71.5') },
    { coal: '', cbto: '', jump: '40 thou' },
  ],
  ['the recipe itself', recipe, recipe, { coal: '71.50 mm', cbto: '55.60 mm', jump: '20 thou' }],
  ['a depth that nobody knows', {}, recipe, { coal: '', cbto: '', jump: '' }],
])('a round tells only lengths of its own: %s', (_, round, ofRecipe, told) => {
  expect(toldLengths(round, ofRecipe)).toEqual(told);
});

// The third entry is spread into excessOf: empty for the recipe's own round, else the length that
// was set and its value. A jump of -30 thou gives a CBTO of 56.872 mm and a COAL of 72.772 mm,
// 0.77 mm over a magazine of 72 mm. A COAL of 72.4 mm means a CBTO of 56.5 mm, 0.39 mm past the
// lands, while 72.03 mm is a mere 0.02 mm past them and raises no question.
test.each<[string, Lengths, [set?: RoundLength, length?: unknown], string | undefined]>([
  ['the recipe itself', { magazineMaxCoal: length('71.5') }, [], undefined],
  ['a jam that is meant', { cbto: length('56.6') }, [], undefined],
  ['a deep one', { cbto: length('58') }, [], '1.89 mm into the rifling'],
  ['one that only the jump tells', { cbto: null, jump: length('-40', 'thou') }, [], '1.02 mm into'],
  ['more than the magazine takes', { magazineMaxCoal: length('71') }, [], '0.5 mm longer than the magazine'],
  ['a point’s jump', { magazineMaxCoal: length('72') }, ['jump', length('-30', 'thou')], '0.77 mm longer'],
  ['a COAL that nobody sees to jam', {}, ['coal', length('72.4')], '0.39 mm into the rifling'],
  ['one that just touches', {}, ['coal', length('72.03')], undefined],
  ['a COAL alone', { cbto: null, magazineMaxCoal: length('72') }, ['coal', length('73')], '1 mm longer'],
])('rounds that are too long are asked about: %s', (_, changes, seatedTo, told) => {
  const message = excessDoubt(excessOf({ ...recipe, ...changes }, ...seatedTo))?.message;
  if (told) expect(message).toContain(told);
  else expect(message).toBeUndefined();
});
