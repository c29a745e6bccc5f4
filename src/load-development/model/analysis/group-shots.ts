import { counted } from '../../../shared/words';
import type { DevelopmentPointResult, DevelopmentRun, GroupMeasurements } from '../records/run-types';
import { shotsAmong } from '../runs/shots-among';
import { sizedBy } from './captures';

// More shots make a larger group by that alone. How much larger, is the same for all rounds that scatter alike to every side.

/** How large a group of so many shots is on average, in standard deviations of its rounds. */
const EXPECTED_SIZE = [0, 0, 1.773, 2.408, 2.792, 3.067, 3.275, 3.443, 3.587, 3.706, 3.812];
const GROWTH_BEYOND = 0.91;

function expectedSize(shots: number): number {
  const last = EXPECTED_SIZE.length - 1;
  const below = Math.floor(Math.min(shots, last));
  if (below === last) return EXPECTED_SIZE[last]! + GROWTH_BEYOND * Math.log(shots / last);
  // An average of several groups may lie between two counts.
  return EXPECTED_SIZE[below]! + (shots - below) * (EXPECTED_SIZE[below + 1]! - EXPECTED_SIZE[below]!);
}

/** By how much the same rounds make a larger group with so many shots. */
export const growthOfGroup = (fromShots: number, toShots: number): number =>
  expectedSize(toShots) / expectedSize(fromShots);

/** How far the size of one group is from the next one of the same rounds, as a part of it. */
export const scatterOfGroups = (shots: number): number => (1 - 0.11 * Math.log(shots)) / expectedSize(shots);

/** So many times the shots of one group are hardly one: most people shoot a second one then. */
export const SEVERAL = 1.5;

const shotsAt = ({ actualShotsFired, shots }: DevelopmentPointResult): number =>
  Math.max(actualShotsFired, shotsAmong(shots));

/** Of how many shots the size is, where so many have come since it was entered that they are another group; null where it is of all. */
export function shotsSized(result: DevelopmentPointResult): number | null {
  const { ofShots } = (!result.groupsShot && sizedBy(result)) || {};
  return ofShots && shotsAt(result) >= SEVERAL * ofShots ? ofShots : null;
}

/** As far as anybody has counted them. */
export function shotsOfGroup(result: DevelopmentPointResult): number | null {
  const count = shotsAt(result);
  if (count === 0) return null;
  return shotsSized(result) ?? Math.max(1, Math.round(count / (result.groupsShot || 1)));
}

/** Behind the size of a group that isn't one of all shots. */
export function ofGroupsText(result: DevelopmentPointResult): string {
  const { groupsShot } = result;
  if (groupsShot && groupsShot > 1) return ` (mean of ${groupsShot} groups)`;
  const sized = shotsSized(result);
  return sized ? ` (of ${counted(sized, 'shot')})` : '';
}

/** What most of them had: one long string must not make all others short. */
export const usualShots = (counts: readonly number[]): number =>
  [...counts].sort((a, b) => a - b)[Math.floor((counts.length - 1) / 2)]!;

const grown = <Group extends Pick<GroupMeasurements, 'groupSizeMm' | 'groupSizeMoa'>>(
  group: Group,
  times: number,
): Group => ({
  ...group,
  groupSizeMm: group.groupSizeMm === null ? null : group.groupSizeMm * times,
  groupSizeMoa: group.groupSizeMoa === null ? null : group.groupSizeMoa * times,
});

/** Of each group that somebody has counted. */
function shotsOfGroups(runs: readonly DevelopmentRun[]): number[] {
  const isSized = ({ groupSizeMm, groupSizeMoa }: DevelopmentPointResult) =>
    groupSizeMm !== null || groupSizeMoa !== null;
  const sized = runs.flatMap(({ results }) => results.filter(isSized));
  return sized.flatMap((result) => shotsOfGroup(result) ?? []).filter((count) => count > 1);
}

/** The runs with each group as large as the same rounds make it with the usual count of shots; themselves where all were shot with that. */
export function withGroupsAlike(
  runs: readonly DevelopmentRun[],
  planned: number,
): { runs: readonly DevelopmentRun[]; shots: number } {
  const groups = shotsOfGroups(runs);
  if (new Set(groups).size < 2) return { runs, shots: groups[0] ?? planned };
  const usual = usualShots(groups);
  const alike = (result: DevelopmentPointResult): DevelopmentPointResult => {
    const shots = shotsOfGroup(result);
    if (shots === null || shots < 2 || shots === usual) return result;
    const times = growthOfGroup(shots, usual);
    return {
      ...grown(result, times),
      captures: result.captures.map((capture) => grown(capture, times)),
    };
  };
  return { runs: runs.map((run) => ({ ...run, results: run.results.map(alike) })), shots: usual };
}
