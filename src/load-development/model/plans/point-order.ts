import { GRAINS_PER_GRAM, METRES_PER_FOOT, MM_PER_INCH, storeTemperature } from '../../../shared/units';
import type { DevelopmentTestPoint } from '../records/plan-types';
import { developmentQuantityNumber } from '../values/quantity';

export type Setting = Pick<DevelopmentTestPoint, 'quantity' | 'value' | 'unit'>;

/** A test point with the number that places it among the others: a charge, a depth or a temperature. */
export interface PlacedPoint<Point extends Setting> {
  point: Point;
  key: number;
}

const celsius = (fahrenheit: number) => storeTemperature(fahrenheit, 'f');

/** The points of a step may differ in their units. Their order and distances are told in common ones: gr, mm, °C, fps. */
const IN_COMMON_UNIT: ReadonlyMap<string, (value: number) => number> = new Map([
  ['g', (value) => value * GRAINS_PER_GRAM],
  ['in', (value) => value * MM_PER_INCH],
  ['thou', (value) => value * 0.0254],
  ['°f', celsius],
  ['f', celsius],
  ['m/s', (value) => value / METRES_PER_FOOT],
]);

/** From the smallest setting to the greatest. One that is no number, such as a primer, has no place among them. */
export function pointsInKeyOrder<Point extends Setting>(points: readonly Point[]): PlacedPoint<Point>[] {
  return points
    .flatMap((point) => {
      const value = developmentQuantityNumber(point.quantity) ?? point.value;
      if (typeof value !== 'number' || !Number.isFinite(value)) return [];
      const unit = (point.quantity?.unit ?? point.unit ?? '').trim().toLowerCase();
      return { point, key: IN_COMMON_UNIT.get(unit)?.(value) ?? value };
    })
    .sort((a, b) => a.key - b.key);
}

/** The points as a ladder is drawn and shot, in whichever order they were planned; as planned where some are no numbers. */
export function alongLadder<Point extends Setting>(points: readonly Point[]): readonly Point[] {
  const placed = pointsInKeyOrder(points);
  return placed.length === points.length ? placed.map(({ point }) => point) : points;
}
