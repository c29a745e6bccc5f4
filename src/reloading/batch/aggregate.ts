/*
 * Boils the cells on a batch's pages down to statistics for each number field and a count of
 * measured rounds. Both are kept in the batch as its aggregate, which measuredMean and
 * reportedCell read without looking at the pages again. Whoever changes pages or fields therefore
 * has to run recalculateReloadBatchAggregate before these two are asked, or they tell the former
 * mean.
 */
import { roundTo } from '../../shared/numbers';
import { type ReloadWorksheetField, reloadFieldKey } from '../worksheet/fields';
import type { ReloadBatchAggregate, ReloadRecordBatch, ReloadWorksheetPage } from './batch-types';
import { isCounted, isValueGiven, type ReloadCell } from './cell';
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
      // Text, NaN and infinity are left out, since a single one would spoil the mean of the whole
      // field.
      if (cell && isCounted(cell) && typeof cell.proposed === 'number' && Number.isFinite(cell.proposed)) {
        numbers.push(cell.proposed);
      }
    }
  }
  return numbers;
}

/**
 * One counted value in a field of whatever kind makes a row a measured round. The set holds an id
 * once, so rows that share an id count as one round.
 */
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

/** What the rounds of a batch have on average; null where none was measured. */
export function measuredMean({ aggregate }: ReloadRecordBatch, fieldKey: string): number | null {
  const mean = aggregate.statisticsByField[fieldKey]?.mean ?? null;
  // Values of 41.5, 41.5 and 41.6 give 41.5333.
  return mean === null ? null : roundTo(mean, 4);
}

/** A value of the whole batch as reports tell it: of rounds that were measured, their own values tell. */
export function reportedCell(batch: ReloadRecordBatch, fieldKey: string): ReloadCell | undefined {
  const cell = batch.cells.find((other) => other.fieldKey === fieldKey);
  const mean = measuredMean(batch, fieldKey);
  // The mean goes into a copy, with raw emptied because nobody wrote that number down; the batch
  // keeps its own cell. A cell that isn't counted, or whose field has no mean, is returned as it
  // stands.
  return cell && isCounted(cell) && mean !== null ? { ...cell, raw: null, proposed: mean } : cell;
}

export const recalculateReloadBatchAggregate = (batch: ReloadRecordBatch): ReloadRecordBatch => ({
  ...batch,
  aggregate: aggregateOf(batch.template.fields, batch.pages),
});
