import { textOf } from '../../shared/stored-values';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { isLowConfidence, type ReloadCell, type ReloadValue } from '../batch/cell';

export const proposedText = (proposed: ReloadValue): string =>
  typeof proposed === 'number' && !Number.isFinite(proposed) ? '' : textOf(proposed);

/** "-" stands for whatever isn't known. */
export const orDash = (value: unknown): string => textOf(value).trim() || '-';

export const shownValue = (cell: ReloadCell | undefined): string =>
  (cell && proposedText(cell.proposed)) || orDash(cell?.raw);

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
