/*
 * Checks how a photo is fitted into a frame, and that taps turn into pixels and back.
 */
import { expect, test } from 'vitest';
import { framePhoto, pixelAt, placeOf } from './photo-frame';

/**
 * The height limits the scale to 0.1, so the photo is 300 wide with a band of 25 on either side.
 */
const photo = framePhoto({ width: 3000, height: 4000 }, { width: 350, height: 400 })!;

test.each([
  ['the grey band beside the photo', 24.9, 200, null],
  ['its corner', 325, 400, { x: 3000, y: 4000 }],
  ['its middle', 175, 200, { x: 1500, y: 2000 }],
])('a tap on %s', (_, x, y, pixel) => {
  expect(pixelAt(photo, x, y)).toEqual(pixel);
  if (pixel) expect(placeOf(photo, pixel)).toEqual({ x, y });
});

test('nothing is shown in a frame without a size', () => {
  expect(framePhoto({ width: 3000, height: 4000 }, { width: 0, height: 0 })).toBeNull();
});
