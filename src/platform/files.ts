import { Directory, File, Paths } from 'expo-file-system';
import { moveAsync } from 'expo-file-system/legacy';

/** The app's own files, addressed as "file://…". */
export interface Files {
  /** Kept until the app is removed; the address ends in a slash. */
  documents: string;
  /** May be emptied by the system at any time; the address ends in a slash. */
  cache: string;
  /** A folder's size is 0. */
  info(uri: string): Promise<{ exists: boolean; size: number }>;
  /** Makes the folder and those above it; one that exists is left alone. */
  makeFolder(uri: string): Promise<void>;
  /** The names of what a folder holds, in no order. */
  list(uri: string): Promise<string[]>;
  readText(uri: string): Promise<string>;
  writeText(uri: string, text: string): Promise<void>;
  readBytes(uri: string): Promise<Uint8Array>;
  writeBytes(uri: string, bytes: Uint8Array): Promise<void>;
  readBase64(uri: string): Promise<string>;
  writeBase64(uri: string, base64: string): Promise<void>;
  /** Makes an empty file; fails when there is one already. */
  create(uri: string): Promise<void>;
  /** Replaces a file that exists. */
  copy(from: string, to: string): Promise<void>;
  /** Puts a file in another's place, without a moment at which half of it stands there. */
  move(from: string, to: string): Promise<void>;
  /** Removes a file, or a folder with all it holds; one that is missing is no failure. */
  delete(uri: string): Promise<void>;
  /** Asks the user for a folder and writes a new file there; null when no folder was picked. */
  saveToPickedFolder(name: string, mediaType: string, base64: string): Promise<SavedFile | null>;
}

export interface SavedFile {
  uri: string;
  /** As it is found in the folder afterwards. */
  size: number;
}

async function pickFolder(): Promise<Directory | null> {
  try {
    return await Directory.pickDirectoryAsync();
  } catch (error) {
    if ((error as { code?: string }).code === 'ERR_PICKER_CANCELLED') return null;
    throw error;
  }
}

export const files: Files = {
  documents: Paths.document.uri,
  cache: Paths.cache.uri,
  async info(uri) {
    const { exists, isDirectory } = Paths.info(uri);
    return { exists, size: exists && !isDirectory ? new File(uri).size : 0 };
  },
  async makeFolder(uri) {
    new Directory(uri).create({ intermediates: true, idempotent: true });
  },
  list: async (uri) => new Directory(uri).list().map(({ name }) => name),
  readText: (uri) => new File(uri).text(),
  async writeText(uri, text) {
    new File(uri).write(text);
  },
  readBytes: (uri) => new File(uri).bytes(),
  async writeBytes(uri, bytes) {
    new File(uri).write(bytes);
  },
  readBase64: (uri) => new File(uri).base64(),
  async writeBase64(uri, base64) {
    new File(uri).write(base64, { encoding: 'base64' });
  },
  async create(uri) {
    new File(uri).create();
  },
  copy: (from, to) => new File(from).copy(new File(to), { overwrite: true }),
  // The library's newer move deletes the old file first: whoever is interrupted then has neither.
  move: (from, to) => moveAsync({ from, to }),
  async delete(uri) {
    const { exists, isDirectory } = Paths.info(uri);
    if (exists) (isDirectory ? new Directory(uri) : new File(uri)).delete();
  },
  async saveToPickedFolder(name, mediaType, base64) {
    const folder = await pickFolder();
    if (!folder) return null;
    // The folder adds the ending that belongs to the media type.
    const file = folder.createFile(name.replace(/\.[^.]+$/, ''), mediaType);
    try {
      file.write(base64, { encoding: 'base64' });
    } catch (error) {
      file.delete();
      throw error;
    }
    return { uri: file.uri, size: file.size };
  },
};
