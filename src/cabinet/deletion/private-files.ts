import type { Files } from '../../platform/files';
import type { DeletePrivateFile } from './attachments';
import { normalizedPrivateRoots, privatePath, rootOf } from './private-paths';

/** Deletes attachments in the app's own folders, and nothing that is not a single file there. */
export function privateFileDeletion(
  files: Pick<Files, 'documents' | 'cache' | 'info' | 'readBytes' | 'delete'>,
): DeletePrivateFile {
  return async (fileUri, rootUri) => {
    const ownRoots = normalizedPrivateRoots([files.documents, files.cache]);
    const path = privatePath(fileUri);
    if (path === null || rootOf(path, ownRoots)?.uri !== rootUri) {
      throw new Error('The attachment is not one of the files that may be deleted.');
    }
    const { exists, size } = await files.info(fileUri);
    if (!exists) return { status: 'missing' };
    if (size === 0) await refuseFolder(files, fileUri);
    await files.delete(fileUri);
    return { status: 'deleted' };
  };
}

/** A folder has no size, can't be read, and would be deleted with all it holds. */
async function refuseFolder({ readBytes }: Pick<Files, 'readBytes'>, uri: string): Promise<void> {
  try {
    await readBytes(uri);
  } catch {
    throw new Error('The attachment is not a regular file and was left alone.');
  }
}
