import { exampleLoad, exampleRifle } from '../ballistics/testing/firing-solution-examples';
import { ledgerOfYears } from '../calibration/testing/ledger-of-years';
import { tracedSessions } from '../chronograph/testing/traced-series';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import { normalizePersonalItemData } from '../document/normalize';
import { storedBatchFromRecord } from '../reloading/batch/batch-row';
import { fullBatch } from '../reloading/testing/full-batch';
import { evidenceOf, photoOf } from '../targets/photos/testing/photographed-sheet';

const many = <Item>(count: number, item: (index: number) => Item): Item[] =>
  Array.from({ length: count }, (_, index) => item(index));

/** Rifles and loads count from 1; the first of each is the one that was shot with and is in use. */
const loadIdOf = (i: number) => `load-${(i % 100) + 1}`;

/**
 * The document of somebody who has lived with the app for years: 20 rifles, 100 loads, 500 batches, of which every
 * fifth was measured round by round, 1,000 used shots with their results, 200 photos and 30 traced chronograph sessions.
 */
export function documentOfYears(): LocalData {
  const { ledger, dopeRecords } = ledgerOfYears();
  const photos = ledger.shotEvents.slice(-200).map((shot, i) => photoOf(shot, `photo-${i}`));
  const setups: LocalData = {
    ...createDefaultData(),
    rifles: many(20, (i) => ({ ...exampleRifle, id: `rifle-${i + 1}`, name: `Rifle ${i + 1}` })),
    loads: many(100, (i) => ({
      ...exampleLoad,
      id: loadIdOf(i),
      rifleId: `rifle-${(i % 20) + 1}`,
      name: `Load ${i + 1}`,
    })),
    activeRifleId: exampleRifle.id,
    activeLoadId: exampleLoad.id,
  };
  return normalizePersonalItemData({
    ...setups,
    reloadBatches: many(500, (i) =>
      storedBatchFromRecord(fullBatch(`reload-${i}`, i % 5 === 0 ? 4 : 1, loadIdOf(i))),
    ),
    dopeRecords,
    chronographSessions: tracedSessions(setups, many(30, loadIdOf)),
    calibration: ledger,
    targetPhotoWorkspace: {
      schemaVersion: 1,
      printedTargets: [],
      originals: photos,
      drafts: [],
      evidenceRecords: photos.map((photo, i) => evidenceOf(photo, { id: `evidence-${i}` })),
    },
  });
}
