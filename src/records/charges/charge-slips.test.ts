/*
 * Checks when a charge is doubted as a slip, beside the load's own charge, a published maximum or
 * the bullet, and which number is then offered. A doubt, written by hand or raised by `doubtOf`,
 * then goes through `withSoundOffer`, which withdraws an offer above that maximum.
 */
import { expect, test } from 'vitest';
import { doubtOf } from '../plausible/plausible';
import { besideOwnDoubt, withSoundOffer } from './charge-slips';

// In the last column a string is the number offered, undefined a doubt without an offer, and null
// no doubt at all. 45 beside 54 is doubted only because its swapped digits give 54, which raises
// the limit from 0.8 × 54 = 43.2 to 0.9 × 54 = 48.6.
test.each<
  [grains: number, ofLoad: number, mostGrains: number | undefined, instead: string | null | undefined]
>([
  [14, 41, undefined, '41'],
  [24.1, 42.3, undefined, '42.1'],
  [45, 54, undefined, '54'],
  [30, 41, undefined, undefined],
  [34, 41, undefined, null],
  [43.4, 44.3, undefined, null],
  [14, 0, 44, '41'],
  [38, 0, 44, null],
])('%d gr beside %d gr, with %s gr published, may be a slip', (grains, ofLoad, mostGrains, instead) => {
  const known = { ofLoad, published: mostGrains ? { mostGrains } : undefined };
  const doubt = besideOwnDoubt(grains, known);
  expect(doubt ? doubt.instead : null).toBe(instead);
  if (doubt) expect(doubt.message).toContain(`${grains} gr is far less than the `);
});

test('grams are asked about by what the bullet takes, where the load has no charge', () => {
  // With no load charge and no maximum, `farLessDoubt` has nothing to compare with, so
  // `tooLittleDoubt` decides alone.
  expect(besideOwnDoubt(2.95, { ofLoad: 0, bulletWeightGrains: 168 })).toMatchObject({ instead: '45.53' });
  expect(besideOwnDoubt(1, { ofLoad: 0, bulletWeightGrains: 40 })).toBeUndefined();
  const magnum = { ofLoad: 0, bulletWeightGrains: 225, cartridge: '.300 Thunder' };
  expect(besideOwnDoubt(4.9, magnum)).toMatchObject({ instead: '75.62' });
  const known = { ofLoad: 0, bulletWeightGrains: 180, velocityFps: 2700 };
  expect(besideOwnDoubt(3.1, known)).toMatchObject({ instead: '47.84' });
  expect(besideOwnDoubt(47.8, known)).toBeUndefined();
});

test('whoever types grams in place of grains reads where that would be too much, and enters no harmless number in its place', () => {
  const doubt = { message: '2.98 gr is far from the usual 45 gr. Grams?', instead: '45.9' };
  const offered = (mostGrains: number) => withSoundOffer(doubt, 2.98, { published: { mostGrains } });
  expect(offered(46)).toEqual({ ...doubt, needsUnit: 'grains' });
  expect(offered(45)).toEqual({
    message:
      '2.98 gr is far from the usual 45 gr. In grams, it would be 45.9 gr, above the published maximum of 45 gr. Grams?',
    needsUnit: 'grains',
    answer: { label: 'IT IS 45.9 GR', enters: '45.9' },
  });
  // 4.6 with its point moved is 46, within a factor of 1.3 of 45, while 4.6 grams would be about
  // 71 gr: so the point is asked about.
  const slipped = withSoundOffer({ ...doubt, instead: undefined }, 4.6, { published: { mostGrains: 45 } });
  expect(slipped?.message).toMatch(/it would be 46 gr, above .* 45 gr\. Is the point in its place\?$/);
});

test.each([
  [655.88, 'Does “g” mean grains?', 'In grains', 'IT IS 655.88 GR'],
  [425, 'Is a point missing?', 'With a point', undefined],
])(
  '%d gr has an answer for whoever meant 42.5 gr, though that is too much',
  (grains, question, meant, kept) => {
    // 42.5 typed as grams becomes 655.88 gr, and without its point 425.
    const doubt = withSoundOffer(doubtOf('powderChargeGrains', grains), grains, {
      published: { mostGrains: 41.5 },
    });
    expect(doubt).toMatchObject({ instead: undefined, answer: { label: 'IT IS 42.5 GR', enters: '42.5' } });
    expect(doubt?.message).toBe(
      `${grains} gr is more than any cartridge holds. ${meant}, it would be 42.5 gr, above the published maximum of 41.5 gr. ${question}`,
    );
    expect(doubt?.kept).toBe(kept);
  },
);
