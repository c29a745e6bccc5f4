/*
 * Checks that a powder's text gets its maker in front only where the name doesn't already begin
 * with it, and that a blank maker still matches.
 */
import { expect, test } from 'vitest';
import { isSamePowder, powderText } from './powder';

test.each([
  ['Vihtavuori', 'N150', 'Vihtavuori N150'],
  ['IMR', 'IMR 4895', 'IMR 4895'],
  ['', ' N150 ', 'N150'],
])(
  'a powder of %j called %j is %j, and the same without its maker',
  (powderManufacturer, powderName, text) => {
    const powder = { powderManufacturer, powderName };
    expect(powderText(powder)).toBe(text);
    expect(isSamePowder(powder, { powderManufacturer: '', powderName })).toBe(true);
  },
);
