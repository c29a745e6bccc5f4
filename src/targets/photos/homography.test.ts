/*
 * Checks the mapping from photo pixels to sheet millimetres against places known beforehand. Bare
 * pixels become corner marks, the marks become a matrix, and the matrix is applied to single
 * points. The same marks feed the checks for mirroring and rotation, and marks that span no convex
 * shape must be refused.
 */
import { expect, test } from 'vitest';
import {
  type CornerMark,
  createPhotoToTargetHomography,
  mapPhotoPointToTemplateMm,
  photoFiducialOrderIsMirrored,
  photoFiducialsMatchRotation,
} from './homography';

const A4 = { mode: 'zero-group', paperSize: 'a4' } as const;

type Pixel = readonly [x: number, y: number];

/** The corners from the top left one clockwise. */
const corners = (...[topLeft, topRight, bottomRight, bottomLeft]: Pixel[]): CornerMark[] =>
  Object.entries({
    'top-left': topLeft,
    'top-right': topRight,
    'bottom-right': bottomRight,
    'bottom-left': bottomLeft,
  }).flatMap(([corner, pixel]) =>
    pixel ? [{ corner: corner as CornerMark['corner'], pixel: { x: pixel[0], y: pixel[1] } }] : [],
  );

/**
 * Ten pixels to the millimetre: the printed mark at 9 mm lies at 90, the one at 201 mm at 2010.
 */
const upright: Pixel[] = [
  [90, 90],
  [2010, 90],
  [2010, 2880],
  [90, 2880],
];
/** As a 50 megapixel camera sees a sheet that leans far back and is turned a little. */
const leaning: Pixel[] = [
  [3120, 1404],
  [5133, 1610],
  [6021, 5528],
  [1290, 5102],
];

// Each case is itself an array, so its four pixels arrive as separate arguments and are gathered
// again.
test.each([upright, leaning])('every corner of the photo lies on its printed mark', (...pixels) => {
  const homography = createPhotoToTargetHomography(A4, corners(...pixels));
  const places = pixels.map(([x, y]) => mapPhotoPointToTemplateMm(homography, { x, y }));
  const marks = [
    [9, 9],
    [201, 9],
    [201, 288],
    [9, 288],
  ];
  places.forEach(({ x, y }, i) => {
    expect(x).toBeCloseTo(marks[i]![0]!, 5);
    expect(y).toBeCloseTo(marks[i]![1]!, 5);
  });
});

// A perspective keeps straight lines straight, so the diagonals still cross at the centre, (9 +
// 201) / 2 = 105 and (9 + 288) / 2 = 148.5. This point took no part in solving the matrix.
test('the diagonals of a leaning sheet cross at its centre', () => {
  const [a, b, c, d] = leaning as [Pixel, Pixel, Pixel, Pixel];
  const cross = (p: Pixel, q: Pixel) => p[0] * q[1] - p[1] * q[0];
  const along = (p: Pixel, q: Pixel): Pixel => [q[0] - p[0], q[1] - p[1]];
  // How far along the diagonal from a to c the other one crosses it; it would be 0.5 on an upright
  // sheet.
  const share = cross(along(a, b), along(b, d)) / cross(along(a, c), along(b, d));
  const [dx, dy] = along(a, c);
  const homography = createPhotoToTargetHomography(A4, corners(...leaning));
  const centre = mapPhotoPointToTemplateMm(homography, { x: a[0] + share * dx, y: a[1] + share * dy });
  expect(centre.x).toBeCloseTo(105, 6);
  expect(centre.y).toBeCloseTo(148.5, 6);
});

test('only a mirror changes the way in which the corners run', () => {
  const [a, b, c, d] = upright as [Pixel, Pixel, Pixel, Pixel];
  expect(photoFiducialOrderIsMirrored(corners(a, b, c, d))).toBe(false);
  // Half a turn keeps the corners clockwise; swapping left and right, as below, makes the signed
  // area negative.
  expect(photoFiducialOrderIsMirrored(corners(c, d, a, b))).toBe(false);
  expect(photoFiducialOrderIsMirrored(corners(b, a, d, c))).toBe(true);
});

test.each([
  [0, upright],
  [90, [upright[1], upright[2], upright[3], upright[0]]],
  [180, [upright[2], upright[3], upright[0], upright[1]]],
  [270, [upright[3], upright[0], upright[1], upright[2]]],
] as [number, Pixel[]][])('corners tell that the sheet is turned by %d°', (turned, pixels) => {
  // All four rotations are tried, so a corner order that also matched a second one would fail.
  const matching = ([0, 90, 180, 270] as const).filter((rotation) =>
    photoFiducialsMatchRotation(corners(...pixels), rotation),
  );
  expect(matching).toEqual([turned]);
});

const DEGENERATE = 'Confirmed fiducial quadrilateral is degenerate.';

// The lone pixel of the second case becomes another top-left, so the count of four passes and the
// doubled name is what fails. The corner inside the others leaves a large area, and only its turn
// the other way gives it away.
test.each<[string, CornerMark[], string]>([
  ['a missing corner', corners(...upright.slice(0, 3)), 'Exactly four confirmed fiducials are required.'],
  [
    'a corner twice',
    [...corners(...upright.slice(0, 3)), ...corners([90, 2880])],
    'Exactly one top-left fiducial is required.',
  ],
  ['corners on a line', corners([0, 0], [10, 0], [20, 0], [30, 0]), DEGENERATE],
  ['two corners in one place', corners([0, 0], [0, 0], [20, 20], [0, 20]), DEGENERATE],
  ['two corners confirmed crosswise', corners([90, 90], [2010, 2880], [2010, 90], [90, 2880]), DEGENERATE],
  ['a corner inside the others', corners([90, 90], [2010, 90], [400, 400], [90, 2880]), DEGENERATE],
  ['no number', corners([Number.NaN, 0], [10, 0], [10, 10], [0, 10]), 'top-left fiducial must contain'],
])('refuses %s', (_, fiducials, message) => {
  expect(() => createPhotoToTargetHomography(A4, fiducials)).toThrow(message);
});

test('nothing is measured on the horizon', () => {
  // The depth is -0.01 * 100 + 1 = 0 for every point with y = 100, whatever its x.
  const homography = [1, 0, 0, 0, 1, 0, 0, -0.01, 1];
  expect(() => mapPhotoPointToTemplateMm(homography, { x: 5, y: 100 })).toThrow('invalid projective horizon');
});
