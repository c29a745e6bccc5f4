import { expect, test, vi } from 'vitest';
import { sha256Bytes } from '../../shared/sha256';
import { COLLECTIONS } from '../kinds/kinds';
import { canonicalLoadDevelopmentMediaCandidates } from '../sync/attachments';
import { differencesOf } from '../sync/testing/expectations';
import { requirePlace } from '../workbench/place';
import { PATIENTLY } from '../workbench/testing/opened-bench';
import { type OwnerPhone, ownerPhone } from './testing/owner-phone';
import { conclude, keepFiles, openWorkspace, planMore, shoot, writePlan } from './testing/used-phone';

const IN_STEP = { state: 'synchronized', conflict: null, notices: [], workspaceProblems: {} };

const recordsOf = ({ workbench }: OwnerPhone) => workbench.getState().snapshot;

/** A workspace that the server has never heard of beyond its name, in a file. */
async function archiveOfAnotherPhone(server: OwnerPhone): Promise<Uint8Array> {
  const phone = await ownerPhone(server);
  await openWorkspace(phone, 'rifle-2');
  phone.connection.isLost = true;
  await writePlan(phone);
  await shoot(phone);
  await keepFiles(phone);
  await phone.workspaceArchives.share(requirePlace('plan', phone.workbench.place()));
  return phone.files.readBytes(phone.sent.at(-1)!);
}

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
  expect(COLLECTIONS.filter((name) => recordsOf(first)[name].length === 0)).toEqual([]);

  const second = await ownerPhone(first);
  const { ownerRestore, workbench, files } = second;
  await vi.waitUntil(
    () => !['waiting', 'records', 'files'].includes(ownerRestore.getState().phase),
    PATIENTLY,
  );
  expect(ownerRestore.getState()).toMatchObject({ phase: 'ended', leftOut: [] });
  expect(differencesOf(recordsOf(first), recordsOf(second))).toEqual([]);
  for (const { recordType, recordId, contentHash } of canonicalLoadDevelopmentMediaCandidates(
    recordsOf(first),
  )) {
    const uri = await workbench.repository().findMediaLocation(recordType, recordId, contentHash);
    expect(sha256Bytes(await files.readBytes(uri!))).toBe(contentHash);
  }

  for (const phone of [second, first]) {
    phone.connection.requests = [];
    expect(await phone.synchronise()).toMatchObject(IN_STEP);
    const asked = phone.connection.requests.map(({ address }) => address);
    expect(asked.filter((address) => /\/sync\/commit|\/media\//.test(address))).toEqual([]);
  }
  expect(differencesOf(recordsOf(first), recordsOf(second))).toEqual([]);
});
