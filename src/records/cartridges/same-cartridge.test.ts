/*
 * Checks the two ways of comparing cartridge names against each other. The strict one says yes
 * only where both names surely mean one cartridge, the lenient one also where they might. A name
 * can therefore be unequal to a cartridge by the first and still possible by the second.
 */
import { expect, test } from 'vitest';
import { mayBeSameCartridge } from './case-capacities';
import { isSameCartridge } from './same-cartridge';

// Near misses stand beside the matches: a rimmed “7x57R” is no 7x57, “.338 LM” is the Lapua and
// not the Winchester, and a bare “7.62” is too little to tell. Two empty names aren't one
// cartridge, though they are equal.
test.each<[string, string, boolean]>([
  ['.308 Winchester', '.308', true],
  ['.308 Winchester', '308W', true],
  ['.308 Winchester', '.308 Win.', true],
  ['.308 Winchester', 'Winchester 308', true],
  ['.308 Winchester', '7,62×51 mm NATO', true],
  ['.308 Winchester', '7.62 NATO', true],
  ['.308 Winchester', '7.62', false],
  ['6.5 Creedmoor', '6.5x48', true],
  ['300WM', '.300 Winchester Magnum', true],
  ['8x58R Danish Krag', '8 x 58 R Danish-Krag', true],
  ['8x57 I', '8x57 IS', false],
  ['6.5x47 Lapua', '6.5x47', true],
  ['7x57 Mauser', '7x57R', false],
  ['.308 Winchester', '.300 Win Mag', false],
  ['6.5 Creedmoor', '6.5x55 SE', false],
  ['.22', '.22 lfB', true],
  ['.22 LR', '22lr', true],
  ['.22 LR', '.22 Hornet', false],
  ['.22 LR', '.22 WMR', false],
  ['7x57', '7 x 57 R', false],
  ['6.5x55', '6.5x55 AI', false],
  ['6.5 PRC', 'PRC 6,5', true],
  ['6.5x55', '6,5 Krag', true],
  ['6.5x55 SE', '6.5 Swedish', true],
  ['6,5x55 Skan', 'Swede', true],
  ['6.5 Creedmoor', '6.5 Creed', true],
  ['6mm Creedmoor', '6.5 Creed', false],
  ['6,5 CM', '6,5 Creedmor', true],
  ['6mm Creedmoor', '6.5 Creedmor', false],
  ['.300 Winchester Magnum', '300 Winchster Magnun', true],
  ['7 mm Remington Magnum', '7 Mag', true],
  ['7mm PRC', '7 Mag', false],
  ['.30-06 Springfield', '30.06', true],
  ['.338 Lapua Magnum', '.338 LM', true],
  ['.338 Winchester Magnum', '.338 LM', false],
  ['7mm-08 Remington', '7-08', true],
  ['6mm BR Norma', '6BR', true],
  ['.300 WSM', '.300 Winchester Short Magnum', true],
  ['.300 WSM', '.300 Win Mag', false],
  ['', '', false],
])('“%s” and “%s” are one cartridge: %s', (one, other, isSame) => {
  expect(isSameCartridge(one, other)).toBe(isSame);
});

// “300 Win” shares the Winchester family with both the Magnum and the WSM, but not with PRC or
// Norma. The 7mm Remington Magnum and the 7x64 are parted by their case capacities, 87 and 70.
test.each([
  // Only the owner knows which one that is.
  ['300 Win', ['.300 Winchester Magnum', '.300 WSM'], ['.300 PRC', '.300 Norma Magnum']],
  ['6.5 Creedmore', ['6.5 Creedmoor'], ['.308 Winchester']],
  ['7mm Remington Magnum', ['7 Rem'], ['7mm STW', '7mm PRC', '7x64']],
  ['Swede', [], ['.308 Winchester', '6.5 Creedmoor']],
])('“%s” may be %j, and is surely none of %j', (name, perhaps, others) => {
  const told = [...perhaps, ...others].filter((other) => mayBeSameCartridge(name, other));
  // Fails both for a missing candidate and for one too many, as the lenient answer must keep the
  // first list whole and nothing of the second.
  expect(told).toEqual(perhaps);
  // What is only possible mustn't pass for the same, or nobody would be asked. With an empty list,
  // as for “Swede”, this holds by itself.
  expect(perhaps.some((other) => isSameCartridge(name, other))).toBe(false);
});
