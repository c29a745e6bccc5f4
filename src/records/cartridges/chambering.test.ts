/*
 * Checks that the spellings people use for one chambering end up as one compared text, and that a
 * blank name becomes an empty one.
 */
import { expect, test } from 'vitest';
import { normalizeChambering } from './chambering';

// “30/06” becomes “30 06” by the steps, and the table of other names makes that “30-06
// springfield”. A bare “30-06” has no entry there and stays.
test.each([
  [
    '6.5 creedmoor',
    [
      '6.5 CM',
      '6,5 Creedmoor',
      '6.5mm Creedmoor',
      '6.5 mm Creedmoor',
      '6.5 Creedmoor™',
      '6.5\u00a0Creedmoor cartridge',
    ],
  ],
  ['308 win', ['.308 Winchester', '308 Win']],
  ['7.62x51', ['7.62 × 51', '7.62 x 51', '７.62x51']],
  ['22 wmr', ['22 Winchester Magnum Rimfire', '22 Win Mag', '22 WMR']],
  ['22 lr', ['.22 Long Rifle', '22 LR']],
  ['30-06 springfield', ['30/06', '30 06', '30-06 Springfield', '30 - 06 Springfield']],
  ['30-06', ['30-06']],
  ['300 win mag', ['300 Winchester Magnum', '300 Win Mag']],
  ['8mm mauser', ['8 millimetres Mauser']],
  ['', [' ']],
])('%j is how these are compared: %j', (compared, spellings) => {
  for (const spelling of spellings) expect(normalizeChambering(spelling)).toBe(compared);
});
