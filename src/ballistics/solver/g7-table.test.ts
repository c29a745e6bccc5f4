/*
 * Guards the G7 drag table and the curve drawn through it. The tests tie the CSV text to its
 * digest, compare the interpolation with an independent formula, and check which attestations
 * validReference accepts.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import {
  G7_POINTS,
  G7_REFERENCE_ATTESTATION,
  G7_REFERENCE_CSV,
  interpolateStandardG7Cd,
  validReference,
} from './g7-table';

test('the table is the one that its digest names', () => {
  expect(createHash('sha256').update(G7_REFERENCE_CSV).digest('hex')).toBe(G7_REFERENCE_ATTESTATION.sha256);
  expect(G7_POINTS).toHaveLength(84);
});

test('the curve passes through every point and ends level', () => {
  // Asked in rising and then falling order, so a result that depended on the previous lookup would
  // show. The copy keeps reverse from reordering the shared table.
  for (const { mach, cd } of [...G7_POINTS, ...[...G7_POINTS].reverse()]) {
    expect(interpolateStandardG7Cd(mach)).toBe(cd);
  }
  expect(interpolateStandardG7Cd(-1)).toBe(0.1198);
  expect(interpolateStandardG7Cd(7)).toBe(0.1618);
  // Infinity is not treated as a speed beyond the end: it gives NaN, not the last value.
  for (const none of [Number.NaN, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]) {
    expect(interpolateStandardG7Cd(none)).toBeNaN();
  }
});

test('between two points it is a Hermite cubic, in the end intervals a straight line', () => {
  const hermite = (mach: number) => {
    // The interval's start is the point before the first one at or above this Mach number, so the
    // number must lie above the first point.
    const k = G7_POINTS.findIndex((point) => point.mach >= mach) - 1;
    const [a, b, c, d] = [k - 1, k, k + 1, k + 2].map((i) => G7_POINTS[i]);
    const width = c!.mach - b!.mach;
    const s = (mach - b!.mach) / width;
    // In the first and last intervals one outer neighbour is missing, so there is no slope to take
    // from it.
    if (!a || !d) return b!.cd + s * (c!.cd - b!.cd);
    // The slope at a point is that of the chord between its two neighbours, times the width
    // because s runs from 0 to 1.
    const startRise = (width * (c!.cd - a.cd)) / (c!.mach - a.mach);
    const endRise = (width * (d.cd - b!.cd)) / (d.mach - b!.mach);
    return (
      (2 * s ** 3 - 3 * s ** 2 + 1) * b!.cd +
      (s ** 3 - 2 * s ** 2 + s) * startRise +
      (-2 * s ** 3 + 3 * s ** 2) * c!.cd +
      (s ** 3 - s ** 2) * endRise
    );
  };
  for (let mach = 0.013; mach < 5; mach += 0.0171) {
    expect(interpolateStandardG7Cd(mach)).toBeCloseTo(hermite(mach), 14);
  }
});

// Each change is laid over a valid attestation, so a refusal comes from that one field. The digest
// may be in capitals but not a digit short.
test.each([
  [{}, true],
  [{ sha256: G7_REFERENCE_ATTESTATION.sha256.toUpperCase() }, true],
  [{ sha256: G7_REFERENCE_ATTESTATION.sha256.slice(1) }, false],
  [{ model: 'G1' }, false],
  [{ approvedForProduction: false }, false],
  [{ referenceDataId: '' }, false],
  [{ source: '' }, false],
  [{ license: '' }, false],
])('drag data with %j may be used: %s', (change, isValid) => {
  expect(validReference({ ...G7_REFERENCE_ATTESTATION, ...change })).toBe(isValid);
});
