/*
 * Checks how AI audits come back from a server reply: reports are fetched for the completed ones,
 * then audits and warnings are put into the workspace's cabinet. An audit can arrive with its
 * report, arrive with only its state, or stay on the server with a warning. The last test takes
 * the reports from a kept reply instead of fetching them.
 */
import { expect, test, vi } from 'vitest';
import { atOnce } from '../../shared/in-turns';
import { ServerRequestError } from '../../shared/server-request';
import { knownProfile, serverId } from '../commands/testing/history';
import { developmentFingerprint } from '../model/values/fingerprint';
import { fetchAuditReports, restoreAudits } from './ai-audits';
import { wholePlan } from './derived/testing/whole-plan';
import { restoreCanonicalAndroidSnapshot } from './older-paths';
import { prepareCanonicalAndroidSnapshot } from './owner-workspace';
import { cabinetOf, OWNER, replyOf, scope, sentWhole } from './testing/owner-reply';

const { records, analysis } = wholePlan();
const { planId, revisionId, inputFingerprint: inputHash } = analysis;
const T = '2026-08-17T10:00:00.000Z';
const MANIFEST = serverId('manifest');

/**
 * The fingerprint of this object stands both in the reference and in the report, so the two agree
 * unless a test overrides one of them.
 */
const output = {
  manifestId: MANIFEST,
  inputHash,
  outcome: 'needs_repeat',
  sections: [],
  claims: [],
  valueReferences: [],
  suggestions: [],
};

/**
 * Only a completed audit has an output hash and a completion time. `members` is spread last, so a
 * test can replace any of these values.
 */
const referenceOf = (name: string, state: string, members = {}) => ({
  id: serverId(name),
  planId,
  revisionId,
  analysisRunId: analysis.id,
  manifestId: MANIFEST,
  inputHash,
  state,
  freshness: 'current',
  outputHash: state === 'complete' ? developmentFingerprint(output) : null,
  createdAt: T,
  completedAt: state === 'complete' ? T : null,
  updatedAt: T,
  ...members,
});

/** What the server says of an audit that it completed. */
const reportOf = (id: string) => ({
  auditRun: {
    id,
    state: 'complete',
    freshness: 'current',
    requestedAt: T,
    completedAt: T,
    manifestId: MANIFEST,
    outputFingerprint: developmentFingerprint(output),
  },
  manifest: {
    id: MANIFEST,
    ownerUserId: OWNER,
    rifleProjectileProfileId: scope.rifleProjectileProfileId,
    planId,
    revisionId,
    inputHash,
    analysis: { id: analysis.id, inputHash, metrics: [] },
    candidates: [],
    interpretationRefs: [],
    mappingRefs: [],
    dispositionRefs: [],
    decisions: [],
    sourceRefs: [],
  },
  output,
  reviewHistory: [],
  freshnessEvents: [],
  artifacts: [],
});

const replyWith = (references: object[]) =>
  replyOf(cabinetOf(sentWhole({ profiles: [knownProfile], ...records }), { aiAuditRefs: references }));

async function restored(references: object[], api: (id: string) => unknown) {
  const [workspace] = atOnce(prepareCanonicalAndroidSnapshot(replyWith(references), OWNER));
  // The last part of the path is the audit's id, which is all that `api` gets. As `ask` is async,
  // an error thrown in `api` reaches the caller as a rejected promise.
  const ask = vi.fn(async (path: string) => api(path.split('/').at(-1)!));
  // The reports are awaited before restoreAudits is called, so a fetch that rejects leaves the
  // cabinet without any of them.
  restoreAudits(workspace!, await fetchAuditReports([workspace!], ask));
  const { audits, warnings } = workspace!.cabinet;
  return { audits: [...audits.values()], warnings, ask };
}

test('a report is fetched where there is one, and else it is known what became of the audit', async () => {
  const { audits, warnings, ask } = await restored(
    [
      referenceOf('complete', 'complete'),
      referenceOf('gone', 'complete'),
      referenceOf('rejected', 'rejected', { freshness: 'policy_outdated' }),
      referenceOf('running', 'validating_output'),
      referenceOf('changed', 'complete', { outputHash: 'b'.repeat(64) }),
      referenceOf('refused', 'complete'),
    ],
    (id) => {
      // A 404 is an answer about this one audit: it is restored as failed, with no warning. The
      // 500 below leaves its audit out and puts the server's detail into a warning.
      if (id === serverId('gone')) throw new ServerRequestError(404, {});
      if (id === serverId('refused')) throw new ServerRequestError(500, { detail: 'Out of order.' });
      return reportOf(id);
    },
  );
  // Of six references, four are in the state `complete`. The rejected and the running one are
  // restored from the reference alone, without a request.
  expect(ask).toHaveBeenCalledTimes(4);
  expect(audits.map(({ title, status, error }) => [title, status, error])).toEqual([
    ['AI data audit · needs repeat', 'complete', null],
    ['AI data audit · complete', 'failed', 'The server has no report of this audit any more.'],
    ['AI data audit · rejected', 'stale', 'Canonical audit ended in rejected.'],
    ['AI data audit · validating output', 'queued', null],
  ]);
  // As the phone's own analysis has it: another one would make the audit look outdated.
  expect(new Set(audits.map(({ analysisFingerprint }) => analysisFingerprint))).toEqual(
    new Set([analysis.analysisFingerprint]),
  );
  // The first warning belongs to `changed`, whose reference has a hash of 64 b's that the report's
  // fingerprint does not match. Neither of these two is among the four audits above.
  expect(warnings).toEqual([
    'An AI audit stays on the server: Canonical AI audit detail no longer matches its owner-snapshot reference.',
    'An AI audit stays on the server: Out of order.',
  ]);
});

test('without a connection there is no half restore', async () => {
  // This is no ServerRequestError, so it is not turned into a warning about one audit but ends the
  // whole restore.
  const lost = () => {
    throw new TypeError('Network request failed');
  };
  await expect(restored([referenceOf('complete', 'complete')], lost)).rejects.toThrow('Network request');
});

test('a reply that was kept is read with the reports beside it, and not without them', () => {
  const kept = { response: replyWith([referenceOf('complete', 'complete')]), ownerUserId: OWNER };
  const id = serverId('complete');
  const { audits } = restoreCanonicalAndroidSnapshot({
    ...kept,
    completedAuditDetails: { [id]: reportOf(id) },
  });
  expect(audits).toMatchObject([{ id, status: 'complete' }]);
  // The same reply without its report is refused with an error that names the audit, rather than
  // restored with the audit left out.
  expect(() => restoreCanonicalAndroidSnapshot(kept)).toThrow(`Completed canonical AI audit ${id} was not`);
});
