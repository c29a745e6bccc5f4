import type { LocalData } from '../../../document/local-data';
import { remembered } from '../../../shared/remembered';
import { listOf, membersOf, textOf } from '../../../shared/stored-values';
import { bareName } from '../../../shared/words';
import { lotIn } from './powder-names';

// "The other half of 2609-A, then lot 5120": what the owner calls so is a batch or a lot, and no powder that nobody knows.

const batchNumbers = remembered((batches: LocalData['reloadBatches']): ReadonlySet<string> => {
  const called = batches.flatMap((batch) => {
    const { lot, formerNumbers, recordV2, powder } = membersOf(batch);
    const { displayNumber, handwrittenBatchNumber } = membersOf(recordV2);
    const numbers = [lot, displayNumber, handwrittenBatchNumber, ...listOf(formerNumbers)];
    return [...numbers.map(textOf), lotIn(textOf(powder))];
  });
  return new Set(called.map(bareName));
});

const partLots = remembered(
  (parts: LocalData['components']): ReadonlySet<string> => new Set(parts.map(({ name }) => lotIn(name))),
);

const NUMBER = /(?<![\p{L}\d.,])\d[\p{L}\d]*(?:[-/.][\p{L}\d]+)*/gu;

/** Words without the numbers by which the record knows a batch or a lot. */
export const withoutOwnNumbers =
  ({ reloadBatches, components }: Pick<LocalData, 'reloadBatches' | 'components'>) =>
  (words: string): string =>
    words.replace(NUMBER, (number) => {
      const bare = bareName(number);
      return batchNumbers(reloadBatches).has(bare) || partLots(components).has(bare) ? '·' : number;
    });
