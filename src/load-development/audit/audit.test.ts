/*
 * Follows an AI audit from the server's reply to the stored projection, and through the requests
 * that fetch it. A ready plan with one run is analysed once, and `reply` builds an answer whose
 * ids and fingerprints fit that analysis. Tests then change one part of the answer or of the held
 * records and look at what is accepted or refused. The last test replaces server and clock with
 * functions of its own, so no network or real waiting is involved.
 */
import { expect, test } from 'vitest';
import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { ServerRequestError } from '../../shared/server-request';
import type { Stored } from '../../shared/stored-values';
import { findIn } from '../kinds/find-records';
import { runDevelopmentAnalysis } from '../model/analysis/run-analysis';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { createReadyPlan, createRun } from '../model/testing/plan-fixture';
import { developmentFingerprint } from '../model/values/fingerprint';
import { canonicalEvidenceIds, validateCanonicalDevelopmentAiAuditProjection } from './evidence-check';
import { projectCanonicalDevelopmentAiAuditResponse } from './projection';
import { assertPulledAudit } from './pulled-audit';
import { canonicalDevelopmentAiAuditJobAdapter, type UnfinishedAudits } from './request';
import { canonicalJsonPointer } from './value-sources';

/**
 * Takes a single digit; two would make the first group nine characters long.
 */
const uuid = (digit: number) => `${digit}0000000-0000-4000-8000-000000000000`;
const WORKSPACE = uuid(1);
const AUDIT = uuid(2);
const MANIFEST = uuid(3);
const VALUE = uuid(4);
const CLAIM = uuid(5);

const ready = createReadyPlan();
const run = createRun(ready);
const { revision } = ready;
const analysis = runDevelopmentAnalysis({ revision, stepId: run.stepId, runs: [run] });
/**
 * The scope must name the same owner and workspace as the manifest in `reply`.
 */
const profile = {
  ...ready.profile,
  canonicalScope: { ownerUserId: 'account-1', rifleProjectileProfileId: WORKSPACE },
} as unknown as typeof ready.profile;
const subject = { accountId: 'account-1', profile, revision, analysis, runs: [run] };

/**
 * The fingerprint in `reply` is made from this same object, so a change here keeps source and
 * reference in step. The null stands for a value that wasn't recorded.
 */
const metric = { key: 'group', unit: 'mm', values: [12.5, null] };
/**
 * Written with a prefix and in capitals, unlike the bare `inputFingerprint` that the POST in the
 * last test answers with, though both stand for one hash.
 */
const inputHash = `sha256:${analysis.inputFingerprint.toUpperCase()}`;
const manifestAnalysis = { id: analysis.id, inputHash, metrics: [metric] };

/** What the server says of the analysis: one claim with a value, and a suggestion that rests on it. */
function reply(change: { value?: Stored; claim?: Stored; run?: Stored; output?: Stored } = {}) {
  // Changes are spread last and aren't merged any deeper: a given `source` replaces the whole
  // source, its fingerprint included, and `claims: []` removes the claim.
  return {
    auditRun: {
      id: AUDIT,
      state: 'complete',
      freshness: 'current',
      requestedAt: '2026-08-17T10:00:00Z',
      completedAt: '2026-08-17T10:00:09.5Z',
      manifestId: MANIFEST,
      provider: 'club',
      ...change.run,
    },
    manifest: {
      id: MANIFEST,
      ownerUserId: 'account-1',
      rifleProjectileProfileId: WORKSPACE,
      planId: revision.planId,
      revisionId: revision.id,
      inputHash,
      analysis: manifestAnalysis,
      candidates: [],
      interpretationRefs: [],
      mappingRefs: [],
      dispositionRefs: [],
      decisions: [],
      sourceRefs: [],
    },
    output: {
      manifestId: MANIFEST,
      inputHash,
      outcome: 'needs_repeat',
      sections: [],
      valueReferences: [
        {
          id: VALUE,
          source: {
            kind: 'metric',
            id: `${analysis.id}:group`,
            fingerprint: developmentFingerprint(metric),
          },
          jsonPath: '/values/0',
          valueFingerprint: developmentFingerprint(12.5),
          ...change.value,
        },
      ],
      claims: [
        {
          id: CLAIM,
          type: 'data_limitation',
          segments: [
            { kind: 'text', text: 'The group measures ' },
            { kind: 'value_reference', valueReferenceId: VALUE },
          ],
          evidenceLinks: [{ evidence: { id: canonicalEvidenceIds(run)[0] } }],
          ...change.claim,
        },
      ],
      suggestions: [
        {
          id: uuid(6),
          intent: 'repeat_unchanged',
          references: [{ id: 'point-2' }, { id: 'elsewhere' }],
          rationaleClaimIds: [CLAIM],
        },
      ],
      ...change.output,
    },
    reviewHistory: [],
    freshnessEvents: [],
    artifacts: [],
  };
}

const project = (response: unknown) =>
  projectCanonicalDevelopmentAiAuditResponse({
    ...subject,
    response,
    canonicalProfileId: WORKSPACE,
    expectedAuditId: AUDIT,
  });

