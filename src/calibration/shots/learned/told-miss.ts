import { clickRadians, RADIANS_PER_MOA, wholeClicks } from '../../../ballistics/angles';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { LEAST_MISS_MOA } from '../../../ballistics/group-centre';
import { moreInLevelWindRad } from '../../../ballistics/slope-wind';
import type { LoadProfile } from '../../../records/record-types';
import { isSameClick } from '../../../records/rifle/sight';
import { isNearlyAt } from '../../../shared/near';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { effectiveObservationForShot, type ShotResult } from '../../ledger/shot-results';
import type { ClickThen } from '../scope/former-setup';
import { isSameZeroDistance, type ZeroedPair } from '../scope/sighting';
import type { AirThen } from './air-then';
import type { MissEverywhere } from './miss-everywhere';
import { isSameRound, type RoundThen } from './same-round';

/** A result beside which a solution would miss again. */
export type RepeatedMiss = SeenMiss & (AskedClicks | NoClicks);

interface AskedClicks {
  /**
   * What would centre it with this solution's conditions, distance and load, up and right being positive: the least and the
   * most, because a wrong velocity asks for others than a wrong G7.
   */
  neededClicks: readonly [least: number, most: number];
  /** What to dial instead in a level wind, on a slope where that is another number. */
  inLevelWind?: number;
  /** What was seen of it would contradict these clicks: they are for other air, or follow from all results together. */
  isUntold?: boolean;
}

/** The calculated ones may as well be right, or nobody knows them. */
interface NoClicks {
  neededClicks: null;
  inLevelWind?: never;
  isUntold?: never;
}

interface SeenMiss extends ShotResult, AirThen, ClickThen, RoundThen {
  turret: 'elevation' | 'wind';
  /** Hardly chance. A smaller one is worth knowing before the next group tells. */
  isLarge: boolean;
  /** So few shots may have gone there by chance: such a miss is no reason for other clicks yet. */
  isOfFew: boolean;
  /** A later result here that is of so few. */
  laterOfFew?: ShotResult;
  /** Where such a group would be with this solution's clicks. */
  side: 'low' | 'high' | 'left' | 'right';
  /** So few shots have shown it that the solution's clicks stay the ones to dial. */
  isUnconfirmed?: boolean;
  /** It may have counted from another zero, and nobody knows where the load hit there: only what it was is sure. */
  isOfOtherZero: boolean;
  /** Only other shots speak for that: nobody has said that the scope was turned. */
  isTurnOpen?: boolean;
  /** It was shot with a former scope, whose clicks may have been others than its record says: it says nothing of the one of now. */
  isOfFormerClicks?: boolean;
  /** Nobody knows the air of that shot. It is taken for that of most days; other air would have the clicks needed be others. */
  isAirOpen?: boolean;
  /** Alone, it may have been chance: others say the same. */
  isOfMany?: boolean;
  /** Those clicks follow from all results together: by itself, this one asks for others, or tells of another distance. */
  isOfAll?: boolean;
  /** By itself, it asks for others: so few shots tell that only partly, and sideways, a wind may have done some of it. */
  isPartly?: boolean;
  /** The scope was zeroed since: its clicks count from another 0. */
  isOfFormerZero?: boolean;
  /** How much warmer than now it was when the groups were shot that ask for these clicks, while none tells what that changes. */
  warmerC?: number;
  /** That is the mean of warmer and colder days. */
  isMeanWarmth?: boolean;
  /** When the last group was shot that contradicts the later ones: the scope was moved since. */
  movedSince?: string;
  everywhere?: MissEverywhere;
  /** Sideways, it went farther than any wind sends it: the scope is off. */
  isOfScope?: boolean;
  /** Whose results ask for that, where they aren't all the shooter's: a rifle in a file brings its sender's. */
  resultsOf?: 'sender' | 'both';
  /** What its load misses to the side at the zero: no wind has to explain that. */
  missingWindRad?: number;
}

