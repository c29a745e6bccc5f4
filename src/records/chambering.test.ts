/*
 * Pins down how chamberings are compared and how a load is judged against a rifle. The first table
 * maps many spellings to one form; the second expects a status together with its warnings. They
 * belong together, since "6.5 CM" has to fit a rifle in "6.5 Creedmoor".
 */
import { expect, test } from 'vitest';
import { assessLoadRifleCompatibility, normalizeChambering } from './chambering';

// A bare "30-06" stays as it is, although "30/06" and "30 06" gain "springfield". Full-width
// digits, a no-break space and a blank text are covered too.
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

// The rifle is r1 in each row. An empty `rifleId` counts as no conflict, and a blank cartridge
// gives "unknown".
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
  // Comparing whole arrays fixes the number and order of warnings: the other rifle comes before
  // the cartridge, and a fitting load has none.
  expect(result.warnings).toEqual(warnings.map((warning) => expect.stringMatching(warning)));
});
