import type { CalculatorKey } from '../calibration/profiles/calculator-values';
import type { DocumentSettings } from '../document/local-data';
import { textOf } from '../shared/stored-values';
import { bcText, distanceText, rifleLengthText, unitName, velocityText } from '../shared/units';

export type CalculatorUnits = Pick<DocumentSettings, 'distanceUnit' | 'velocityUnit'>;

/** What rifle and load give the calculator, as the shooter reads it. */
export const CALCULATOR_TEXTS: Readonly<
  Record<CalculatorKey, (value: unknown, units: CalculatorUnits) => string>
> = {
  muzzleVelocityFps: (value, units) => velocityText(Number(value), units),
  bcG7: (value) => bcText(Number(value)),
  zeroDistanceM: (value, units) => distanceText(Number(value), units),
  sightHeightMm: (value, units) => rifleLengthText(Number(value), units),
  clickUnit: (value) => unitName(textOf(value)),
  clickValue: textOf,
};