export const LARGE_MISS_MOA = 1;
/** Fewer shots say little of where their group would be. */
export const SHOTS_OF_GROUP = 3;
/** Of two groups that contradict each other, nobody knows which is wrong: of so many, the others tell. */
export const SEVERAL = 3;

const SIDES = { elevation: ['low', 'high'], wind: ['left', 'right'] } as const;

/** Where a group goes that lacks such an angle on a turret. */
export const sideOf = (turret: RepeatedMiss['turret'], lackedRad: number): RepeatedMiss['side'] =>
  SIDES[turret][lackedRad > 0 ? 0 : 1];

/** All that may be so, as angles that the turret lacks; up and right are positive. */
export interface Missing {
  turret: RepeatedMiss['turret'];
  /** What the clicks were rounded from: a miss is none of that, or it would come and go from metre to metre. */
  solvedRad: number;
  /** The least of them is told where it is a click at every distance, and not only at some. */
  missedRads: readonly number[];
  /** Those that are likely enough to dial by; null where nobody knows them. */
  neededRads?: readonly number[] | null;
  isOfOtherZero?: boolean;
  /** How many shots have shown it, where others than those of this result did, too. */
  shotCount?: number;
}

export const isNoGroup = (result: ShotResult): boolean => shotCountOf(result) < SHOTS_OF_GROUP;

/** The one number to dial of all that would centre a group: the nearest to the calculated clicks, because no more is surely asked for. */
export const leastToDial = (
  [least, most]: readonly [least: number, most: number],
  side?: RepeatedMiss['side'],
): number => (side === 'high' || side === 'right' ? most : least);

/** What a shot lacked beside all that was dialled for it, also where the load's miss at the zero is counted apart (`ownZeroOf`). */
export function lackedRad({
  shot: { actualInitialDial: dial },
  observation: { observedCorrection, rawEvidence },
}: ShotResult): number {
  const scale = rawEvidence.method === 'not_inspected' ? 1 : rawEvidence.scopeTracking.scale;
  return (
    (observedCorrection?.elevation.radians ?? Number.NaN) - dial.elevationClicks * clickRadians(dial) * scale
  );
}

/**
 * Whether a result and the clicks that it is the reason for agree as they are read: what hit low asks for more than is calculated, and
 * where it was shot, for more than was dialled there.
 */
export function speaksFor(
  miss: RepeatedMiss,
  { distanceM, inputs }: BallisticSolution,
  solvedRad: number,
): boolean {
  const { neededClicks, side, shot, isOfOtherZero } = miss;
  // Of another zero, only what was right then is told.
  if (isOfOtherZero) return true;
  const { actualInitialDial: dial, target } = shot;
  const lacked = lackedRad(miss) / clickRadians(dial);
  // It is told as right.
  if (Number.isNaN(lacked) || Math.abs(lacked) < 0.5) return true;
  if (!neededClicks) return (side === 'low') === lacked > 0;
  const firedRad = dial.elevationClicks * clickRadians(dial);
  const compared = isNearlyAt(target.distanceM, distanceM) ? [solvedRad, firedRad] : [solvedRad];
  const asked = leastToDial(neededClicks, side);
  return compared.every((rad) => (asked - wholeClicks(rad, inputs)) * lacked > 0);
}

export const shotCountOf = ({ observation }: ShotResult): number => observation.group.shotCount ?? 1;

/** Whether so few shots went beside by so little that it may be chance. */
export const isOfFewShots = (
  result: ShotResult,
  missedRad: number,
  shotCount = shotCountOf(result),
): boolean =>
  shotCount < SHOTS_OF_GROUP &&
  Math.abs(missedRad) >= LEAST_MISS_MOA * RADIANS_PER_MOA &&
  Math.abs(missedRad) < LARGE_MISS_MOA * RADIANS_PER_MOA;

