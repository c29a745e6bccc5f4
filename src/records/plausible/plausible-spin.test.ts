/*
 * Checks two questions about rifling against combinations of bullet, length and twist: whether a
 * bullet can be stable in its barrel, and whether a twist typed for a rifle looks like a slip. The
 * first two tables go through bulletLengthDoubt, one with values that must pass and one with
 * values that must be asked about, so they hold its limits from both sides. The last goes through
 * twistDoubt, which looks at the number itself, then at the barrel's length, then at the rifle's
 * loads. Messages are matched by pattern, since their wording tells which check has answered.
 */
import { describe, expect, test } from 'vitest';
import type { LoadProfile } from '../record-types';
import type { LoadValues } from './plausible-load';
import { bulletLengthDoubt, twistDoubt } from './plausible-spin';

/**
 * A velocity or diameter of 0 stands for one that isn't known; the calibre then has to come from
 * the cartridge's name.
 */
const load = (cartridge: string, weightGrains: number, velocityFps = 0, diameterInches = 0): LoadValues => ({
  ...{ cartridge, weightGrains, velocityFps, diameterInches },
  chargeGrains: 0,
});

/** Bullets and twists that shoot well; the slow ones are near the limit. */
test.each<[LoadValues, lengthInches: number, twistInches: number]>([
  [load('.22 LR', 40, 1070), 0.47, 16],
  [load('.22 Hornet', 45, 2700), 0.5, 16],
  [load('.222 Remington', 50, 3100), 0.72, 14],
  [load('.22-250 Remington', 55, 3650), 0.81, 14],
  [load('.223 Remington', 69, 2800), 0.9, 10],
  [load('.223 Remington', 77, 2700), 0.994, 9],
  [load('6mm Creedmoor', 108, 2950), 1.25, 8],
  [load('6.5 Creedmoor', 153, 2650), 1.5, 8],
  [load('.270 Winchester', 150, 2850), 1.3, 10],
  [load('.300 Blackout', 220, 1010), 1.49, 7],
  [load('.308 Winchester', 175, 2600), 1.24, 12],
  [load('.308 Winchester', 200, 1050), 1.4, 8],
  [load('.30-30 Winchester', 170, 2200), 1.0, 12],
  [load('.338 Lapua Magnum', 300, 2700), 1.82, 10],
  [load('.45-70', 405, 1330, 0.458), 1.1, 20],
  [load('.50 muzzle loader', 177, 1900, 0.49), 0.49, 66],
  [load('.50 BMG', 750, 2750), 2.3, 15],
  // Where a value isn't known, nobody can tell.
  [load('.223 Remington', 0), 0.994, 12],
  [load('.223 Remington', 77), 0.994, 0],
  [load('My own wildcat', 77), 0.994, 12],
])('%j with %d in and a twist of 1:%d passes', (values, lengthInches, twistInches) => {
  // The last three rows keep the 0.994 in bullet that tumbles at 1:12 in the next table, but lack
  // its weight, twist or calibre, and a missing value must silence the question.
  expect(bulletLengthDoubt(lengthInches, values, twistInches)).toBeUndefined();
});

// The rows stop at different steps. 35 in fails by itself; 2.8 in is beyond seven calibers of
// 0.264 in, which is 1.848 in; 1.38 in is within that and is asked about only for its stability at
// 1:24.
test.each<[LoadValues, lengthInches: number, twistInches: number, doubt: RegExp]>([
  [load('.223 Remington', 77, 2750), 0.994, 12, /^A bullet of 77 gr that is 0\.994 in long would tumble/],
  [load('6.5 Creedmoor', 140, 2700), 1.38, 24, /twist of 1:24\. Are its length and the twist right\?$/],
  [
    load('6.5 Creedmoor', 140, 2700),
    2.8,
    8,
    /longer than any bullet of this calibre\. Is it the length of the whole/,
  ],
  [load('.223 Remington', 55), 2.25, 8, /the whole cartridge/],
  [load('6.5 Creedmoor', 140), 35, 8, /Millimetres\?$/],
])('%j with %d in and a twist of 1:%d is asked about', (values, lengthInches, twistInches, doubt) => {
  expect(bulletLengthDoubt(lengthInches, values, twistInches)?.message).toMatch(doubt);
});

// The rows share one load, of rifle r1. It says 223 Rem where the rifle says .223 Remington, so it
// also proves that the two spellings are matched; for other calibers it must be left out.
describe('a twist', () => {
  const long = {
    ...{ id: 'l1', rifleId: 'r1', name: 'Long', cartridge: '223 Rem', bulletWeightGrains: 77 },
    bulletLengthInches: 0.994,
  } as LoadProfile;

  // 610 mm are 24.02 in and 508 mm are 20 in, so those twists look like the barrel's length; with
  // no barrel length, 28 is merely slower than 20. The .22 LR has 406 mm, or 15.98 in, beside a
  // twist of 16, and passes because that comparison starts at 17. The .45-70 passes because its
  // bullet isn't thin.
  test.each<[caliber: string, barrelLengthMm: number, twist: number, doubt: RegExp | undefined]>([
    ['6.5 Creedmoor', 610, 24, /^1:24 is a slow twist for a 6\.5 Creedmoor. Is it the barrel’s length\?$/],
    ['6.5 Creedmoor', 508, 20, /the barrel’s length/],
    ['6.5 Creedmoor', 0, 28, /Is it right\?$/],
    ['.223 Remington', 508, 12, /^A bullet of 77 gr .* would tumble/],
    ['.223 Remington', 508, 8, undefined],
    ['.22 LR', 406, 16, undefined],
    ['.45-70 Government', 508, 20, undefined],
    ['.54 muzzle loader', 711, 28, undefined],
    ['My own wildcat', 610, 24, undefined],
  ])('for %s in a barrel of %d mm: %d', (caliber, barrelLengthMm, twist, doubt) => {
    const message = twistDoubt(twist, { id: 'r1', caliber, barrelLengthMm }, [long])?.message;
    if (doubt) expect(message).toMatch(doubt);
    else expect(message).toBeUndefined();
  });
});
