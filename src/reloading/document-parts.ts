/*
 * Tells the document how its reloading members are repaired, joined and edited: the batches, the
 * photo drafts, and the worksheet forms among the settings. Batches and drafts build on the shared
 * list parts and bring their own repairs. The account’s settings are wrapped instead, so that new
 * and repaired ones both carry the forms.
 */
import type { AccountPart } from '../document/document-part';
import { type FieldsByMember, withFieldTimes } from '../document/items/fields';
import { fieldwiseListPart, listPart } from '../document/items/item-part';
import type { DocumentSettings, StoredRecord } from '../document/local-data';
import type { SettingJoins } from '../document/settings';
import { withFormerNames } from '../records/names/former-names';
import { asNamedAlike } from '../records/parts/part-names';
import { preferStored } from '../shared/prefer-stored';
import { BATCH_FIELDS, factsOfBoth } from './batch/batch-facts';
import { joinReloadBatches } from './join-batches';
import { repairReloadBatches, repairReloadPhotoDrafts } from './repair-records';
import { mergeWorksheetTemplateHistory, repairWorksheetSettings } from './worksheet/settings';

const withBatchTimes = withFieldTimes<StoredRecord>(BATCH_FIELDS, (...versions) =>
  asNamedAlike(...factsOfBoth(...versions)),
);
export const reloadBatches: AccountPart<StoredRecord[]> = {
  ...listPart((stored) => repairReloadBatches(stored)),
  isReadLater: true,
  join: joinReloadBatches,
  // Former names are worked in before the field times are taken, so what they change in a row
  // counts as part of the same edit.
  edited: (before, after) => withBatchTimes(before, withFormerNames(before, after, 'lot')),
};

/** A table is corrected as it was read, and saved as it was corrected. Where it goes is chosen by itself. */
const READING = 'reading';
/**
 * Members with the same word make one field. Rows from one version beside the edits of another
 * would mix two readings, while the destination may change without touching the reading.
 */
const PHOTO_FIELDS: FieldsByMember = {
  status: READING,
  serverMediaId: READING,
  extractionJobId: READING,
  candidate: READING,
  rows: READING,
  confidenceByField: READING,
  warnings: READING,
  unresolvedText: READING,
  userEdits: READING,
  finalValues: READING,
  worksheetExtraction: READING,
  loadId: 'destination',
  targetBatchId: 'destination',
  worksheetTemplate: 'destination',
};

/**
 * The repair also needs the owner from the settings and the active load, not the stored drafts
 * alone.
 */
export const reloadPhotoDrafts = fieldwiseListPart<StoredRecord>(
  (stored, { settings, activeLoadId }) =>
    repairReloadPhotoDrafts(stored, {
      ownerUserId: settings.ownerUserId ?? '',
      activeLoadId,
    }) as unknown as StoredRecord[],
  PHOTO_FIELDS,
);

/** Sheets of every revision that either phone made may have been printed. */
export const worksheetSettings: SettingJoins = {
  reloadWorksheetTemplates: mergeWorksheetTemplateHistory,
};

/** The account's settings with the reloading forms, which stand among them. */
export const withWorksheets = (settings: AccountPart<DocumentSettings>): AccountPart<DocumentSettings> => ({
  ...settings,
  empty: (now) => withForms(settings.empty(now)),
  repair: (...stored) => withForms(settings.repair(...stored)),
});

/**
 * The repaired forms are spread last, so they win over the stored ones.
 */
const withForms = (settings: DocumentSettings): DocumentSettings =>
  preferStored(settings, { ...settings, ...repairWorksheetSettings(settings) } as DocumentSettings);
