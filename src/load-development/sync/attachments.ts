import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import type { Files } from '../../platform/files';
import { errorText } from '../../shared/error-text';
import { safeFileName } from '../../shared/file-name';
import { type Rules, requireRules } from '../../shared/rules';
import { ServerRequestError } from '../../shared/server-request';
import { membersOf, textOf } from '../../shared/stored-values';
import { isServerUuid } from '../../shared/uuid';
import { FILED, kindOf } from '../kinds/kinds';
import { type FileOfRecord, fileOf } from '../kinds/record-files';
import { valueAt } from '../kinds/record-members';
import type { Collection, LoadDevelopmentSnapshot, RecordIn } from '../model/records/snapshot';
import { isContentHash, type LoadDevelopmentMediaTransfer } from '../store/queue/media-transfers';
import type { SQLiteLoadDevelopmentRepository } from '../store/repository';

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

export interface AttachmentPorts {
  repository: SQLiteLoadDevelopmentRepository;
  api: LoadDevelopmentRequest;
  files: Files;
  sha256(bytes: Uint8Array): Promise<string>;
  /** Asked after each file that was moved: whether the others come later, because something else has to go first. */
  isInterrupted?(): boolean;
}

const contentPath = (
  profileId: string,
  { recordType, recordId }: Pick<FileOfRecord, 'recordType' | 'recordId'>,
) => `/v1/load-development/profiles/${profileId}/media/${recordType}/${encodeURIComponent(recordId)}/content`;

