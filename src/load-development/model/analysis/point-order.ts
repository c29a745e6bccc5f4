import type { DevelopmentPointAnalysis } from '../outcome-types';
import { developmentQuantityNumber } from '../quantity';

/** A test point with the number that places it among the others: a charge, a depth or a temperature. */
export interface PlacedPoint {
  point: DevelopmentPointAnalysis;
  key: number;
}

/** From the smallest setting to the greatest. One that is no number, such as a primer, has no place among them. */
export function pointsInKeyOrder(points: readonly DevelopmentPointAnalysis[]): PlacedPoint[] {
  return points
    .flatMap((point) => {
      const key = developmentQuantityNumber(point.quantity) ?? point.value;
      return typeof key === 'number' && Number.isFinite(key) ? { point, key } : [];
    })
    .sort((a, b) => a.key - b.key);
}
