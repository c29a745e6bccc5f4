/*
 * Records what the owner decides about the candidates of an analysis, and reads from all such
 * records what holds now. Decisions are added, not changed, so both readers go by the time of
 * creation: the later one overrules. They differ in reach: a selection is sought within one
 * analysis, while rejections are gathered by test point over all analyses of a step. A decision
 * without a candidate ends selections but leaves rejections alone.
 */
import { compareText } from '../../../shared/text-order';
import type {
  DecisionChoice,
  DevelopmentAnalysis,
  DevelopmentCandidate,
  DevelopmentDecision,
} from '../records/outcome-types';
import type { LoadDevelopmentSnapshot } from '../records/snapshot';
import { type CreationOptions, isoTime } from '../values/creation';
import { optionalText } from '../values/field-rules';
import { createDevelopmentId } from '../values/ids';
import { newest } from '../values/newest';

/** What the owner made of an analysis. Another mind is another decision. */
export function createDevelopmentDecision(
  choice: {
    analysis: DevelopmentAnalysis;
    candidateId?: string | null;
    decision: DecisionChoice;
    note?: string;
  } & CreationOptions,
): DevelopmentDecision {
  const { analysis, decision } = choice;
  // An empty string, as a form may hand over, becomes null here, so the checks below know one kind
  // of absence.
  const candidateId = choice.candidateId || null;
  if (candidateId && !analysis.candidates.some(({ id }) => id === candidateId)) {
    throw new Error('A development decision cannot reference a candidate outside its frozen analysis.');
  }
  if (decision === 'no_candidate_selected') {
    if (candidateId) throw new Error('A no-candidate decision cannot reference a candidate.');
  } else if (!candidateId) {
    throw new Error('This development decision requires a candidate.');
  }
  return {
    schemaVersion: 1,
    id: createDevelopmentId('decision', choice.randomSource),
    accountId: analysis.accountId,
    rifleProjectileProfileId: analysis.rifleProjectileProfileId,
    planId: analysis.planId,
    revisionId: analysis.revisionId,
    analysisRunId: analysis.id,
    candidateId,
    decision,
    note: optionalText(choice.note),
    createdAt: isoTime(choice.now),
  };
}

/**
 * The choice that a load can be made of; null where the last word on that candidate, or on all of them, was another one.
 */
export function standingSelection(
  { id, candidates }: DevelopmentAnalysis,
  decisions: readonly DevelopmentDecision[],
): DevelopmentDecision | null {
  const own = decisions.filter(({ analysisRunId }) => analysisRunId === id);
  // Decisions without a candidate count for every candidate. With A selected at 10:00 and B
  // rejected at 11:00, A still stands; if no candidate is selected at 12:00, that is the last word
  // on both and nothing stands.
  const lastWords = candidates.flatMap(
    (candidate) =>
      newest(own.filter(({ candidateId }) => candidateId === candidate.id || candidateId === null)) ?? [],
  );
  return newest(lastWords.filter(({ decision }) => decision === 'selected_for_confirmation'));
}

/** The test points that a candidate stands for. */
export const pointsOf = ({ centreTestPointId, testPointIds }: DevelopmentCandidate): readonly string[] =>
  centreTestPointId ? [centreTestPointId] : testPointIds;

/** The test points of a step whose candidates were rejected last, whichever of its analyses named them. */
export function rejectedPoints(
  { analyses, decisions }: Pick<LoadDevelopmentSnapshot, 'analyses' | 'decisions'>,
  step: Pick<DevelopmentAnalysis, 'revisionId' | 'stepId'>,
): ReadonlySet<string> {
  // Decisions on candidates of other steps find no entry here and so change nothing below.
  const candidates = new Map(
    analyses
      .filter(({ revisionId, stepId }) => revisionId === step.revisionId && stepId === step.stepId)
      .flatMap((analysis) => analysis.candidates.map((candidate) => [candidate.id, candidate] as const)),
  );
  const rejected = new Set<string>();
  // Sorted as a copy, since the caller's array is read-only; the loop needs the oldest first for
  // later decisions to overrule.
  const inTimeOrder = [...decisions].sort((a, b) => compareText(a.createdAt, b.createdAt));
  for (const { candidateId, decision } of inTimeOrder) {
    const candidate = candidateId ? candidates.get(candidateId) : undefined;
    for (const pointId of candidate ? pointsOf(candidate) : []) {
      // Whatever isn't a rejection lifts an earlier one, deferring included. It works point by
      // point: if a candidate without a centre is rejected for a, b and c, and one centred on b is
      // selected later, a and c stay rejected.
      if (decision === 'rejected') rejected.add(pointId);
      else rejected.delete(pointId);
    }
  }
  return rejected;
}
