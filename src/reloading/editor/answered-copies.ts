/*
 * Clears away the copies that were kept of a batch when two versions of it met, once the owner has
 * decided between them. It gives a function from document to document, so it can run as a step of
 * an update. A copy goes to Trash only if it names the same components as the original and differs
 * from the settled batch in nothing but values that were given up.
 */
import { lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { bareName } from '../../shared/words';
import type { ReloadBatchRow } from '../batch/batch-row';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { partsOf } from '../batch/loaded-with';
import { inTrash } from '../batch/persist-batch';
import { partsText } from '../batch/seen-recipe';
import { batchRows, findBatchRow, recordBatchOf } from '../batch/stored-batches';
import { type Clash, differences } from './meet-edits';

/** The owner has given these values up for those of the batch: a copy that has no others of its own lies in Trash. */
export const withCopiesAnswered =
  (settled: ReloadRecordBatch, givenUp: readonly Clash[]) =>
  (document: LocalData): LocalData => {
    const original = findBatchRow(document, settled.id);
    // Compared by bare names, so that a mere difference in how the same parts are written doesn't
    // keep a copy.
    const loadedWith = (row: ReloadBatchRow) => bareName(partsText(partsOf(row)));
    function isAnswered(row: ReloadBatchRow): boolean {
      // Without the original nothing can be compared, and a copy that is in Trash already is left
      // as it is.
      if (!original || row.copyOf !== settled.id || lifecycleOf(row).state === 'trashed') return false;
      const copy = recordBatchOf(row);
      // Label and value both have to match: a copy that says something else for the same field
      // hasn't been answered.
      const isGivenUp = ({ label, mine }: Clash) =>
        givenUp.some((clash) => clash.label === label && clash.mine === mine);
      // A copy that can't be read as a batch stays. One without any difference passes, since
      // every() holds for an empty list.
      return (
        copy !== null &&
        loadedWith(row) === loadedWith(original) &&
        differences(copy, settled).every(isGivenUp)
      );
    }
    const rows = batchRows(document);
    // If no copy is answered, the very same document is given back, so nothing looks changed to
    // whoever compares by identity.
    return rows.some(isAnswered)
      ? { ...document, reloadBatches: rows.map((row) => (isAnswered(row) ? inTrash(row) : row)) }
      : document;
  };
