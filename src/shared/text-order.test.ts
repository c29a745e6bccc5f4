import fc from 'fast-check';
import { expect, test } from 'vitest';
import { compareText } from './text-order';

const english = new Intl.Collator('en');

const textOf = (characters: string) =>
  fc.string({ unit: fc.constantFrom(...characters), maxLength: 5 }).filter((text) => !/l·/i.test(text));

const latin1 = Array.from({ length: 256 }, (_, code) => String.fromCharCode(code)).join('');

test.each([
  ['all of ASCII and Latin-1', latin1],
  ['letters that differ in accents, case and style', 'aAáÁàâäåãªæÆeEéêëËsSßoOóôöøØº'],
  ['digits, blanks and marks', '0123¹²³¼½¾⁄ \u00a0-_.…·\t\u00ad'],
  ['names and ids as people and the app write them', 'abRZ09 -·.:ëô'],
  ['what phone keyboards add', 'aA\'"‘’“”–—…šŠłŁœŒ'],
])('orders %s as the English collator does', (_, characters) => {
  const text = textOf(characters);
  fc.assert(
    fc.property(text, text, (a, b) => Math.sign(compareText(a, b)) === english.compare(a, b)),
    { numRuns: 5000 },
  );
});

test('gives one order to texts of any script', () => {
  const anyText = fc.string({ unit: fc.constantFrom(...'aAé·Ωж漢😀\u0301\u0000\ud83d'), maxLength: 4 });
  fc.assert(
    fc.property(anyText, anyText, anyText, (a, b, c) => {
      const [first, second, third] = [a, b, c].sort(compareText) as [string, string, string];
      expect(compareText(first, second)).toBeLessThanOrEqual(0);
      expect(compareText(first, third)).toBeLessThanOrEqual(0);
      expect(Math.sign(compareText(third, first)) + Math.sign(compareText(first, third))).toBe(0);
    }),
    { numRuns: 5000 },
  );
});
