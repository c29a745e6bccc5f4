import type { DevelopmentPointAnalysis } from '../records/outcome-types';
import { type Compared, chanceOf, isMeasuredFor } from './chance';
import { bestOfOneRun } from './disagreeing-runs';
import type { CandidateModule } from './modules';
import { type Pattern, withoutLimits } from './strategy';
import { byChance, disagreeing, MAY_BE_CHANCE, nextMayBeAsGood } from './texts';

/** Of 100 tests: nobody need doubt what chance alone does so seldom. */
const LITTLE_CHANCE = 10;
const MUCH_CHANCE = 33;

interface Doubts {
  /** Whether nothing was repeated: the runs disagree, or any others would soon show as much. */
  isSingle: boolean;
  /** Why the setting that is named may be the best by chance, and how often that does as much: whoever tries many ladders finds one. */
  texts: string[];
}

export function doubtsOf(module: CandidateModule, found: Pattern, all: Compared): Doubts {
  if (!module.best || !found.centre) return { isSingle: false, texts: [] };
  const isMeasured = isMeasuredFor(all.metric);
  const points = all.points.filter(isMeasured);
  const ids = new Set(points.map(({ testPointId }) => testPointId));
  const isCompared = (point: DevelopmentPointAnalysis) => ids.has(point.testPointId) && isMeasured(point);
  const byRun = all.byRun.map((run) => run.filter(isCompared)).filter((run) => run.length > 0);
  const compared = { ...all, points, byRun };
  const other = all.byRun.length > 1 ? bestOfOneRun(module, found, compared) : undefined;
  const chance = chanceOf(module, found, compared);
  const isBeyond = (of100: number) => other !== undefined || (chance ?? 0) > of100;
  const texts = [
    ...(other ? [disagreeing(other)] : []),
    ...((chance ?? (other ? MUCH_CHANCE : 0)) > LITTLE_CHANCE ? [MAY_BE_CHANCE] : []),
    ...(chance === null ? [] : [byChance(module.best, chance)]),
    ...(module.best === 'smallest' ? besideNext(module, found.centre, compared) : []),
  ];
  return { isSingle: isBeyond(MUCH_CHANCE), texts };
}

const sizeAt = ({ curatedGroupSizeMm }: DevelopmentPointAnalysis): number => curatedGroupSizeMm.mean ?? 0;

/** Among bad ones any good one stands out. Whether it is better than the next, only those two tell. */
function besideNext(module: CandidateModule, best: DevelopmentPointAnalysis, compared: Compared): string[] {
  const others = compared.points.filter(({ testPointId }) => testPointId !== best.testPointId);
  const [next] = others.sort((one, other) => sizeAt(one) - sizeAt(other));
  if (!next || others.length < 2) return [];
  const { rule, rejected, byRun } = compared;
  const points = [best, next];
  const found = module.find({ points, rule: withoutLimits(rule), rejected, runCount: byRun.length });
  const chance = found && chanceOf(module, found, { ...compared, points });
  return chance && chance > LITTLE_CHANCE ? [nextMayBeAsGood(next, chance)] : [];
}
