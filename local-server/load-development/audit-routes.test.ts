import { expect, test } from 'vitest';
import { validateCanonicalDevelopmentAiAuditProjection } from '../../src/load-development/audit/evidence-check';
import { canonicalDevelopmentAiAuditJobAdapter } from '../../src/load-development/audit/request';
import { runDevelopmentAnalysis } from '../../src/load-development/model/analysis/run-analysis';
import { createDevelopmentSafetyAcknowledgement } from '../../src/load-development/model/plans/safety-notice';
import { createRifleProjectileProfile } from '../../src/load-development/model/plans/workspace';
import type { DevelopmentRun } from '../../src/load-development/model/records/run-types';
import { createRun, ladder, projectile, rifle } from '../../src/load-development/model/testing/plan-fixture';
import {
  exclusionOf,
  group,
  judgedBy,
  type ShotPoints,
  velocities,
} from '../../src/load-development/model/testing/shot-step';
import { createDevelopmentId } from '../../src/load-development/model/values/ids';
import { fetchCanonicalAndroidRestore } from '../../src/load-development/restore/owner-workspace';
import { createReadyBundle } from '../../src/load-development/store/testing/ready-plan';
import { type SyncedPhone, syncedPhone } from '../../src/load-development/sync/testing/synced-phone';
import { systemTimers } from '../../src/shared/timers';
import { startServerWithOwner } from '../testing';
import { openBarePhone, openDevelopmentService } from './testing';

const STEP = judgedBy(ladder(['41', '41.5', '42']), {
  strategy: 'group_precision_threshold',
  maximumAverageGroupSizeMm: 14,
});

/** A ladder that was shot once for each entry, and analysed on the phone. */
async function analysedLadder(phone: SyncedPhone, executions: readonly ShotPoints[], isExcluding = false) {
  const { repository, ownerUserId: accountId } = phone;
  await repository.saveProfile(createRifleProjectileProfile({ accountId, rifle, projectile }));
  await phone.sync();
  const [profile] = (await repository.loadSnapshot()).profiles;
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile: profile! });
  await repository.saveSafetyAcknowledgement(acknowledgement);
  const bundle = createReadyBundle(profile!, acknowledgement, { step: STEP });
  await repository.savePlanBundle(bundle);
  const { revision } = bundle;
  const { rifleConfigurationEpochId } = profile!.canonicalScope!;
  const runs: DevelopmentRun[] = [];
  for (const points of executions) {
    const repeat = { existingRuns: runs, repeatOfRunId: runs[0]?.id, rifleConfigurationEpochId };
    const planned = createRun({ revision, acknowledgement }, repeat);
    const run = { ...planned, results: planned.results.map((result, i) => ({ ...result, ...points[i] })) };
    await repository.saveRun(run);
    runs.push(run);
  }
  const dispositions = isExcluding ? [exclusionOf(runs.at(-1)!)] : [];
  for (const disposition of dispositions) await repository.saveDisposition(disposition);
  const analysis = runDevelopmentAnalysis({ revision, stepId: revision.steps[0]!.id, runs, dispositions });
  await repository.saveAnalysis(analysis);
  return { accountId, profile: profile!, revision, analysis, runs };
}

type Subject = Awaited<ReturnType<typeof analysedLadder>>;

async function audited({ api }: SyncedPhone, subject: Subject) {
  const ports = { api, timers: systemTimers, unfinished: new Map() };
  const audit = await canonicalDevelopmentAiAuditJobAdapter({ ...subject, ...ports });
  return validateCanonicalDevelopmentAiAuditProjection(audit, subject);
}

test('no analysis keeps everybody waiting', async () => {
  const server = await startServerWithOwner();
  const { api, scope, command, commit } = await openBarePhone(server, server.owner);
  for (const payload of [
    { candidates: Array(3001).fill({}) },
    { candidates: [{ satisfiedPredicates: Array(3001).fill('') }] },
    { runIds: Array(3001).fill('') },
    { metrics: Array(3001).fill({}) },
  ]) {
    const id = createDevelopmentId('analysis');
    await commit(command('create_analysis_run', { id, inputHash: 'a', ...payload }));
    const path = `/v1/load-development/profiles/${scope.rifleProjectileProfileId}/analyses/${id}/ai-audits`;
    const headers = { 'Idempotency-Key': createDevelopmentId('key') };
    const body = { scopeConfirmed: true, privacyConfirmed: true, expectedAnalysisInputHash: 'a' };
    await expect(api(path, { method: 'POST', headers, body })).rejects.toThrow('up to 3000 figures');
  }
});

const SHOT_TWICE = [
  [{ ...velocities(2700, 2710, 2721), groupSizeMm: 12 }, group(8), group(15)],
  [{ ...velocities(2705), groupSizeMm: 13 }, { ...velocities(2731, 2738.25), groupSizeMm: 8.5 }, group(16)],
];

