/*
 * Pins down when a value kept in a record is questioned because what it was measured with has
 * changed. The cases spread a change over a stored record, then pass the edited value, the edited
 * record and the stored one to a doubt function. A value the change leaves alone equals the stored
 * one, which is the precondition for any doubt; a value entered anew silences it. Expectations
 * match the question's text, or undefined where nothing is to be asked.
 */
import { expect, test } from 'vitest';
import type { LoadProfile } from '../record-types';
import {
  formerBarrelDoubt,
  formerDiameterDoubt,
  formerG7Doubt,
  formerLengthDoubt,
  formerVelocityDoubt,
} from './former-values';

/**
 * There are no `formerRecipes` here, so `recipeAt` returns this load itself whatever the time, and
 * velocities are judged against exactly these parts. The cast allows leaving out the other members
 * of a load.
 */
const stored = {
  rifleId: 'feld',
  cartridge: '6.5 Creedmoor',
  bullet: 'Fielding Match',
  bulletWeightGrains: 140,
  powder: 'Harrier',
  powderChargeGrains: 41.5,
  bcG7: 0.326,
  muzzleVelocityFps: 2710,
} as LoadProfile;

/**
 * The bullet's name stays as it was, so the weight alone has to make it another bullet.
 */
const HEAVIER = { bulletWeightGrains: 156 };

// In the third case 0.18 differs from the stored 0.326, so the comparison of values ends it before
// the bullets are looked at.
test.each<[string, Partial<LoadProfile>, RegExp | undefined]>([
  ['a heavier bullet', HEAVIER, /^0\.326 was the G7 of 140 gr Fielding Match\./],
  ['another bullet', { bullet: 'Veld 140' }, /^0\.326 was/],
  ['another one with a G7 of its own', { ...HEAVIER, bcG7: 0.18 }, undefined],
  ['the same bullet', {}, undefined],
])('a coefficient that stayed beside %s', (_, changed, told) => {
  const load = { ...stored, ...changed };
  const said = formerG7Doubt(load.bcG7, load, stored)?.message;
  told ? expect(said).toMatch(told) : expect(said).toBeUndefined();
});

test('the length of a former bullet is asked about as its G7 is, and its diameter where the cartridge tells none', () => {
  const sized = { ...stored, bulletLengthInches: 1.38, bulletDiameterInches: 0.264 };
  const told = (changed: Partial<LoadProfile>) => {
    const load = { ...sized, ...changed };
    return [
      formerLengthDoubt(load.bulletLengthInches, load, sized)?.message,
      formerDiameterDoubt(load.bulletDiameterInches, load, sized)?.message,
    ];
  };
  // Both messages name the stored bullet with its weight, not the one just entered, so they share
  // this ending.
  const ofFormer = 'of 140 gr Fielding Match. Is it right for this bullet?';
  expect(told({})).toEqual([undefined, undefined]);
  expect(told({ bullet: 'Veld 140' })).toEqual([`1.38 in was the length ${ofFormer}`, undefined]);
  expect(told({ bullet: 'Veld 140', bulletLengthInches: 1.4 })).toEqual([undefined, undefined]);
  // The diameter is asked about only once the cartridge changes too, to one for which
  // `bulletsOfCartridge` finds nothing.
  expect(told({ bullet: 'Veld 140', cartridge: 'Veld Match' })[1]).toBe(
    `0.264 in was the diameter ${ofFormer}`,
  );
  // Nobody has entered another bullet, or another bore.
  expect(told({ bullet: 'Feilding Match' })).toEqual([undefined, undefined]);
  // Here the cartridge is the same before and after, which is enough for silence although no
  // bullets are listed for it.
  const wildcat = { ...sized, cartridge: 'Veld Match' };
  expect(formerDiameterDoubt(0.264, { ...wildcat, bullet: 'Veld 140' }, wildcat)).toBeUndefined();
});

