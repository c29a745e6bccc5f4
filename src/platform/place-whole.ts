import type { Files } from './files';

/** Writes a file beside its place and then moves it there: an earlier one stays until the new one is whole. */
export async function placeWhole(
  files: Pick<Files, 'move' | 'delete'>,
  uri: string,
  write: (beside: string) => Promise<void>,
): Promise<void> {
  const beside = `${uri}.new`;
  try {
    await write(beside);
    await files.move(beside, uri);
  } catch (error) {
    await files.delete(beside).catch(() => {});
    throw error;
  }
}