test('a report says only what was measured, and that there is no AI', async () => {
  const phone = await syncedPhone(await startServerWithOwner());
  const subject = await analysedLadder(phone, SHOT_TWICE);
  await phone.sync();
  const { title, modelLabel, claims, suggestions } = await audited(phone, subject);
  expect([title, modelLabel]).toEqual(['AI data audit · comparison without AI', 'local server / no AI']);
  expect(claims.map(({ text }) => text)).toEqual([
    'This server has no AI. It only compares what was measured, and judges nothing.',
    'Average group size: lowest 8.25 mm at 41.5 gr from 2 groups; highest 15.5 mm at 42 gr from 2 groups.',
    'Average velocity: lowest 2709 fps at 41 gr from 4 velocities; highest 2734.63 fps at 41.5 gr from 2 velocities.',
    expect.stringContaining('Standard deviation of velocity: lowest 5.13 fps at 41.5 gr'),
    `The phone’s analysis names 41.5 gr: ${subject.analysis.candidates[0]!.finding}`,
    'Fewer than three values stand behind some figures at: 41 gr, 41.5 gr, 42 gr.',
  ]);
  const [first, second, third] = subject.revision.steps[0]!.testPoints.map(({ id }) => id);
  expect(suggestions).toMatchObject([
    { action: 'add_confirmation', sourceTestPointIds: [second] },
    { action: 'add_confirmation', sourceTestPointIds: [first, second, third] },
  ]);
});

const FEW = expect.stringMatching(/^Fewer than three values/);

test.each<[string, ShotPoints[], boolean, string[]]>([
  ['nothing', [[]], false, ['No velocity and no group size was measured.']],
  ['one run', [[group(8)]], false, [FEW, 'All values come from a single run.']],
  [
    'groups of one size',
    [[group(8), group(8.001)]],
    false,
    ['Average group size: 8 mm at each of 41 gr, 41.5 gr.', FEW, 'All values come from a single run.'],
  ],
  [
    'runs of which one was left out',
    [[group(8)], [group(8.5)], [group(20)]],
    true,
    [
      expect.stringMatching(/^The phone’s analysis names 41 gr/),
      FEW,
      'The results that were left out change what the analysis finds.',
    ],
  ],
])('a report on %s says what that can’t show', async (_, executions, isExcluding, texts) => {
  const phone = await syncedPhone(await startServerWithOwner());
  const subject = await analysedLadder(phone, executions, isExcluding);
  await phone.sync();
  const { claims } = await audited(phone, subject);
  expect(claims.slice(1).map(({ text }) => text)).toEqual(texts);
});

test('only what the server holds is looked at, and only with consent', async () => {
  const server = await startServerWithOwner();
  const phone = await syncedPhone(server);
  const subject = await analysedLadder(phone, [[group(8)]]);
  await expect(audited(phone, subject)).rejects.toThrow('Synchronise, then ask again.');
  await phone.sync();
  const changed = { ...subject, analysis: { ...subject.analysis, inputFingerprint: 'a'.repeat(64) } };
  await expect(audited(phone, changed)).rejects.toThrow('with other results');

  const { rifleProjectileProfileId } = subject.profile.canonicalScope!;
  const path = `/v1/load-development/profiles/${rifleProjectileProfileId}`;
  const ask = (body: object) => {
    const headers = { 'Idempotency-Key': subject.analysis.id };
    return phone.api(`${path}/analyses/${subject.analysis.id}/ai-audits`, { method: 'POST', headers, body });
  };
  const consent = { scopeConfirmed: true, privacyConfirmed: true };
  const request = { ...consent, expectedAnalysisInputHash: subject.analysis.inputFingerprint };
  await expect(ask({ ...request, privacyConfirmed: false })).rejects.toThrow('consent');
  const receipt = await ask(request);
  expect(await ask(request)).toEqual({ ...(receipt as object), duplicate: true });

  const friend = await openDevelopmentService(server, await server.addMember('friend@example.com'));
  const { auditRunId } = receipt as { auditRunId: string };
  await expect(friend.api(`${path}/ai-audits/${auditRunId}`)).rejects.toThrow('no such audit');
});

test('a new phone gets the reports, too', async () => {
  const phone = await syncedPhone(await startServerWithOwner());
  const subject = await analysedLadder(phone, SHOT_TWICE);
  await phone.sync();
  const audit = await audited(phone, subject);
  const { api, ownerUserId } = phone;
  const restored = await fetchCanonicalAndroidRestore({ api, ownerUserId, timers: systemTimers });
  expect(restored.warnings).toEqual([]);
  expect(restored.snapshot.audits).toEqual([audit]);
});

test('another phone takes a report over if it speaks of what was analysed', async () => {
  const server = await startServerWithOwner();
  const [first, second] = [await syncedPhone(server), await syncedPhone(server)];
  const subject = await analysedLadder(first, SHOT_TWICE);
  await first.sync();
  const audit = await audited(first, subject);
  const [claim] = audit.claims;
  const forged = { ...claim!, evidenceRefs: [createDevelopmentId('elsewhere')] };
  await first.repository.saveAiAudit(audit);
  await first.repository.saveAiAudit({ ...audit, id: createDevelopmentId('audit'), claims: [forged] });
  await first.sync();
  await second.sync();
  expect((await second.repository.loadSnapshot()).audits).toEqual([audit]);
  expect(second.putAside).toEqual([expect.stringContaining('cross-scope evidence reference')]);
});
