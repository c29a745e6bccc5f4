import type { DevelopmentPointAnalysis } from '../records/outcome-types';
import { type Compared, chanceOf, isMeasuredFor } from './chance';
import { bestOfOneRun } from './disagreeing-runs';
import type { CandidateModule } from './modules';
import type { Pattern } from './strategy';
import { byChance, disagreeing } from './texts';

/** Of 100 tests: nobody need doubt what chance alone does so seldom. */
const LITTLE_CHANCE = 10;

/** Why the setting that is named because it was the best may be so by chance. */
export function doubtsOf(module: CandidateModule, found: Pattern, all: Compared): string[] {
  if (!module.best || !found.centre) return [];
  const isMeasured = isMeasuredFor(all.metric);
  const points = all.points.filter(isMeasured);
  const ids = new Set(points.map(({ testPointId }) => testPointId));
  const isCompared = (point: DevelopmentPointAnalysis) => ids.has(point.testPointId) && isMeasured(point);
  const byRun = all.byRun.map((run) => run.filter(isCompared)).filter((run) => run.length > 0);
  const compared = { ...all, points, byRun };
  const other = all.byRun.length > 1 ? bestOfOneRun(module, found, compared) : undefined;
  const chance = chanceOf(module, found, compared) ?? 0;
  const isLikely = chance > LITTLE_CHANCE;
  if (!other && !isLikely) return [];
  return [...(other ? [disagreeing(other)] : []), byChance(module.best, isLikely ? chance : null)];
}
