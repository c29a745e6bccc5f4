/*
 * Sets up a document store for tests that is already open and ready when it is returned. One
 * `normalize` serves both the store and the first document, so the starting data passes through
 * the same repairs as later data. The clock is a manual one, and `refuseWrites` lets a test make
 * saving fail.
 */
import { createDefaultData } from '../../document/defaults';
import { createDocumentStore } from '../../document/document-store';
import type { LocalData, StoredRecord } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';
import { manualTimers } from '../../testing/manual-timers';
import { storedBatchFromRecord } from '../batch/batch-row';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { repairReloadBatches, repairReloadPhotoDrafts } from '../repair-records';

const RIFLE = { id: 'rifle-1', name: 'Tikka', caliber: '6.5 Creedmoor' };
const LOAD = {
  id: 'load-1',
  rifleId: 'rifle-1',
  name: 'Match 140',
  cartridge: '6.5 Creedmoor',
  powderChargeGrains: 41.5,
};

/** The open document of a reloader with one rifle and one load, both in use. */
export function reloadersDocuments(batches: readonly ReloadRecordBatch[] = []) {
  const clock = manualTimers();
  let refusal = '';
  // The general normalizing comes first because the repairs work on its result: the photo drafts
  // are repaired with the active load and the owner read from it.
  const normalize = (value: LocalData): LocalData => {
    const document = normalizePersonalItemData(value);
    const { activeLoadId, settings } = document;
    const context = { activeLoadId, ownerUserId: settings.ownerUserId ?? '' };
    return {
      ...document,
      reloadBatches: repairReloadBatches(document.reloadBatches),
      reloadPhotoDrafts: repairReloadPhotoDrafts(
        document.reloadPhotoDrafts,
        context,
      ) as unknown as StoredRecord[],
    };
  };
  const documents = createDocumentStore({
    createDefault: createDefaultData,
    normalize,
    // The reason is looked up at each write, so `refuseWrites` also works on a store that has long
    // been open.
    write() {
      if (refusal) throw new Error(refusal);
    },
    nowMs: clock.nowMs,
    timers: clock.timers,
    alert: () => {},
    saveFailed: () => {},
  });
  // Tests hand over batches as records, while the document holds them in their stored form, so
  // each is converted before it is normalized.
  const document = normalize({
    ...createDefaultData(),
    rifles: [RIFLE],
    loads: [LOAD],
    activeRifleId: RIFLE.id,
    activeLoadId: LOAD.id,
    reloadBatches: batches.map((batch) => storedBatchFromRecord(batch)),
  } as unknown as LocalData);
  documents.open({ document, recordKey: 'record', accountId: null });
  documents.setReady();
  return {
    documents,
    refuseWrites(reason: string): void {
      refusal = reason;
    },
  };
}
