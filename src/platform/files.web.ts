/*
 * Keeps the app's files in the browser's private file system. An address is split into names by
 * `filePath`, and the folders are then walked down from the root to a handle. Most operations
 * build on `read` and `write`; what is missing shows up as a `DOMException`, whose name `info` and
 * `delete` turn into an ordinary answer. Saving for the user leaves this file system and becomes a
 * download.
 */
import { download } from './download';
import { filePath } from './file-address';
import type { Files } from './files';

/** The files live in the browser's private file system, under the names their addresses show. */
async function folderAt(names: string[], create = false): Promise<FileSystemDirectoryHandle> {
  let folder = await navigator.storage.getDirectory();
  for (const [depth, name] of names.entries()) {
    // The top folder is made on first use, so even reading works in a fresh browser. Deeper ones
    // must exist unless `create` is set.
    folder = await folder.getDirectoryHandle(name, { create: create || depth === 0 });
  }
  return folder;
}

async function placeOf(address: string) {
  const names = filePath(address);
  const name = names.pop()!;
  return { folder: await folderAt(names), name };
}

async function read(address: string): Promise<File> {
  const { folder, name } = await placeOf(address);
  return (await folder.getFileHandle(name)).getFile();
}

async function write(address: string, content: Blob | string | Uint8Array) {
  const { folder, name } = await placeOf(address);
  // The new content takes the old one's place only at `close`, and starts out empty, so a shorter
  // text leaves no rest of a longer one behind.
  const writable = await (await folder.getFileHandle(name, { create: true })).createWritable();
  await writable.write(content as FileSystemWriteChunkType);
  await writable.close();
}

/** Browsers have it, their standard not yet. A new file that is written in its place is empty for a moment. */
interface MovableFile extends FileSystemFileHandle {
  move?(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
}

function toBase64(content: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    // A data URL has its base64 after the comma; a result without a comma counts as empty.
    reader.onload = () => resolve((reader.result as string).split(',')[1] ?? '');
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(content);
  });
}

function fromBase64(base64: string): Uint8Array<ArrayBuffer> {
  // `atob` gives one character for each byte: 'AP8=' becomes the codes 0 and 255.
  const characters = atob(base64);
  const bytes = new Uint8Array(characters.length);
  for (let at = 0; at < bytes.length; at += 1) bytes[at] = characters.charCodeAt(at);
  return bytes;
}

const nameOf = (error: unknown) => (error as DOMException).name;

export const files: Files = {
  documents: 'file:///documents/',
  cache: 'file:///cache/',
  async info(address) {
    try {
      return { exists: true, size: (await read(address)).size };
    } catch (error) {
      if (nameOf(error) === 'NotFoundError') return { exists: false, size: 0 };
      // The name belongs to a folder, which exists but has no size of its own.
      if (nameOf(error) === 'TypeMismatchError') return { exists: true, size: 0 };
      throw error;
    }
  },
  async makeFolder(address) {
    await folderAt(filePath(address), true);
  },
  async list(address) {
    const names: string[] = [];
    for await (const name of (await folderAt(filePath(address))).keys()) names.push(name);
    return names;
  },
  readText: async (address) => (await read(address)).text(),
  writeText: write,
  readBytes: async (address) => new Uint8Array(await (await read(address)).arrayBuffer()),
  writeBytes: write,
  readBase64: async (address) => toBase64(await read(address)),
  writeBase64: (address, base64) => write(address, fromBase64(base64)),
  async create(address) {
    // `write` would quietly replace a file that is there, so this has to be asked first.
    if ((await files.info(address)).exists) throw new Error(`"${address}" exists already.`);
    await write(address, '');
  },
  copy: async (from, to) => write(to, await read(from)),
  async move(from, to) {
    // Both places are looked up before anything changes, so a missing target folder fails with the
    // source untouched.
    const [source, target] = [await placeOf(from), await placeOf(to)];
    const file: MovableFile = await source.folder.getFileHandle(source.name);
    if (file.move) {
      await file.move(target.folder, target.name);
      return;
    }
    // Copying comes first: an interruption then leaves the old file, or both, but not neither.
    await files.copy(from, to);
    await files.delete(from);
  },
  async delete(address) {
    try {
      const { folder, name } = await placeOf(address);
      await folder.removeEntry(name, { recursive: true });
    } catch (error) {
      if (nameOf(error) !== 'NotFoundError') throw error;
    }
  },
  /** The browser asks for the folder itself, or always uses the one it was set to. */
  async saveToPickedFolder(name, mediaType, base64) {
    // The page isn't told where the browser puts a download, so the plain name is returned in
    // place of an address.
    const file = new Blob([fromBase64(base64)], { type: mediaType });
    download(name, file);
    return { uri: name, size: file.size };
  },
};
