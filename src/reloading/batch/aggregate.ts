import { type ReloadWorksheetField, reloadFieldKey } from '../worksheet/fields';
import type { ReloadBatchAggregate, ReloadRecordBatch, ReloadWorksheetPage } from './batch-types';
import { isCounted, isValueGiven } from './cell';
import { calculateReloadStatistics, type ReloadNumericStatistics } from './statistics';

type Pages = readonly ReloadWorksheetPage[];

/** The counted numbers of one field, round by round. */
export function numericProposalsForField({ pages }: { pages: Pages }, fieldKey: string): number[] {
  return numbersOf(pages, reloadFieldKey(fieldKey));
}

function numbersOf(pages: Pages, key: string): number[] {
  const numbers: number[] = [];
  for (const { rows } of pages) {
    for (const { cells } of rows) {
      const cell = cells.find(({ fieldKey }) => fieldKey === key);
      if (cell && isCounted(cell) && typeof cell.proposed === 'number' && Number.isFinite(cell.proposed)) {
        numbers.push(cell.proposed);
      }
    }
  }
  return numbers;
}

function measuredRoundCount(pages: Pages): number {
  const ids = new Set<string>();
  for (const { rows } of pages) {
    for (const { id, cells } of rows) {
      if (cells.some((cell) => isCounted(cell) && isValueGiven(cell.proposed))) ids.add(id);
    }
  }
  return ids.size;
}

export function aggregateOf(fields: readonly ReloadWorksheetField[], pages: Pages): ReloadBatchAggregate {
  const statisticsByField: Record<string, ReloadNumericStatistics> = {};
  for (const { key, kind } of fields) {
    if (kind === 'number') statisticsByField[key] = calculateReloadStatistics(numbersOf(pages, key));
  }
  return { statisticsByField, measuredRoundCount: measuredRoundCount(pages) };
}

export const recalculateReloadBatchAggregate = (batch: ReloadRecordBatch): ReloadRecordBatch => ({
  ...batch,
  aggregate: aggregateOf(batch.template.fields, batch.pages),
});
