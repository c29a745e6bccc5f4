import type { DevelopmentNumericSummary, DevelopmentPointAnalysis } from '../records/outcome-types';
import type { Compared } from './chance';
import type { CandidateModule } from './modules';
import { type Pattern, withoutLimits } from './strategy';

// What several runs say together is only repeated where each of them says it alone.

/** One shot alone has no scatter, and can still be compared. */
const withScatter = (velocity: DevelopmentNumericSummary): DevelopmentNumericSummary =>
  velocity.n === 1 ? { ...velocity, sampleStandardDeviation: 0 } : velocity;

/** The setting that one of the runs alone was best at, where that isn't the one that all of them together name. */
export function bestOfOneRun(
  { find }: Pick<CandidateModule, 'find'>,
  { centre, points: named }: Pattern,
  { rule, rejected, byRun }: Compared,
): DevelopmentPointAnalysis | undefined {
  const isNamed = ({ testPointId }: DevelopmentPointAnalysis) => testPointId === centre?.testPointId;
  const bestOf = (run: readonly DevelopmentPointAnalysis[]) => {
    const shot = [...run]
      // Of equal ones, the first is found.
      .sort((one, other) => Number(isNamed(other)) - Number(isNamed(one)))
      .map((point) => ({
        ...point,
        rawVelocity: withScatter(point.rawVelocity),
        curatedVelocity: withScatter(point.curatedVelocity),
      }));
    // Whoever has shot only a part of it again says nothing of the rest.
    const isShot = named.every(({ testPointId }) => shot.some((each) => each.testPointId === testPointId));
    return (isShot && find({ points: shot, rule: withoutLimits(rule), rejected, runCount: 1 })?.centre) || [];
  };
  return centre ? byRun.flatMap(bestOf).find((best) => !isNamed(best)) : undefined;
}
