import { strToU8, unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { openArchive } from './archive';
import { archiveOf, packFile } from './write-archive';

const text = 'velocity;2712\n'.repeat(1000);
const photo = Uint8Array.from({ length: 40_000 }, (_, i) => (i * 2_654_435_761) >>> 13);

test('what was packed comes out again, with any reader', () => {
  const packed = [packFile('série/a.csv', text), packFile('photo.jpg', photo), packFile('empty', '')];
  const archive = archiveOf(packed, '2026-05-01T10:20:31.000Z');
  expect(archive.length).toBeLessThan(photo.length + 1000);
  const read = openArchive(archive, { entries: 3, unpackedBytes: 1e6 });
  expect(read.map(({ name }) => name)).toEqual(['série/a.csv', 'photo.jpg', 'empty']);
  expect(read.map((entry) => entry.bytes())).toEqual([strToU8(text), photo, new Uint8Array()]);
  expect(unzipSync(archive)['série/a.csv']).toEqual(strToU8(text));
});

test.each([
  ['2026-05-01T10:20:31.000Z', 0x5ca1_528f],
  ['the first of May', 0x0021_0000],
])('an archive of %j says so in every time zone', (time, written) => {
  const archive = archiveOf([packFile('a', 'b')], time);
  expect(new DataView(archive.buffer).getUint32(10, true)).toBe(written);
});
