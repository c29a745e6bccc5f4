import type { AcceptedLoad, DevelopmentCandidate } from '../records/outcome-types';
import type { LoadDevelopmentSnapshot } from '../records/snapshot';
import { newest } from '../values/newest';

const isProposed = ({ kind }: DevelopmentCandidate): boolean => kind !== 'manual_review';

/**
 * What a step's results speak for by now in place of the load that was chosen by them; undefined while they still do so, and once the
 * owner has decided on them.
 */
export function proposedInstead(
  { provenance: { analysisRunId, candidateId, testPointId } }: AcceptedLoad,
  { analyses, decisions }: Pick<LoadDevelopmentSnapshot, 'analyses' | 'decisions'>,
): DevelopmentCandidate | undefined {
  const source = analyses.find(({ id }) => id === analysisRunId);
  const chosen = source?.candidates.find(({ id }) => id === candidateId);
  // Whoever has preferred another point from the start knows that.
  if (!source || !chosen || !isProposed(chosen)) return undefined;
  const latest = newest(
    analyses.filter(({ revisionId, stepId }) => revisionId === source.revisionId && stepId === source.stepId),
  );
  if (!latest || decisions.some((decision) => decision.analysisRunId === latest.id)) return undefined;
  const proposed = latest.candidates.filter(isProposed);
  return proposed.some(({ testPointIds }) => testPointIds.some((id) => id === testPointId))
    ? undefined
    : proposed[0];
}
