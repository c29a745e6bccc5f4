/*
 * Times writing a portable archive of 50 photos and 10,000 exclusions, and parsing one for a
 * restore, with digests from Node's own crypto. The snapshot and the photo bytes are made once,
 * while the module loads. Both cases share the archive variable: the first overwrites it in each
 * run, and the second reads what it finds there.
 */
import { createHash } from 'node:crypto';
import { parseDevelopmentPortableZipArchive } from '../../src/load-development/archive/read-archive';
import { developmentPortableBinaryReferences } from '../../src/load-development/archive/retained-files';
import { createDevelopmentPortableZipArchive } from '../../src/load-development/archive/write-archive';
import { ACCOUNT } from '../../src/load-development/store/testing/account';
import { wholeWorkspace } from '../../src/load-development/store/testing/whole-workspace';
import type { BenchCase } from '../harness';

/** As a phone's own engine does it. */
const sha256 = async (file: Uint8Array) => createHash('sha256').update(file).digest('hex');

const whole = wholeWorkspace();
const photo = whole.evidence.find(({ kind }) => kind === 'target_photo')!;
const [note] = whole.dispositions;

/** Fifty photos of 1.9 MB, which don't get smaller, and 10,000 exclusions. */
const snapshot = {
  ...whole,
  artifacts: [],
  evidence: Array.from({ length: 50 }, (_, i) => ({ ...photo, id: `photo-${i}` })),
  dispositions: Array.from({ length: 10_000 }, (_, i) => ({ ...note!, id: `exclusion-${i}` })),
};
let seed = 1;
/**
 * Storing in a Uint8Array keeps the low eight bits: the first seed, 48271, becomes byte 143. The
 * fixed start gives the same bytes at each load.
 */
const bytes = new Uint8Array(1_900_000).map(() => {
  seed = (seed * 48_271) % 2_147_483_647;
  return seed;
});
const request = {
  snapshot,
  accountId: ACCOUNT,
  rifleProjectileProfileId: whole.profiles[0]!.id,
  // Each read hands out its own copy, so a change to one photo's bytes can't reach the next; the
  // copying is part of the measured time.
  readBytes: async () => bytes.slice(),
  digest: sha256,
};
let archive: Uint8Array | null = null;

export const cases: BenchCase[] = [
  {
    name: `archive: ${developmentPortableBinaryReferences(snapshot).length} photos and 10,000 records written, and read back`,
    async run() {
      archive = (await createDevelopmentPortableZipArchive(request)).bytes;
    },
  },
  {
    name: 'archive: the same read for a restore',
    async run() {
      // Run alone, this case writes the archive in its first run, which then takes longer than the
      // later ones.
      archive ??= (await createDevelopmentPortableZipArchive(request)).bytes;
      await parseDevelopmentPortableZipArchive(archive, ACCOUNT, sha256);
    },
  },
];
