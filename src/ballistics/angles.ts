import type { ClickUnit } from '../records/record-types';

export const RADIANS_PER_MOA = Math.PI / 10800;
export const RADIANS_PER_MIL = 0.001;

const RADIANS_PER_UNIT: Readonly<Record<ClickUnit, number>> = { moa: RADIANS_PER_MOA, mil: RADIANS_PER_MIL };

/** How far one click turns the line of sight, by the turret's own scale. */
export function clickRadians({
  clickUnit,
  clickValue,
}: {
  clickUnit: ClickUnit;
  clickValue: number;
}): number {
  return clickValue * RADIANS_PER_UNIT[clickUnit];
}
