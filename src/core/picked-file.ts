import type { Files } from '../platform/files';
import { placeWhole } from '../platform/place-whole';
import type { Sha256 } from '../platform/sha256';
import { safeFileName } from '../shared/file-name';

export interface PickedFilePorts {
  files: Pick<
    Files,
    'documents' | 'cache' | 'info' | 'makeFolder' | 'readBytes' | 'writeBytes' | 'move' | 'delete'
  >;
  sha256: Sha256;
}

/** The most that a file may hold, and what is said of a larger one. */
export interface SizeLimit {
  bytes: number;
  refusal: string;
}

export interface FileContent {
  bytes: Uint8Array;
  sha256: string;
}

/** Among the app's documents. A name from outside may stand in it: it never leads elsewhere. */
export interface FilePlace {
  folder: string;
  name: string;
}

export interface KeptFile {
  uri: string;
  byteLength: number;
  sha256: string;
}

/** To be asked before a picked file is read: a film would not fit into the phone's memory. */
export async function requireSize(
  files: Pick<Files, 'info'>,
  uri: string,
  { bytes, refusal }: SizeLimit,
): Promise<void> {
  if ((await files.info(uri)).size > bytes) throw new Error(refusal);
}

/** What a file that the user picked holds, for those who look at it before they keep it. */
export async function readPickedFile(
  { files, sha256 }: PickedFilePorts,
  uri: string,
  limit?: SizeLimit,
): Promise<FileContent> {
  if (limit) await requireSize(files, uri, limit);
  const bytes = await files.readBytes(uri);
  return { bytes, sha256: await sha256(bytes) };
}

/** To be called once nobody needs the picker's own copy any more: a browser never clears its cache folder. */
export async function dropPickedCopy({ files }: Pick<PickedFilePorts, 'files'>, uri: string): Promise<void> {
  if (uri.startsWith(files.cache)) await files.delete(uri).catch(() => {});
}

/** The text in a picked file that isn't kept. */
export async function readPickedText(files: Files, uri: string, limit: SizeLimit): Promise<string> {
  try {
    await requireSize(files, uri, limit);
    return await files.readText(uri);
  } finally {
    await dropPickedCopy({ files }, uri);
  }
}

/** Keeps what was read of a file as the app's own. */
export async function keepContent(
  { files }: Pick<PickedFilePorts, 'files'>,
  { bytes, sha256 }: FileContent,
  { folder, name }: FilePlace,
): Promise<KeptFile> {
  const home = `${files.documents}${folder}/`;
  const uri = home + safeFileName(name);
  await files.makeFolder(home);
  await placeWhole(files, uri, (beside) => files.writeBytes(beside, bytes));
  return { uri, byteLength: bytes.length, sha256 };
}

/** Keeps a file that the user picked or photographed as the app's own. */
export async function keepPickedFile(
  ports: PickedFilePorts,
  pickedUri: string,
  place: FilePlace,
): Promise<KeptFile> {
  const kept = await keepContent(ports, await readPickedFile(ports, pickedUri), place);
  await dropPickedCopy(ports, pickedUri);
  return kept;
}
