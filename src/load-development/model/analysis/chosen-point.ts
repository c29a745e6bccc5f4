/*
 * Copies an analysis and adds the owner's own test point to it as a candidate without a score,
 * under a new id, time and fingerprint, while the analysis passed in stays as it was.
 */
import type { DevelopmentAnalysis, DevelopmentCandidate } from '../records/outcome-types';
import { developmentFingerprint, immutableDevelopmentSnapshot } from '../values/fingerprint';
import { createDevelopmentId } from '../values/ids';

const FINDING =
  'You chose this test point yourself. No rule of this step has found it, and this is no pressure or safety determination.';

/** The same analysis with one more candidate: a test point that the owner prefers to what the rule has found. */
export function analysisWithChosenPoint(
  { analysisFingerprint: _, ...analysis }: DevelopmentAnalysis,
  { id: testPointId, name }: { id: string; name: string },
  createdAt: string,
): { analysis: DevelopmentAnalysis; candidate: DevelopmentCandidate } {
  const isPart = analysis.pointAnalyses.some((each) => each.testPointId === testPointId);
  if (!isPart) throw new Error('This test point is not part of the analysis.');
  const candidate: DevelopmentCandidate = {
    id: createDevelopmentId('candidate'),
    kind: 'manual_review',
    testPointIds: [testPointId],
    centreTestPointId: testPointId,
    title: `Your own choice: ${name}`,
    finding: FINDING,
    evidenceLevel: 'inconclusive',
    exclusionSensitive: false,
    score: null,
    requiresConfirmation: true,
  };
  // An earlier choice of the owner gives way to the new one: two found candidates and one chosen
  // before become the two found and the new one. The found ones get new ids, because rejections
  // are looked up by candidate id across the analyses of a step.
  const chosen = {
    ...analysis,
    id: createDevelopmentId('analysis'),
    candidates: [
      ...analysis.candidates
        .filter(({ kind }) => kind !== 'manual_review')
        .map((found) => ({ ...found, id: createDevelopmentId('candidate') })),
      candidate,
    ],
    createdAt,
  };
  // Taken last, so that it covers the new ids and time; the old fingerprint was already dropped in
  // the parameters.
  const analysisFingerprint = developmentFingerprint(chosen);
  return { analysis: immutableDevelopmentSnapshot({ ...chosen, analysisFingerprint }), candidate };
}
