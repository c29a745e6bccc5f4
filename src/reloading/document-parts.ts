import type { AccountPart } from '../document/document-part';
import { withFieldTimes } from '../document/items/fields';
import { listPart } from '../document/items/item-part';
import type { DocumentSettings, StoredRecord } from '../document/local-data';
import type { SettingJoins } from '../document/settings';
import { preferStored } from '../shared/prefer-stored';
import { BATCH_FIELDS, factsOfBoth } from './batch/batch-facts';
import { joinReloadBatches } from './join-batches';
import { repairReloadBatches, repairReloadPhotoDrafts } from './repair-records';
import { mergeWorksheetTemplateHistory, repairWorksheetSettings } from './worksheet/settings';

export const reloadBatches: AccountPart<StoredRecord[]> = {
  ...listPart((stored) => repairReloadBatches(stored)),
  isReadLater: true,
  join: joinReloadBatches,
  edited: withFieldTimes(BATCH_FIELDS, factsOfBoth),
};

export const reloadPhotoDrafts = listPart<StoredRecord>(
  (stored, { settings, activeLoadId }) =>
    repairReloadPhotoDrafts(stored, {
      ownerUserId: settings.ownerUserId ?? '',
      activeLoadId,
    }) as unknown as StoredRecord[],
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

const withForms = (settings: DocumentSettings): DocumentSettings =>
  preferStored(settings, { ...settings, ...repairWorksheetSettings(settings) } as DocumentSettings);
