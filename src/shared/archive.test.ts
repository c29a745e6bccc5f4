import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { openArchive } from './archive';

const limits = { entries: 3, unpackedBytes: 2_000_000 };
const none = new Uint8Array();
const long = 'velocity;2712\n'.repeat(100_000);

/** The archive with one of its bytes changed, counted from the first place where the text stands. */
function changed(archive: Uint8Array, near: string, offset: number, value: number): Uint8Array {
  const copy = archive.slice();
  copy[Buffer.from(archive).indexOf(near) + offset] = value;
  return copy;
}

test('unpacks the files of an archive, whatever stands before it in memory', () => {
  const packed = zipSync({
    'série/a.csv': strToU8(long),
    'b.csv': [strToU8('é'), { level: 0 }],
    empty: none,
  });
  const archive = new Uint8Array([1, 2, 3, ...packed]).subarray(3);
  const entries = openArchive(archive, limits);
  expect(entries.map(({ name }) => name)).toEqual(['série/a.csv', 'b.csv', 'empty']);
  expect(entries.map((entry) => entry.text())).toEqual([long, 'é', '']);
});

test.each([
  ['something else', strToU8('sep=;'.repeat(20)), /not a ZIP archive/],
  ['half an archive', zipSync({ a: strToU8(long) }).slice(0, -30), /not a ZIP archive/],
  ['many files', zipSync({ a: none, b: none, c: none, d: none }), /more than 3 files/],
  ['much content', zipSync({ a: strToU8(long), b: strToU8(long) }), /more than 2 MB/],
  ['a way out', zipSync({ 'a/../../b.csv': strToU8('x') }), /leads out of it/],
  ['a place on the disk', zipSync({ 'C:\\b.csv': strToU8('x') }), /leads out of it/],
])('refuses %s', (_, archive, message) => {
  expect(() => openArchive(archive, limits)).toThrow(message);
});

const stored = zipSync({ 'a.csv': [strToU8('2712'), { level: 0 }] });
const deflated = zipSync({ 'a.csv': strToU8(long) });
const DIRECTORY_ENTRY = 'PK\x01\x02';

test.each([
  ['another content', changed(stored, '2712', 0, 0x33), /damaged/],
  ['more content than it says', changed(deflated, DIRECTORY_ENTRY, 26, 1), /damaged/],
  ['a broken stream', changed(deflated, 'a.csv', 5, 0xff), /damaged/],
  ['a password', changed(stored, DIRECTORY_ENTRY, 8, 1), /password/],
])('refuses a file with %s', (_, archive, message) => {
  const [entry] = openArchive(archive, limits);
  expect(() => entry!.bytes()).toThrow(message);
});
