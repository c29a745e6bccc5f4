/*
 * Checks how photos travel between phones and a local server, with files held in memory. Each pass
 * of moveFiles syncs the records, sends the files that wait and then fetches those that are
 * missing, and gives the counts of both halves. A files object is the storage of one phone:
 * passing it again continues with what is there, and leaving it out starts with none. Tests that
 * call sync alone leave the server with records whose files it never got.
 */
import { expect, test, vi } from 'vitest';
import { startServerWithOwner } from '../../../local-server/testing';
import { sha256Bytes } from '../../shared/sha256';
import { memoryFiles } from '../../testing/memory-files';
import { createDevelopmentEvidenceEnvelope } from '../model/evidence/envelope';
import { developedPhone } from '../restore/testing/developed-phone';
import { restoreCanonicalLoadDevelopmentAttachments } from './fetch-attachments';
import {
  LOAD_DEVELOPMENT_ATTACHMENT_MAX_BYTES as MOST_BYTES,
  synchronizePendingLoadDevelopmentAttachments,
  type TransferPorts,
} from './send-attachments';
import { type SyncedPhone, syncedPhone } from './testing/synced-phone';

/**
 * Tests spread this and name only the counts that differ. A problem that is undefined needs no
 * mention, because toEqual ignores undefined members.
 */
const NOTHING = { uploaded: 0, downloaded: 0, missing: 0, tooLarge: 0, pending: 0, elsewhere: [] };

/** Moves a phone's files as each of its attempts does, first to the server and then from there. */
async function moveFiles(phone: SyncedPhone, files = memoryFiles(), members: Partial<TransferPorts> = {}) {
  // Records go first: the sync gives the server's profile ids, without which no file can be
  // addressed.
  const { scopes } = await phone.sync();
  const { repository, ownerUserId: accountId } = phone;
  // The given members come last, so a test can replace a port, such as api or isInterrupted. The
  // sync above still uses the phone's own.
  const ports = { ...phone, files, sha256: async (bytes: Uint8Array) => sha256Bytes(bytes), ...members };
  const canonicalProfileIdByLocalId = new Map(
    [...scopes].map(([id, { scope }]) => [id, scope.rifleProjectileProfileId]),
  );
  const sent = await synchronizePendingLoadDevelopmentAttachments({ ...ports, canonicalProfileIdByLocalId });
  // Read after the sync, so that it also names files whose records have only just arrived.
  const snapshot = await repository.loadSnapshot();
  const got = await restoreCanonicalLoadDevelopmentAttachments({ ...ports, accountId, snapshot });
  return { sent, got };
}

/** Keeps photos with the phone's run; gives its files. */
async function photograph({ repository }: SyncedPhone, ...photos: Uint8Array<ArrayBuffer>[]) {
  // The phone must already have a run, since the photo is attached to it.
  const [run] = (await repository.loadSnapshot()).runs;
  const files = memoryFiles();
  for (const [place, bytes] of photos.entries()) {
    const durableOriginalUri = `file:///${place}.jpg`;
    await files.writeBytes(durableOriginalUri, bytes);
    await repository.saveEvidence(
      createDevelopmentEvidenceEnvelope({
        run: run!,
        kind: 'target_photo',
        payload: { durableOriginalUri, mimeType: 'image/jpeg' },
        sourceFingerprint: sha256Bytes(bytes),
      }),
    );
  }
  return files;
}

test('a photo of one phone comes to the other, also where it is queued for the way back', async () => {
  const server = await startServerWithOwner();
  const { photo } = await developedPhone(server);
  const second = await syncedPhone(server);
  await second.sync();
  // So earlier releases left what they had pulled.
  await second.repository.markMediaTransfer('evidence', photo.id, 'pending');
  expect(await second.repository.listPendingMediaTransfers()).toHaveLength(1);
  const files = memoryFiles();
  const { info } = files;
  // An address from another phone may make info throw instead of saying that nothing exists. Other
  // addresses still get the real answer, which the download needs.
  files.info = async (uri) => {
    if (uri === photo.payload.durableOriginalUri) throw new Error('This is no address of this phone.');
    return info(uri);
  };
  // The queued photo isn't here, so sending passes over it without counting it. The fetch then
  // brings it and takes it off the queue.
  expect(await moveFiles(second, files)).toEqual({ sent: NOTHING, got: { ...NOTHING, downloaded: 1 } });
  expect(await second.repository.listPendingMediaTransfers()).toEqual([]);
  expect(await moveFiles(second, files)).toEqual({ sent: NOTHING, got: NOTHING });
});

