/*
 * Checks the restore of an owner's records from the server's reply, mostly with phones on a local
 * server: one phone develops and sends records, another fetches them, stores snapshot and receipts
 * together, and then synchronises. Equal snapshots on both phones are the measure of success, and
 * a sync after the restore shows whether the stored receipts fit what the server holds. The last
 * test needs no server and runs the two rebuilding steps on a made-up reply.
 */
import { expect, test } from 'vitest';
import { openBarePhone } from '../../../local-server/load-development/testing';
import { startServerWithOwner } from '../../../local-server/testing';
import { atOnce } from '../../shared/in-turns';
import { systemTimers } from '../../shared/timers';
import { knownProfile } from '../commands/testing/history';
import { bulletName, createRifleProjectileProfile } from '../model/plans/workspace';
import { projectile, rifle } from '../model/testing/plan-fixture';
import { NAME_LENGTH } from '../model/values/field-rules';
import { syncedPhone } from '../sync/testing/synced-phone';
import {
  fetchCanonicalAndroidRestore,
  ownerRestoreOf,
  prepareCanonicalAndroidSnapshot,
} from './owner-workspace';
import { developedPhone } from './testing/developed-phone';
import { cabinetOf, OWNER, replyOf, sentWhole } from './testing/owner-reply';

type Sent = Pick<ReturnType<typeof cabinetOf>, 'rifle'> & { commands: { type: string }[] };

test('a new phone gets everything back from the server, and has nothing to tell it', async () => {
  const server = await startServerWithOwner();
  const first = await developedPhone(server);
  const second = await syncedPhone(server);
  const progress: number[] = [];
  const { snapshot, receipts, warnings } = await fetchCanonicalAndroidRestore({
    ...second,
    timers: systemTimers,
    onRead: (read, all) => progress.push(read / all),
  });
  expect(warnings).toEqual([]);
  // The sorted copy equals the list only if progress never falls. Several steps may report the
  // same share, since `read` stops at the end of the workspace in hand.
  expect([progress.at(-1), progress]).toEqual([1, [...progress].sort((a, b) => a - b)]);
  await second.repository.restoreCanonicalOwnerSnapshotAtomic(snapshot, receipts);
  expect(await second.repository.loadSnapshot()).toEqual(await first.repository.loadSnapshot());

  for (const phone of [second, first]) {
    expect(await phone.sync()).toMatchObject({ delivered: 0, waiting: [], workspaceProblems: {} });
    expect(phone.putAside).toEqual([]);
  }
  expect(await second.repository.loadSnapshot()).toEqual(await first.repository.loadSnapshot());
});

test('a workspace that no phone has told of by itself can be synchronised all the same', async () => {
  const server = await startServerWithOwner();
  const { scope } = await openBarePhone(server, server.owner);
  const phone = await syncedPhone(server);
  const { snapshot, receipts } = await fetchCanonicalAndroidRestore({ ...phone, timers: systemTimers });
  await phone.repository.restoreCanonicalOwnerSnapshotAtomic(snapshot, receipts);
  const { workspaceProblems, scopes } = await phone.sync();
  expect(workspaceProblems).toEqual({});
  // The one scope synchronised is the one the bare phone was given, so the restored workspace was
  // matched to it rather than opened as another.
  expect([...scopes.values()].map((receipt) => receipt.scope)).toEqual([scope]);
});

test('a workspace that can’t be read yet keeps the others from nothing, and comes once it can', async () => {
  const server = await startServerWithOwner();
  const first = await developedPhone(server);
  const accountId = first.ownerUserId;
  // A rifle id of its own makes this a separate workspace on the server, so one can fail without
  // the other.
  const other = createRifleProjectileProfile({
    accountId,
    rifle: { ...rifle, id: 'rifle-2', name: 'Second rifle' },
    projectile: { ...projectile, rifleId: 'rifle-2' },
  });
  await first.repository.saveProfile(other);
  await first.sync();

  const second = await syncedPhone(server);
  const api: typeof second.api = async (...asked) => {
    const reply = await second.api(...asked);
    const { cabinets } = (reply as { snapshot: { cabinets: Sent[] } }).snapshot;
    const developed = cabinets.find((each) => each.rifle.name === rifle.name)!;
    // Every entry of this workspace gets a type that can't be read, so nothing is left to rebuild
    // it from; the second workspace stays as it was sent.
    for (const command of developed.commands) command.type = 'of_a_later_release';
    return reply;
  };
  const { snapshot, receipts, warnings } = await fetchCanonicalAndroidRestore({ ...second, api });
  expect(snapshot.profiles.map(({ id }) => id)).toEqual([other.id]);
  expect(warnings).toEqual([
    `The workspace of ${rifle.name} with ${bulletName(projectile)} stays on the server: this release can read nothing of it. Update the app to get it.`,
  ]);
  // `receiptsOf` gave no receipts for the workspace left out, so the next sync, over the phone's
  // unchanged `api`, still brings it.
  await second.repository.restoreCanonicalOwnerSnapshotAtomic(snapshot, receipts);
  await second.sync();
  expect(await second.repository.loadSnapshot()).toEqual(await first.repository.loadSnapshot());
});

test('a longer calibre than can be entered, as earlier releases sent it, keeps nothing from the owner', () => {
  // All one letter and one over the limit, so a cut by one gives `calibre.slice(1)` whichever end
  // is dropped.
  const calibre = 'c'.repeat(NAME_LENGTH + 1);
  const rifle = { ...knownProfile.rifle, calibre };
  const descriptor = { ...cabinetOf([]).rifle, caliber: calibre };
  const restoredWith = (sent: ReturnType<typeof sentWhole>) => {
    const reply = replyOf(cabinetOf(sent, { rifle: descriptor }));
    const { snapshot, warnings } = atOnce(
      ownerRestoreOf(atOnce(prepareCanonicalAndroidSnapshot(reply, OWNER)), new Map()),
    );
    return [snapshot.profiles.map((profile) => profile.rifle.calibre), warnings];
  };
  // A profile that a phone itself sent keeps its calibre uncut and causes no warning.
  expect(restoredWith(sentWhole({ profiles: [{ ...knownProfile, rifle }] }))).toEqual([[calibre], []]);
  // The server's own words are cut to what a workspace can be made of.
  expect(restoredWith([])).toEqual([[calibre.slice(1)], []]);
});
