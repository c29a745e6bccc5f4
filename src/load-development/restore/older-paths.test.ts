/*
 * Runs the two server-backed ways of `./older-paths` against a local server to which one phone has
 * already given its records. The restore must refuse a foreign account, then fill the second
 * phone; the plain fetch must return equal records.
 */
import { expect, test } from 'vitest';
import { startServerWithOwner } from '../../../local-server/testing';
import { syncedPhone } from '../sync/testing/synced-phone';
import { fetchCanonicalAndroidSnapshot, restoreCanonicalOwnerWorkspace } from './older-paths';
import { developedPhone } from './testing/developed-phone';

test('an empty phone is filled and told what it got; a look at the server gives the same records', async () => {
  const server = await startServerWithOwner();
  const first = await developedPhone(server);
  const { api, ownerUserId, repository } = await syncedPhone(server);
  // Only the account id differs. It is compared before the server is asked or anything is written,
  // so the same empty phone can be filled right after.
  const elsewhere = { ...repository, accountId: crypto.randomUUID() } as typeof repository;
  await expect(restoreCanonicalOwnerWorkspace({ api, ownerUserId, repository: elsewhere })).rejects.toThrow(
    'Canonical owner restore cannot write into another repository account.',
  );

  const report = await restoreCanonicalOwnerWorkspace({ api, ownerUserId, repository });
  const records = await first.repository.loadSnapshot();
  expect(report).toMatchObject({
    ownerUserId,
    generatedAt: expect.stringMatching(/Z$/),
    cabinetCount: 1,
    counts: { profiles: 1, plans: 1, runs: 1, evidence: records.evidence.length },
    ignoredCommandTypes: [],
    warnings: [],
  });
  expect(await repository.loadSnapshot()).toEqual(records);
  expect(await fetchCanonicalAndroidSnapshot({ api, ownerUserId })).toEqual(records);
});
