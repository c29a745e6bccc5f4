/*
 * Takes a picked file through reading and keeping, against files held in memory, and checks the
 * stored address, size and hash as well as which files remain afterwards.
 */
import { expect, test } from 'vitest';
import { sha256Bytes } from '../shared/sha256';
import { memoryFiles } from '../testing/memory-files';
import { keepPickedFile, readPickedFile } from './picked-file';

const PICKED = 'file:///cache/picked/range day.pdf';
const bytes = new Uint8Array([37, 80, 68, 70]);

function phone() {
  const files = memoryFiles(new Map([[PICKED, bytes]]));
  return { files, sha256: async (content: Uint8Array) => sha256Bytes(content) };
}

test('a picked file becomes the app’s own, and its name leads nowhere else', async () => {
  const ports = phone();
  const place = { folder: 'attachments/anna', name: '1-../../../range day.pdf' };
  const kept = await keepPickedFile(ports, PICKED, place);
  const uri = 'file:///documents/attachments/anna/1-..-..-..-range-day.pdf';
  expect(kept).toEqual({ uri, byteLength: 4, sha256: sha256Bytes(bytes) });
  // Comparing the whole contents also proves that the picker's copy is gone and that nothing
  // half-written stays beside the kept file.
  expect([...ports.files.contents]).toEqual([[uri, bytes]]);
});

test('one that is too long isn’t read', async () => {
  const refusal = 'At most 3 bytes.';
  // The limit itself is still allowed: 4 bytes pass a limit of 4, and a limit of 3 refuses them.
  expect((await readPickedFile(phone(), PICKED, { bytes: 4, refusal })).bytes).toEqual(bytes);
  await expect(readPickedFile(phone(), PICKED, { bytes: 3, refusal })).rejects.toThrow(refusal);
});

test('one that doesn’t fit on the phone leaves nothing, and can be picked again', async () => {
  const ports = phone();
  // The write fails before the picker's copy is dropped, which is why the user's pick survives for
  // another try.
  ports.files.writeBytes = () => Promise.reject(new Error('No space left.'));
  await expect(keepPickedFile(ports, PICKED, { folder: 'a', name: 'b' })).rejects.toThrow('No space left.');
  expect([...ports.files.contents.keys()]).toEqual([PICKED]);
});
