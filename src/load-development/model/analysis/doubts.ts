import type { DevelopmentPointAnalysis } from '../records/outcome-types';
import { type Compared, chanceOf, isMeasuredFor } from './chance';
import { bestOfOneRun } from './disagreeing-runs';
import type { CandidateModule } from './modules';
import type { Pattern } from './strategy';
import { byChance, disagreeing, MAY_BE_CHANCE } from './texts';

/** Of 100 tests: nobody need doubt what chance alone does so seldom. */
const LITTLE_CHANCE = 10;

interface Doubts {
  /** Whether the setting that is named because it was the best may well be so by chance. */
  isLikely: boolean;
  /** Why, and how often chance does as much: also where that is seldom, since whoever tries many ladders finds one so. */
  texts: string[];
}

export function doubtsOf(module: CandidateModule, found: Pattern, all: Compared): Doubts {
  if (!module.best || !found.centre) return { isLikely: false, texts: [] };
  const isMeasured = isMeasuredFor(all.metric);
  const points = all.points.filter(isMeasured);
  const ids = new Set(points.map(({ testPointId }) => testPointId));
  const isCompared = (point: DevelopmentPointAnalysis) => ids.has(point.testPointId) && isMeasured(point);
  const byRun = all.byRun.map((run) => run.filter(isCompared)).filter((run) => run.length > 0);
  const compared = { ...all, points, byRun };
  const other = all.byRun.length > 1 ? bestOfOneRun(module, found, compared) : undefined;
  const chance = chanceOf(module, found, compared);
  const isLikely = other !== undefined || (chance ?? 0) > LITTLE_CHANCE;
  const texts = [
    ...(other ? [disagreeing(other)] : []),
    ...(isLikely ? [MAY_BE_CHANCE] : []),
    ...(chance === null ? [] : [byChance(module.best, chance)]),
  ];
  return { isLikely, texts };
}
