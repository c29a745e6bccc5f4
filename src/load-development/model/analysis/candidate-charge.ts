import { counted, inWords, listed } from '../../../shared/words';
import { boxText, type RoundCharge } from '../plans/round-charge';
import type { DevelopmentCandidate } from '../records/outcome-types';
import { CONFIRMING_KINDS, type DevelopmentStep } from '../records/plan-types';
import { pointsOf } from './decisions';
import type { ToldPoint } from './told-velocities';

/** What was shot at a candidate's centre, or at every point that it names: "42.3 gr N 150", "41.5 gr N 150 · 20 thou". */
export function candidateCharge(candidate: DevelopmentCandidate, charges: readonly RoundCharge[]): string {
  const ids = pointsOf(candidate);
  const shot = charges.filter(({ point }) => ids.includes(point.id));
  return [...new Set(shot.map(boxText))].join('; ');
}

/** How sure it is, and what it still waits for: what a confirmation has shot was confirmed there, or wasn't. */
export const candidateStatus = (
  { evidenceLevel, exclusionSensitive }: DevelopmentCandidate,
  step: Pick<DevelopmentStep, 'kind'> | undefined,
): string =>
  [
    inWords(evidenceLevel),
    ...(step && CONFIRMING_KINDS.includes(step.kind) ? [] : ['CONFIRMATION REQUIRED']),
    ...(exclusionSensitive ? ['EXCLUSION SENSITIVE'] : []),
  ].join(' · ');

/** "Rests on 2 groups and 10 velocities": of all test points that it names. */
export function restsOn({ testPointIds }: DevelopmentCandidate, points: readonly ToldPoint[]): string {
  const named = points.filter(({ testPointId }) => testPointIds.includes(testPointId));
  const sumOf = (member: 'curatedGroupSizeMm' | 'curatedVelocity') =>
    named.reduce((sum, point) => sum + (point[member].n ?? 1), 0);
  const [groups, velocities] = [sumOf('curatedGroupSizeMm'), sumOf('curatedVelocity')];
  const parts = [
    ...(groups > 0 ? [counted(groups, 'group')] : []),
    ...(velocities > 0 ? [velocities === 1 ? '1 velocity' : `${velocities} velocities`] : []),
  ];
  return parts.length > 0 ? `Rests on ${listed(parts)}.` : '';
}
