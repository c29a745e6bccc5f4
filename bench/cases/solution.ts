import { normalizePersonalItemData } from '../../src/document/normalize';
import { batchRows } from '../../src/reloading/batch/stored-batches';
import { batchNotice } from '../../src/reloading/editor/batch-notices';
import { cautionsOfNextShot } from '../../src/solution/box-of-shot';
import { documentOfYears } from '../../src/testing/years';
import type { BenchCase } from '../harness';

// What speaks against the next shot, for somebody with 500 batches and their own words at every second one.

const years = documentOfYears();
const document = normalizePersonalItemData({
  ...years,
  loads: years.loads.map((load, i) => ({
    ...load,
    powder: ['Harrier', 'N 150', 'Varget', 'H4350'][i % 4]!,
    powderChargeGrains: 41 + (i % 10) / 10,
    notes: i % 3 === 0 ? `book max ${43 + (i % 5)} gr` : load.notes,
  })),
  reloadBatches: years.reloadBatches.map((batch, i) => {
    const [most, flat] = [42 + (i % 97) / 10, 42.2 + (i % 89) / 10].map((grains) => grains.toFixed(1));
    return { ...batch, notes: i % 2 === 0 ? `Box A: max ${most} gr, flat primers at ${flat}` : '' };
  }),
});
/** As it comes out of the storage when the app starts: nobody has read any of these words yet. */
const unread = () => ({
  ...document,
  loads: document.loads.map((load) => ({ ...load })),
  reloadBatches: document.reloadBatches.map((batch) => ({ ...batch })),
});

export const cases: BenchCase[] = [
  {
    name: 'words beside 500 batches: the first look at SOLUTION',
    run: () => cautionsOfNextShot(unread(), undefined),
  },
  {
    name: 'words beside 500 batches: the first ten cards of batches',
    run: () => {
      const opened = unread();
      return batchRows(opened)
        .slice(0, 10)
        .map((row) => batchNotice(row, opened));
    },
  },
  {
    name: 'words beside 500 batches: the next look, after a batch was edited',
    run: () => {
      const [batch, ...others] = document.reloadBatches;
      return cautionsOfNextShot({ ...document, reloadBatches: [{ ...batch! }, ...others] }, undefined);
    },
  },
];
