import { expect, test } from 'vitest';
import { sha256Bytes } from '../shared/sha256';
import { memoryFiles } from '../testing/memory-files';
import { keepPickedFile } from './picked-file';

const PICKED = 'file:///cache/picked/range day.pdf';
const bytes = new Uint8Array([37, 80, 68, 70]);

function phone() {
  const files = memoryFiles(new Map([[PICKED, bytes]]));
  return { files, sha256: async (content: Uint8Array) => sha256Bytes(content) };
}

test('a picked file becomes the app’s own, and its name leads nowhere else', async () => {
  const ports = phone();
  const place = { folder: 'attachments/anna', name: '1-../../../range day.pdf' };
  const kept = await keepPickedFile(ports, PICKED, place, { bytes: 4, refusal: 'Too long.' });
  const uri = 'file:///documents/attachments/anna/1-..-..-..-range-day.pdf';
  expect(kept).toEqual({ uri, byteLength: 4, sha256: sha256Bytes(bytes) });
  expect([...ports.files.contents]).toEqual([[uri, bytes]]);
});

test.each<[string, (files: ReturnType<typeof memoryFiles>) => void, string]>([
  ['is too long', () => {}, 'At most 3 bytes.'],
  [
    'doesn’t fit on the phone',
    (files) => {
      files.writeBytes = () => Promise.reject(new Error('No space left.'));
    },
    'No space left.',
  ],
])('one that %s leaves nothing, and can be picked again', async (_, breakIt, message) => {
  const ports = phone();
  breakIt(ports.files);
  const limit = message.startsWith('At most') ? { bytes: 3, refusal: message } : undefined;
  await expect(keepPickedFile(ports, PICKED, { folder: 'a', name: 'b' }, limit)).rejects.toThrow(message);
  expect([...ports.files.contents.keys()]).toEqual([PICKED]);
});
