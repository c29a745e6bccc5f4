import type { KeptDocument } from '../../../../paper/ways-out';
import type { Platform } from '../../../../platform/platform';

/** A document that was kept, as its record names it: by what the file really holds. */
export async function retainedFile(
  { files, sha256 }: Pick<Platform, 'files' | 'sha256'>,
  { uri, fileName }: KeptDocument,
) {
  if (!(await files.info(uri)).exists) {
    throw new Error('The newly-created retained artifact file is missing.');
  }
  return { uri, fileName, sha256: await sha256(await files.readBytes(uri)) };
}
