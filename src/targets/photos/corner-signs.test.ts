/*
 * Tests how corner marks on a photo are judged against the printed sheet. Places are given in
 * millimetres and projected to pixels by one fixed slanted view, which the code under test has to
 * undo. The code and the aim are projected by the same view, so a wrong mark shows up as a code or
 * an aim that lands in the wrong place.
 */
import { expect, test } from 'vitest';
import { TARGET_PAGE_SPECS } from '../page-specs';
import { signDoubt } from './corner-signs';
import { CORNERS, type PixelPoint } from './homography';

/** As a phone sees the sheet that is held at an angle. */
const seen = (x: number, y: number): PixelPoint => {
  // The divisor grows to the right and downwards, so the sheet shrinks towards its lower right
  // corner, as in real perspective. A plain scale or shift couldn't undo it.
  const depth = 1 + 0.0006 * x + 0.0011 * y;
  return { x: (300 + 11 * x + y) / depth, y: (200 + 11 * y - 2 * x) / depth };
};

const A4 = { mode: 'zero-group', paperSize: 'a4' } as const;
const CODE = seen(186, 22);
/** Each corner's mark, in millimetres of the sheet. */
const SIGNS = {
  'top-left': [9, 9],
  'top-right': [201, 9],
  'bottom-right': [201, 288],
  'bottom-left': [9, 288],
} as const;

type Place = readonly [x: number, y: number];

/**
 * Only the marks in `changed` move. The codes stay where the photo shows them, which is what gives
 * a wrong mark away.
 */
function doubtOf(
  changed: Partial<Record<keyof typeof SIGNS, Place>>,
  { aim, own = [CODE], others = [] }: { aim?: Place; own?: PixelPoint[]; others?: PixelPoint[] } = {},
) {
  const places = { ...SIGNS, ...changed };
  const fiducials = CORNERS.map((corner) => ({ corner, pixel: seen(...places[corner]) }));
  const confirmedAimPoint = aim ? { pixel: seen(...aim) } : null;
  return signDoubt(A4, { fiducials, confirmedAimPoint }, { own, others });
}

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
  const doubt = (insetMm: number, own = [seen(widthMm - 24, 22)]) =>
    signDoubt(
      { mode: 'zero-group', paperSize },
      { fiducials: marked(insetMm), confirmedAimPoint: null },
      { own, others: [] },
    );
  // Marks on the paper's corners are taken for signs 9 mm in. On A4 that puts the code at about
  // (179, 29.7) instead of (186, 22), some 10 mm off and beyond the 5 mm allowed. An inset of 11
  // moves it by only about 2.5 mm.
  expect([9, 11, 7, 0].map((insetMm) => doubt(insetMm))).toEqual([null, null, null, 'beside']);
  expect(doubt(0, [])).toBe('unchecked');
});

test.each([1, 2, 3])(
  'a sheet that lies %d quarter turns round is told from one that lies upright',
  (turns) => {
    // Each mark gets the place of the corner that many steps further on, so each of the three
    // turns that are tried is the matching one once.
    const corners = CORNERS.map((corner, i) => [corner, SIGNS[CORNERS[(i + turns) % CORNERS.length]!]]);
    expect(doubtOf(Object.fromEntries(corners))).toBe('turned');
  },
);

test('of two sheets on one photo, only the marks on the right one count', () => {
  // Its neighbour lies 10 mm to the right.
  const beside = seen(186 - 220, 22);
  // At x = -34 the code lies off the marked paper, hence another sheet and not merely marks beside
  // their signs.
  expect(doubtOf({}, { own: [beside] })).toBe('elsewhere');
  // With two copies on the photo, one code in its printed place is enough.
  expect(doubtOf({}, { own: [beside, CODE] })).toBeNull();
  // Shots have gone through its own code.
  expect(doubtOf({}, { own: [], others: [CODE] })).toBe('elsewhere');
  expect(doubtOf({}, { own: [], others: [beside] })).toBe('unchecked');
});

// The code alone can't catch these marks, since it lies near the top. With the lower signs marked
// at 272 instead of 288, it moves by less than 1 mm, but an aim at 155 lands near 164, too far
// from its dot.
test.each<[string, Parameters<typeof doubtOf>[0], Place, string | null]>([
  ['on the dot', {}, [101, 154], null],
  ['on an outer dot', {}, [50.8, 86.2], null],
  ['on blank paper', {}, [120, 175], 'aim'],
  [
    'on the dot, while the lower signs are cut off',
    { 'bottom-left': [9, 272], 'bottom-right': [201, 272] },
    [100, 155],
    'aim',
  ],
  ['on the dot, while one sign is marked too high', { 'bottom-right': [201, 248] }, [100, 155], 'aim'],
  ['on the dot, while a bar is taken for a sign', { 'bottom-left': [55, 281] }, [100, 155], 'aim'],
])('an aim %s', (_, changed, aim, doubt) => {
  expect(doubtOf(changed, { aim })).toBe(doubt);
});
