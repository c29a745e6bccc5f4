/*
 * Tries the deletion of private files on a make-believe phone, which notes each address it is told
 * to delete, so that a refusal can be checked to have left everything in place.
 */
import { expect, test } from 'vitest';
import { privateFileDeletion } from './private-files';

/** Folders end in a slash here; their size is 0 and they can't be read, as on the phone. */
function phoneWith(entries: Record<string, number>) {
  const deleted: string[] = [];
  const deleteFile = privateFileDeletion({
    documents: 'file:///app/files/',
    cache: 'file:///app/cache/',
    // A folder asked for without its slash is found through the second test and has size 0, just
    // like an empty file.
    info: async (uri) => ({
      exists: uri in entries || `${uri}/` in entries,
      size: entries[uri] ?? 0,
    }),
    // Reading tells the two apart: it fails for a folder and gives no bytes for an empty file.
    readBytes: async (uri) => {
      if (`${uri}/` in entries) throw new Error('EISDIR');
      return new Uint8Array();
    },
    delete: async (uri) => void deleted.push(uri),
  });
  return { deleted, deleteFile };
}

const ROOT = 'file:///app/files/';

test.each([
  ['file:///app/files/1.jpg', 'deleted'],
  ['file:///app/files/empty.jpg', 'deleted'],
  ['file:///app/files/gone.jpg', 'missing'],
])('the file %s: %s', async (uri, status) => {
  // The file of size 0 has to pass the extra reading and still be deleted.
  const phone = phoneWith({ 'file:///app/files/1.jpg': 5, 'file:///app/files/empty.jpg': 0 });
  expect(await phone.deleteFile(uri, ROOT)).toEqual({ status });
  expect(phone.deleted).toEqual(status === 'deleted' ? [uri] : []);
});

test.each([
  ['a folder', 'file:///app/files/photos', ROOT],
  ['the database', 'file:///app/files/SQLite/quenlark.db', ROOT],
  ['a file outside', 'file:///app/other/1.jpg', 'file:///app/other/'],
  ['a file of another root than was reviewed', 'file:///app/cache/1.jpg', ROOT],
  ['a way out of the root', 'file:///app/files/../1.jpg', ROOT],
])('refuses %s', async (_, uri, root) => {
  // Every address exists with size 5, so no refusal is due to a missing file. For the folder, the
  // last entry sets the size back to 0.
  const phone = phoneWith({ 'file:///app/files/photos/': 0, [uri]: 5, 'file:///app/files/photos': 0 });
  await expect(phone.deleteFile(uri, root)).rejects.toThrow('The attachment is not');
  expect(phone.deleted).toEqual([]);
});
