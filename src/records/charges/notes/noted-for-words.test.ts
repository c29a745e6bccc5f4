/*
 * Checks that a load's name and notes raise a doubt beside a maximum noted in the account exactly
 * when they do beside a published one, by running the same words and charge through both.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../../document/normalize';
import { knownCharge } from '../known-charge';
import { loadNotesDoubt, nameDoubt } from '../words-doubts';

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };
const RECIPE = {
  rifleId: 'rifle-1',
  cartridge: '.308 Winchester',
  bullet: 'Fielding Tipped Match 155',
  bulletWeightGrains: 155,
  powder: 'Kestrel 15',
  powderChargeGrains: 0,
};
/**
 * Has to stay at the same 46 gr as the note below, or the two sides would be held to different
 * limits.
 */
const PLANNED = { ...RECIPE, planId: 'plan-1', plan: 'Ladder', mostGrains: 46 };
const { notedMaxima: maxima } = normalizeData({
  rifles: [{ id: 'rifle-1', name: 'Longbow', caliber: RECIPE.cartridge, ...TIMES }],
  loads: [
    {
      ...RECIPE,
      id: 'load-1',
      name: 'Clean A',
      powderChargeGrains: 45,
      notes: 'Max 46.0 in this rifle',
      ...TIMES,
    },
  ],
});

const askedOf = (words: string, charge: number, isPublished: boolean) => {
  const load = { ...RECIPE, powderChargeGrains: charge };
  // Each run knows one source only: spreading false adds no maxima, and the noted run gets no
  // published charges.
  const known = { ...knownCharge(load, isPublished ? [PLANNED] : []), ...(!isPublished && { maxima }) };
  return [nameDoubt(words, known), loadNotesDoubt(words, known)].map((doubt) => doubt !== undefined);
};

// No charge here exceeds 46 gr, so only the words can go beyond it, as 47.5 does.
test.each([
  ['now at 47.5 of K15, no pressure', 0],
  ['Clean D 47.5 K15', 0],
  ['Delta 47.0 Kestrel', 0],
  ['47,5', 0],
  ['forty-seven and a half grains', 0],
  ['one grain over max', 46],
  ['one grain over max', 0],
  ['plus two grains in winter', 45],
  ['heaped scoop each', 45],
  ['went up to 47.5', 45],
  ['45.5 is fine', 0],
  ['Winter match', 0],
  ['Winter match', 45],
  ['Lot 47, 50 rounds, 10 May', 45],
  ['600 m, 12 mph', 0],
])('“%s” beside %d gr is asked about beside a noted maximum as beside a published one', (words, charge) => {
  // Compares name and notes separately; a row also passes where neither side asks anything.
  expect(askedOf(words, charge, false)).toEqual(askedOf(words, charge, true));
});
