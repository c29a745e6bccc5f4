/*
 * Turns any stored value into a frozen workspace without dropping what it can't read: such records
 * go to the quarantine with a reason. Photos are restored first, because drafts and evidence are
 * accepted only when their photo was. Fingerprints are compared at once or, with provenLater, left
 * to the generator that proves them in steps. Two weak sets remember which workspaces were made
 * here and whether that proof is still due.
 */
import { errorText } from '../../../shared/error-text';
import type { Steps } from '../../../shared/in-turns';
import { preferStored } from '../../../shared/prefer-stored';
import { immutableSnapshot, isSealed, requireText } from '../../../shared/record-integrity';
import { isRecord, listOf, type Stored } from '../../../shared/stored-values';
import { withLinks } from '../target-link';
import { restoreDraft } from './restore-draft';
import { restoreEvidence } from './restore-evidence';
import { restoreOriginal, restorePrintedTarget } from './restore-records';
import type { Restored } from './restoring';
import type { TargetPhotoQuarantineEntry, TargetPhotoWorkspace } from './workspace';

/**
 * Shared by every call with null or undefined, and the base for a workspace that is set aside
 * whole.
 */
const EMPTY: TargetPhotoWorkspace = immutableSnapshot(
  {
    schemaVersion: 1,
    printedTargets: [],
    originals: [],
    drafts: [],
    evidenceRecords: [],
    legacyUnmigrated: [],
  },
  'Empty target-photo workspace',
);

/** The member that holds a record's fingerprint. */
const SEAL = 'recordFingerprint';

/** Workspaces that were made here: nothing in them can have changed since. */
const sound = new WeakSet<object>([EMPTY]);
/** Those whose photos and evidence have yet to be compared with their fingerprints. */
const opened = new WeakSet<object>();

/**
 * The workspace that any stored value gives. Every record is made again as it was made first; one that can't be is
 * kept apart as it is, with the reason.
 */
export function normalizeTargetPhotoWorkspaceState(
  stored: unknown,
  provenLater = false,
): TargetPhotoWorkspace {
  if (stored === undefined || stored === null) return EMPTY;
  // Returning the same object makes repeated calls cheap and lets callers compare by identity. An
  // opened workspace comes back as it is, with its proof still due.
  if (typeof stored === 'object' && (sound.has(stored) || opened.has(stored))) {
    return stored as TargetPhotoWorkspace;
  }
  const workspace = immutableSnapshot(workspaceOf(stored, provenLater), 'Target-photo workspace');
  (provenLater ? opened : sound).add(workspace);
  return workspace;
}

/** Fails when a photo or evidence of a workspace read with `provenLater` was changed. */
export function* proveTargetPhotos(workspace: TargetPhotoWorkspace): Steps<void> {
  if (sound.has(workspace)) return;
  for (const record of [...workspace.originals, ...workspace.evidenceRecords]) {
    // Pausing after each record lets the caller spread the work. The workspace becomes sound only
    // once the loop has run to its end, so a proof that was broken off starts again from the first
    // record.
    if (!isSealed(record, SEAL)) throw new Error(`Target photo record ${record.id} was changed.`);
    yield;
  }
  sound.add(workspace);
}

function workspaceOf(stored: unknown, provenLater: boolean): TargetPhotoWorkspace {
  // The whole value becomes a single entry, so even a workspace of an unknown version keeps its
  // photos, unread, in the quarantine.
  const apart = (reason: string) => ({ ...EMPTY, legacyUnmigrated: [{ reason, value: stored }] });
  if (!isRecord(stored)) return apart('Record must be an object.');
  if (stored.schemaVersion !== 1) return apart('Unsupported target-photo workspace schema version.');
  return restoredWorkspace(stored, provenLater);
}

function restoredWorkspace(stored: Stored, provenLater: boolean): TargetPhotoWorkspace {
  // Earlier entries come first; the lists below then add theirs in the order in which they are
  // restored. It must be complete before the result is put together at the end.
  const quarantine = listOf(stored.legacyUnmigrated).map(quarantineEntry);

  /** What is sound in a stored list. */
  function restored<Item>(list: unknown, restore: (value: unknown) => Restored<Item>): Item[] {
    return listOf(list).flatMap((value) => {
      const outcome = restore(value);
      if ('item' in outcome) return [outcome.item];
      quarantine.push({ reason: outcome.reason, value });
      return [];
    });
  }

  /** Refuses a record that was changed, unless that is left for later. */
  const sealed =
    <Item extends object>(label: string, restore: (value: unknown) => Restored<Item>) =>
    (value: unknown): Restored<Item> => {
      const outcome = restore(value);
      // A record that couldn't be restored keeps its own reason; only a restored one is compared
      // with its fingerprint.
      if (provenLater || !('item' in outcome) || isSealed(outcome.item, SEAL)) return outcome;
      return { reason: `${label} fingerprint does not match its immutable content.` };
    };

  const links = restored(stored.printedTargets, restorePrintedTarget);
  const originals = restored(
    stored.originals,
    once('target photo', sealed('Original-photo', restoreOriginal)),
  );
  // Only accepted photos are in here. One changed photo therefore also sends its draft and its
  // evidence to the quarantine, which makes three entries.
  const photos = new Map<unknown, (typeof originals)[number]>(
    originals.map((original) => [original.id, original]),
  );
  const drafts = restored(
    stored.drafts,
    once('target-photo review', (value) => {
      const draft = restoreDraft(value);
      if (!('item' in draft) || photos.has(draft.item.photoId)) return draft;
      return { reason: `Review references missing target photo ${draft.item.photoId}.` };
    }),
  );
  const evidenceRecords = restored(
    stored.evidenceRecords,
    once(
      'target-photo evidence',
      sealed('Target-photo evidence', (value) =>
        restoreEvidence(value, photos.get(isRecord(value) && value.photoId)),
      ),
    ),
  );
  // The sheet of each accepted photo joins the printed ones, so it is known even if its own entry
  // was lost or refused. A sheet that is already there adds no second one.
  const printedTargets = withLinks([], [...links, ...originals.map(({ target }) => target)]);
  return preferStored(stored, {
    schemaVersion: 1,
    printedTargets: preferStored(stored.printedTargets, printedTargets),
    originals: preferStored(stored.originals, originals),
    drafts: preferStored(stored.drafts, drafts),
    evidenceRecords: preferStored(stored.evidenceRecords, evidenceRecords),
    legacyUnmigrated: preferStored(stored.legacyUnmigrated, quarantine),
  });
}

/** Refuses a second record with the same id. */
function once<Item extends { id: string }>(label: string, restore: (value: unknown) => Restored<Item>) {
  // An id is taken only by a record that was restored, so a broken one doesn't keep a sound one
  // with the same id out. Of two sound ones the first in the list stays.
  const seen = new Set<string>();
  return (value: unknown): Restored<Item> => {
    const restored = restore(value);
    if (!('item' in restored)) return restored;
    const { id } = restored.item;
    if (seen.has(id)) return { reason: `Duplicate ${label} ${id}.` };
    seen.add(id);
    return restored;
  };
}

function quarantineEntry(stored: unknown): TargetPhotoQuarantineEntry {
  try {
    if (!isRecord(stored)) throw new Error('Record must be an object.');
    const { reason, value } = stored;
    return preferStored(stored, { reason: requireText(reason, 'Legacy quarantine reason'), value });
  } catch (error) {
    // A malformed entry is wrapped as the value of a new one. That one has a reason, so the next
    // restore accepts it and doesn't wrap it again.
    return { reason: errorText(error, ''), value: stored };
  }
}
