import { isoTime, type Instant } from '../creation';
import { effectiveDevelopmentDispositions } from '../dispositions';
import type { DevelopmentDisposition } from '../evidence-types';
import { normalizeDevelopmentRunEvidenceCollections } from '../evidence/run-collections';
import { developmentFingerprint, immutableDevelopmentSnapshot } from '../fingerprint';
import { createDevelopmentId, type RandomSource } from '../ids';
import type { DevelopmentAnalysis, DevelopmentPointAnalysis } from '../outcome-types';
import type { DevelopmentStep } from '../plan-types';
import { findCandidates } from './candidates';
import { analysisInput, type AnalysisQuestion } from './input';
import { pointAnalysis } from './point-analysis';
import { GENERAL_WARNINGS, LIMITS_OF_ANALYSIS } from './texts';

/** Sums up all runs of a step, raw and as the owner curated them, and looks for what the step's rule asks for. */
export function runDevelopmentAnalysis(
  question: AnalysisQuestion & { id?: string; createdAt?: Instant; randomSource?: RandomSource },
): DevelopmentAnalysis {
  const { revision, randomSource } = question;
  const { step, runs, dispositions, inputFingerprint } = analysisInput(question);
  const effective = effectiveDevelopmentDispositions(dispositions);
  const completeRuns = runs.map(normalizeDevelopmentRunEvidenceCollections);
  const pointAnalyses = step.testPoints.map((point) => pointAnalysis(point, completeRuns, effective));
  const { candidates, warnings } = findCandidates(step, pointAnalyses, completeRuns, randomSource);
  const analysis: Omit<DevelopmentAnalysis, 'analysisFingerprint'> = {
    schemaVersion: 1,
    id: question.id || createDevelopmentId('analysis', randomSource),
    accountId: revision.accountId,
    rifleProjectileProfileId: revision.rifleProjectileProfileId,
    planId: revision.planId,
    revisionId: revision.id,
    stepId: step.id,
    selectedRunIds: runs.map(({ id }) => id),
    dispositionIds: dispositions.map(({ id }) => id),
    status: statusOf(pointAnalyses, candidates.length > 0),
    pointAnalyses,
    candidates,
    warnings: [LIMITS_OF_ANALYSIS, ...warnings, ...generalWarnings(step, pointAnalyses, dispositions)],
    createdAt: isoTime(question.createdAt),
    inputFingerprint,
  };
  return immutableDevelopmentSnapshot({
    ...analysis,
    analysisFingerprint: developmentFingerprint(analysis),
  });
}
