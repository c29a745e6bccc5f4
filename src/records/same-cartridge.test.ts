/*
 * Checks in pairs which spellings count as one cartridge, and which near misses must stay apart.
 */
import { expect, test } from 'vitest';
import { isSameCartridge } from './same-cartridge';

// "6.5x47" equals "6.5x47 Lapua" because its measures begin the longer name, followed by a space.
// "7x57R" fails that against "7x57 Mauser", and two empty names never match.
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
  ['', '', false],
])('“%s” and “%s” are one cartridge: %s', (one, other, isSame) => {
  expect(isSameCartridge(one, other)).toBe(isSame);
});
