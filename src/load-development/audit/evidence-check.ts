import type { DevelopmentAiAudit, DevelopmentAnalysis } from '../model/records/outcome-types';
import type { DevelopmentRevision, RifleProjectileProfile } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import { stableDevelopmentUuid } from '../model/values/ids';

export interface AuditSubject {
  accountId: string;
  profile: RifleProjectileProfile;
  revision: DevelopmentRevision;
  analysis: DevelopmentAnalysis;
  /** Those that were analysed. */
  runs: readonly DevelopmentRun[];
}

/** An observation, how it was read, and where it belongs: three records on the server, named after each other. */
function observationIds(id: string, dimension: 'velocity' | 'impact' | 'group' | 'function'): string[] {
  const raw = stableDevelopmentUuid(`raw|${id}|${dimension}`);
  const interpretation = stableDevelopmentUuid(`interpretation|${raw}|v1`);
  return [raw, interpretation, stableDevelopmentUuid(`mapping|${interpretation}|v1`)];
}

const sourceId = (runId: string, source: string, reference: string | null): string =>
  stableDevelopmentUuid(`evidence-source|${runId}|${source}|${reference || 'manual'}`);

/** The names under which the server knows a run's evidence. */
export function canonicalEvidenceIds({ id: runId, results }: DevelopmentRun): string[] {
  return results.flatMap(({ id, shots, functionObservations }) => [
    ...shots.flatMap((shot) => [
      sourceId(runId, shot.source, shot.sourceReference),
      ...observationIds(shot.id, 'velocity'),
      ...observationIds(shot.id, 'impact'),
    ]),
    ...observationIds(id, 'group'),
    ...functionObservations.flatMap((cycle) => [
      sourceId(runId, 'manual', null),
      ...observationIds(cycle.id, 'function'),
    ]),
  ]);
}

/** Whether something is a part of what was analysed, or of its evidence. */
function knowsEvidence({ analysis, runs }: AuditSubject): (id: string) => boolean {
  const { candidates, pointAnalyses } = analysis;
  const own = new Set([
    analysis.id,
    analysis.analysisFingerprint,
    ...analysis.selectedRunIds,
    ...analysis.dispositionIds,
    ...candidates.flatMap(({ id, testPointIds }) => [id, ...testPointIds]),
    ...pointAnalyses.map(({ testPointId }) => testPointId),
    ...runs.flatMap((run) => [
      run.id,
      ...run.results.flatMap(({ id, testPointId, shots }) => [
        id,
        testPointId,
        ...shots.map((shot) => shot.id),
      ]),
    ]),
  ]);
  // A phone takes long to work these out, and few audits name them.
  let canonical: ReadonlySet<string> | undefined;
  return (id) => {
    if (own.has(id)) return true;
    canonical ??= new Set(runs.flatMap(canonicalEvidenceIds));
    return canonical.has(id);
  };
}

/** One that the server calls outdated by now is kept, and says so. */
const STATUSES: readonly unknown[] = [
  'queued',
  'complete',
  'failed',
  'stale',
] satisfies DevelopmentAiAudit['status'][];

/** Fails unless the audit speaks only of the analysis that it is kept with, and of what was analysed. */
export function validateCanonicalDevelopmentAiAuditProjection(
  audit: DevelopmentAiAudit,
  subject: AuditSubject,
): DevelopmentAiAudit {
  const { accountId, profile, revision, analysis } = subject;
  const isOfSubject =
    audit.accountId === accountId &&
    audit.rifleProjectileProfileId === profile.id &&
    audit.planId === revision.planId &&
    audit.revisionId === revision.id &&
    audit.analysisRunId === analysis.id &&
    audit.analysisFingerprint === analysis.analysisFingerprint;
  if (!isOfSubject) {
    throw new Error('Canonical AI audit adapter returned a cross-scope or stale projection.');
  }
  if (!STATUSES.includes(audit.status)) {
    throw new Error('Canonical AI audit adapter returned an unsupported retained status.');
  }
  const isKnown = knowsEvidence(subject);
  const isGrounded = audit.claims.every(
    ({ evidenceRefs }) => evidenceRefs.length > 0 && evidenceRefs.every(isKnown),
  );
  if (!isGrounded) {
    throw new Error('Canonical AI audit projection contains a missing or cross-scope evidence reference.');
  }
  const points = new Set(analysis.pointAnalyses.map(({ testPointId }) => testPointId));
  if (
    !audit.suggestions.every(({ sourceTestPointIds }) => sourceTestPointIds.every((id) => points.has(id)))
  ) {
    throw new Error('Canonical AI audit projection contains a cross-scope suggestion reference.');
  }
  return audit;
}

/** An audit of an older state is kept, and says so. */
export const developmentAiAuditIsStale = (
  { analysisRunId, analysisFingerprint }: DevelopmentAiAudit,
  analysis: DevelopmentAnalysis | null | undefined,
): boolean => analysis?.id !== analysisRunId || analysis.analysisFingerprint !== analysisFingerprint;
