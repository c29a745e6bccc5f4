import type { DevelopmentPointAnalysis } from '../records/outcome-types';
import type { DevelopmentRun } from '../records/run-types';
import type { CandidateModule } from './modules';
import { pointAnalysis } from './point-analysis';
import type { AnalysedStep, Pattern } from './strategy';

// The smallest groups on average may be so by chance: of settings that shoot alike, one is always ahead.

/** What one run alone is judged by: whether it would meet the owner's limits is another question. */
const WITHOUT_LIMITS = {
  minimumGroupSamplesPerPoint: 1,
  maximumAverageGroupSizeMm: Number.POSITIVE_INFINITY,
  maximumGroupMeanSpreadMm: Number.POSITIVE_INFINITY,
};

/** The setting that one of the runs alone was best at, where that isn't the one that all of them together name. */
export function bestOfOneRun(
  { find }: Pick<CandidateModule, 'find'>,
  { centre }: Pattern,
  { points, rule, rejected }: Omit<AnalysedStep, 'runCount'>,
  runs: readonly DevelopmentRun[],
): DevelopmentPointAnalysis | undefined {
  const isNamed = ({ testPointId }: DevelopmentPointAnalysis) => testPointId === centre?.testPointId;
  // Of equal ones, the first is found.
  const measured = points
    .filter(({ rawGroupSizeMm }) => rawGroupSizeMm.n > 0)
    .sort((one, other) => Number(isNamed(other)) - Number(isNamed(one)));
  const bestOf = (run: DevelopmentRun) => {
    const shot = measured
      .map((point) => pointAnalysis({ ...point, id: point.testPointId }, [run], new Map()))
      .filter(({ rawGroupSizeMm }) => rawGroupSizeMm.n > 0);
    const step = { points: shot, rule: { ...rule, ...WITHOUT_LIMITS }, rejected, runCount: 1 };
    return (shot.some(isNamed) && find(step)?.centre) || [];
  };
  return centre ? runs.flatMap(bestOf).find((best) => !isNamed(best)) : undefined;
}
