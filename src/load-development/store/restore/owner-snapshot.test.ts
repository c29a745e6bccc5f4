import { expect, onTestFinished, test, vi } from 'vitest';
import { systemTimers } from '../../../shared/timers';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { updateDevelopmentPointResult } from '../../model/runs/runs';
import { fingerprinted } from '../../model/values/fingerprint';
import { createLoadDevelopmentRepository } from '../repository';
import type { CanonicalProjectionReceipt } from '../sync/receipts';
import { ACCOUNT } from '../testing/account';
import { emptyDatabase } from '../testing/open-store';
import { template, wholeWorkspace } from '../testing/whole-workspace';

const whole = wholeWorkspace();
const [run] = whole.runs;

const receipt: CanonicalProjectionReceipt = {
  accountId: ACCOUNT,
  commandId: 'a3c1f0de-1111-4222-8333-444455556666',
  entityType: 'test_run',
  entityId: run!.id,
  snapshotFingerprint: 'a'.repeat(64),
};

async function openEmpty() {
  const database = emptyDatabase();
  const rows = (table: string) => database.first(`SELECT count(*) AS n FROM ${table}`)?.n;
  return { database, rows, repository: await createLoadDevelopmentRepository(database, ACCOUNT) };
}

test('fills an empty phone with the whole account, and sends nothing back', async () => {
  const { repository, rows } = await openEmpty();
  const [point] = run!.results;
  const lacking = updateDevelopmentPointResult(run!, point!.testPointId, { shots: [point!.shots[0]!] });
  const { insertedRecordCount } = await repository.restoreCanonicalOwnerSnapshotAtomic(
    { ...whole, runs: [lacking] },
    [receipt],
  );
  expect(insertedRecordCount).toBe(Object.values(whole).flat().length);
  const { runs, ...others } = await repository.loadSnapshot();
  expect({ ...others, runs: whole.runs }).toEqual(whole);
  // The second shot was known to the projection alone.
  expect(runs[0]?.results[0]?.shots.map(({ velocityFps }) => velocityFps)).toEqual([2700, 2710]);
  expect([rows('ld_outbox'), rows('ld_media_transfers')]).toEqual([0, 0]);
  await expect(repository.restoreCanonicalOwnerSnapshotAtomic(whole)).rejects.toThrow(
    'Canonical owner bootstrap is only available before this device has local rifle/projectile workspaces.',
  );
});

test('the screen moves while years of records are looked at', async () => {
  const { repository } = await openEmpty();
  let now = 0;
  // Every look at the clock finds that the screen has stood still long enough.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 100));
  onTestFinished(() => clock.mockRestore());
  const after = vi.fn(systemTimers.after);
  await repository.restoreCanonicalOwnerSnapshotAtomic(whole, [receipt], { after });
  expect(after.mock.calls.length).toBeGreaterThan(Object.values(whole).flat().length);
});

test('an account of which only templates are here can still be restored', async () => {
  const { repository } = await openEmpty();
  const builtIn = { ...template, id: 'built-in', accountId: null, visibility: 'built_in' as const };
  const templatesAlone = { ...(await repository.loadSnapshot()), templates: [template] };
  await repository.restoreCanonicalOwnerSnapshotAtomic(templatesAlone);
  const restored = { ...whole, templates: [builtIn, { ...template, name: "The server's" }] };
  const { insertedRecordCount } = await repository.restoreCanonicalOwnerSnapshotAtomic(restored);
  expect(insertedRecordCount).toBe(Object.values(whole).flat().length - 1);
  expect((await repository.loadSnapshot()).templates).toEqual([template]);
});

const [profile] = whole.profiles;
const [projection] = whole.evidenceProjections;
const { fingerprint, ...content } = projection!;
const twice = [...content.events, ...content.events];

test.each<[fault: string, members: Partial<LoadDevelopmentSnapshot>]>([
  [
    'crossed the authenticated account boundary',
    { audits: [{ ...whole.audits[0]!, accountId: 'account-2' }] },
  ],
  ['contained a cross-account workflow template', { templates: [{ ...template, accountId: null }] }],
  [
    'contained an invalid rifle/projectile scope fingerprint',
    { profiles: [{ ...profile!, scopeFingerprint: 'other' }] },
  ],
  ['omitted its verified canonical cabinet scope', { profiles: [{ ...profile!, canonicalScope: null }] }],
  [
    'contained an invalid evidence projection fingerprint',
    { evidenceProjections: [{ ...projection!, fingerprint: 'other' }] },
  ],
  ['contained an out-of-scope evidence projection event', { runs: [] }],
  [
    'contained a malformed evidence projection event',
    { evidenceProjections: [fingerprinted({ ...content, events: twice })] },
  ],
  ['contains a crossed or incomplete local dependency graph', { analyses: [] }],
  [
    'contains a crossed or incomplete local dependency graph',
    { artifacts: [{ ...whole.artifacts[0]!, runId: 'another' }] },
  ],
])('refuses an account that %s', async (fault, members) => {
  const { repository, rows } = await openEmpty();
  const restore = repository.restoreCanonicalOwnerSnapshotAtomic({ ...whole, ...members }, [receipt]);
  await expect(restore).rejects.toThrow(`Canonical owner restore ${fault}.`);
  expect([rows('ld_profiles'), rows('ld_canonical_projection_receipts')]).toEqual([0, 0]);
});
