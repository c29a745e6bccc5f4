import { boxText, type RoundCharge } from '../plans/round-charge';
import type { DevelopmentCandidate } from '../records/outcome-types';
import { pointsOf } from './decisions';

/** What was shot at a candidate's centre, or at every point that it names: "42.3 gr N 150", "41.5 gr N 150 · 20 thou". */
export function candidateCharge(candidate: DevelopmentCandidate, charges: readonly RoundCharge[]): string {
  const ids = pointsOf(candidate);
  const shot = charges.filter(({ point }) => ids.includes(point.id));
  return [...new Set(shot.map(boxText))].join('; ');
}
