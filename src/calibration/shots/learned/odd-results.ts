import type { LocalData } from '../../../document/local-data';
import { isNearlyAt } from '../../../shared/near';
import { isReadLater } from '../../../shared/read-later';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { HARDLY_ODDER, isKnownZero } from './accounts';
import { knownNow } from './known-now';
import { reckonedWays } from './reckoned-ways';
import { tellingResults } from './telling-results';
import { isNoGroup, SEVERAL } from './told-miss';

/**
 * Where a shot and others of its load contradict each other, the groups of which any may be the wrong one: without it, the rest agree
 * best. Only one, where that is clear; empty where too few tell.
 */
export function oddResults(document: LocalData, shot: UsedSolutionShotEvent): ShotResult[] {
  const { calculation: solution, load } = shot.snapshot;
  const { ownZero, known } = knownNow(document, solution, load, !isReadLater(document.chronographSessions));
  const { telling } = tellingResults(ownZero.ledger, solution, load, known);
  const groups = telling.filter(
    (result) =>
      !isNoGroup(result) &&
      (!result.formerZero || isKnownZero(result.formerZero)) &&
      !isNearlyAt(result.shot.target.distanceM, solution.inputs.zeroDistanceM),
  );
  if (groups.length < SEVERAL) return [];
  const withoutEach = groups
    .map((result) => {
      const others = telling.filter((each) => each !== result);
      const { ways } = reckonedWays(solution, others, known);
      return { result, oddness: Math.min(...ways.map(({ oddness }) => oddness)) };
    })
    .sort((one, other) => one.oddness - other.oddness);
  const most = withoutEach[0]!.oddness + HARDLY_ODDER;
  return withoutEach.filter(({ oddness }) => oddness <= most).map(({ result }) => ownZero.asStored(result));
}
