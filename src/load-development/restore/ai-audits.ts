import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { ServerRequestError } from '../../shared/server-request';
import { spaced } from '../../shared/words';
import { projectCanonicalDevelopmentAiAuditResponse } from '../audit/projection';
import { auditDetail, bareHash, objectOf } from '../audit/reply';
import { iso, uuid } from '../commands/field-checks';
import { revisionOf } from '../commands/plans/planned-step';
import { placeOf, type ReplayedCabinet } from '../commands/replayed-cabinet';
import type { DevelopmentAiAudit, DevelopmentAnalysis } from '../model/records/outcome-types';
import type { DevelopmentRevision } from '../model/records/plan-types';
import { developmentFingerprint } from '../model/values/fingerprint';
import { orLeaveOut } from './derived/leave-out';
import type { MaterializedCabinet } from './materialize-cabinet';
import type { AiAuditReference } from './reply-format';

/** An audit that the server lists, with what it looked at. */
interface ListedAudit {
  reference: AiAuditReference;
  revision: DevelopmentRevision;
  analysis: DevelopmentAnalysis;
}

function listedAudit(reference: AiAuditReference, cabinet: ReplayedCabinet): ListedAudit {
  const revision = revisionOf(cabinet, reference, 'AI audit reference');
  const analysis = cabinet.analyses.get(reference.analysisRunId);
  if (analysis?.revisionId === revision.id) return { reference, revision, analysis };
  throw new Error('Canonical AI audit reference crossed its plan, revision, or analysis scope.');
}

type Ending = Pick<DevelopmentAiAudit, 'status' | 'summary' | 'error'>;

const UNDER_WAY: Ending = {
  status: 'queued',
  summary:
    'The canonical AI audit is still processing on the server; no report content has been retained on this device yet.',
  error: null,
};
const NOT_KEPT: Ending = {
  status: 'failed',
  summary: 'The canonical AI audit was completed, but the server no longer gives its report.',
  error: 'The server has no report of this audit any more.',
};
const refused = (state: string): Ending => ({
  status: 'failed',
  summary: 'The canonical AI audit did not complete. Its retained reference remains visible for provenance.',
  error: `Canonical audit ended in ${state}.`,
});

function endingOf({ state, freshness }: AiAuditReference): Ending {
  const isRefused = state === 'failed' || state === 'rejected';
  const ending = isRefused ? refused(state) : state === 'complete' ? NOT_KEPT : UNDER_WAY;
  return freshness === 'current' ? ending : { ...ending, status: 'stale' };
}

/** What is known of an audit that has no report. */
function auditWithoutReport(
  { reference, revision, analysis }: ListedAudit,
  cabinet: ReplayedCabinet,
): DevelopmentAiAudit {
  const { id, inputHash, state, freshness, createdAt, completedAt } = reference;
  return {
    ...placeOf(cabinet),
    id,
    planId: revision.planId,
    revisionId: revision.id,
    analysisRunId: analysis.id,
    analysisFingerprint: analysis.analysisFingerprint,
    inputManifestFingerprint: inputHash,
    ...endingOf(reference),
    title: `AI data audit · ${spaced(state)}`,
    claims: [],
    suggestions: [],
    limitations: [
      `State: ${state}.`,
      `Freshness: ${freshness}.`,
      'No completed report content was available in the owner snapshot.',
    ],
    modelLabel: 'canonical server audit',
    createdAt,
    completedAt,
  };
}

function auditWithReport(
  { reference, revision, analysis }: ListedAudit,
  response: unknown,
  { scope, profile }: ReplayedCabinet,
): DevelopmentAiAudit {
  const audit = projectCanonicalDevelopmentAiAuditResponse({
    response,
    accountId: scope.ownerUserId,
    profile,
    revision,
    analysis,
    canonicalProfileId: scope.rifleProjectileProfileId,
    expectedAuditId: reference.id,
    expectedInputHash: reference.inputHash,
  });
  const { auditRun, manifest, output } = auditDetail(response);
  const run = objectOf(auditRun, 'AI audit run');
  const manifestIds = [run.manifestId, objectOf(manifest, 'AI audit manifest').id];
  const isListed =
    manifestIds.every((id) => uuid(id, 'Canonical AI audit manifest ID') === reference.manifestId) &&
    iso(run.completedAt, 'Canonical AI audit completion time') === reference.completedAt &&
    run.freshness === reference.freshness &&
    [bareHash(run.outputFingerprint), developmentFingerprint(output)].every(
      (hash) => hash === reference.outputHash,
    );
  if (isListed) return audit;
  throw new Error('Canonical AI audit detail no longer matches its owner-snapshot reference.');
}

/** What the server said when it was asked for the reports, by the audits' ids. */
export type AuditReports = ReadonlyMap<string, PromiseSettledResult<unknown>>;

/** Fails when the server has a report that can't be had now. */
function restoredAudit(
  audit: ListedAudit,
  report: PromiseSettledResult<unknown> | undefined,
  cabinet: ReplayedCabinet,
): DevelopmentAiAudit {
  if (report?.status === 'fulfilled') return auditWithReport(audit, report.value, cabinet);
  if (report && report.reason.status !== 404) throw report.reason;
  return auditWithoutReport(audit, cabinet);
}

/** The audits that no phone sent. */
const unsentAudits = ({ workspace, projections }: MaterializedCabinet): AiAuditReference[] =>
  workspace.aiAuditRefs.filter(({ id }) => !projections.has(`ai_audit_run|${id}`));

/** Those that have a report, by where it is. */
export const reportPaths = (workspaces: readonly MaterializedCabinet[]): ReadonlyMap<string, string> =>
  new Map(
    workspaces.flatMap((each) =>
      unsentAudits(each)
        .filter(({ state }) => state === 'complete')
        .map(({ id }) => {
          const { rifleProjectileProfileId } = each.workspace.scope;
          return [id, `/v1/load-development/profiles/${rifleProjectileProfileId}/ai-audits/${id}`] as const;
        }),
    ),
  );

/** More at once would wait for one another, and run out of their time. */
const REQUESTS_AT_ONCE = 5;

export async function fetchAuditReports(
  workspaces: readonly MaterializedCabinet[],
  api: LoadDevelopmentRequest,
): Promise<AuditReports> {
  const reports = new Map<string, PromiseSettledResult<unknown>>();
  const wanted = [...reportPaths(workspaces)];
  for (let start = 0; start < wanted.length; start += REQUESTS_AT_ONCE) {
    const some = wanted.slice(start, start + REQUESTS_AT_ONCE);
    const settled = await Promise.allSettled(some.map(([, path]) => api(path)));
    for (const [i, report] of settled.entries()) {
      // Without a connection it is better to begin anew.
      if (report.status === 'rejected' && !(report.reason instanceof ServerRequestError)) throw report.reason;
      reports.set(some[i]![0], report);
    }
  }
  return reports;
}

/** Adds the audits that no phone sent. What the server says of one must not keep the owner from all else. */
export function restoreAudits(materialized: MaterializedCabinet, reports: AuditReports): void {
  const { cabinet } = materialized;
  for (const reference of unsentAudits(materialized)) {
    orLeaveOut(cabinet, 'An AI audit', () => {
      const audit = restoredAudit(listedAudit(reference, cabinet), reports.get(reference.id), cabinet);
      cabinet.audits.set(reference.id, audit);
    });
  }
}