test('nobody waits for a photo that the server was never sent', async () => {
  const server = await startServerWithOwner();
  const lost = await developedPhone(server);
  await photograph(lost, new Uint8Array([4]));
  // Only the records go out. The photo's bytes stay behind.
  await lost.sync();
  const [run] = (await lost.repository.loadSnapshot()).runs;
  const { sent, got } = await moveFiles(await syncedPhone(server));
  expect(sent).toEqual(NOTHING);
  // The one download is the photo that developedPhone had already sent. The other is named by its
  // run, as it has no title, and counts as neither missing nor pending.
  expect(got).toEqual({ ...NOTHING, downloaded: 1, elsewhere: [`photo in “${run!.label}”`] });
});

test('a photo that came here with an archive goes to the server in place of the phone that never sent it', async () => {
  const server = await startServerWithOwner();
  const lost = await developedPhone(server);
  const archived = await photograph(lost, new Uint8Array([4]));
  await lost.sync();
  const second = await syncedPhone(server);
  const problem = 'No reception';
  // Fetching works and only sending fails, so the server can still answer that it doesn't have the
  // file.
  const api: TransferPorts['api'] = async (path, options) => {
    if (options?.method === 'POST') throw new Error(problem);
    return second.api(path, options);
  };
  const got = { ...NOTHING, downloaded: 1, pending: 1, problem };
  // These counts are in got, not in sent: the phone learns that the file is wanted only when it
  // asks for it, and then sends the copy that it finds at the record's address.
  expect((await moveFiles(second, archived, { api })).got).toEqual(got);
  expect((await moveFiles(second, archived)).got).toEqual({ ...NOTHING, uploaded: 1 });
  expect((await moveFiles(second, archived)).got).toEqual(NOTHING);
  // A third phone with no files gets both photos, so the bytes did reach the server.
  expect((await moveFiles(await syncedPhone(server))).got).toEqual({ ...NOTHING, downloaded: 2 });
});

// Wrong bytes count as no file, so the photo is listed as elsewhere. One byte over the limit means
// that a file does lie there, so it isn't listed, though it can't travel.
test.each([
  ['another file', new Uint8Array([5]), 1],
  ['a file that the server doesn’t take', new Uint8Array(MOST_BYTES + 1), 0],
])('%s at a photo’s place isn’t sent', async (_, found, elsewhere) => {
  const server = await startServerWithOwner();
  const lost = await developedPhone(server);
  const files = await photograph(lost, new Uint8Array([4]));
  await lost.sync();
  await files.writeBytes('file:///0.jpg', found);
  const { got } = await moveFiles(await syncedPhone(server), files);
  expect(got).toEqual({ ...NOTHING, downloaded: 1, elsewhere: Array(elsewhere).fill(expect.any(String)) });
});

test('that a file is gone is noted once', async () => {
  const phone = await developedPhone(await startServerWithOwner());
  await photograph(phone, new Uint8Array([4]));
  // Empty storage in place of the one that photograph gives, so the photo's file is gone. The
  // second pass uses the same storage again, and what the first one fetched needs no new mark.
  const files = memoryFiles();
  await moveFiles(phone, files);
  const mark = vi.spyOn(phone.repository, 'markMediaTransfer');
  await moveFiles(phone, files);
  expect(mark).not.toHaveBeenCalled();
});

test('a file that the server doesn’t take stays here, and holds up no other', async () => {
  const phone = await developedPhone(await startServerWithOwner());
  const files = await photograph(phone, new Uint8Array(MOST_BYTES + 1), new Uint8Array([4, 5]));
  const { sent } = await moveFiles(phone, files);
  // The file over the limit remains pending, while the two bytes of the other still go out in the
  // same pass.
  expect(sent).toEqual({ ...NOTHING, uploaded: 1, tooLarge: 1, pending: 1 });
});

test('files let something more urgent pass, one after the other', async () => {
  const server = await startServerWithOwner();
  const phone = await developedPhone(server);
  const files = await photograph(phone, new Uint8Array([4]), new Uint8Array([5]));
  // Asked only once a file has been moved. Even a constant yes therefore lets each pass move one
  // file, where asking earlier would let none through.
  const isInterrupted = () => true;
  // Two photos need two passes, and the third finds nothing left to send.
  for (const uploaded of [1, 1, 0]) {
    expect((await moveFiles(phone, files, { isInterrupted })).sent).toMatchObject({ uploaded });
  }
  const second = await syncedPhone(server);
  const received = memoryFiles();
  // One pass more than above, because the photo that developedPhone had sent comes along with the
  // two new ones.
  for (const downloaded of [1, 1, 1, 0]) {
    expect((await moveFiles(second, received, { isInterrupted })).got).toMatchObject({ downloaded });
  }
});
