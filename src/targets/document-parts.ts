/*
 * Tells the document how to handle the photo workspace as one part of it: how it starts, is
 * repaired, read, joined and cut into pieces. Starting, repairing and reading all go through the
 * same normalizer, so they end in one shape. The part keeps no state of its own; everything comes
 * in as arguments.
 */
import type { DocumentPart } from '../document/document-part';
import { withFieldTimes } from '../document/items/fields';
import { newEntries } from '../document/join/new-entries';
import { idIn } from '../document/join/unreadable';
import { preferStored } from '../shared/prefer-stored';
import { isRecord } from '../shared/stored-values';
import { REVIEW_FIELDS, type TargetPhotoReviewDraft } from './photos/review/draft';
import { mergeTargetPhotoWorkspaceStates } from './photos/workspace/merge';
import { normalizeTargetPhotoWorkspaceState, proveTargetPhotos } from './photos/workspace/restore';
import type { TargetPhotoWorkspace } from './photos/workspace/workspace';

const withReviewTimes = withFieldTimes<TargetPhotoReviewDraft>(REVIEW_FIELDS);

/** Printed sheets, photos of shot ones, and what was measured in them. */
export const targetPhotoWorkspace: DocumentPart<TargetPhotoWorkspace> = {
  belongsTo: 'account',
  empty: () => normalizeTargetPhotoWorkspaceState(null),
  repair: (stored, _document, { provenLater }) => normalizeTargetPhotoWorkspaceState(stored, provenLater),
  proof: proveTargetPhotos,
  // Pauses once before any work is done, so the value comes only when the caller resumes the
  // generator.
  *readable(stored) {
    yield;
    // Changed records are kept apart inside the workspace. A copy of it is no longer taken for one that is proven later.
    const copy = isRecord(stored) ? { ...stored } : stored;
    return { value: normalizeTargetPhotoWorkspaceState(copy), unreadable: [] };
  },
  join: ({ local, remote, changedBy }) => mergeTargetPhotoWorkspaceStates(local, remote, changedBy),
  // Only the drafts are worked over, by the fields in REVIEW_FIELDS; the other lists stay as the
  // edit left them.
  edited(before, after) {
    const drafts = preferStored(after.drafts, withReviewTimes(before.drafts, [...after.drafts]));
    return preferStored(after, { ...after, drafts });
  },
  recordIds: ({ originals, evidenceRecords }) =>
    new Set([
      ...originals.map(({ id }) => idIn('originals', id)),
      ...evidenceRecords.map(({ id }) => idIn('evidenceRecords', id)),
    ]),
  *pieces(stored, held) {
    // Anything but a record gives no pieces at all.
    if (!isRecord(stored)) return;
    const { schemaVersion, originals } = stored;
    for (const list of ['printedTargets', 'originals', 'drafts'] as const) {
      for (const few of newEntries(stored[list], held[list])) yield { schemaVersion, [list]: few };
    }
    // Evidence is checked against its photo.
    for (const evidenceRecords of newEntries(stored.evidenceRecords, held.evidenceRecords)) {
      // The stored photos therefore go along in full with each piece of evidence, even those
      // already held.
      yield { schemaVersion, originals, evidenceRecords };
    }
  },
};
