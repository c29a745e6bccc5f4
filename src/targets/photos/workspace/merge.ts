import { joinFields } from '../../../document/join/join-fields';
import { contentMark } from '../../../document/join/lineage';
import type { ChangedBy } from '../../../document/join/sides';
import { preferStored } from '../../../shared/prefer-stored';
import { isSameContent } from '../../../shared/same-content';
import { REVIEW_FIELDS, type TargetPhotoReviewDraft } from '../review/draft';
import { withLinks } from '../target-link';
import { normalizeTargetPhotoWorkspaceState } from './restore';
import type { TargetPhotoQuarantineEntry, TargetPhotoWorkspace } from './workspace';

/** Two copies that know nothing of each other: neither can have deleted what the other one has. */
const strangers: ChangedBy = (localMark, remoteMark) => {
  if (!remoteMark) return 'local';
  return localMark ? 'both' : 'remote';
};

/** What this phone and another copy know, together. */
export function mergeTargetPhotoWorkspaceStates(
  local: TargetPhotoWorkspace,
  other: TargetPhotoWorkspace,
  changedBy: ChangedBy = strangers,
): TargetPhotoWorkspace {
  const ours = normalizeTargetPhotoWorkspaceState(local);
  const theirs = normalizeTargetPhotoWorkspaceState(other);
  const originals = unite('original-photo', ours.originals, theirs.originals);
  const evidence = unite('target-photo evidence', ours.evidenceRecords, theirs.evidenceRecords);
  const quarantined = [...theirs.legacyUnmigrated, ...originals.conflicts, ...evidence.conflicts];
  return normalizeTargetPhotoWorkspaceState(
    preferStored(ours, {
      schemaVersion: 1,
      printedTargets: preferStored(
        ours.printedTargets,
        withLinks(ours.printedTargets, theirs.printedTargets),
      ),
      originals: originals.records,
      drafts: preferStored(ours.drafts, joinDrafts(ours, theirs, changedBy)),
      evidenceRecords: evidence.records,
      legacyUnmigrated: withEntries(ours.legacyUnmigrated, quarantined),
    }),
  );
}

interface Sealed {
  id: string;
  recordFingerprint: string;
}

/** Our records, then theirs. A record never changes, so a second one with its id is a stranger. */
function unite<Item extends Sealed>(name: string, ours: readonly Item[], theirs: readonly Item[]) {
  const known = new Map(ours.map((record) => [record.id, record]));
  const conflicts = theirs.filter(({ id, recordFingerprint }) => {
    const own = known.get(id);
    return own && own.recordFingerprint !== recordFingerprint;
  });
  return {
    records: preferStored(ours, [...ours, ...theirs.filter(({ id }) => !known.has(id))]),
    conflicts: conflicts.map((value) => ({
      reason: `Conflicting immutable ${name} ID ${value.id}; retained local copy.`,
      value,
    })),
  };
}

/**
 * Each draft with what either side has confirmed, except those that have become evidence on the other side, or that it had in this very
 * version and deleted.
 */
function joinDrafts(
  ours: TargetPhotoWorkspace,
  theirs: TargetPhotoWorkspace,
  changedBy: ChangedBy,
): TargetPhotoReviewDraft[] {
  const theirDrafts = new Map(theirs.drafts.map((draft) => [draft.id, draft]));
  const ourIds = new Set(ours.drafts.map(({ id }) => id));
  const ownOnes = ours.drafts.flatMap((draft) => {
    const other = theirDrafts.get(draft.id);
    if (!other) {
      const isDeleted = changedBy(contentMark(draft), '') === 'both';
      return isDeleted || isFinished(draft, ours, theirs) ? [] : [draft];
    }
    const changer = changedBy(contentMark(draft), contentMark(other));
    if (changer === 'both') return [joinFields(REVIEW_FIELDS, draft, other, changedBy)];
    return [changer === 'remote' ? other : draft];
  });
  const newOnes = theirs.drafts.filter(
    (draft) => !ourIds.has(draft.id) && changedBy('', contentMark(draft)) !== 'both',
  );
  return [...ownOnes, ...newOnes.filter((draft) => !isFinished(draft, theirs, ours))];
}

/**
 * Evidence doesn't name its draft: it is of the same photo, younger, and new to the side that still has the draft. With
 * none of the draft's holes it came from another review, and this one goes on.
 */
function isFinished(
  draft: TargetPhotoReviewDraft,
  holder: TargetPhotoWorkspace,
  other: TargetPhotoWorkspace,
): boolean {
  const holes = draft.confirmedShotMarkers;
  return other.evidenceRecords.some(
    ({ id, photoId, finalizedAt, annotations }) =>
      photoId === draft.photoId &&
      Date.parse(finalizedAt) >= Date.parse(draft.updatedAt) &&
      (holes.length === 0 ||
        annotations.confirmedShotMarkers.some((hole) => holes.some(({ id }) => id === hole.id))) &&
      !holder.evidenceRecords.some((known) => known.id === id),
  );
}

/** Both sides may hold the same entry since an earlier merge. */
function withEntries(
  entries: readonly TargetPhotoQuarantineEntry[],
  added: readonly TargetPhotoQuarantineEntry[],
): readonly TargetPhotoQuarantineEntry[] {
  const all = [...entries];
  for (const entry of added) if (!all.some((known) => isSameContent(known, entry))) all.push(entry);
  return preferStored(entries, all);
}