/** Sends one file; gives whether the server has it now, or "too large" when it takes no such file. */
async function upload(
  transfer: Omit<LoadDevelopmentMediaTransfer, 'profileId' | 'state' | 'lastError'>,
  profileId: string | undefined,
  { repository, api, files, sha256 }: AttachmentPorts,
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
}: AttachmentPorts & {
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

/** A file that the records name, wherever it lies. */
export interface LoadDevelopmentMediaCandidate {
  localProfileId: string;
  canonicalProfileId: string;
  recordType: FileOfRecord['recordType'];
  recordId: string;
  contentHash: string;
  mimeType: string;
  fileName: string;
  /** Where the record says that it lies, be it on another phone. */
  localUri: string;
  /** Only the server has ever had it, if there is one at all. */
  isElsewhere: boolean;
}

function candidateOf<Name extends Collection>(
  name: Name,
  item: RecordIn<Name>,
  canonicalProfileIds: ReadonlyMap<string, string>,
): LoadDevelopmentMediaCandidate[] {
  const { file } = kindOf(name);
  const named = fileOf(name, item);
  const canonicalProfileId = named && canonicalProfileIds.get(named.profileId);
  if (!file || !canonicalProfileId || !isContentHash(named.contentHash)) return [];
  const isElsewhere = file.isElsewhere !== null && valueAt(item, file.isElsewhere) !== null;
  if (!named.localUri && !isElsewhere) return [];
  const { recordType, recordId, contentHash, mimeType, localUri } = named;
  const fileName = textOf(valueAt(item, file.fileName ?? 'payload.sourceFileName')) || `${recordId}.bin`;
  return [
    {
      localProfileId: named.profileId,
      canonicalProfileId,
      recordType,
      recordId,
      contentHash,
      mimeType,
      fileName,
      localUri,
      isElsewhere,
    },
  ];
}

export function canonicalLoadDevelopmentMediaCandidates(
  snapshot: LoadDevelopmentSnapshot,
): LoadDevelopmentMediaCandidate[] {
  const canonicalProfileIds = new Map(
    snapshot.profiles.flatMap(({ id, canonicalScope }) =>
      canonicalScope ? [[id, canonicalScope.rifleProjectileProfileId] as const] : [],
    ),
  );
  return FILED.flatMap((name) =>
    snapshot[name].flatMap((item) => candidateOf(name, item, canonicalProfileIds)),
  );
}

/** Files that were compared with their hash since the app began. They are the app's own, so nobody changes them. */
const checked = new WeakMap<SQLiteLoadDevelopmentRepository, Set<string>>();

/** What lies there: the right file, one that is too large to travel, or nothing that the record means. */
async function lookAt(
  uri: string,
  { contentHash }: LoadDevelopmentMediaCandidate,
  { repository, files, sha256 }: AttachmentPorts,
): Promise<'right' | 'too_large' | null> {
  try {
    const { exists, size } = await files.info(uri);
    if (!exists) return null;
    if (size > LOAD_DEVELOPMENT_ATTACHMENT_MAX_BYTES) return 'too_large';
    const known = checked.get(repository) ?? new Set();
    checked.set(repository, known);
    const file = `${contentHash} ${uri}`;
    if (!known.has(file) && (await sha256(await files.readBytes(uri))) !== contentHash.toLowerCase())
      return null;
    known.add(file);
    return 'right';
  } catch {
    return null;
  }
}

/** Whether the phone has a file that it got from the server or sent there. */
async function isHere(wanted: LoadDevelopmentMediaCandidate, ports: AttachmentPorts): Promise<boolean> {
  const { recordType, recordId, contentHash } = wanted;
  const uri = await ports.repository.findMediaLocation(recordType, recordId, contentHash);
  return uri !== null && (await lookAt(uri, wanted, ports)) === 'right';
}

interface DownloadedFile {
  profileId: unknown;
  recordType: unknown;
  recordId: unknown;
  contentHash: unknown;
  byteSize: unknown;
  contentBase64: unknown;
}

const REPLY: Rules<{ reply: Partial<DownloadedFile>; wanted: LoadDevelopmentMediaCandidate }> = [
  [
    'Connected attachment response crossed its immutable record identity.',
    ({ reply, wanted }) =>
      reply.profileId === wanted.canonicalProfileId &&
      reply.recordType === wanted.recordType &&
      reply.recordId === wanted.recordId &&
      reply.contentHash === wanted.contentHash.toLowerCase(),
  ],
  [
    'Connected attachment response exceeds the 8 MiB limit.',
    ({ reply: { byteSize, contentBase64 } }) =>
      Number.isInteger(byteSize) &&
      (byteSize as number) >= 1 &&
      (byteSize as number) <= LOAD_DEVELOPMENT_ATTACHMENT_MAX_BYTES &&
      typeof contentBase64 === 'string' &&
      contentBase64.length === 4 * Math.ceil((byteSize as number) / 3),
  ],
];

const restoredName = ({
  recordType,
  recordId,
  contentHash,
  fileName,
}: LoadDevelopmentMediaCandidate): string =>
  `${recordType}-${safeFileName(recordId, 160)}-${contentHash.slice(0, 16)}-${safeFileName(fileName, 100, 'attachment.bin')}`;

/** Brings one file from the server, under a name that is its own. Half a file never stands there. */
async function download(
  wanted: LoadDevelopmentMediaCandidate,
  folder: string,
  { api, files, sha256 }: AttachmentPorts,
): Promise<string> {
  const contentHash = wanted.contentHash.toLowerCase();
  const reply = membersOf(await api(contentPath(wanted.canonicalProfileId, wanted)));
  requireRules(REPLY, { reply, wanted });
  const uri = folder + restoredName(wanted);
  const arriving = `${uri}.part`;
  try {
    await files.writeBase64(arriving, reply.contentBase64 as string);
    const bytes = await files.readBytes(arriving);
    if (bytes.length !== reply.byteSize || (await sha256(bytes)) !== contentHash) {
      throw new Error('Connected attachment response failed its size or SHA-256 check.');
    }
    if (!(await files.info(uri)).exists) await files.move(arriving, uri);
    else if ((await sha256(await files.readBytes(uri))) !== contentHash) {
      throw new Error('Connected media destination contains different bytes.');
    }
  } finally {
    await files.delete(arriving);
  }
  return uri;
}

/** Whether the server has said that nobody has sent it the file. */
const isUnsent = (error: unknown): boolean => error instanceof ServerRequestError && error.status === 404;

/** What the owner calls a file: photos have no name but the run that they show. */
function nameInWords(
  { recordId, fileName }: LoadDevelopmentMediaCandidate,
  { evidence, runs }: LoadDevelopmentSnapshot,
): string {
  const record = evidence.find(({ id }) => id === recordId);
  if (!record) return `“${fileName}”`;
  const { title, sourceFileName, testPointLabel } = record.payload;
  const given = textOf(title) || textOf(sourceFileName);
  const thing = given ? `“${given}”` : ['photo', textOf(testPointLabel)].filter(Boolean).join(' of ');
  const run = runs.find(({ id }) => id === record.runId);
  return run ? `${thing} in “${run.label}”` : thing;
}

/** Sends a file that came with an archive: the phone that was to do so may be lost. Gives why it couldn't. */
async function sendFound(
  found: LoadDevelopmentMediaCandidate,
  accountId: string,
  ports: AttachmentPorts,
): Promise<string | undefined> {
  try {
    await upload({ ...found, accountId }, found.canonicalProfileId, ports);
    await ports.repository.markMediaTransfer(found.recordType, found.recordId, 'uploaded');
  } catch (error) {
    return problemOf(error);
  }
}

/** Brings the files that the phone's records name and that it doesn't have. */
export async function restoreCanonicalLoadDevelopmentAttachments({
  accountId,
  snapshot,
  skipRecordKeys,
  ...ports
}: AttachmentPorts & {
  accountId: string;
  snapshot: LoadDevelopmentSnapshot;
  /** Records whose own file is still to go to the server, as "evidence:" or "artifact:" and their id. */
  skipRecordKeys?: ReadonlySet<string>;
}): Promise<AttachmentSyncCounts> {
  const { repository, files } = ports;
  if (!isServerUuid(accountId.toLowerCase())) {
    throw new Error('Connected attachment restore requires the verified account UUID.');
  }
  const records = [...snapshot.profiles, ...snapshot.evidence, ...snapshot.artifacts];
  if (records.some((record) => record.accountId !== accountId)) {
    throw new Error('Connected attachment restore cannot cross an account boundary.');
  }
  const folder = `${files.documents}quenlark-connected-media/${accountId.toLowerCase()}/`;
  await files.makeFolder(folder);
  const elsewhere: string[] = [];
  let uploaded = 0;
  let downloaded = 0;
  let unsent = 0;
  let problem: string | undefined;
  let missing = snapshot.artifacts.filter(({ uri, sha256 }) => uri.trim() && !isContentHash(sha256)).length;
  for (const wanted of canonicalLoadDevelopmentMediaCandidates(snapshot)) {
    if (uploaded + downloaded > 0 && ports.isInterrupted?.()) break;
    const { recordType, recordId, contentHash } = wanted;
    if (skipRecordKeys?.has(`${recordType}:${recordId}`) || (await isHere(wanted, ports))) continue;
    try {
      const localUri = await download(wanted, folder, ports);
      await repository.saveMediaLocation({ accountId, recordType, recordId, contentHash, localUri });
      // What the server has needs no sending.
      await repository.markMediaTransfer(recordType, recordId, 'uploaded');
      downloaded += 1;
    } catch (error) {
      if (!isUnsent(error)) {
        missing += 1;
        problem = errorText(error, 'The attachment could not be fetched.');
        continue;
      }
      const found = await lookAt(wanted.localUri, wanted, ports);
      if (found === 'right') {
        const refusal = await sendFound(wanted, accountId, ports);
        if (refusal) unsent += 1;
        else uploaded += 1;
        problem = refusal ?? problem;
      }
      // A record that never came with a file may have none anywhere.
      else if (!found && !wanted.isElsewhere) elsewhere.push(nameInWords(wanted, snapshot));
    }
  }
  return { uploaded, downloaded, missing, tooLarge: 0, pending: missing + unsent, elsewhere, problem };
}
