/*
 * Checks the questions that are asked before measured values go into a load. The first test goes
 * through `withTies`, which joins every doubt into one message; the others call `roundsDoubts`
 * alone and compare its messages. Each case gives the rounds or the writing, and the sentence that
 * the owner should read, if any.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../document/defaults';
import { roundsDoubts, withTies } from './apply-doubts';

// Sorted, the two rifles leave a gap of 294 fps between 2546 and 2840, well over 3 % of 2840 and
// over three times the 19 fps within the wider side. The stray of 2500 is alone on its side, and
// two rounds are needed on each.
test.each<[string, number[], string | undefined]>([
  [
    'two rifles',
    [2850, 2859, 2840, 2531, 2546, 2536],
    '3 have 2531 to 2546 fps, and 3 have 2840 to 2859 fps.',
  ],
  ['one load that scatters', [2700, 2755, 2690, 2740, 2665, 2725], undefined],
  ['one load with a single stray', [2700, 2705, 2702, 2500, 2698], undefined],
])('before a mean goes into its load, its owner hears of the rounds of %s', (_, speeds, told) => {
  const question = { title: 'Apply?', message: '', confirm: 'APPLY' };
  const velocities = { acceptedVelocitiesFps: speeds, meanFps: 2700 };
  const asked = withTies(question, { velocities, facts: undefined }, exampleLoad, createDefaultData());
  // Other doubts may be in the message as well, so the calm cases look only for the sentence about
  // mixed rounds.
  if (told) expect(asked.message).toContain(told);
  else expect(asked.message).not.toContain('velocity of neither');
});

// The 140 in these lists is the weight of the load's bullet, so it is not held against the charge.
// The last value is the load's own charge: with 0 there is none to compare, and only the published
// 45 gr counts.
test.each<[string, number[], message?: string, charge?: number]>([
  ['another charge', [43.5], '“43.5 gr” is written in the file, and Match load has 41 gr.'],
  ['a weaker one', [140, 39], '“39 gr” is written in the file, and Match load has 41 gr.'],
  [
    'a ladder through its own',
    [40, 41, 42, 43, 140],
    '“42 gr, 43 gr” is written in the file, and Match load has 41 gr.',
  ],
  ['the load’s own charge and a weaker one', [40, 41], undefined],
  ['the load’s own charge and bullet', [41, 140], undefined],
  ['nothing', [], undefined],
  [
    'more than is published',
    [46.5],
    '“46.5 gr” is written in the file, and 45 gr is the most that is published for Match load.',
    0,
  ],
  ['a charge below that', [44.5, 140], undefined, 0],
])('a file that tells of %s is held against its load', (_, writtenGrains, message, charge = 41) => {
  const facts = { firedOn: '', writtenGrains };
  const load = { ...exampleLoad, powder: 'N 150', bulletWeightGrains: 140, powderChargeGrains: charge };
  const published = { ...load, planId: 'plan-1', plan: 'Winter', mostGrains: 45 };
  const maxima = { publishedCharges: [published], notedMaxima: [], confirmedChanges: [] };
  const told = (bulletWeightGrains: number | null) =>
    roundsDoubts({ facts: { ...facts, bulletWeightGrains } }, load, maxima).map((doubt) => doubt.message);
  const ofCharge = message ? [message] : [];
  expect(told(null)).toEqual(ofCharge);
  // A bullet of 147 gr adds its doubt after that of the charge, and changes nothing in the first
  // one.
  expect(told(147)).toEqual([...ofCharge, 'The file is of 147 gr bullets, and Match load has 140 gr.']);
});

// Half a grain over the book is read from the published 45 gr, as 45.5; the 12 °C is not taken for
// a charge.
test.each([
  [['45', '45.5', '46'], '“46” is written here, and 45 gr is the most that is published.'],
  [['Half a grain over the book'], '“Half a grain” is written here, which may mean 45.5 gr'],
  [['44.5', 'Pulled low, 12 °C'], ''],
])('notes on its rounds are read as those on a box are: %j', (notes, told) => {
  const load = { ...exampleLoad, powder: 'N 150', bulletWeightGrains: 140, powderChargeGrains: 44 };
  const published = { ...load, planId: 'plan-1', plan: 'Winter', mostGrains: 45 };
  const facts = { firedOn: '', bulletWeightGrains: null, notes };
  const doubts = roundsDoubts({ facts }, load, { publishedCharges: [published], confirmedChanges: [] });
  // An empty `told` stays an empty string, which demands that there is no doubt at all.
  expect(doubts.map(({ message }) => message).join()).toEqual(told && expect.stringContaining(told));
});
