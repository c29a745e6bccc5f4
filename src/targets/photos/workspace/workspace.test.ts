/*
 * Exercises restoring and merging on one full workspace with a photo, a draft and evidence that
 * belong together. The restore cases damage one list at a time and expect the exact reasons in the
 * quarantine, then restore the result again to see that it has settled. The merge cases mostly run
 * in both directions, because the local and the other copy take different paths through the
 * joining of drafts. Several compare by identity, since an unchanged workspace or list must stay
 * the same object.
 */
import { expect, test } from 'vitest';
import type { ChangedBy } from '../../../document/join/sides';
import {
  at,
  evidenceOf,
  PROPOSAL,
  photoOf,
  REVIEW_STEPS,
  review,
  workspaceWith,
} from '../testing/photographed-sheet';
import { mergeTargetPhotoWorkspaceStates as merge } from './merge';
import { normalizeTargetPhotoWorkspaceState as restore } from './restore';
import type { TargetPhotoWorkspace } from './workspace';

const photo = photoOf();
/**
 * A proposal, a boundary and a manual group are added to the common steps, so that the round trip
 * also replays these.
 */
const draft = review([
  ...REVIEW_STEPS,
  { type: 'add_ai_proposal', proposal: PROPOSAL },
  { type: 'confirm_boundary', points: [0, 10, 20, 30].map((x) => ({ x, y: 0 })) },
  { type: 'set_manual_group', measurement: { shotCount: 3, extremeSpreadMm: 9, meanRadiusMm: null } },
]);
const evidence = evidenceOf(photo);
const full = workspaceWith({ originals: [photo], drafts: [draft], evidenceRecords: [evidence] });

/** As the phone reads it from its storage. */
const stored = (workspace: unknown) => JSON.parse(JSON.stringify(workspace));

test('a stored workspace comes back as it was, with its photos’ sheets among the printed ones', () => {
  expect(full.legacyUnmigrated).toEqual([]);
  expect(full.printedTargets).toEqual([photo.target]);
  // The copy through JSON has new objects throughout, so no remembered outcome applies and every
  // record is really restored.
  const read = restore(stored(full));
  expect(read).toEqual(full);
  expect(read.drafts[0]).toEqual(draft);
  // A workspace that was made by restoring is recognised and returned, not built a second time.
  expect(restore(read)).toBe(read);
});

test('a change of one draft leaves every other record the same object', () => {
  // The spread gives an object that isn't known as a workspace yet, so it is restored in full; the
  // lists with unchanged content must still come back as the same objects.
  const changed = restore({ ...full, drafts: [review([])] });
  expect(changed.originals).toBe(full.originals);
  expect(changed.evidenceRecords).toBe(full.evidenceRecords);
  expect(changed.printedTargets).toBe(full.printedTargets);
});

test.each([
  ['text', 'Record must be an object.'],
  [{ schemaVersion: 2, originals: [photo] }, 'Unsupported target-photo workspace schema version.'],
])('%j is no workspace and is kept apart whole', (value, reason) => {
  // Restoring null gives the empty workspace, so the expected result is that plus one entry
  // holding the whole value.
  expect(restore(value)).toEqual({ ...restore(null), legacyUnmigrated: [{ reason, value }] });
});

const [link] = full.printedTargets;
/**
 * Only the reference is changed. The missing photo is reported, not the fingerprint, because the
 * fingerprint is compared after the record was restored.
 */
const lost = { ...evidence, photoId: 'gone' };

// Each row names the list to replace, its new records and the reasons expected, in the order of
// the quarantine. A sheet given twice expects none: it is united silently, whereas a second photo
// with the same id is refused.
test.each<[string, keyof TargetPhotoWorkspace, unknown[], string[]]>([
  ['a sheet twice', 'printedTargets', [link, { ...link }], []],
  [
    'a code in lower case',
    'printedTargets',
    [{ ...link, qrPayload: link!.qrPayload.toLowerCase() }],
    ['Target QR payload is not a compatible TallowVane QNT1 reference.'],
  ],
  [
    'a changed photo',
    'originals',
    [{ ...photo, pixelWidth: 1 }],
    [
      'Original-photo fingerprint does not match its immutable content.',
      'Review references missing target photo photo-1.',
      'Evidence references missing target photo photo-1.',
    ],
  ],
  ['a photo twice', 'originals', [photo, { ...photo }], ['Duplicate target photo photo-1.']],
  [
    'a draft that nobody confirmed',
    'drafts',
    [{ ...draft, orientation: { ...draft.orientation, confirmedByUser: false } }],
    ['Legacy orientation is not explicitly user-confirmed.'],
  ],
  [
    'a draft whose top nobody confirmed',
    'drafts',
    [{ ...draft, orientation: { ...draft.orientation, topConfirmed: undefined } }],
    ['Legacy orientation is not explicitly user-confirmed.'],
  ],
  [
    'a draft with another scale',
    'drafts',
    [{ ...draft, printScale: { ...draft.printScale, nominalVerticalMm: 50 } }],
    ['Legacy print scale is not an explicit two-axis 100 mm confirmation.'],
  ],
  [
    'a draft with an impossible hole',
    'drafts',
    [{ ...draft, confirmedShotMarkers: [{ ...draft.confirmedShotMarkers[0], pixel: { x: -1, y: 0 } }] }],
    ['Confirmed point coordinates cannot be negative.'],
  ],
  ['evidence of no photo', 'evidenceRecords', [lost], ['Evidence references missing target photo gone.']],
  [
    'changed evidence',
    'evidenceRecords',
    [{ ...evidence, confidence: 'high' }],
    ['Target-photo evidence fingerprint does not match its immutable content.'],
  ],
  [
    'evidence that was never eligible',
    'evidenceRecords',
    [{ ...evidence, eligibility: { ...evidence.eligibility, calibrationEligible: false } }],
    ['Ineligible target photo cannot be restored as a calibration candidate.'],
  ],
  [
    'an entry of the quarantine without a reason',
    'legacyUnmigrated',
    [{ value: 1 }],
    ['Legacy quarantine reason is required.'],
  ],
])('%s', (_, list, records, reasons) => {
  // The copy through JSON also drops members that are undefined, so the unconfirmed top arrives as
  // a missing member.
  const read = restore(stored({ ...full, [list]: records }));
  expect(read.legacyUnmigrated.map(({ reason }) => reason)).toEqual(reasons);
  // A second pass must neither add entries nor change reasons: what was refused now lies in the
  // quarantine, and its references are no longer in the lists.
  expect(restore(stored(read))).toEqual(read);
});