test('a claim is written from the values that the model was shown', () => {
  // The reference leads to `/values/0` of the metric, 12.5, and the unit comes from the metric
  // around it: "The group measures " and "12.5 mm". Of the two points that the suggestion names,
  // "elsewhere" is dropped.
  const audit = project(reply());
  expect(audit).toMatchObject({
    status: 'complete',
    title: 'AI data audit · needs repeat',
    summary: 'The group measures 12.5 mm',
    claims: [{ severity: 'caution' }],
    suggestions: [{ action: 'repeat_run', sourceTestPointIds: ['point-2'] }],
    modelLabel: 'club',
  });
  // `toBe` asks for the very same object, not a copy.
  expect(validateCanonicalDevelopmentAiAuditProjection(audit, subject)).toBe(audit);
  // Without the run, the evidence id in the claim leads to no record, so the same audit no longer
  // holds.
  const otherRun = { ...subject, runs: [] };
  expect(() => validateCanonicalDevelopmentAiAuditProjection(audit, otherRun)).toThrow('evidence reference');
  expect(project(reply({ run: { freshness: 'evidence_stale' } })).status).toBe('stale');
  // The suggestion is removed along with the claim, because it names that claim as its rationale.
  expect(project(reply({ output: { claims: [], suggestions: [] } })).summary).toMatch(/no grounded/);
});

// In each row one thing is wrong and the rest fits, so the sentence shows which check spoke. The
// metric has two values, for example, so `/values/7` leads nowhere, although its source is found.
test.each<[string, Parameters<typeof reply>[0], string]>([
  ['another value than it names', { value: { valueFingerprint: developmentFingerprint(9) } }, 'fabricated'],
  ['a value that isn’t there', { value: { jsonPath: '/values/7' } }, '/values/7 did not resolve'],
  ['a source outside', { value: { source: { kind: 'metric', id: 'x' } } }, 'outside the pinned manifest'],
  ['no evidence', { claim: { evidenceLinks: [] } }, 'lacks grounded evidence'],
  ['another audit', { run: { id: uuid(9) } }, 'crossed its pinned manifest scope'],
  ['another state of the data', { output: { inputHash: 'old' } }, 'crossed its pinned manifest scope'],
  ['more than was agreed on', { output: { advice: 'Load more.' } }, 'unexpected contract shape'],
])('an audit is refused as a whole for %s', (_, change, sentence) => {
  expect(() => project(reply(change))).toThrow(sentence);
});

test('a report from another phone is looked at, also where this one knows that it was asked for', () => {
  const audit = project(reply());
  // The same audit as this phone would hold it while waiting: same id, but queued and without
  // claims.
  const asked = { ...audit, status: 'queued', claims: [], completedAt: null } as const;
  const take = (runs: readonly (typeof run)[]) => {
    const held = { profiles: [profile], revisions: [revision], analyses: [analysis], audits: [asked], runs };
    const find = findIn(held as unknown as LoadDevelopmentSnapshot);
    assertPulledAudit({ ...audit }, 'account-1', find);
  };
  take([run]);
  // The queued audit is held here too, so knowing of the request doesn't spare the report its
  // evidence check.
  expect(() => take([])).toThrow('evidence reference');
});

test('a pointer reads escaped names, and nothing that a value only inherits', () => {
  // In a JSON pointer `~1` stands for a slash and `~0` for a tilde, so the steps are "a/b", 0 and
  // "~".
  expect(canonicalJsonPointer({ 'a/b': [{ '~': 5 }] }, '/a~1b/0/~0')).toBe(5);
  // Arrays inherit `map` from their prototype; a plain member lookup would find it.
  expect(() => canonicalJsonPointer([1], '/map')).toThrow('did not resolve');
});

test('an audit that takes long is looked for again, and not asked for twice', async () => {
  const sent: string[] = [];
  let isDone = false;
  let isGone = false;
  const api: LoadDevelopmentRequest = async (path, options) => {
    // Keeps the method and the last part of the path, which is enough to tell a new request from
    // another look.
    sent.push(`${options?.method ?? 'GET'} ${path.split('/').at(-1)}`);
    if (path.endsWith('diagnostics')) {
      const capabilities = { aiAudit: { available: true } };
      return { api: {}, schema: { compatibilityStatus: 'compatible' }, capabilities };
    }
    if (options?.method === 'POST') {
      const inputs = { inputHash: analysis.inputFingerprint, duplicate: false };
      return { auditRunId: AUDIT, manifestId: MANIFEST, jobId: 'job', status: 'requested', ...inputs };
    }
    if (isGone) throw new ServerRequestError(404, {});
    return reply(isDone ? {} : { run: { state: 'running' } });
  };
  // Does the work at once, so the adapter runs through all its waits without delay; there is
  // nothing left to cancel.
  const after = (_: number, work: () => void) => {
    work();
    return () => {};
  };
  // Shared by all calls of `ask`. It is what lets a later call take up an audit that an earlier
  // one gave up waiting for.
  const unfinished: UnfinishedAudits = new Map();
  const ask = () => canonicalDevelopmentAiAuditJobAdapter({ ...subject, api, timers: { after }, unfinished });
  await expect(ask()).rejects.toThrow('still processing');
  // Counts requests of every kind, not just the looks at the audit; a change to the number of
  // tries changes it.
  expect(sent).toHaveLength(32);
  isGone = true;
  await expect(ask()).rejects.toThrow('404');
  // A 404 makes the adapter forget the audit; otherwise later calls would keep looking for one
  // that is gone.
  expect(unfinished.size).toBe(0);
  isGone = false;
  await expect(ask()).rejects.toThrow('still processing');
  isDone = true;
  // Empties the list in place, as `api` goes on writing to this same array.
  sent.length = 0;
  expect((await ask()).id).toBe(AUDIT);
  // No POST among them: the audit was found through `unfinished`, and leaves it once it is
  // complete.
  expect(sent).toEqual(['GET diagnostics', `GET ${AUDIT}`]);
  expect(unfinished.size).toBe(0);
});
