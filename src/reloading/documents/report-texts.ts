/*
 * Turns the cells of a batch into the words and counts that a report prints. A value is shown with
 * the decimals it was written with where these are known, else as the proposal, else as the raw
 * reading, and at last as "-". The summary counts cells of the batch and of its rounds alike, by
 * how far they have been reviewed.
 */
import { textOf } from '../../shared/stored-values';
import type { ReloadRecordBatch } from '../batch/batch-types';
import {
  isFilled,
  isLowConfidence,
  isRead,
  type ReloadCell,
  type ReloadValue,
  writtenDecimals,
} from '../batch/cell';

/**
 * NaN and the infinities give an empty text, so that shownValue goes on to the raw reading instead
 * of printing them.
 */
export const proposedText = (proposed: ReloadValue): string =>
  typeof proposed === 'number' && !Number.isFinite(proposed) ? '' : textOf(proposed);

/** "-" stands for whatever isn't known. */
export const orDash = (value: unknown): string => textOf(value).trim() || '-';

export function shownValue(cell: ReloadCell | undefined): string {
  if (!cell) return '-';
  const decimals = writtenDecimals(cell);
  // With two written decimals a proposal of 71.2 is printed as 71.20. The || matters in the other
  // case: an empty proposal has to give way to the raw text.
  return decimals === null
    ? proposedText(cell.proposed) || orDash(cell.raw)
    : Number(cell.proposed).toFixed(decimals);
}

/** Once somebody has looked at a reading, it doesn't matter any more how sure its reader was. */
export const isDoubtful = (cell: ReloadCell): boolean =>
  cell.review === 'unreviewed' && isLowConfidence(cell);

export interface BatchReviewSummary {
  unreviewed: number;
  rejected: number;
  doubtful: number;
  /** Cells that hold anything. */
  populated: number;
}

/**
 * The counts overlap and don't add up to populated: a doubtful cell is an unreviewed one by
 * definition, so it's counted in both. Cells that isRead turns down are left out before anything
 * is counted.
 */
export function reviewSummary({ cells, pages }: ReloadRecordBatch): BatchReviewSummary {
  const rows = pages.flatMap((page) => page.rows);
  const read = [...cells, ...rows.flatMap((row) => row.cells)].filter(isRead);
  const count = (matches: (cell: ReloadCell) => boolean) => read.filter(matches).length;
  return {
    unreviewed: count(({ review }) => review === 'unreviewed'),
    rejected: count(({ review }) => review === 'rejected'),
    doubtful: count(isDoubtful),
    populated: count(isFilled),
  };
}
