import type { LocalData } from '../../../document/local-data';
import { isNearlyAt } from '../../../shared/near';
import { isReadLater } from '../../../shared/read-later';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { HARDLY_ODDER, isKnownZero } from './accounts';
import { knownNow } from './known-now';
import { reckonedWays } from './reckoned-ways';
import { nearestTo } from './repeated-miss';
import { type ReadResult, tellingResults } from './telling-results';
import { isNoGroup, SEVERAL } from './told-miss';

interface OddResult {
  result: ShotResult;
  /** The group that speaks most against it; none where all others agree. */
  other?: ShotResult;
}

/**
 * Where a shot and others of its load contradict each other, the group that is the wrong one: without it, the rest agree best. Where any of
 * several may be, it is that shot’s; null where too few tell.
 */
export function oddResult(document: LocalData, shot: UsedSolutionShotEvent): OddResult | null {
  const { calculation: solution, load } = shot.snapshot;
  const { ownZero, known } = knownNow(document, solution, load, !isReadLater(document.chronographSessions));
  const { telling } = tellingResults(ownZero.ledger, solution, load, known);
  const groups = telling.filter(
    (result) =>
      !isNoGroup(result) &&
      (!result.formerZero || isKnownZero(result.formerZero)) &&
      !isNearlyAt(result.shot.target.distanceM, solution.inputs.zeroDistanceM),
  );
  if (groups.length < SEVERAL) return null;
  const withoutEach = groups
    .map((result) => {
      const others = telling.filter((each) => each !== result);
      const { ways } = reckonedWays(solution, others, known);
      return { result, oddness: Math.min(...ways.map(({ oddness }) => oddness)) };
    })
    .sort((one, other) => one.oddness - other.oddness);
  const most = withoutEach[0]!.oddness + HARDLY_ODDER;
  const odd = withoutEach.filter(({ oddness }) => oddness <= most).map(({ result }) => result);
  const first = odd.find((result) => result.shot.id === shot.id) ?? odd[0]!;
  if (odd.length === 1) return { result: ownZero.asStored(first) };
  // Two slips may say the same: what the one is to be compared with isn’t the other.
  const apartRad = ({ readings }: ReadResult) =>
    Math.abs(readings[0]!.missedRad - first.readings[0]!.missedRad);
  const farRad = Math.max(...groups.map(apartRad)) / 2;
  const other = nearestTo(
    first.shot.target.distanceM,
    groups.filter((result) => apartRad(result) >= farRad),
  );
  return { result: ownZero.asStored(first), other: ownZero.asStored(other) };
}
