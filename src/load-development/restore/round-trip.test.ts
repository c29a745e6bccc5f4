/*
 * Plays whole phones against one server and compares what they hold in the end. The first test
 * fills every collection on one phone, lets a second restore itself from the server, and demands
 * equal records, equal files and nothing left to send. The second takes the runs that were sent
 * whole out of the reply, so that they have to be rebuilt from the remaining commands, and
 * compares their analysis with that of the phone.
 */
import { expect, test, vi } from 'vitest';
import { createDevelopmentSession } from '../../account/development-session/development-session';
import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { sha256Bytes } from '../../shared/sha256';
import { COLLECTIONS } from '../kinds/kinds';
import { runDevelopmentAnalysis } from '../model/analysis/run-analysis';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { canonicalLoadDevelopmentMediaCandidates } from '../sync/named-files';
import { differencesOf } from '../sync/testing/expectations';
import { requirePlace } from '../workbench/place';
import { fetchCanonicalAndroidRestore } from './owner-workspace';
import { type OwnerPhone, ownerPhone } from './testing/owner-phone';
import type { cabinetOf, replyOf } from './testing/owner-reply';
import { conclude, keepFiles, openWorkspace, planMore, shoot, writePlan } from './testing/used-phone';

const IN_STEP = { state: 'synchronized', conflict: null, notices: [], workspaceProblems: {} };

const recordsOf = ({ workbench }: OwnerPhone) => workbench.getState().snapshot;

/** A workspace that the server has never heard of beyond its name, in a file. */
async function archiveOfAnotherPhone(server: OwnerPhone): Promise<Uint8Array> {
  // The workspace is opened while there is still a connection, so the server knows it. What
  // follows the loss stays on this phone and can reach the others only through the archive.
  const phone = await ownerPhone(server);
  await openWorkspace(phone, 'rifle-2');
  phone.connection.isLost = true;
  await writePlan(phone);
  await shoot(phone);
  await keepFiles(phone);
  await phone.workspaceArchives.share(requirePlace('plan', phone.workbench.place()));
  return phone.files.readBytes(phone.sent.at(-1)!);
}

// The archive is restored before the first synchronisation, so its records have to reach the
// server through the phone that took them in.
test('a phone that was used for everything is followed by a new one that has all of it', async () => {
  const first = await ownerPhone();
  const archive = await archiveOfAnotherPhone(first);
  await openWorkspace(first);
  await writePlan(first);
  await shoot(first);
  await keepFiles(first);
  await conclude(first);
  await planMore(first);
  await first.give('other.quenload.zip', archive);
  await first.workspaceArchives.restore((await first.workspaceArchives.review(null))!);
  expect(await first.synchronise()).toMatchObject(IN_STEP);
  // Keeps the comparison below honest: a collection that is empty on both phones would be equal
  // without showing anything.
  expect(COLLECTIONS.filter((name) => recordsOf(first)[name].length === 0)).toEqual([]);

  const second = await ownerPhone(first);
  const { ownerRestore, workbench, files } = second;
  // Waits until the restore leaves its working phases, not until it succeeds. A restore that stops
  // in some other phase is then reported by the next line and not by a timeout.
  await vi.waitUntil(() => !['waiting', 'records', 'files'].includes(ownerRestore.getState().phase));
  expect(ownerRestore.getState()).toMatchObject({ phase: 'ended', leftOut: [] });
  expect(differencesOf(recordsOf(first), recordsOf(second))).toEqual([]);
  const named = canonicalLoadDevelopmentMediaCandidates(recordsOf(first));
  for (const { recordType, recordId, contentHash } of named) {
    const uri = await workbench.repository().findMediaLocation(recordType, recordId, contentHash);
    // Hashes the bytes that the second phone has stored, so a location that was recorded without
    // the right content fails.
    expect(sha256Bytes(await files.readBytes(uri!))).toBe(contentHash);
  }

  // After a restore neither phone may have anything to send. The requests are emptied first, so
  // that only those of this synchronisation count: no commit, and no media moved in either
  // direction.
  for (const phone of [second, first]) {
    phone.connection.requests = [];
    expect(await phone.synchronise()).toMatchObject(IN_STEP);
    const asked = phone.connection.requests.map(({ address }) => address);
    expect(asked.filter((address) => /\/sync\/commit|\/media\//.test(address))).toEqual([]);
  }
  // Compared again because the synchronisations above could have changed the records of either
  // phone.
  expect(differencesOf(recordsOf(first), recordsOf(second))).toEqual([]);
});

test('runs that no phone sent whole show the same in an analysis', async () => {
  const phone = await ownerPhone();
  await openWorkspace(phone);
  await writePlan(phone);
  await shoot(phone);
  await phone.synchronise();
  const { loadDevelopmentRequest } = phone.core.subject(createDevelopmentSession).getState();
  // Stands in for the request of the session: it asks the real one and drops the commands whose
  // payload has the entity type 'test_run'. The rest of the reply stays as it was.
  const api: LoadDevelopmentRequest = async (path) => {
    const reply = (await loadDevelopmentRequest!(path)) as ReturnType<typeof replyOf>;
    const cabinets = (reply.snapshot.cabinets as ReturnType<typeof cabinetOf>[]).map((cabinet) => ({
      ...cabinet,
      commands: cabinet.commands.filter(({ payload }) => payload.entityType !== 'test_run'),
    }));
    return { snapshot: { ...reply.snapshot, cabinets } };
  };
  const { ownerUserId } = phone.workbench;
  const { snapshot, warnings } = await fetchCanonicalAndroidRestore({ api, ownerUserId });
  expect(warnings).toEqual([]);
  // All four runs must come back although none was sent whole; without this, two analyses of no
  // runs could be equal.
  expect(snapshot.runs).toHaveLength(4);
  const { revision, step } = requirePlace('step', phone.workbench.place());
  // Only runs of the current step count, without additional samples. The same choice is made on
  // both sides, and each side brings its own dispositions.
  const analysed = ({ runs, dispositions }: LoadDevelopmentSnapshot) => {
    const alike = runs.filter(
      ({ stepId, executionKind }) => stepId === step.id && executionKind !== 'additional_sample',
    );
    return runDevelopmentAnalysis({ revision, stepId: step.id, runs: alike, dispositions }).pointAnalyses;
  };
  expect(analysed(snapshot)).toEqual(analysed(recordsOf(phone)));
});
