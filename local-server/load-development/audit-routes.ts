/*
 * Answers two requests under a profile: one makes an audit of an analysis that the account's
 * command log already holds, the other gives back an audit's stored detail as it was saved. The
 * first checks ids and consent, then the log, then the hashes, and only after that calls `make`,
 * which stores the audit under an id worked out of the request's key.
 */
import { Hono } from 'hono';
import { bareHash } from '../../src/load-development/audit/reply';
import type { ApiEnv, ApiRoutes } from '../api';
import { Refusal, readRecord } from '../requests';
import { openAudits } from './audits';
import { openCommandLogs } from './command-log';
import { givenId } from './given';
import { sendJson } from './json-texts';

/** What a service with an AI says of an analysis. This one has none: it compares what was measured, and says so. */
export const auditRoutes: ApiRoutes = (parts) => {
  const auditsOf = openAudits(parts);
  const logOf = openCommandLogs(parts);
  return new Hono<ApiEnv>()
    .post('/load-development/profiles/:profile/analyses/:analysis/ai-audits', async (context) => {
      const request = await readRecord(context);
      const accountId = context.get('account').id;
      const profileId = givenId(context.req.param('profile'), 'Profile ID');
      const analysisId = givenId(context.req.param('analysis'), 'Analysis ID');
      const key = givenId(context.req.header('Idempotency-Key'), 'Idempotency-Key');
      if (request.scopeConfirmed !== true || request.privacyConfirmed !== true) {
        throw new Refusal(400, 'An audit needs its owner’s consent.');
      }
      // The request brings only a hash; the analysis itself comes from the log. An unknown
      // analysis and one of another profile get the same 404.
      const analysis = logOf(accountId).thatTold('create_analysis_run', analysisId);
      if (analysis?.scope.rifleProjectileProfileId !== profileId) {
        throw new Refusal(404, 'The server doesn’t hold this analysis yet. Synchronise, then ask again.');
      }
      if (bareHash(analysis.payload.inputHash) !== bareHash(request.expectedAnalysisInputHash)) {
        throw new Refusal(409, 'The server holds this analysis with other results than this phone.');
      }
      // Handed on, not called here: `make` calls it after gathering the manifest and before
      // storing, so a throw leaves no audit behind. Without an `admit` in the context it does
      // nothing.
      const admit = () => context.get('admit')?.();
      const { reference, isNew } = await auditsOf(accountId).make(key, analysis, admit);
      // One id serves as run and as job, for the audit is already stored when this reply goes out.
      return context.json({
        auditRunId: reference.id,
        manifestId: reference.manifestId,
        jobId: reference.id,
        status: 'requested',
        inputHash: bareHash(reference.inputHash),
        duplicate: !isNew,
      });
    })

    .get('/load-development/profiles/:profile/ai-audits/:audit', (context) => {
      const { profile, audit } = context.req.param();
      const found = auditsOf(context.get('account').id).detailOf(profile, audit);
      if (!found) throw new Refusal(404, 'The server has no such audit.');
      return sendJson(context, found);
    });
};
