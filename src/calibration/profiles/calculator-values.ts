import { workingBcG7 } from '../../ballistics/firing-solution-inputs';
import type { ClickUnit, LoadProfile, RifleProfile } from '../../records/record-types';

/** What a rifle and its load give the calculator, and what a calibration can give in their place. */
export interface CalculatorValues {
  muzzleVelocityFps: number;
  bcG7: number;
  zeroDistanceM: number;
  sightHeightMm: number;
  clickUnit: ClickUnit;
  clickValue: number;
}

export type CalculatorKey = keyof CalculatorValues;

/** As the shooter calls them. */
export const CALCULATOR_NAMES: Readonly<Record<CalculatorKey, string>> = {
  muzzleVelocityFps: 'muzzle velocity',
  bcG7: 'G7 BC',
  zeroDistanceM: 'zero distance',
  sightHeightMm: 'sight height',
  clickUnit: 'click unit',
  clickValue: 'click value',
};

export function calculatorValuesOf(rifle: RifleProfile, load: LoadProfile): CalculatorValues {
  return {
    muzzleVelocityFps: load.muzzleVelocityFps,
    bcG7: workingBcG7(load),
    zeroDistanceM: rifle.zeroDistanceM,
    sightHeightMm: rifle.sightHeightMm,
    clickUnit: rifle.clickUnit,
    clickValue: rifle.clickValue,
  };
}
