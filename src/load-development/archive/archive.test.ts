import { expect, test } from 'vitest';
import { openArchive } from '../../shared/archive';
import { sha256Bytes } from '../../shared/sha256';
import { archiveOf, packFile } from '../../shared/write-archive';
import { hydrateDevelopmentRunFromEvidenceProjection } from '../model/evidence/hydration';
import type { DevelopmentArtifact } from '../model/records/evidence-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { EMPTY_LOAD_DEVELOPMENT_SNAPSHOT } from '../store/tables/snapshots';
import { ACCOUNT } from '../store/testing/account';
import { damagedRevisions } from '../store/testing/damaged-revisions';
import { createReadyBundle } from '../store/testing/ready-plan';
import { wholeWorkspace } from '../store/testing/whole-workspace';
import {
  createDevelopmentPortableArchive,
  parseDevelopmentPortableArchive,
  stringifyDevelopmentPortableArchive,
} from './json-archive';
import type { PortableZipArchive } from './portable-archive';
import { parseDevelopmentPortableZipArchive } from './read-archive';
import { createDevelopmentPortableRestorePlan } from './restore-plan';
import { developmentPortableBinaryReferences, safeArchiveName } from './retained-files';
import { normalizeDevelopmentArchiveSnapshot } from './workspace-records';
import { createDevelopmentPortableZipArchive, type RetainedFilesError } from './write-archive';

const file = (uri: string) => new TextEncoder().encode(`The bytes at ${uri}`);
const digest = async (bytes: Uint8Array) => sha256Bytes(bytes);
const whole = wholeWorkspace();
const artifacts = whole.artifacts.map((record) => ({ ...record, sha256: sha256Bytes(file(record.uri)) }));
const workspace: LoadDevelopmentSnapshot = { ...whole, artifacts };
const rifleProjectileProfileId = whole.profiles[0]!.id;

const write = (change: Partial<Parameters<typeof createDevelopmentPortableZipArchive>[0]> = {}) =>
  createDevelopmentPortableZipArchive({
    snapshot: workspace,
    accountId: ACCOUNT,
    rifleProjectileProfileId,
    exportedAt: '2026-07-01T00:00:00.000Z',
    readBytes: async ({ uri }) => file(uri),
    digest,
    ...change,
  });
const read = (bytes: Uint8Array, accountId = ACCOUNT) =>
  parseDevelopmentPortableZipArchive(bytes, accountId, digest);

test('a workspace comes back with every record and file, and holds none of its earlier archives', async () => {
  const { bytes } = await write();
  const archive = await read(bytes);
  expect(archive.snapshot).toEqual(workspace);
  const references = developmentPortableBinaryReferences(workspace);
  expect([...archive.binaryFiles!.values()]).toEqual(references.map(({ uri }) => file(uri)));
  expect(references.length).toBeGreaterThan(1);

  const earlier: DevelopmentArtifact = { ...artifacts[0]!, id: 'earlier', kind: 'portable_archive' };
  const next = await write({ snapshot: { ...workspace, artifacts: [...artifacts, earlier] } });
  expect(next.bytes).toEqual(bytes);
});

/** Packed again, under other names or with more files. */
function repacked(
  { bytes, manifest }: PortableZipArchive,
  rename: (name: string) => string,
  ...more: string[]
) {
  const entries = openArchive(bytes, { entries: 100, unpackedBytes: 1_000_000 });
  const files = entries.map((entry) => packFile(rename(entry.name), entry.bytes()));
  return archiveOf([...files, ...more.map((name) => packFile(name, 'more'))], manifest.exportedAt);
}

/** The archive's list of files gives the records this length. */
function claiming({ bytes }: PortableZipArchive, length: number): Uint8Array {
  const copy = Buffer.from(bytes);
  copy.writeUInt32LE(length, copy.lastIndexOf('snapshot.json') - 22);
  return copy;
}

const broken = (bytes: Uint8Array): Uint8Array => bytes.map((byte, i) => (i === 900 ? byte ^ 1 : byte));

test.each<[string, (archive: PortableZipArchive) => Promise<unknown>, string]>([
  ['damaged', ({ bytes }) => read(broken(bytes)), 'failed CRC validation'],
  ['cut short', ({ bytes }) => read(bytes.slice(0, -500)), 'could not be reopened'],
  ['made for another account', ({ bytes }) => read(bytes, 'friend'), 'cannot cross account boundaries'],
  [
    'without its records',
    () => read(archiveOf([packFile('manifest.json', '{}')], '2026-07-01')),
    'missing its manifest or snapshot',
  ],
  [
    'given other names inside',
    (archive) => read(repacked(archive, (name) => name.replace('artifact/', 'other/'))),
    'is missing',
  ],
  [
    'stuffed with more files',
    (archive) => read(repacked(archive, (name) => name, 'more.txt')),
    'an unmanifested file',
  ],
  ['stuffed with more than it says', (archive) => read(claiming(archive, 9)), 'failed CRC validation'],
  ['made to fill the memory', (archive) => read(claiming(archive, 2e9)), 'exceeds the 25 MB safety limit'],
])('an archive that was %s is refused', async (_, open, sentence) => {
  await expect(open(await write())).rejects.toThrow(sentence);
});

