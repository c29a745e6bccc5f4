import type { Files } from '../platform/files';

/** An address of Android's own resources looks like a file's, but no file can be read there. */
export const isLocalFile = (uri: unknown): uri is string =>
  typeof uri === 'string' && /^file:\/\/\/(?!android_res\/)/i.test(uri);

export async function holdsContent(files: Pick<Files, 'info'>, uri: string): Promise<boolean> {
  const { exists, size } = await files.info(uri);
  return exists && size > 0;
}
