/*
 * Asks the server for an AI audit of one analysis and polls until it has ended. Local conditions
 * and the server's diagnostics are checked first, so nothing is requested when either says no. The
 * id of the running audit is kept in the caller's map, which lets a later call go on polling
 * instead of asking again. A complete reply goes through the projection, and its record is
 * returned to the caller.
 */
import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { ServerRequestError } from '../../shared/server-request';
import { textOf } from '../../shared/stored-values';
import type { Timers } from '../../shared/timers';
import { isServerUuid } from '../../shared/uuid';
import { LOAD_DEVELOPMENT_SAFETY_NOTICE_VERSION } from '../model/plans/safety-notice';
import type { DevelopmentAiAudit } from '../model/records/outcome-types';
import { createDevelopmentId } from '../model/values/ids';
import type { AuditSubject } from './evidence-check';
import { projectCanonicalDevelopmentAiAuditResponse } from './projection';
import { auditDetail, exactly, objectOf } from './reply';

export const CANONICAL_AI_AUDIT_PREREQUISITE =
  'AI audit requires the canonical adapter: sync this deterministic analysis with create_analysis_run, then request and validate the server-reconstructed audit job. Existing retained reports remain readable offline.';

/**
 * The last poll gives up without waiting, so 30 polls have 29 pauses of 1000 ms between them:
 * about 29 seconds, plus the time that the requests take.
 */
const MOST_POLLS = 30;
const POLL_MS = 1000;

/**
 * The reason is null exactly when the audit is available; otherwise it is a sentence that can be
 * shown.
 */
export interface AiAuditAvailability {
  available: boolean;
  reason: string | null;
}

/**
 * A blank text trims to '', which is falsy, so '  ' gives the fallback just as a missing value
 * does.
 */
const sentenceOr = (value: unknown, otherwise: string): string =>
  (typeof value === 'string' && value.trim()) || otherwise;

/**
 * Throws when the reply has an unexpected shape; a plain no is returned with its reason. The
 * capability must be an object even when the schema turns out to be incompatible.
 */
export async function canonicalDevelopmentAIAuditAvailability(
  api: LoadDevelopmentRequest,
): Promise<AiAuditAvailability> {
  const reply = await api('/v1/load-development/diagnostics');
  const label = 'Load-development diagnostics';
  const diagnostics = exactly(['api', 'schema', 'capabilities'], reply, label);
  const schema = objectOf(diagnostics.schema, `${label} schema`);
  const capabilities = objectOf(diagnostics.capabilities, `${label} capabilities`);
  const aiAudit = objectOf(capabilities.aiAudit, 'Load-development AI audit capability');
  // Comes before the capability, so an incompatible schema means unavailable even if
  // aiAudit.available is true.
  if (schema.compatibilityStatus !== 'compatible') {
    const reason = 'Connected API compatibility has not passed; optional AI audit remains unavailable.';
    return { available: false, reason: sentenceOr(schema.message, reason) };
  }
  // Only a literal true counts; a truthy value such as 'yes' or 1 leaves the audit unavailable.
  if (aiAudit.available === true) return { available: true, reason: null };
  const reason = 'AI audit is not configured for this connected deployment.';
  return { available: false, reason: sentenceOr(aiAudit.reason, reason) };
}

/** Audits that the server hadn't finished when the phone stopped asking, by their analysis. */
export type UnfinishedAudits = Map<string, string>;

export interface DevelopmentAiAuditJobInput extends AuditSubject {
  api: LoadDevelopmentRequest;
  timers: Timers;
  /**
   * The adapter changes this map. The caller has to pass the same one to later calls, or an audit
   * still under way is asked for anew.
   */
  unfinished: UnfinishedAudits;
  /** By default that of the profile. */
  canonicalProfileId?: string;
}

/**
 * Every check is worked out first, and the first that fails in this order gives the message. The
 * hash must be 64 bare hex digits, so one with a 'sha256:' prefix is refused here, although
 * bareHash accepts it in replies.
 */
function assertAskable({ accountId, profile, analysis }: DevelopmentAiAuditJobInput, workspaceId: unknown) {
  const checks: [holds: boolean, sentence: string][] = [
    [
      isServerUuid(workspaceId),
      'Canonical cabinet profile is missing. Reconnect and reconcile this rifle/projectile workspace before requesting AI.',
    ],
    [
      profile.canonicalScope?.ownerUserId === accountId,
      'Canonical AI audit owner does not match the verified account.',
    ],
    [
      /^[0-9a-f]{64}$/i.test(analysis.inputFingerprint),
      'Deterministic analysis input hash is invalid; regenerate analysis before requesting AI.',
    ],
  ];
  const failed = checks.find(([holds]) => !holds);
  if (failed) throw new Error(failed[1]);
}

