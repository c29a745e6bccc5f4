import { errorText } from '../../shared/error-text';
import { safeFileName } from '../../shared/file-name';
import { rememberedFor } from '../../shared/remembered';
import { type Rules, requireRules } from '../../shared/rules';
import { ServerRequestError } from '../../shared/server-request';
import { membersOf, textOf } from '../../shared/stored-values';
import { isServerUuid } from '../../shared/uuid';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { isContentHash } from '../store/queue/media-transfers';
import type { SQLiteLoadDevelopmentRepository } from '../store/repository';
import { canonicalLoadDevelopmentMediaCandidates, type LoadDevelopmentMediaCandidate } from './named-files';
import {
  type AttachmentSyncCounts,
  contentPath,
  LOAD_DEVELOPMENT_ATTACHMENT_MAX_BYTES,
  sendFoundAttachment,
  type TransferPorts,
} from './send-attachments';

/** Files that were compared with their hash since the app began. They are the app's own, so nobody changes them. */
const checked = new WeakMap<SQLiteLoadDevelopmentRepository, Set<string>>();

/** What lies there: the right file, one that is too large to travel, or nothing that the record means. */
async function lookAt(
  uri: string,
  { contentHash }: LoadDevelopmentMediaCandidate,
  { repository, files, sha256 }: TransferPorts,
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
async function isHere(wanted: LoadDevelopmentMediaCandidate, ports: TransferPorts): Promise<boolean> {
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
  { api, files, sha256 }: TransferPorts,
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

const accountsIn = rememberedFor(
  ['profiles', 'evidence', 'artifacts'],
  ({ profiles, evidence, artifacts }: LoadDevelopmentSnapshot): readonly string[] => [
    ...new Set([...profiles, ...evidence, ...artifacts].map(({ accountId }) => accountId)),
  ],
);

/** How many are named without the hash by which they would be known. */
const unprovenFiles = rememberedFor(
  ['artifacts'],
  ({ artifacts }: LoadDevelopmentSnapshot): number =>
    artifacts.filter(({ uri, sha256 }) => uri.trim() && !isContentHash(sha256)).length,
);

/** Brings the files that the phone's records name and that it doesn't have. */
export async function restoreCanonicalLoadDevelopmentAttachments({
  accountId,
  snapshot,
  skipRecordKeys,
  ...ports
}: TransferPorts & {
  accountId: string;
  snapshot: LoadDevelopmentSnapshot;
  /** Records whose own file is still to go to the server, as "evidence:" or "artifact:" and their id. */
  skipRecordKeys?: ReadonlySet<string>;
}): Promise<AttachmentSyncCounts> {
  const { repository, files } = ports;
  if (!isServerUuid(accountId.toLowerCase())) {
    throw new Error('Connected attachment restore requires the verified account UUID.');
  }
  if (accountsIn(snapshot).some((owner) => owner !== accountId)) {
    throw new Error('Connected attachment restore cannot cross an account boundary.');
  }
  const folder = `${files.documents}quenlark-connected-media/${accountId.toLowerCase()}/`;
  await files.makeFolder(folder);
  const elsewhere: string[] = [];
  let uploaded = 0;
  let downloaded = 0;
  let unsent = 0;
  let problem: string | undefined;
  let missing = unprovenFiles(snapshot);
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
        const refusal = await sendFoundAttachment(wanted, accountId, ports);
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
