import { textOf } from '../../shared/stored-values';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { isLowConfidence, type ReloadCell, type ReloadValue } from '../batch/cell';

export const proposedText = (proposed: ReloadValue): string =>
  typeof proposed === 'number' && !Number.isFinite(proposed) ? '' : textOf(proposed);

/** "-" stands for whatever isn't known. */
export const orDash = (value: unknown): string => textOf(value).trim() || '-';

export const shownValue = (cell: ReloadCell | undefined): string =>
  (cell && proposedText(cell.proposed)) || orDash(cell?.raw);

const DATE = /^(\d{4}-\d\d-\d\d)(?:[T\s](\d\d:\d\d))?/;

/** The date of a stored time, with its hour and minute; any other text as it is. */
export function shortDate(stored: string | undefined): string {
  const [, date, time] = DATE.exec((stored ?? '').trim()) ?? [];
  if (!date) return orDash(stored);
  return time ? `${date} ${time}` : date;
}

export const isPopulated = ({ raw, proposed }: ReloadCell): boolean => Boolean(raw || proposedText(proposed));

export interface BatchReviewSummary {
  unreviewed: number;
  rejected: number;
  lowConfidence: number;
  /** Cells that hold anything; only these are counted. */
  populated: number;
}

export function reviewSummary({ cells, pages }: ReloadRecordBatch): BatchReviewSummary {
  const rows = pages.flatMap((page) => page.rows);
  const populated = [...cells, ...rows.flatMap((row) => row.cells)].filter(isPopulated);
  const count = (matches: (cell: ReloadCell) => boolean) => populated.filter(matches).length;
  return {
    unreviewed: count(({ review }) => review === 'unreviewed'),
    rejected: count(({ review }) => review === 'rejected'),
    lowConfidence: count(isLowConfidence),
    populated: populated.length,
  };
}
