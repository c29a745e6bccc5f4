/*
 * Checks who may fire what: a load in its rifle, by name or by the owner's answer, a load whose
 * own name tells of another cartridge, and rounds that were made for another rifle. Answers are
 * given as plain data on the rifle, so each case shows what the same names come to with or without
 * them.
 */
import { expect, test } from 'vitest';
import { normalizeRifles } from '../repair/rifle';
import { assessLoadRifleCompatibility, cartridgeDoubt, mayBeFiredIn, otherCartridgeDoubt } from './load-fit';

// A load with an empty rifleId is judged by its cartridge alone. One of “r2” is refused even where
// the names match, and that warning stands before the one about the cartridge.
test.each([
  ['6.5 Creedmoor', { rifleId: 'r1', cartridge: '6.5 CM' }, 'compatible', []],
  ['6.5 Creedmoor', { rifleId: '', cartridge: '6.5 CM' }, 'compatible', []],
  ['6.5 Creedmoor', { rifleId: 'r1', cartridge: ' ' }, 'unknown', [/cannot be verified/]],
  [
    '308 Win ',
    { rifleId: 'r1', cartridge: '6.5 CM' },
    'incompatible',
    [/^Load cartridge 6.5 CM does not match rifle chambering 308 Win\./],
  ],
  ['6.5 CM', { rifleId: 'r2', cartridge: '6.5 CM' }, 'incompatible', [/different rifle profile/]],
  [
    '308 Win',
    { rifleId: 'r2', cartridge: '6.5 CM' },
    'incompatible',
    [/different rifle profile/, /does not match/],
  ],
])('a rifle in %j and the load %j are %s', (caliber, load, status, warnings) => {
  const result = assessLoadRifleCompatibility({ id: 'r1', caliber }, load);
  expect(result).toMatchObject({ status, compatible: status === 'compatible' });
  expect(result.warnings).toEqual(warnings.map((warning) => expect.stringMatching(warning)));
});

test('a rifle fires what its owner says is the same cartridge, also from a phone that hadn’t heard of the new name', () => {
  const names: [string, string] = ['6.5x55 Krag', '6.5x55 SE'];
  const load = { rifleId: 'r1', cartridge: names[0] };
  const fitsAfter = (isSame: boolean) => {
    const rifle = { id: 'r1', name: 'Krag', caliber: names[1], cartridgeAnswers: [{ names, isSame }] };
    const doubt = cartridgeDoubt(load, { rifles: normalizeRifles([rifle]) });
    return [assessLoadRifleCompatibility(rifle, load).compatible, doubt?.instead];
  };
  // By spelling alone these two names differ, so the answer decides. After a no, the doubt offers
  // the rifle's own caliber instead.
  expect(fitsAfter(true)).toEqual([true, undefined]);
  expect(fitsAfter(false)).toEqual([false, '6.5x55 SE']);
});

// Of the cartridges found in the name, the longest is asked about, but none if one of them fits:
// “308 Win” settles the row with 30-06. A bare “308” has neither three letters nor an “x” between
// digits, and doesn't count.
test.each([
  ['6,5 Creedmoor vom Onkel', '6.5 Creedmoor'],
  ['Match 223 Rem 55 gr', '223 Rem'],
  ['308 from the 6.5x55 brass', '6.5x55'],
  ['308 Win, necked from 30-06 Springfield', null],
  ['300 m load, 6 o’clock hold, 6.5 mil up', null],
  ['140 gr match', null],
])(
  'a load for .308 Winchester called “%s” is asked about where that tells of another cartridge',
  (name, other) =>
    expect(otherCartridgeDoubt(name, '.308 Winchester')?.message.match(/^“(.*?)”/)?.[1] ?? null).toBe(other),
);

test('a rifle whose cartridge has a second name fires no more than by the first', () => {
  const names: [string, string] = ['30-06 Springfield', '30-06 M1'];
  const rifles = [{ id: 'r1', cartridgeAnswers: [{ names, isSame: true, areTwoNames: true }] }];
  // The rounds are given to “r2” below, as those of the rifle in use would pass whatever their
  // cartridge. No case capacity is listed for “30-06 M1”; it's the first name that rules out .308
  // Winchester, with 71 grains of water against 58.
  const isFired = mayBeFiredIn({ rifleId: 'r1', cartridge: names[1] }, rifles);
  const fitting = [...names, '.308 Winchester'].filter((cartridge) => isFired({ rifleId: 'r2', cartridge }));
  expect(fitting).toEqual(names);
});
