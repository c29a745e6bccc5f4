import { expect, test } from 'vitest';
import { TARGET_PAGE_SPECS } from '../page-specs';
import { signDoubt } from './corner-signs';
import { CORNERS, type PixelPoint } from './homography';

/** As a phone sees the sheet that is held at an angle. */
const seen = (x: number, y: number): PixelPoint => {
  const depth = 1 + 0.0006 * x + 0.0011 * y;
  return { x: (300 + 11 * x + y) / depth, y: (200 + 11 * y - 2 * x) / depth };
};

test.each(Object.values(TARGET_PAGE_SPECS))('on $label, the corners of the paper are no signs', (page) => {
  const { key: paperSize, widthMm, heightMm } = page;
  const marked = (insetMm: number) =>
    CORNERS.map((corner) => ({
      corner,
      pixel: seen(
        corner.endsWith('left') ? insetMm : widthMm - insetMm,
        corner.startsWith('top') ? insetMm : heightMm - insetMm,
      ),
    }));
  const doubt = (insetMm: number, code: PixelPoint | null = seen(widthMm - 24, 22)) =>
    signDoubt({ mode: 'zero-group', paperSize }, marked(insetMm), code);
  expect([9, 11, 7, 0].map((insetMm) => doubt(insetMm))).toEqual([null, null, null, 'beside']);
  // Unread, or another copy's on the same frame.
  expect([doubt(0, null), doubt(0, seen(24, 22))]).toEqual(['unchecked', 'unchecked']);
});

test.each([1, 2, 3])(
  'a sheet that lies %d quarter turns round is told from one that lies upright',
  (turns) => {
    const { widthMm, heightMm } = TARGET_PAGE_SPECS.a4;
    const places = [seen(9, 9), seen(widthMm - 9, 9), seen(widthMm - 9, heightMm - 9), seen(9, heightMm - 9)];
    const marks = CORNERS.map((corner, i) => ({ corner, pixel: places[(i + turns) % places.length]! }));
    const doubt = signDoubt({ mode: 'zero-group', paperSize: 'a4' }, marks, seen(widthMm - 24, 22));
    expect(doubt).toBe('turned');
  },
);
