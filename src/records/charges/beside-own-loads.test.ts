/*
 * Checks what the owner's other loads say about a charge: whether it is far above them, which load
 * of another rifle it matches, and which load some rounds must belong to. The tables vary one
 * shared recipe, so a row shows which part changes the answer.
 */
import { expect, test } from 'vitest';
import type { LoadProfile } from '../record-types';
import { besideOwnLoadsDoubt, loadMadeSo, workedUpElsewhere } from './beside-own-loads';

const RECIPE = {
  rifleId: 'rifle',
  cartridge: '.308 Winchester',
  bullet: 'Match HP',
  bulletWeightGrains: 175,
  powder: 'Pulver 4',
  powderChargeGrains: 43.5,
};

// The bound is a tenth above the greatest charge of the same recipe, 43.5 × 1.1 = 47.85 gr, so
// 53.5 gr is asked about and 45.5 gr is not.
test.each([
  [
    53.5,
    {},
    '53.5 gr is 10 gr more than “Onkels Patronen” has with the same bullet and powder. Is it right?',
  ],
  [
    53.5,
    { cartridge: 'Elgbørsa' },
    '53.5 gr is 10 gr more than “Onkels Patronen” has with the same bullet and powder. Is it right?',
  ],
  [45.5, {}, undefined], // the next step of a ladder
  [53.5, { powder: 'Tundra 7' }, undefined],
  [53.5, { bulletWeightGrains: 125, bullet: 'Varmint' }, undefined],
  [53.5, { cartridge: '.300 Win Mag' }, undefined],
])('%d gr beside 43.5 gr, as %j', (grains, typed, message) => {
  const others = [{ ...RECIPE, id: 'uncle', name: 'Onkels Patronen' } as LoadProfile];
  expect(besideOwnLoadsDoubt(grains, { ...RECIPE, ...typed }, others)?.message).toBe(message);
});

// A load of this rifle with 43.8 gr covers the 43.5 gr, one with 42.5 gr does not.
test.each<[string, Partial<LoadProfile>, Partial<LoadProfile>[], boolean]>([
  ['the uncle’s charge', {}, [], true],
  ['less than that', { powderChargeGrains: 42 }, [], false],
  ['as much as another load of this rifle', {}, [{ powderChargeGrains: 43.8 }], false],
  ['more than any load of this rifle', {}, [{ powderChargeGrains: 42.5 }], true],
  ['another powder', { powder: 'Tundra 7' }, [], false],
])('%s was worked up in another rifle: %j', (_, typed, own, isTold) => {
  const uncles = { ...RECIPE, id: 'uncle', rifleId: 'uncles' } as LoadProfile;
  const loads = [uncles, ...own.map((load) => ({ ...RECIPE, id: 'own', ...load }) as LoadProfile)];
  expect(workedUpElsewhere({ ...RECIPE, ...typed }, loads)).toBe(isTold ? uncles : undefined);
});

// Zero stands for bought rounds and matches nothing, even a load whose charge is zero as well.
// With an empty powder name, equal charges of 42 gr do not suffice.
test.each<[grains: number, powder: string, other: Partial<LoadProfile>, isOfThat: boolean]>([
  [42, 'Pulver 4', {}, true],
  [42, 'Tundra 7', {}, false],
  [42, 'Pulver 4', { powder: '' }, false],
  [0, 'Pulver 4', { powder: '', powderChargeGrains: 0 }, false],
])('%d gr %s are surely of another load with %j: %j', (grains, powder, other, isOfThat) => {
  const loads = [{ ...RECIPE, id: 'other', powderChargeGrains: 42, ...other } as LoadProfile];
  expect(loadMadeSo(grains, powder, { ...RECIPE, id: 'own' }, loads) !== undefined).toBe(isOfThat);
});
