import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import type { Files } from '../../platform/files';
import { errorText } from '../../shared/error-text';
import type { FileOfRecord } from '../kinds/record-files';
import type { LoadDevelopmentMediaTransfer } from '../store/queue/media-transfers';
import type { SQLiteLoadDevelopmentRepository } from '../store/repository';
import type { LoadDevelopmentMediaCandidate } from './named-files';

// Photos and files travel beside the records that name them, one at a time. Which file is the right one, its hash says.

export const LOAD_DEVELOPMENT_ATTACHMENT_MAX_BYTES = 8_388_608;

export interface AttachmentSyncCounts {
  uploaded: number;
  downloaded: number;
  /** Files that couldn't be moved this time. */
  missing: number;
  tooLarge: number;
  /** Files that are still owed. */
  pending: number;
  /** What the owner calls the files that only another phone can send. Nobody here waits for them. */
  elsewhere: readonly string[];
  /** Why the last one of them couldn't be moved. */
  problem?: string;
}

export interface TransferPorts {
  repository: SQLiteLoadDevelopmentRepository;
  api: LoadDevelopmentRequest;
  files: Files;
  sha256(bytes: Uint8Array): Promise<string>;
  /** Asked after each file that was moved: whether the others come later, because something else has to go first. */
  isInterrupted?(): boolean;
}

/** Where the server keeps the file of a record. */
export const contentPath = (
  profileId: string,
  { recordType, recordId }: Pick<FileOfRecord, 'recordType' | 'recordId'>,
) => `/v1/load-development/profiles/${profileId}/media/${recordType}/${encodeURIComponent(recordId)}/content`;

/** Sends one file; gives whether the server has it now, or "too large" when it takes no such file. */
async function upload(
  transfer: Omit<LoadDevelopmentMediaTransfer, 'profileId' | 'state' | 'lastError'>,
  profileId: string | undefined,
  { repository, api, files, sha256 }: TransferPorts,
): Promise<'uploaded' | 'too_large'> {
  const { recordType, recordId, mimeType, localUri, accountId } = transfer;
  const contentHash = transfer.contentHash.toLowerCase();
  if (!profileId) throw new Error('Attachment has no reconciled canonical profile.');
  const { size } = await files.info(localUri);
  if (size > LOAD_DEVELOPMENT_ATTACHMENT_MAX_BYTES) return 'too_large';
  const bytes = await files.readBytes(localUri);
  if (bytes.length !== size || (await sha256(bytes)) !== contentHash) {
    throw new Error('The retained attachment no longer matches its immutable SHA-256.');
  }
  const contentBase64 = await files.readBase64(localUri);
  await api(contentPath(profileId, transfer), {
    method: 'POST',
    body: { contentHash, mimeType, byteSize: bytes.length, contentBase64 },
    headers: { 'Idempotency-Key': recordId },
  });
  await repository.saveMediaLocation({ accountId, recordType, recordId, contentHash, localUri });
  return 'uploaded';
}

const problemOf = (error: unknown): string => errorText(error, 'The attachment could not be sent.');

const LOST = 'The retained local attachment file is missing.';

/** A record may also name a place on another phone, which is no address here. */
export const isOnPhone = (files: Files, uri: string): Promise<boolean> =>
  files.info(uri).then(
    ({ exists }) => exists,
    () => false,
  );

/** Sends the files that wait. One that isn't on this phone may be on the server: that is looked at afterwards. */
export async function synchronizePendingLoadDevelopmentAttachments({
  canonicalProfileIdByLocalId,
  ...ports
}: TransferPorts & {
  canonicalProfileIdByLocalId: ReadonlyMap<string, string>;
}): Promise<AttachmentSyncCounts> {
  const { repository, files } = ports;
  const counts = { uploaded: 0, missing: 0, tooLarge: 0 };
  let problem: string | undefined;
  for (const transfer of await repository.listPendingMediaTransfers()) {
    if (counts.uploaded > 0 && ports.isInterrupted?.()) break;
    const { recordType, recordId, profileId, localUri, lastError } = transfer;
    const mark = (state: LoadDevelopmentMediaTransfer['state'], error?: string) =>
      repository.markMediaTransfer(recordType, recordId, state, error);
    if (!(await isOnPhone(files, localUri))) {
      if (lastError !== LOST) await mark('pending', LOST);
      continue;
    }
    try {
      const state = await upload(transfer, canonicalProfileIdByLocalId.get(profileId), ports);
      if (state === 'uploaded') {
        await mark(state);
        counts.uploaded += 1;
      } else {
        await mark(state, 'Attachment exceeds the 8 MiB connected-sync limit.');
        counts.tooLarge += 1;
      }
    } catch (error) {
      problem = problemOf(error);
      await mark('pending', problem);
      counts.missing += 1;
    }
  }
  return { ...counts, downloaded: 0, pending: counts.missing + counts.tooLarge, elsewhere: [], problem };
}

/** Sends a file that came with an archive: the phone that was to do so may be lost. Gives why it couldn't. */
export async function sendFoundAttachment(
  found: LoadDevelopmentMediaCandidate,
  accountId: string,
  ports: TransferPorts,
): Promise<string | undefined> {
  try {
    await upload({ ...found, accountId }, found.canonicalProfileId, ports);
    await ports.repository.markMediaTransfer(found.recordType, found.recordId, 'uploaded');
  } catch (error) {
    return problemOf(error);
  }
}
