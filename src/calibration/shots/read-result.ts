import { clickRadians, RADIANS_PER_MOA, wholeClicks } from '../../ballistics/angles';
import { LEAST_MISS_MOA } from '../../ballistics/group-centre';
import type { ShotResult } from '../ledger/shot-results';
import type { FormerZero } from './flight-from-zero';
import type { Reckoned } from './reckoned-miss';
import { type Lifts, missedInWindOfNow, type Reading } from './result-by-now';
import { isOfFewShots, leastOf } from './told-miss';

/**
 * A result with all that it may say of rifle and load as they are now. There are several ways to read it, because nobody may know
 * which velocity or air it had.
 */
export interface ReadResult extends ShotResult {
  /** One for each way, first that with the velocity of now. */
  readings: readonly Reading[];
  /** The zero that it counted from; null for that of now. */
  formerZero: FormerZero | null;
  lifts: Lifts;
  /** Between which shares of that its crosswinds lift the load, for each way. */
  liftedShares: readonly Reckoned['liftedShares'][];
}

/** What it says the way that others are read which have more of them. */
export const inWay = <Each>(ofWays: readonly Each[], way: number): Each => ofWays[way] ?? ofWays[0]!;

/** By how much the load misses, for each way: once, or between two angles. */
export type WaysMissed = readonly (readonly number[])[];

export const waysMissedOf = ({ readings, lifts, liftedShares }: ReadResult): WaysMissed =>
  readings.map(({ unsettledRad }, way) => missedInWindOfNow(unsettledRad, lifts, inWay(liftedShares, way)));

/** Once its side is sure, the likeliest miss is worth telling. */
export function likeliest(missedRads: readonly number[]): readonly number[] {
  const [least, most] = [Math.min(...missedRads), Math.max(...missedRads)];
  return least * most > 0 ? [(least + most) / 2] : missedRads;
}

export const missedRadOf = (result: ReadResult): number => leastOf(waysMissedOf(result).flatMap(likeliest));

/** How far from its aim the whole clicks of now send such a group where it was shot: that alone says whether it is a miss, anywhere. */
function besideRad(result: ReadResult): number {
  const { askedRad } = result.readings[0]!;
  const { actualInitialDial: turret } = result.shot;
  const missedRad = missedRadOf(result);
  return missedRad && missedRad + askedRad - wholeClicks(askedRad, turret) * clickRadians(turret);
}

export const isBeside = (result: ReadResult): boolean =>
  Math.abs(besideRad(result)) >= LEAST_MISS_MOA * RADIANS_PER_MOA;

export const isOfFew = (result: ReadResult): boolean => isOfFewShots(result, besideRad(result));

/** Only what asks for other clicks where it was shot does so elsewhere: the rest tells how well the others are known. */
export const asksForClicks = (result: ReadResult): boolean => isBeside(result) && !isOfFew(result);