/** Null where that is no miss, or nobody knows to which side. */
export function toldMiss(
  result: ShotResult,
  solution: BallisticSolution,
  {
    turret,
    solvedRad,
    missedRads,
    neededRads = missedRads,
    isOfOtherZero = false,
    shotCount = shotCountOf(result),
  }: Missing,
): RepeatedMiss | null {
  const { inputs } = solution;
  const missedRad = leastOf(missedRads);
  const missedMoa = Math.abs(missedRad) / RADIANS_PER_MOA;
  const clickMoa = clickRadians(inputs) / RADIANS_PER_MOA;
  // Where the calculated clicks may well be right, they stay the ones to dial.
  const isToDial =
    !isOfOtherZero && !!neededRads && Math.abs(leastOf(neededRads)) >= clickRadians(inputs) / 2;
  // Half a click is worth one, and worth no word without it.
  if (missedMoa < Math.max(LEAST_MISS_MOA / 2, isToDial ? clickMoa / 2 : clickMoa)) return null;
  const clicksOf = (rad: number) => wholeClicks(solvedRad + rad, inputs);
  const beyondSolved = (rad: number) =>
    missedRad > 0 ? Math.max(clicksOf(rad), clicksOf(0) + 1) : Math.min(clicksOf(rad), clicksOf(0) - 1);
  const levelWindRad = turret === 'elevation' ? moreInLevelWindRad(solution) : 0;
  const [leastRad, mostRad] = [Math.min(...(neededRads ?? [])), Math.max(...(neededRads ?? []))];
  const asked: AskedClicks | NoClicks = isToDial
    ? {
        neededClicks: [beyondSolved(leastRad), beyondSolved(mostRad)],
        ...(levelWindRad && { inLevelWind: clicksOf((missedRad > 0 ? leastRad : mostRad) + levelWindRad) }),
      }
    : { neededClicks: null };
  return {
    ...result,
    turret,
    isLarge: missedMoa >= LARGE_MISS_MOA,
    isOfFew: isOfFewShots(result, missedRad, shotCount),
    side: sideOf(turret, missedRad),
    ...asked,
    isOfOtherZero,
    ...(isOfOtherZero && hasSameZero(result.shot, { inputs }) && { isTurnOpen: true }),
    ...(shotCount < SHOTS_OF_GROUP && { isUnconfirmed: true }),
  };
}

/** What is missing in any case: 0 where it may be to either side. */
export function leastOf(missingRads: readonly number[]): number {
  const [low, high] = [Math.min(...missingRads), Math.max(...missingRads)];
  return low > 0 ? low : Math.min(high, 0);
}

/** Whether the clicks of a shot are those of now, and count from the distance at which the rifle is zeroed by now. */
export const hasSameZero = (
  { snapshot, actualInitialDial }: Pick<UsedSolutionShotEvent, 'snapshot' | 'actualInitialDial'>,
  { inputs }: Pick<ZeroedPair, 'inputs'>,
): boolean =>
  isSameZeroDistance(snapshot.calculation.inputs, inputs) && isSameClick(actualInitialDial, inputs);

/** The results of this ammunition, with whichever scope, the latest first. */
export const resultsFor = (
  ledger: CalibrationLedger,
  { rifleId }: BallisticSolution,
  load: LoadProfile,
  zeroedAt: string,
  isTelling = isSameRound,
): ShotResult[] =>
  ledger.shotEvents
    .filter(
      ({ snapshot, usedAt }) =>
        usedAt > zeroedAt &&
        snapshot.rifle.id === rifleId &&
        snapshot.load.id === load.id &&
        isTelling(snapshot.load, load),
    )
    .flatMap((shot): ShotResult[] => {
      const observation = effectiveObservationForShot(ledger, shot.id);
      return observation?.observedCorrection ? [{ shot, observation }] : [];
    })
    .sort((a, b) => (a.shot.usedAt < b.shot.usedAt ? 1 : -1));
