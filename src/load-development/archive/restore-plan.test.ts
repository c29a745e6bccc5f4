/*
 * Compares one archived workspace with different states of the phone and checks what the restore
 * plan would add, skip or refuse. The phone starts out holding the same workspace as the archive,
 * and a test replaces single collections or file digests to make the two differ. The last table
 * turns this round: there the archive is altered and must be refused before anything is compared.
 */
import { expect, test } from 'vitest';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { archiveOf } from '../store/testing/portable-archive';
import { FILE_HASH, wholeWorkspace } from '../store/testing/whole-workspace';
import { createDevelopmentPortableRestorePlan } from './restore-plan';

/**
 * All tests share these records, so they lay their changes over copies made by spreading and leave
 * the originals alone.
 */
const whole = wholeWorkspace();
const [plan] = whole.plans;
const [branch] = whole.branches;
const [revision] = whole.revisions;
const [run] = whole.runs;
const [batch] = whole.developmentBatches;
const photo = whole.evidence.find(({ kind }) => kind === 'target_photo')!;
const photoKey = `evidence:${photo.id}`;

/**
 * A collection given in `current` replaces the phone's whole list: `{ plans: [] }` is a phone
 * without plans. What isn't given stays equal to the archive.
 */
const planFor = (
  current: Partial<LoadDevelopmentSnapshot>,
  currentBinarySha256ByRecordKey?: Record<string, string>,
) =>
  createDevelopmentPortableRestorePlan({
    archive: archiveOf(whole),
    currentSnapshot: { ...whole, ...current },
    currentBinarySha256ByRecordKey,
  });

test.each<[what: string, current: Partial<LoadDevelopmentSnapshot>, hash: string | null, files: number]>([
  ['what is there already', {}, FILE_HASH, 0],
  ['a photo that is there without its file', {}, '', 1],
  ['a photo that isn’t there', { evidence: whole.evidence.filter(({ id }) => id !== photo.id) }, null, 1],
])('writes the files of %s', (_, current, hash, files) => {
  // Null leaves the photo out of the digests, and its file is then written only if its record is
  // new. An empty digest means that the record is known but its file is gone, so the file is
  // written although no record is added.
  const hashes = hash === null ? {} : { [photoKey]: hash };
  expect(planFor(current, hashes).binaryWrites).toHaveLength(files);
});

test('knows a file again that this phone has heard of from the server alone', () => {
  const [printed] = whole.artifacts;
  const metadata = { canonicalMetadataOnly: true };
  // The prefix and small letters are only another way to write the digest; `bareSha256` makes both
  // sides alike before they are compared.
  const sha256 = `sha256:${printed!.sha256.toLowerCase()}`;
  const heardOf = { ...printed!, uri: 'canonical-owner-snapshot://x', metadata, sha256 };
  expect(planFor({ artifacts: [heardOf] }, { [photoKey]: FILE_HASH }).status).toBe('already_present');
});

test('comes into a workspace that this phone has opened itself', () => {
  const [opened] = whole.profiles;
  const rifle = { ...opened!.rifle, barrelRoundCount: 900 };
  const own = {
    ...opened!,
    rifle,
    createdAt: '2026-08-01T00:00:00.000Z',
    updatedAt: '2026-08-02T00:00:00.000Z',
  };
  // The profile has another rifle and other times than the archived one, yet it counts as present.
  // Were it compared in full, the restore would end in a conflict; so the one record inserted is
  // the plan.
  const { insertions, insertedRecordCount } = planFor({ profiles: [own], plans: [] });
  expect([insertions, insertedRecordCount]).toEqual([{ plans: whole.plans }, 1]);
});

test('a run is the same one where a phone has only counted its shots anew, and not where its owner has', () => {
  // The archive has 3 shots fired and 0 counted. The two phone states below both have 4 fired and
  // differ only in `countedShots`: with 0 the run is still the same one, with 4 it is a conflict.
  const counting = (actualShotsFired: number, countedShots: number) => ({
    runs: [{ ...run!, results: run!.results.map((each) => ({ ...each, actualShotsFired, countedShots })) }],
  });
  const restored = (current: Partial<LoadDevelopmentSnapshot>) =>
    createDevelopmentPortableRestorePlan({
      archive: archiveOf({ ...whole, ...counting(3, 0) }),
      currentSnapshot: { ...whole, ...current },
      currentBinarySha256ByRecordKey: { [photoKey]: FILE_HASH },
    });
  expect(restored(counting(4, 0)).status).toBe('already_present');
  expect(() => restored(counting(4, 4))).toThrow('is on this phone with other content');
});

