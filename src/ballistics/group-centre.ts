import { RADIANS_PER_MOA } from './angles';

/** What is known of a group besides its place. */
export interface SeenGroup {
  shotCount?: number | null;
  size?: { extremeSpreadMm?: number | null; meanRadiusMm?: number | null } | null;
}

/** Of a group, less is as likely the shooter's. */
export const LEAST_MISS_MOA = 0.5;
/** That is so of three shots. The centre of more is known better. */
const FEW_SHOTS = 3;

/** The centre of so many is known to about a click. */
export const TELLING_SHOTS = 8;

/** How far from its centre a usual shot goes up or down, if half of three may be so far off together as is no miss. */
const USUAL_SPREAD_RAD = (LEAST_MISS_MOA / 2) * Math.sqrt(FEW_SHOTS) * RADIANS_PER_MOA;
/** One small group may be luck: what is usual counts as much as so many of its shots. */
const USUAL_COUNTS = 2;

/** How far a group's centre may be off by chance: the less, the more shots it has, and the nearer they lie together where that was measured. */
export function centreSpreadRad(group: SeenGroup, distanceM: number): number {
  const shotCount = Math.max(1, group.shotCount ?? 1);
  const usualRad = USUAL_SPREAD_RAD / Math.sqrt(shotCount);
  const spreadRad = distanceM > 0 ? Math.atan2(spreadMm(group), distanceM * 1000) : 0;
  if (spreadRad === 0) return usualRad;
  const seenCounts = shotCount - 1;
  const share = (spreadRad / USUAL_SPREAD_RAD) ** 2;
  return usualRad * Math.sqrt((USUAL_COUNTS + seenCounts * share) / (USUAL_COUNTS + seenCounts));
}

/** How far off a group has to be before that is a miss, and neither chance nor its shooter. */
export const leastMissRad = (group: SeenGroup = {}, distanceM = 0): number =>
  2 * centreSpreadRad((group.shotCount ?? 0) < FEW_SHOTS ? { shotCount: FEW_SHOTS } : group, distanceM);

/** How far from its centre such a group's shots usually go up or down; 0 where nobody knows, or where they are too few to tell. */
function spreadMm({ shotCount, size }: SeenGroup): number {
  const count = shotCount ?? 0;
  if (count < FEW_SHOTS || !size) return 0;
  const { meanRadiusMm, extremeSpreadMm } = size;
  if (meanRadiusMm) return (meanRadiusMm / Math.sqrt(Math.PI / 2)) * Math.sqrt(count / (count - 1));
  // The farthest two lie the farther apart, the more there are.
  return (extremeSpreadMm ?? 0) / (2.4 + 1.2 * Math.log(count / FEW_SHOTS));
}
