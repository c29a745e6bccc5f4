import { pointsInKeyOrder } from '../plans/point-order';
import type { DevelopmentPointAnalysis } from '../records/outcome-types';
import type { DevelopmentAnalysisRule } from '../records/plan-types';
import { slopeThrough } from './numeric-summary';
import { type EvidenceView, isAtMost, repeatedLevel, type Strategy, withoutTraces } from './strategy';

interface VelocitySlope {
  points: readonly DevelopmentPointAnalysis[];
  fpsPerC: number;
}

/** How the velocity follows the temperature. Two temperatures would fit any line. */
export const velocitySlope: Strategy = ({ points, rule, runCount }) => {
  const raw = trendThrough(points, 'raw', rule);
  const curated = trendThrough(points, 'curated', rule);
  // An exclusion may not take a whole temperature out of the line. It can't add one, so the counts tell.
  if (!raw || !curated || raw.points.length !== curated.points.length) return null;
  const limit = rule.maximumAbsoluteVelocitySlopeFpsPerC;
  const score = Math.abs(curated.fpsPerC);
  if (!isAtMost(Math.abs(raw.fpsPerC), limit) || !isAtMost(score, limit)) return null;
  return {
    points: curated.points,
    centre: null,
    evidenceLevel: repeatedLevel(runCount),
    exclusionSensitive: raw.fpsPerC !== curated.fpsPerC,
    score,
    slopeFpsPerC: curated.fpsPerC,
  };
};

/** The least-squares line through the mean velocities; null with fewer than three, or all at one temperature. */
function trendThrough(
  points: readonly DevelopmentPointAnalysis[],
  view: EvidenceView,
  rule: DevelopmentAnalysisRule,
): VelocitySlope | null {
  const measured = pointsInKeyOrder(points).flatMap(({ point, key }) => {
    const { n, mean } = point[`${view}Velocity`];
    return mean !== null && n >= rule.minimumVelocitySamplesPerPoint ? { point, x: key, y: mean } : [];
  });
  if (measured.length < 3 || measured[0]!.x === measured.at(-1)!.x) return null;
  return { points: measured.map(({ point }) => point), fpsPerC: withoutTraces(slopeThrough(measured)) };
}
