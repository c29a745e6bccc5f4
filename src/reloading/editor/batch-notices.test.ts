import { expect, test } from 'vitest';
import { answerTo, withConfirmed } from '../../records/called-right';
import { findBatchRow } from '../batch/stored-batches';
import { newBatch } from '../testing/batches';
import { reloadersDocuments } from '../testing/documents';
import { askedAtBatch, chargeNotice } from './batch-notices';

test.each(['', 'Kestrel 600'])(
  'a maximum that is written at the load later holds for rounds of “%s” that exist, until their owner stands by them',
  (powder) => {
    const { documents } = reloadersDocuments([newBatch({ powderChargeGrains: 41 })]);
    const change = (members: object) =>
      documents.update((document) => ({
        ...document,
        loads: document.loads.map((load) => ({ ...load, powder, ...members })),
      }));
    const told = () => {
      const document = documents.latest();
      return chargeNotice(findBatchRow(document, 'reload-1')!, document);
    };
    change({ powderChargeGrains: 41 });
    expect(told()).toBe('');
    change({ powderChargeGrains: 41, notes: 'book max 40.0' });
    expect(told()).toContain('“book max 40.0” is noted at the load “Match 140”. Is 41 gr right');

    const [row, document] = [findBatchRow(documents.latest(), 'reload-1')!, documents.latest()];
    const answers = askedAtBatch(row, document).map(({ message, words }) => answerTo(message, words));
    documents.update(withConfirmed(answers));
    expect(told()).toBe('');
    change({ notes: 'book max 39.0' });
    expect(told()).toContain('“book max 39.0”');
  },
);