test('lost files are named all at once, and left out only when the owner says so', async () => {
  const [changed] = artifacts;
  const snapshot = { ...workspace, artifacts: [changed!, { ...changed!, id: 'lost' }] };
  const readBytes = async ({ uri, recordId }: { uri: string; recordId: string }) => {
    if (recordId === 'lost') throw new Error('No such file.');
    return file(recordId === changed!.id ? 'elsewhere' : uri);
  };
  const failure = (await write({ snapshot, readBytes }).catch((error) => error)) as RetainedFilesError;
  expect(failure.message.split('\n').sort()).toEqual([
    `${changed!.fileName}: this file can’t be read.`,
    `${changed!.fileName}: this file is no longer the one that its record describes.`,
  ]);
  const { bytes } = await write({ snapshot, readBytes, without: new Set(failure.recordKeys) });
  const { manifest } = await read(bytes);
  expect(manifest.missingFiles).toEqual(failure.recordKeys);
  expect(manifest.entries.map(({ recordType }) => recordType)).toEqual(['evidence']);
});

test('names are safe on every phone', () => {
  expect(['group..2.pdf', '../..', 'Über 41 gr.csv', ''].map(safeArchiveName)).toEqual([
    'group.2.pdf',
    '.-.',
    'ber-41-gr.csv',
    'source.bin',
  ]);
});

test('an archive is known again where it was brought in, also after its imported shots were counted', async () => {
  const { manifest } = await write();
  const asArchived = workspace.runs.map((run) => ({
    ...run,
    results: run.results.map((result) => ({ ...result, actualShotsFired: 0, shots: [] })),
  }));
  const snapshot = { ...workspace, runs: asArchived };
  const runs = asArchived.map((run) =>
    hydrateDevelopmentRunFromEvidenceProjection(run, workspace.evidenceProjections[0]!),
  );
  expect(runs[0]!.results.some(({ actualShotsFired }) => actualShotsFired > 0)).toBe(true);
  const plan = createDevelopmentPortableRestorePlan({
    archive: { manifest, snapshot },
    currentSnapshot: { ...workspace, runs },
  });
  expect(plan.status).toBe('already_present');
});

const [revision] = whole.revisions;
const [run] = whole.runs;

test.each<[what: string, damaged: Partial<LoadDevelopmentSnapshot>]>([
  ...damagedRevisions(revision!).map(([how, damaged]): [string, Partial<LoadDevelopmentSnapshot>] => [
    how,
    { revisions: [damaged] },
  ]),
  ['whose run has no results', { runs: [{ ...run!, results: undefined as never }] }],
])('a plan %s stays in the archive, and the others come in', async (_, damaged) => {
  const { profiles, safetyAcknowledgements, templates } = workspace;
  const other = createReadyBundle(profiles[0]!, safetyAcknowledgements[0]!);
  const snapshot = { ...workspace, ...damaged };
  const { bytes } = await write({
    snapshot: {
      ...snapshot,
      plans: [...snapshot.plans, other.plan],
      branches: [...snapshot.branches, other.branch],
      revisions: [...snapshot.revisions, other.revision],
    },
  });
  const { putAside, insertions, binaryWrites } = createDevelopmentPortableRestorePlan({
    archive: await read(bytes),
    currentSnapshot: EMPTY_LOAD_DEVELOPMENT_SNAPSHOT,
  });
  expect(putAside).toEqual(['“Find the charge” is damaged and can’t be shown. It stays in the archive.']);
  expect([insertions, binaryWrites]).toEqual([
    {
      profiles,
      safetyAcknowledgements,
      templates,
      plans: [other.plan],
      branches: [other.branch],
      revisions: [other.revision],
    },
    [],
  ]);
});

test('the older form carries the records alone', () => {
  const archive = createDevelopmentPortableArchive({
    snapshot: workspace,
    accountId: ACCOUNT,
    rifleProjectileProfileId,
  });
  const text = stringifyDevelopmentPortableArchive(archive);
  expect(parseDevelopmentPortableArchive(text, ACCOUNT).payload).toEqual(workspace);
  const changed = text.replace('Find the charge', 'Find another');
  expect(() => parseDevelopmentPortableArchive(changed, ACCOUNT)).toThrow('integrity check failed');
});

test('an archive from before a kind of record has an empty list of it', () => {
  const { audits, ...before } = workspace;
  const older = normalizeDevelopmentArchiveSnapshot(before as LoadDevelopmentSnapshot);
  expect(older).toEqual({ ...workspace, audits: [] });
});
