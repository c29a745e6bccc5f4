/*
 * Plays an open batch sheet against writes to the same document from elsewhere. The helper moved
 * saves a batch, opens its editor and gives it to another load without saving; change and give
 * then write to the record behind the sheet's back. What follows from that shows in the editor's
 * state and clashes, and in the row that is stored after a save. Where something clashes, settle
 * has to come before the save.
 */
import { expect, onTestFinished, test } from 'vitest';
import { copyOf } from '../../document/join/keep-both';
import type { LoadProfile } from '../../records/record-types';
import { memoryForms } from '../../testing/memory-forms';
import { editReloadBatchRow } from '../batch/edit-flat-values';
import { partsOf } from '../batch/loaded-with';
import { batchRows, findRecordBatch, withRecordBatch } from '../batch/stored-batches';
import { newBatch } from '../testing/batches';
import { reloadersDocuments } from '../testing/documents';
import { createBatchEditor } from './batch-editor';
import { entryProblems } from './entry-form';

const PARTS = { powder: 'N 140', primer: 'CCI BR2', brass: 'Lapua' };
const MATCH_175 = { ...PARTS, id: 'load-1', name: 'Match 175', bullet: 'Match', bulletWeightGrains: 175 };
const MATCH_168 = { ...MATCH_175, id: 'load-2', name: 'Match 168', bulletWeightGrains: 168 };
/**
 * Unlike Match 168, this load also has another powder than Match 175, so a powder told elsewhere
 * can clash with it.
 */
const SHORT_155 = { ...MATCH_175, id: 'load-3', name: 'Short 155', powder: 'N 135', bulletWeightGrains: 155 };

/**
 * Shared by the tests of this module and never reset: the first stamp lies one minute ahead, the
 * second two, so writes within one millisecond still have an order.
 */
let minutes = 0;
const later = () => new Date(Date.now() + ++minutes * 60_000).toISOString();

/** A saved batch of Match 175 that was given to another load, and not saved since. */
function moved(load: object) {
  const { documents } = reloadersDocuments();
  documents.update((document) =>
    withRecordBatch(
      {
        ...document,
        loads: [MATCH_175, MATCH_168, SHORT_155].map((each) => ({ ...document.loads[0]!, ...each })),
      },
      newBatch(),
    ),
  );
  // Kept outside of open, so that a reopened editor finds the move that the first one left
  // unsaved.
  const unsavedForms = memoryForms();
  const open = () => {
    const editor = createBatchEditor(
      { documents, unsavedForms },
      findRecordBatch(documents.latest(), 'reload-1')!,
      entryProblems,
    );
    // What open returns ends the editor, and vitest calls it after the test; so moved must run
    // inside of one.
    onTestFinished(editor.open());
    return editor;
  };
  const editor = open();
  editor.moveTo({ ...documents.latest().loads[0]!, ...load } as LoadProfile);
  return {
    documents,
    editor,
    /** As after the app’s end. */
    reopen: open,
    stored: () => batchRows(documents.latest())[0]!,
    /** Another phone gives the batch to this load. */
    give: ({ id: loadId, name: _, ...parts }: typeof MATCH_175) =>
      documents.update((document) => {
        const batch = findRecordBatch(document, 'reload-1')!;
        // The id becomes loadId and the name is dropped; powder, primer, brass and bullet go along
        // as parts, so the row changes its load and its parts in one update.
        return withRecordBatch(document, { ...batch, loadId, updatedAt: later() }, parts);
      }),
    /** By the cabinet, or another phone. */
    change: (values: object) =>
      documents.update((document) => ({
        ...document,
        reloadBatches: document.reloadBatches.map((row) =>
          editReloadBatchRow({ ...row }, values as never, later()),
        ) as never,
      })),
  };
}

test('what is said elsewhere of the parts in a batch’s rounds reaches its open sheet, also once that has another load', async () => {
  const { editor, reopen, change, stored } = moved(MATCH_168);
  change({ powder: 'N 150' });
  expect(editor.getState()).toMatchObject({
    held: { recipe: { powder: 'N 150' } },
    save: { conflict: false },
  });
  // The first sheet never saves. The reopened one has to bring the move to Match 168 together with
  // three parts that were told of the rounds after it.
  change({ primer: 'CCI 250', brass: 'Norma' });
  expect(await reopen().save()).toBe(true);
  expect(stored()).toMatchObject({
    loadId: 'load-2',
    bulletWeightGrains: 168,
    powder: 'N 150',
    primer: 'CCI 250',
    brass: 'Norma',
  });
});

test.each([
  ['mine', { loadId: 'load-3', powder: 'N 135', primer: 'CCI 250' }],
  ['theirs', { loadId: 'load-3', powder: 'N 150', primer: 'CCI 250' }],
] as const)('of a part that the new load has otherwise, too, the owner takes %s', async (stands, told) => {
  const { editor, change, stored } = moved(SHORT_155);
  change({ powder: 'N 150', primer: 'CCI 250' });
  expect(await editor.save()).toBe(false);
  // Powder differs three ways: N 140 was recorded, N 135 came with Short 155, N 150 was told
  // elsewhere. The primer is no clash, as both loads have CCI BR2 and CCI 250 is the one change to
  // it.
  expect(editor.clashes()).toEqual([{ label: 'Powder', mine: 'N 135', theirs: 'N 150' }]);
  editor.settle(stands);
  expect(await editor.save()).toBe(true);
  expect(stored()).toMatchObject(told);
});

test.each([
  ['mine', { loadId: 'load-2', powder: 'N 140' }],
  ['theirs', { loadId: 'load-3', powder: 'N 135', bulletWeightGrains: 155 }],
] as const)(
  'where two phones give a batch to different loads, %s stands with its parts',
  async (stands, told) => {
    const { editor, give, stored } = moved(MATCH_168);
    give(SHORT_155);
    // Powder and bullet differ as well, but meetLoads stops at a clash of loads, since parts
    // belong to their load. With "theirs" the sheet's own recipe is dropped, and N 135 with 155 gr
    // stands.
    expect(editor.clashes()).toEqual([
      {
        label: 'Load',
        mine: expect.stringContaining('Match 168'),
        theirs: expect.stringContaining('Short 155'),
      },
    ]);
    editor.settle(stands);
    await editor.save();
    expect(stored()).toMatchObject(told);
  },
);

test('a batch that two phones saved at once keeps the parts of the load that it was given to here', async () => {
  const { editor, documents, stored } = moved(MATCH_168);
  // Batch and parts are read before the save, while the record still has them under the old load;
  // the other phone starts from there.
  const before = findRecordBatch(documents.latest(), 'reload-1')!;
  const partsBefore = partsOf(stored());
  await editor.save();
  const mine = stored();
  documents.update((document) => {
    const theirs = { ...before, notes: 'Windy', updatedAt: later() };
    const met = withRecordBatch(document, theirs, partsBefore);
    // Two rows of one batch result: the other phone's, with the old load and new notes, and a copy
    // of the one saved here. The next save must bring both together.
    return { ...met, reloadBatches: [...met.reloadBatches, copyOf(mine, 'mark')] };
  });
  expect(await editor.save()).toBe(true);
  expect(stored()).toMatchObject({ loadId: 'load-2', bulletWeightGrains: 168, notes: 'Windy' });
});
