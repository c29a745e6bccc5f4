import { expect, test } from 'vitest';
import type { DialogRequest } from '../../platform/dialogs';
import { areRoundsSpent } from '../batch/spent-rounds';
import { batchRows, withRecordBatch } from '../batch/stored-batches';
import { newBatch } from '../testing/batches';
import { reloadersDocuments } from '../testing/documents';
import { roundsSpent } from './rounds-spent';

test('of several boxes with too much powder, each can be said to be empty by itself', () => {
  const { documents } = reloadersDocuments();
  const lots = ['old', 'full', 'older', 'later'];
  for (const lot of lots) {
    documents.update((document) => withRecordBatch(document, newBatch({ id: lot, lot })));
  }
  const asked: DialogRequest[] = [];
  const press = (label: string) =>
    asked
      .at(-1)!
      .buttons!.find((button) => button.label === label)!
      .onPress?.();
  const platform = { dialogs: { show: (request: DialogRequest) => asked.push(request) } };
  roundsSpent({ documents, platform } as unknown as Parameters<typeof roundsSpent>[0], lots).onPress();
  // ONE BY ONE answers the common question; the other four answers go to old, full, older and
  // later in turn. STOP at later ends the questions but keeps what was said before, hence old and
  // older.
  for (const answer of ['ONE BY ONE', 'NONE ARE LEFT', 'SOME ARE LEFT', 'NONE ARE LEFT', 'STOP'])
    press(answer);
  expect(asked.slice(1).map(({ title }) => title)).toEqual(lots.map((lot) => `Are rounds of “${lot}” left?`));
  const document = documents.latest();
  const spent = batchRows(document).filter((row) => areRoundsSpent(row, document));
  expect(spent.map(({ id }) => id).sort()).toEqual(['old', 'older']);
});
