/*
 * Checks which audit remains when one with the same id is saved over it, and whether the server is
 * told. The helper stores a first audit as pulled and offers variants that share its id and
 * analysis. The tests then save a second variant, either as pulled or as this phone's own, and
 * read the stored audits and the commands queued since the first.
 */
import { expect, test } from 'vitest';
import type { DevelopmentAiAudit } from '../../model/records/outcome-types';
import { analysisWithCandidate } from '../../model/testing/analysis-fixture';
import { PULLED } from '../tables/handle';
import { openPlannedStore, queuedCommands } from '../testing/open-store';

/** A phone that was set up while the server was at an audit, or after that. */
async function openRestored(first: 'asked' | 'refused' | 'report') {
  const { database, repository, revision } = await openPlannedStore();
  const analysis = analysisWithCandidate(revision, revision.steps[0]!.testPoints[0]!.id);
  await repository.saveAnalysis(analysis);
  const { accountId, rifleProjectileProfileId, planId, revisionId, createdAt } = analysis;
  const asked: DevelopmentAiAudit = {
    schemaVersion: 1,
    id: 'audit-1',
    ...{ accountId, rifleProjectileProfileId, planId, revisionId, createdAt },
    analysisRunId: analysis.id,
    analysisFingerprint: analysis.analysisFingerprint,
    inputManifestFingerprint: '',
    status: 'queued',
    title: 'AI data audit',
    summary: 'Still processing',
    claims: [],
    suggestions: [],
    limitations: [],
    modelLabel: '',
    completedAt: null,
    error: null,
  };
  const report = { ...asked, status: 'complete', summary: 'Shoot more', completedAt: createdAt } as const;
  const refused = { ...asked, status: 'failed', completedAt: createdAt, error: 'No report.' } as const;
  // The outdated audit holds the same report and differs from it in the status alone.
  const audits = { asked, refused, report, outdated: { ...report, status: 'stale' } as const };
  await repository.saveAiAudit(audits[first], PULLED);
  const held = async () => (await repository.loadSnapshot()).audits;
  expect(await held()).toEqual([audits[first]]);
  // Opening the store and saving the analysis may queue commands as well; counting from here keeps
  // them out of what told returns.
  const before = queuedCommands(database).length;
  return { repository, audits, held, told: () => queuedCommands(database).slice(before) };
}

// In the first two rows a report meets an audit without one and takes its place. In the others the
// stored audit stays, as a pulled audit changes one that is held only by bringing the missing
// report.
test.each([
  ['asked', 'report', 'report'],
  ['refused', 'report', 'report'],
  ['report', 'asked', 'report'],
  ['report', 'outdated', 'report'],
  ['refused', 'asked', 'refused'],
] as const)('where there is “%s” and the server sends “%s”, there is “%s”', async (first, sent, left) => {
  const { repository, audits, held, told } = await openRestored(first);
  await repository.saveAiAudit(audits[sent], PULLED);
  expect(await held()).toEqual([audits[left]]);
  expect(told()).toEqual([]);
});

test('a report that this phone has asked for again is told, and then stays as it is', async () => {
  const { repository, audits, held, told } = await openRestored('asked');
  await repository.saveAiAudit(audits.report);
  expect(told()).toEqual(['retain_ai_audit_report']);
  // The report is no longer missing, and without PULLED the changed status isn't passed over
  // quietly but refused.
  await expect(repository.saveAiAudit(audits.outdated)).rejects.toThrow('cannot be changed.');
  expect(await held()).toEqual([audits.report]);
});
