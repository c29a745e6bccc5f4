/*
 * Checks which notes about rounds stay open: each test reads a note, answers the message it
 * raises, then reads it again with that answer beside the same or another maximum.
 */
import { expect, test } from 'vitest';
import { answerTo } from '../called-right';
import { knownCharge } from './known-charge';
import { openNotes } from './open-notes';

const RECIPE = {
  ...{ rifleId: 'rifle', cartridge: '.308 Winchester', bullet: 'Älg HPBT', bulletWeightGrains: 155 },
  ...{ powder: 'N 140', powderChargeGrains: 44.6 },
};
const published = (powder: string, mostGrains: number) => ({
  ...RECIPE,
  ...{ planId: 'plan', plan: 'Winter', powder, mostGrains },
});
/**
 * `most` sets the maximum of N 140 only; N 150 stays at 44, which the recipe's 44.6 gr exceeds.
 */
const known = (most: number, answers: readonly string[] = []) => ({
  ...knownCharge(RECIPE, [published('N 140', most), published('N 150', 44)]),
  answers,
});

test.each([
  ['two got 0.5 more', { heldGrains: 45.1 }, 'THE CHARGE IS 44.6 GR'],
  ['Paid 45.10 in Basel', { heldGrains: 45.1 }, 'THE CHARGE IS 44.6 GR'],
  ['used N 150 for two', { heldPowder: 'N 150' }, 'YES, IT IS N 140'],
])('“%s” is asked about until its owner has answered it beside the same maximum', (words, held, kept) => {
  const [note, ...others] = openNotes([words], known(45));
  expect(others).toEqual([]);
  expect(note).toMatchObject({ words, held, kept });
  const answers = [answerTo(note!.message, words)];
  expect(openNotes([words], known(45, answers))).toEqual([]);
  // 44.6 + 0.5 = 45.1 gr is above 44.8 too, but the answer given beside 45 no longer matches. N
  // 150 kept its maximum, so its answer still holds.
  expect(openNotes([words], known(44.8, answers))).toHaveLength('heldPowder' in held ? 0 : 1);
});

test('what came of a scale that was off is asked once, whatever is published since', () => {
  const [note] = openNotes(['scale drifted'], known(46));
  const answers = [answerTo(note!.message, note!.words)];
  // Only the start of the message, which quotes the mishap, has to match here.
  expect(openNotes(['scale drifted'], known(45, answers))).toEqual([]);
});