test.each<[string, Partial<LoadProfile>, RegExp | undefined]>([
  [
    'another powder',
    { powder: 'Kestrel' },
    /^In this load, 2710 fps was the velocity with 41\.5 gr Harrier\./,
  ],
  ['more powder', { powderChargeGrains: 43 }, /with 41\.5 gr Harrier\./],
  ['a heavier bullet', HEAVIER, /with 41\.5 gr Harrier behind 140 gr Fielding Match\./],
  ['another maker’s bullet of that weight', { bullet: 'Veld Solid 140' }, /behind 140 gr Fielding Match\./],
  ['what may be the next model', { bullet: 'Fielding Match II' }, /behind 140 gr Fielding Match\./],
  ['what may be the next powder', { powder: 'Harrier SC' }, /with 41\.5 gr Harrier\./],
  ['the bullet’s name with its weight', { bullet: 'Fielding 140 gr Match' }, undefined],
  ['its name mistyped before', { bullet: 'Feilding Match' }, undefined],
  ['a charge within what a scale is off', { powderChargeGrains: 41.7 }, undefined],
  ['the powder’s name written otherwise', { powder: 'harrier' }, undefined],
  ['another powder and a velocity of its own', { powder: 'Kestrel', muzzleVelocityFps: 2650 }, undefined],
])('a velocity that stayed beside %s', (_, changed, told) => {
  const load = { ...stored, ...changed };
  const said = formerVelocityDoubt(load.muzzleVelocityFps, load, stored)?.message;
  told ? expect(said).toMatch(told) : expect(said).toBeUndefined();
});

test('bullets of one line have a velocity each, though a single letter tells them apart', () => {
  // Unlike "Feilding" for "Fielding", this difference must not pass for a typing error.
  const before = { ...stored, bullet: 'Fielding GT-M' };
  expect(formerVelocityDoubt(2710, { ...before, bullet: 'Fielding GT-X' }, before)?.message).toMatch(
    /behind 140 gr Fielding GT-M\./,
  );
});

test('a velocity of which neither powder nor charge is known was that of its bullet', () => {
  // A charge of 0 counts as unsaid in `isOtherCharge` and the powder is equally empty on both
  // sides, so only the bullet can raise the doubt.
  const bare = { ...stored, bullet: '140 gr', powder: '', powderChargeGrains: 0 };
  expect(formerVelocityDoubt(2710, { ...bare, ...HEAVIER }, bare)?.message).toMatch(
    /^In this load, 2710 fps was the velocity with 140 gr\. /,
  );
});

test('another barrel is asked about while velocities rest on it; of another length, the save asks', () => {
  const rifle = { id: 'feld', caliber: '6.5 Creedmoor', barrelLengthMm: 660 };
  const componentAttachments = [{ role: 'barrel', componentId: 'next', attachedAt: '' }];
  const before = { ...rifle, unnamedBarrel: { part: 'first', published: '' } };
  // Each of these fails one condition of `velocitiesTold`: the rifle, a velocity above zero, or
  // the cartridge. With no load left to count, there is no question.
  const others = [
    { ...stored, rifleId: 'berg' },
    { ...stored, muzzleVelocityFps: 0 },
    { ...stored, cartridge: '.308 Winchester' },
  ];
  // Loads are counted by the stored rifle's caliber, so a caliber renamed in the edit still finds
  // this load.
  const doubt = (change: object, loads = [stored]) =>
    formerBarrelDoubt({ ...rifle, ...change }, before, loads)?.message;
  expect(doubt({ componentAttachments })).toMatch(
    /another barrel than until now, and 1 load of this rifle has /,
  );
  expect(doubt({ componentAttachments }, others)).toBeUndefined();
  // Another name may be the same cartridge's; another cartridge has another barrel.
  expect(doubt({ componentAttachments, caliber: '6.5' })).toMatch(/another barrel/);
  expect(doubt({ componentAttachments, caliber: '.308 Winchester' })).toBeUndefined();
  expect(doubt({ barrelLengthMm: 560 })).toBeUndefined();
  // The caliber "6.5" was accepted above as perhaps the same cartridge and the load has a
  // velocity, so the silence comes from the barrel comparison: a new length alone makes no other
  // part.
  expect(
    formerBarrelDoubt({ ...rifle, caliber: '6.5', barrelLengthMm: 560 }, rifle, [stored]),
  ).toBeUndefined();
});