test('two phones’ photos are put together, and merging again adds nothing', () => {
  const second = photoOf(undefined, 'photo-2');
  const other = workspaceWith({
    originals: [photo, second],
    drafts: [review([], { id: 'review-2', photoId: 'photo-2' })],
  });
  const merged = merge(full, other);
  expect(merged.originals.map(({ id }) => id)).toEqual(['photo-1', 'photo-2']);
  expect(merged.drafts.map(({ id }) => id)).toEqual(['review-1', 'review-2']);
  // Nothing new comes in the second time, so the merge must return its first argument itself, not
  // merely an equal one.
  expect(merge(merged, other)).toBe(merged);
  expect(merge(full, restore(stored(full)))).toBe(full);
});

test('of two different photos with one id, this phone’s stays, and the other is kept apart once', () => {
  // The photo takes the usual id but has another shot and so another fingerprint, which makes it a
  // conflict and not a copy.
  const strange = workspaceWith({ originals: [photoOf({ id: 'shot-9', targetId: photo.target.targetId })] });
  const merged = merge(full, strange);
  expect(merged.originals).toEqual([photo]);
  expect(merged.legacyUnmigrated).toMatchObject([
    { reason: 'Conflicting immutable original-photo ID photo-1; retained local copy.' },
  ]);
  // The conflict is found again on the second merge, but an entry with the same content is already
  // there.
  expect(merge(merged, strange).legacyUnmigrated).toHaveLength(1);
});

test('the draft that was changed last counts', () => {
  const begun = workspaceWith({ originals: [photo], drafts: [review([])] });
  const working = workspaceWith({ originals: [photo], drafts: [draft] });
  // Joined, it is a version of its own.
  const said = [{ ...draft, updatedAt: expect.any(String) }];
  // Both sides hold the same draft id, and without a common history both count as changed, so the
  // fields are joined. The result must not depend on which side is local.
  expect(merge(begun, working).drafts).toMatchObject(said);
  expect(merge(working, begun).drafts).toMatchObject(said);
});

test('a review that has become evidence doesn’t come back from the other phone’s draft', () => {
  const working = workspaceWith({ originals: [photo], drafts: [draft] });
  const finished = workspaceWith({ originals: [photo], evidenceRecords: [evidence] });
  // The draft is new to this side, but the evidence here is of the same photo, shares a hole and
  // is unknown to the side that sent the draft, so the review is finished.
  expect(merge(finished, working).drafts).toEqual([]);
  // The other way round the draft is our own, and the evidence that ends it comes from the other
  // copy.
  expect(merge(working, finished).drafts).toEqual([]);

  const again = { ...draft, id: 'review-2', updatedAt: at(50) };
  const reviewedAgain = workspaceWith({ originals: [photo], drafts: [again], evidenceRecords: [evidence] });
  // This review is held beside the evidence, so its side already knew of the evidence and went on
  // reviewing; the evidence doesn't end it.
  expect(merge(finished, reviewedAgain).drafts).toEqual([again]);
  // Two rules meet here: the first review ends through the other side's evidence, while the second
  // one, new to us, stays.
  expect(merge(working, reviewedAgain).drafts).toEqual([again]);
});

test('a review that was deleted stays so, unless the other phone has gone on with it', () => {
  const working = workspaceWith({ originals: [photo], drafts: [draft] });
  const deleted = workspaceWith({ originals: [photo] });
  // Answering both for a draft that one side lacks means that this side had that very version, so
  // its absence is a deletion.
  const alreadyKnown: ChangedBy = () => 'both';
  expect(merge(working, deleted, alreadyKnown).drafts).toEqual([]);
  expect(merge(deleted, working, alreadyKnown).drafts).toEqual([]);
  // With local or remote as the answer, the draft has changed since the other side last had it.
  // There is no evidence in either copy, so nothing else can end it.
  expect(merge(working, deleted, () => 'local').drafts).toEqual([draft]);
  expect(merge(deleted, working, () => 'remote').drafts).toEqual([draft]);
});

test('a photo that two phones review at once keeps the review that isn’t finished', () => {
  // The marker has an id that the evidence doesn't hold. With no marker at all, the photo and the
  // times alone would decide whether the review is finished.
  const hole = { type: 'add_shot_marker', id: 'other-hole', pixel: { x: 1000, y: 1000 } } as const;
  const otherReview = review([hole], { id: 'review-2' });
  const working = workspaceWith({ originals: [photo], drafts: [otherReview] });
  const finished = workspaceWith({ originals: [photo], evidenceRecords: [evidence] });
  // The evidence is of the same photo but shares no hole with this review, so it came from another
  // one, and the draft stays in both directions.
  expect(merge(finished, working).drafts).toEqual([otherReview]);
  expect(merge(working, finished).drafts).toEqual([otherReview]);
});
