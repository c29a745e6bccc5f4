/*
 * Defines the draft that accompanies a photo of a reloading form, and makes, repairs and describes
 * such drafts. `createReloadPhotoDraft` begins one without any reading;
 * `normalizeReloadPhotoDraft` rebuilds one from an unknown stored value and fills what is missing.
 * Whether a draft has a `worksheetTemplate` decides its kind: with one, its values are in
 * `worksheetExtraction`, without one in `candidate` and `rows`. For display,
 * `rowsForReloadPhotoDraft` gives the table and `reloadPhotoDraftSummary` the sentence on its
 * status.
 */
import type { PersonalRecord } from '../../document/items/kinds';
import { makeId } from '../../shared/ids';
import { preferStored } from '../../shared/prefer-stored';
import { remembered } from '../../shared/remembered';
import { isRecord, numberOrNull, type Stored, textOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import { recipeOf, type SeenRecipe } from '../batch/seen-recipe';
import { readText, readTextOrNull } from '../reading';
import { normalizeReloadWorksheetTemplate, type ReloadWorksheetTemplate } from '../worksheet/template';
import {
  emptyReloadConfidence,
  isCandidateEmpty,
  normalizeReloadPhotoCandidate,
  type ReloadPhotoCandidate,
  type ReloadPhotoConfidence,
  readCandidateConfidence,
} from './candidate';
import { normalizeReloadPhotoTableRows, type ReloadPhotoTableRow, rowOfCandidate } from './table-rows';
import {
  normalizeReloadWorksheetPhotoExtraction,
  RELOAD_WORKSHEET_PHOTO_SCHEMA_VERSION,
  type ReloadWorksheetPhotoExtraction,
} from './worksheet-reading';

/** Of a draft whose photo shows a table with fixed columns; one of a worksheet has the worksheet reading's. */
export const RELOAD_PHOTO_SCHEMA_VERSION = 2;

/**
 * Marks a stored value as a reloading draft; `normalizeReloadPhotoDraft` turns away whatever has
 * another purpose.
 */
const PURPOSE = 'reload_batch';
/**
 * Gives both the type and the check of stored values, so the two can't drift apart. A stored
 * status that isn't listed here is read as "failed".
 */
const STATUSES = ['captured', 'queued', 'extracting', 'review', 'failed', 'committed'] as const;

export type ReloadPhotoStatus = (typeof STATUSES)[number];

/** One photo of a handwritten form, from the moment it is stored until its values are in a batch. */
export interface ReloadPhotoDraft extends PersonalRecord {
  schemaVersion: number;
  ownerUserId: string;
  loadId: string;
  capturePurpose: typeof PURPOSE;
  localImageUri: string;
  /**
   * This and `extractionJobId` come from the reply to a table photo; a worksheet's outcome sets
   * both to null.
   */
  serverMediaId: string | null;
  extractionJobId: string | null;
  status: ReloadPhotoStatus;
  /** The first row's values. */
  candidate: ReloadPhotoCandidate | null;
  /** The table that was read; none for a worksheet. */
  rows: readonly ReloadPhotoTableRow[];
  /**
   * Belongs to `candidate`, not to the single rows.
   */
  confidenceByField: ReloadPhotoConfidence;
  /**
   * The first one matters most: it is the summary of a failed draft.
   */
  warnings: readonly string[];
  /** What stands on the photo and was given no place. */
  unresolvedText: string | null;
  /** What was typed into the table: "rows.<row id>.<column>" names the cell. */
  userEdits: Readonly<Record<string, string>>;
  /** What was saved into a batch. */
  finalValues: Stored | null;
  /**
   * Null for a table with fixed columns. Reading the photo can replace it with the form that the
   * printed code names.
   */
  worksheetTemplate: ReloadWorksheetTemplate | null;
  /**
   * The batch that the values are meant for, null when none is chosen or when its form isn't the
   * one on the photo.
   */
  targetBatchId: string | null;
  /** What its load said when the photo was taken. */
  recipe?: SeenRecipe;
  /**
   * Makes sense only together with `worksheetTemplate`; normalizing drops a reading whose template
   * is missing.
   */
  worksheetExtraction: ReloadWorksheetPhotoExtraction | null;
  createdAt: string;
  updatedAt: string;
}

interface NewReloadPhotoDraft {
  id: string;
  ownerUserId: string;
  loadId: string;
  localImageUri: string;
  worksheetTemplate?: ReloadWorksheetTemplate | null;
  targetBatchId?: string | null;
  recipe?: SeenRecipe;
  createdAt?: string;
}

/**
 * `worksheetTemplate`, `targetBatchId` and `createdAt` are taken out of `given` because they are
 * cleaned or used twice; the rest goes into the draft as it came.
 */
export function createReloadPhotoDraft({
  worksheetTemplate,
  targetBatchId,
  createdAt = nowIso(),
  ...given
}: NewReloadPhotoDraft): ReloadPhotoDraft {
  // `updatedAt` starts out equal to `createdAt`, and the status is "captured" until an extraction
  // is requested.
  return {
    ...given,
    schemaVersion: worksheetTemplate ? RELOAD_WORKSHEET_PHOTO_SCHEMA_VERSION : RELOAD_PHOTO_SCHEMA_VERSION,
    capturePurpose: PURPOSE,
    serverMediaId: null,
    extractionJobId: null,
    status: 'captured',
    candidate: null,
    rows: [],
    confidenceByField: emptyReloadConfidence(),
    warnings: [],
    unresolvedText: null,
    userEdits: {},
    finalValues: null,
    worksheetTemplate: worksheetTemplate ? normalizeReloadWorksheetTemplate(worksheetTemplate) : null,
    targetBatchId: readTextOrNull(targetBatchId),
    worksheetExtraction: null,
    createdAt,
    updatedAt: createdAt,
  };
}

/** The sound draft that a stored value gives; null for what isn't the photo of a reloading form. */
export function normalizeReloadPhotoDraft(
  value: unknown,
  fallbackOwnerId: string,
  fallbackLoadId: string,
): ReloadPhotoDraft | null {
  // Purpose and image are the two things that can't be made up: without either there is no draft.
  // Other gaps are filled below, from the fallbacks, with a new id or with null.
  if (!isRecord(value) || value.capturePurpose !== PURPOSE) return null;
  const localImageUri = readText(value.localImageUri);
  if (!localImageUri) return null;

  // Needed before the draft is put together, since the rows may have to be made from it.
  const candidate = value.candidate ? normalizeReloadPhotoCandidate(value.candidate) : null;
  const worksheetTemplate = value.worksheetTemplate
    ? normalizeReloadWorksheetTemplate(value.worksheetTemplate)
    : null;
  // Read once and used twice, so that the draft and its worksheet reading name the same batch.
  const targetBatchId = readTextOrNull(value.targetBatchId);
  // `||` rather than `??`, so that an empty text also gets the present time. A missing `updatedAt`
  // then falls back on this same value.
  const createdAt = readText(value.createdAt) || nowIso();
  // Each part is repaired on its own: an unreadable status or a schema version of 0 gets its
  // default without costing the other values. `recipe` is left out altogether when none is stored,
  // as the type allows.
  return preferStored(value, {
    id: readText(value.id) || makeId('reload-photo'),
    schemaVersion: numberOrNull(value.schemaVersion) || RELOAD_PHOTO_SCHEMA_VERSION,
    ownerUserId: readText(value.ownerUserId) || fallbackOwnerId,
    loadId: readText(value.loadId) || fallbackLoadId,
    capturePurpose: PURPOSE,
    localImageUri,
    serverMediaId: readTextOrNull(value.serverMediaId),
    extractionJobId: readTextOrNull(value.extractionJobId),
    status: STATUSES.find((status) => status === value.status) ?? 'failed',
    candidate: candidate && preferStored(value.candidate, candidate),
    rows: normalRows(value.rows, candidate),
    confidenceByField: preferStored(
      value.confidenceByField,
      readCandidateConfidence(value.confidenceByField),
    ),
    warnings: normalWarnings(value.warnings),
    unresolvedText: readTextOrNull(value.unresolvedText),
    userEdits: normalEdits(value.userEdits),
    finalValues: isRecord(value.finalValues) ? value.finalValues : null,
    worksheetTemplate,
    targetBatchId,
    ...(isRecord(value.recipe) && { recipe: preferStored(value.recipe, recipeOf(value.recipe)) }),
    worksheetExtraction:
      worksheetTemplate && isRecord(value.worksheetExtraction)
        ? normalizeReloadWorksheetPhotoExtraction(
            value.worksheetExtraction,
            worksheetTemplate,
            targetBatchId,
            readText(value.worksheetExtraction.templateReference) || 'UNKNOWN',
          )
        : null,
    createdAt,
    updatedAt: readText(value.updatedAt) || createdAt,
  });
}

/**
 * A draft with a filled candidate but no rows gets one row from it, so its values show in the
 * table. An empty candidate adds nothing to the stored rows; `rowsForReloadPhotoDraft` supplies
 * the blank row when it is shown.
 */
function normalRows(stored: unknown, candidate: ReloadPhotoCandidate | null): readonly ReloadPhotoTableRow[] {
  const rows = normalizeReloadPhotoTableRows(stored);
  return rows.length === 0 && candidate && !isCandidateEmpty(candidate) ? [rowOfCandidate(candidate)] : rows;
}

/**
 * Entries without text are dropped, since the first warning may become the summary and must say
 * something.
 */
const normalWarnings = (stored: unknown): string[] =>
  Array.isArray(stored) ? preferStored(stored, stored.map(textOf).filter(Boolean)) : [];

/**
 * Unlike warnings, empty texts are kept here: a cell that somebody has cleared is an edit too.
 */
const normalEdits = (stored: unknown): Record<string, string> =>
  isRecord(stored)
    ? preferStored(
        stored,
        Object.fromEntries(Object.entries(stored).map(([cell, typed]) => [cell, textOf(typed)])),
      )
    : {};

/** The rows to show. A table without values has one empty row, the same one until something is typed into it. */
export const rowsForReloadPhotoDraft = remembered(
  ({ rows, candidate }: ReloadPhotoDraft): readonly ReloadPhotoTableRow[] =>
    rows.length === 0 && candidate ? [rowOfCandidate(candidate)] : rows,
);

/** Where a draft stands, in one sentence. */
export function reloadPhotoDraftSummary({ status, warnings }: ReloadPhotoDraft): string {
  // Only a failed draft shows its own warning, as that names the cause. In any other status, and
  // for a failure without warnings, the fixed sentence stands.
  const [firstWarning] = warnings;
  return status === 'failed' && firstWarning ? firstWarning : SUMMARIES[status];
}

/**
 * Keyed by `ReloadPhotoStatus`, so a new status doesn't compile until it has a sentence.
 */
const SUMMARIES: Readonly<Record<ReloadPhotoStatus, string>> = {
  captured: 'Photo captured locally. Waiting to start extraction.',
  queued: 'Photo is safely queued and will be extracted when the private server is reachable.',
  extracting: 'TallowVane is extracting the handwritten values.',
  failed: 'Extraction could not finish. Your photo and editable form are still safe.',
  committed: 'This photo draft was committed to your reloading records.',
  review: 'Review every extracted row, correct any uncertainty, then save the table.',
};
