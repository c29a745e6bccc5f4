import type { ClickUnit } from '../records/record-types';
import { roundTo } from '../shared/numbers';

export const RADIANS_PER_MOA = Math.PI / 10800;
export const RADIANS_PER_MIL = 0.001;

const RADIANS_PER_UNIT: Readonly<Record<ClickUnit, number>> = { moa: RADIANS_PER_MOA, mil: RADIANS_PER_MIL };

interface Click {
  clickUnit: ClickUnit;
  clickValue: number;
}

/** How far one click turns the line of sight, by the turret's own scale. */
export const clickRadians = ({ clickUnit, clickValue }: Click): number =>
  clickValue * RADIANS_PER_UNIT[clickUnit];

/**
 * Nobody can dial a part of a click. Halves go up, also where a calculation is off by a hundredth of one, as a solution at the
 * zero is: each page must tell the same shot alike.
 */
export const roundedClicks = (clicks: number): number => Math.round(roundTo(clicks, 2)) + 0;

const HALF_CLICK = 0.5;

export const areClicksNear = (dialled: number, right: number, within = HALF_CLICK): boolean =>
  Math.abs(roundTo(right - dialled, 2)) <= within;

/** The whole clicks that would have centred a shot. Half a click beside those that were dialled, the next one would miss by as much on the other side. */
export const centringClicks = (dialled: number, right: number): number =>
  areClicksNear(dialled, right) ? dialled : roundedClicks(right);

export const wholeClicks = (angleRad: number, click: Click): number =>
  roundedClicks(angleRad / clickRadians(click));

/** What an angle adds to the clicks of another one, both rounded together: half a click more may be a miss. */
export const moreClicks = (solvedRad: number, addedRad: number, click: Click): number =>
  wholeClicks(solvedRad + addedRad, click) - wholeClicks(solvedRad, click);
