/*
 * Draws symbols from their SVG and has jsQR read them back; codewords, checksums and payloads are
 * also held against fixed values. pixels and maskOf find squares by the exact text of their paths,
 * so both must follow any change in how compactTemplateQrSvg writes them.
 */
import jsQR from 'jsqr';
import { expect, test } from 'vitest';
import { checksum } from '../../shared/checksum';
import { dataCodewords, ecc } from './codewords';
import { compactTemplateQrSvg } from './qr-svg';
import { compactTemplatePayload } from './worksheet-payload';

const MODULE_SIZE = 4;

/** Draws the squares of the SVG as pixels, a few a module. */
function pixels(svg: string) {
  // 21 modules and the 4 light ones on either side.
  const side = 29 * MODULE_SIZE;
  // White and opaque; the squares overwrite red, green and blue but leave alpha at 255.
  const image = new Uint8ClampedArray(side * side * 4).fill(255);
  for (const [, column, row] of svg.matchAll(/M(\d+) (\d+)h1v1h-1z/g)) {
    for (let y = 0; y < MODULE_SIZE; y += 1) {
      const start = ((Number(row) * MODULE_SIZE + y) * side + Number(column) * MODULE_SIZE) * 4;
      for (let x = 0; x < MODULE_SIZE; x += 1) image.fill(0, start + x * 4, start + x * 4 + 3);
    }
  }
  return { image, side };
}

// Eight ° take 16 bytes in UTF-8, so they fit into the 17.
test.each(['', 'abc', 'QNT1|07AIGAZ|ZZ9', 'QNR1|0ZTNTFP|7PR', 'LD1|ABC123|1234', '°'.repeat(8)])(
  'another reader gets %j back',
  (payload) => {
    const { image, side } = pixels(compactTemplateQrSvg(payload));
    expect(jsQR(image, side, side)?.data).toBe(payload);
  },
);

/** Three of the format's bits, which stand in the symbol's row 8, name the mask. */
function maskOf(svg: string): number {
  // The drawing is shifted by 4 both ways, so row 8 is at 12. Mask 0 stands there as dark, light,
  // dark: 101, which the XOR turns back into 0.
  const bits = [2, 3, 4].map((column) => (svg.includes(`M${column + 4} 12h`) ? 1 : 0));
  return Number.parseInt(bits.join(''), 2) ^ 0b101;
}

test('each payload gets the mask that suits it, and can be read under whichever it is', () => {
  const masks = new Set<number>();
  for (let index = 0; index < 60; index += 1) {
    const payload = `QNT1|${checksum(String(index))}|000`;
    const svg = compactTemplateQrSvg(payload);
    const { image, side } = pixels(svg);
    expect(jsQR(image, side, side)?.data).toBe(payload);
    masks.add(maskOf(svg));
  }
  expect(masks.size).toBeGreaterThan(4);
  expect(maskOf(compactTemplateQrSvg('abc'))).toBe(0);
});

test('the codewords are those of the standard', () => {
  const data = dataCodewords('abc');
  // The mode 0100, the length 00000011 and the letters straddle the codewords: 01000000 is 64,
  // 00110110 is 54. The terminator fills up the fifth, and 14 of padding make 19.
  expect(data).toEqual([64, 54, 22, 38, 48, ...Array.from({ length: 7 }, () => [236, 17]).flat()]);
  expect(ecc(data)).toEqual([182, 160, 44, 120, 186, 25, 106]);
  expect(dataCodewords('x'.repeat(17))).toHaveLength(19);
});

// The second has only 17 characters, but é takes two bytes.
test.each(['x'.repeat(18), `${'x'.repeat(16)}é`])('%j is too long', (payload) => {
  expect(() => compactTemplateQrSvg(payload)).toThrow('Worksheet QR payload is too long');
});

test.each([
  ['abc', '07AIGAZ'],
  ['', '0ZTNTFP'],
])('the checksum of %j is %s', (text, expected) => {
  expect(checksum(text)).toBe(expected);
});

test('a worksheet’s payload names its template without its id, and its revision', () => {
  const payload = compactTemplatePayload(' sheet-1 ', 36);
  // The id is trimmed before it goes into the checksum, and 36 is written 10 in base 36.
  expect(payload).toBe(`QNR1|${checksum('QNR1|sheet-1|36')}|10`);
  expect(compactTemplatePayload('x'.repeat(160), 9999)).toMatch(/\|7PR$/);
});

test.each([
  ['', 1, 'template ID'],
  ['x'.repeat(161), 1, 'template ID'],
  ['sheet', 0, 'revision'],
  ['sheet', 10_000, 'revision'],
  ['sheet', 2.5, 'revision'],
  ['sheet', '3' as unknown as number, 'revision'],
])('a worksheet %j of revision %j is refused', (id, revision, reason) => {
  expect(() => compactTemplatePayload(id, revision)).toThrow(reason);
});