test('never changes what is there, and says whose content differs', () => {
  const [plan] = whole.plans;
  // The titles of the phone are put into the map after those of the archive, so the message names
  // the plan as the phone calls it.
  expect(() => planFor({ plans: [{ ...plan!, title: 'Winter' }] })).toThrow(
    'The plan “Winter” is on this phone',
  );
  expect(() => planFor({ dispositions: [{ ...whole.dispositions[0]!, note: 'Changed' }] })).toThrow(
    `Portable archive conflict: dispositions:${whole.dispositions[0]!.id} already exists with different content.`,
  );
  // All records agree here, so this conflict comes from the file digests: a file that is there
  // with other bytes is never overwritten.
  expect(() => planFor({}, { [photoKey]: 'b'.repeat(64) })).toThrow(
    `Portable archive conflict: ${photoKey} has different retained bytes.`,
  );
});

/**
 * Several cases below share this sentence, because a broken link between records is reported alike
 * whichever record it starts from.
 */
const OPEN = 'Archive contains an incomplete or cross-linked load-development record graph.';

// The members are typed as unknown so that a case can hold records that the types would forbid,
// such as a missing list or a branch without `parentBranchId`.
test.each<[what: string, members: Partial<Record<keyof LoadDevelopmentSnapshot, unknown>>, fault: string]>([
  ['without its list of plans', { plans: undefined }, 'Portable archive snapshot collections are malformed.'],
  ['without its workspace', { profiles: [] }, 'Archive workspace owner is missing or mismatched.'],
  [
    'with a batch twice',
    { developmentBatches: [batch, batch] },
    'Portable archive development batches contains a missing or duplicate ID.',
  ],
  [
    'with a second workspace',
    { profiles: [...whole.profiles, { ...whole.profiles[0], id: 'other' }] },
    'Archive contains a profile from another account or rifle/projectile workspace.',
  ],
  [
    'with a run of another workspace',
    { runs: [{ ...run, rifleProjectileProfileId: 'other' }] },
    'Archive contains records from another account or rifle/projectile workspace.',
  ],
  [
    "with another account's template",
    { templates: [{ ...whole.templates[0], accountId: 'account-2' }] },
    'Archive contains a personal template from another account.',
  ],
  ['whose plan has no such branch', { plans: [{ ...plan, activeBranchId: 'other' }] }, OPEN],
  ['whose branch says nothing of its parent', { branches: [{ ...branch, parentBranchId: undefined }] }, OPEN],
  ['whose revision comes of an unknown one', { revisions: [{ ...revision, parentRevisionId: 'x' }] }, OPEN],
  ['whose run has no step', { runs: [{ ...run, stepId: 'other' }] }, OPEN],
  ['whose batch is for no point of the step', { developmentBatches: [{ ...batch, testPointId: 'x' }] }, OPEN],
  [
    'whose analysis is of an unknown run',
    { analyses: [{ ...whole.analyses[0], selectedRunIds: ['x'] }] },
    OPEN,
  ],
  [
    'whose projection was changed',
    { evidenceProjections: [{ ...whole.evidenceProjections[0], fingerprint: 'x' }] },
    OPEN,
  ],
  ['whose audit is of no analysis', { audits: [{ ...whole.audits[0], analysisRunId: null }] }, OPEN],
])('refuses an archive %s', (_, members, fault) => {
  // Only the snapshot is exchanged, and the manifest stays that of the sound archive. Planning
  // doesn't compute the snapshot's digest again, so the altered records get as far as the
  // validation that opens the planning, and its sentence is the one expected.
  const snapshot = { ...whole, ...members } as LoadDevelopmentSnapshot;
  const archive = { ...archiveOf(whole), snapshot };
  expect(() => createDevelopmentPortableRestorePlan({ archive, currentSnapshot: whole })).toThrow(fault);
});
