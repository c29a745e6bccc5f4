import type { ReloadBatchRow } from './batch-row';
import { isFilled, type ReloadCell } from './cell';
import { recordBatchOf } from './stored-batches';

/**
 * What was written on a batch's sheets beside measurements: its numbers there, and the lots of powder and primers, which
 * somebody looks for when one is recalled.
 */
export function batchWords(row: ReloadBatchRow): string[] {
  const batch = recordBatchOf(row);
  if (!batch) return [];
  const { displayNumber, handwrittenBatchNumber, template, cells, pages } = batch;
  const labels = new Map(
    template.fields
      .filter(({ kind, source }) => kind === 'text' || source === 'custom')
      .map(({ key, label }) => [key, label]),
  );
  const written = (cell: ReloadCell): unknown[] =>
    labels.has(cell.fieldKey) && isFilled(cell) ? [labels.get(cell.fieldKey), cell.raw, cell.proposed] : [];
  const rounds = pages.flatMap(({ rows }) => rows.flatMap((round) => round.cells));
  const words = [displayNumber, handwrittenBatchNumber, ...[...cells, ...rounds].flatMap(written)];
  // Rounds repeat their lot.
  return [...new Set(words.filter((word) => word !== null).map(String))];
}