/** Has the server's AI look at an analysis that it knows, and gives what came of it. Nothing is kept here. */
export async function canonicalDevelopmentAiAuditJobAdapter(
  input: DevelopmentAiAuditJobInput,
): Promise<DevelopmentAiAudit> {
  const { api, profile, revision, analysis, timers, unfinished } = input;
  const canonicalProfileId =
    input.canonicalProfileId ?? textOf(profile.canonicalScope?.rifleProjectileProfileId);
  // Runs before the first call to the server, and before the id is put into the path of a URL.
  assertAskable(input, canonicalProfileId);
  const { available, reason } = await canonicalDevelopmentAIAuditAvailability(api);
  if (!available) {
    throw new Error(reason ?? 'AI audit is unavailable for this connected deployment.');
  }
  const workspace = `/v1/load-development/profiles/${canonicalProfileId}`;

  // Sends the request and gives the id of the run that the server started. The receipt has to
  // repeat the input hash, which shows that the server's copy of the analysis has the same input
  // as the phone's.
  async function request(): Promise<string> {
    const reply = await api(`${workspace}/analyses/${analysis.id}/ai-audits`, {
      method: 'POST',
      headers: { 'Idempotency-Key': createDevelopmentId('ai_audit_request') },
      body: {
        mode: 'data_audit_plus_suggestions',
        question:
          'Audit the selected deterministic load-development evidence, limitations, exclusion sensitivity, and candidate interpretation. Suggest only user-reviewed next-step drafts.',
        locale: 'en',
        consentedDataCategories: ['analysis', 'evidence_metadata'],
        expectedAnalysisInputHash: analysis.inputFingerprint,
        safetyNoticeVersion:
          revision.safetyEnvelope.safetyNoticeVersion || LOAD_DEVELOPMENT_SAFETY_NOTICE_VERSION,
        scopeConfirmed: true,
        privacyConfirmed: true,
        previousAuditRunId: null,
      },
    });
    const members = ['auditRunId', 'manifestId', 'jobId', 'status', 'inputHash', 'duplicate'];
    const { auditRunId, status, inputHash } = exactly(members, reply, 'AI audit receipt');
    const isOfAnalysis = textOf(inputHash).toLowerCase() === analysis.inputFingerprint.toLowerCase();
    if (!isServerUuid(auditRunId) || status !== 'requested' || !isOfAnalysis) {
      throw new Error('AI audit receipt did not match the synced deterministic analysis.');
    }
    return auditRunId;
  }

  // What was asked for once is looked for first: nobody pays for two audits of one analysis.
  const auditRunId = unfinished.get(analysis.id) ?? (await request());
  // Stored before the first poll, so that a dropped connection leaves the id behind and the next
  // call carries on with the same audit.
  unfinished.set(analysis.id, auditRunId);
  // Has no condition of its own: it ends by returning a complete audit or by throwing, at the
  // latest on the poll numbered MOST_POLLS.
  for (let poll = 1; ; poll += 1) {
    // After a 404 the id is useless, so it is forgotten and the next call makes a new request.
    // Other errors keep it, since the audit may still be running.
    const response = await api(`${workspace}/ai-audits/${auditRunId}`).catch((error) => {
      if (error instanceof ServerRequestError && error.status === 404) unfinished.delete(analysis.id);
      throw error;
    });
    // Only one that is still under way is worth looking for again.
    unfinished.delete(analysis.id);
    // From here a malformed reply, another run's reply and an ended audit all leave no id behind;
    // only the line further down that sets it again keeps one.
    const run = objectOf(auditDetail(response).auditRun, 'AI audit run');
    if (run.id !== auditRunId) throw new Error('AI audit response crossed its requested audit run.');
    const state = textOf(run.state);
    if (state === 'complete') {
      // canonicalProfileId stands after the spread because the input may lack it, and the resolved
      // id has to win.
      return projectCanonicalDevelopmentAiAuditResponse({
        ...input,
        response,
        canonicalProfileId,
        expectedAuditId: auditRunId,
        expectedInputHash: analysis.inputFingerprint,
      });
    }
    if (state === 'failed' || state === 'rejected') {
      throw new Error(
        `Canonical AI audit ended in ${state}. Review normalized evidence and consent prerequisites.`,
      );
    }
    // Reached in any state other than the three ended ones, so an unfamiliar state is treated as
    // still under way.
    unfinished.set(analysis.id, auditRunId);
    // Tested after the id is put back, so giving up here still lets the next call resume this
    // audit.
    if (poll === MOST_POLLS) {
      throw new Error(
        'Canonical AI audit is still processing. Reopen the audit shortly; no incomplete report was retained.',
      );
    }
    await new Promise<void>((resolve) => {
      timers.after(POLL_MS, resolve);
    });
  }
}
