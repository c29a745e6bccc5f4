import { expect, test } from 'vitest';
import { besideUsualDoubt } from '../editor/value-doubts';
import { newBatch } from '../testing/batches';
import { reloadersDocuments } from '../testing/documents';
import { knownForBatch } from './known-rounds';
import { setManualReloadBatchValue } from './manual-entry';
import { withRecordBatch } from './stored-batches';

test.each([
  [
    'a digit that slipped',
    [55.4, 55.44],
    50.42,
    '4.98 mm shorter than in the other batches of its load, 55.4 mm',
  ],
  ['what is right after a slip', [55.4, 55.44, 50.42], 55.42, null],
  ['the same slip once more', [55.4, 55.44, 50.42], 50.56, '4.84 mm shorter'],
  ['a length that was changed for good', [55.4, 55.44, 53.1, 53.15], 53.2, null],
  ['the step of a test', [55.4], 54.38, null],
  ['too long', [55.4], 57.4, '2 mm longer than in the other batch of its load, 55.4 mm'],
  ['the first batch', [], 50.42, null],
])('a batch is as long as those of its load were made: %s', (_, made, coal, told) => {
  const { documents } = reloadersDocuments();
  for (const [i, mm] of made.entries()) {
    const batch = setManualReloadBatchValue(newBatch({ id: `reload-${i}` }), 'coal', String(mm));
    documents.update((document) => withRecordBatch(document, batch));
  }
  const known = knownForBatch({ id: '', loadId: 'load-1' }, documents.latest());
  const doubt = besideUsualDoubt({ key: 'coal', unit: 'mm' }, coal, known);
  if (told) expect(doubt?.message).toContain(told);
  else expect(doubt).toBeUndefined();
});
