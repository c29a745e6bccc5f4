/*
 * Times the steps of the archive one by one: checking and writing records, packing them, reading
 * them back, and packing and unpacking a photo. The inputs are made while the module loads, so a
 * case that packs or reads doesn't also pay for making its text or archive.
 */
import { validateDevelopmentArchiveSnapshot } from '../../src/load-development/archive/archive-check';
import { archivedWorkspace } from '../../src/load-development/archive/workspace-records';
import { canonicalDevelopmentJson } from '../../src/load-development/model/values/fingerprint';
import { ACCOUNT } from '../../src/load-development/store/testing/account';
import { wholeWorkspace } from '../../src/load-development/store/testing/whole-workspace';
import { openArchive } from '../../src/shared/archive';
import { archiveOf, packFile } from '../../src/shared/write-archive';
import type { BenchCase } from '../harness';

const whole = wholeWorkspace();
const [profile] = whole.profiles;
const [note] = whole.dispositions;
const snapshot = {
  ...whole,
  dispositions: Array.from({ length: 10_000 }, (_, i) => ({ ...note!, id: `exclusion-${i}` })),
};
const text = canonicalDevelopmentJson(snapshot);
let seed = 1;
/**
 * The largest product is about 1.04e14, well below 2^53, so the sequence is exact and the same at
 * each load.
 */
const photo = new Uint8Array(1_900_000).map(() => {
  seed = (seed * 48_271) % 2_147_483_647;
  return seed;
});
const archive = archiveOf([packFile('photo.jpg', photo)], '2026-07-01');
/**
 * The limits fit exactly: the archive has one entry, which unpacks to 1,900,000 bytes.
 */
const limits = { entries: 1, unpackedBytes: photo.length };

/** Each is one stall of the screen; between them the phone's own engine makes the digests. */
export const cases: BenchCase[] = [
  {
    name: 'archive: 10,000 records checked and written',
    run: () => canonicalDevelopmentJson(archivedWorkspace(snapshot, ACCOUNT, profile!.id)),
  },
  { name: 'archive: the same packed', run: () => packFile('snapshot.json', text) },
  {
    name: 'archive: the same read and checked',
    // Parsing is inside the run, so the check gets fresh objects each time and its figure includes
    // JSON.parse.
    run: () => validateDevelopmentArchiveSnapshot(JSON.parse(text), ACCOUNT, profile!.id),
  },
  { name: 'archive: a photo of 1.9 MB packed', run: () => packFile('photo.jpg', photo) },
  { name: 'archive: a photo of 1.9 MB unpacked', run: () => openArchive(archive, limits)[0]!.bytes() },
];
