import { readNumber } from '../../shared/numbers';
import { textOf } from '../../shared/stored-values';
import type { ReloadRecordBatch, ReloadRoundRow, ReloadWorksheetPage } from '../batch/batch-types';
import { isFilled, type ReloadCell } from '../batch/cell';
import { withLoadedAt } from '../batch/create-batch';
import { readTextOrNull } from '../reading';

/** One input of a batch: what the batch says there, and what a typed text makes of the batch. */
export interface BatchInput {
  /** No other input of a batch has it. */
  key: string;
  label: string;
  /** What it is called away from its place, in a sentence or read aloud; else its label. */
  fullName?: string;
  keyboard?: 'decimal' | 'digits';
  /** The keyboard writes capitals, as most people do by hand. */
  inCapitals?: boolean;
  multiline?: boolean;
  /** What an empty one shows, where it isn't what its whole form does. */
  placeholder?: string;
  text(batch: ReloadRecordBatch): string;
  /** What is wrong with the text that stands there, to be told beneath it. */
  problem?(typed: string, batch: ReloadRecordBatch): string | undefined;
  enter(batch: ReloadRecordBatch, typed: string): ReloadRecordBatch;
}

type TextMember = 'lot' | 'notes';
type NumberMember = 'intendedRoundCount' | 'powderChargeGrains';

export const textInput = (key: TextMember, label: string): BatchInput => ({
  key,
  label,
  text: (batch) => batch[key],
  enter: (batch, typed) => ({ ...batch, [key]: typed }),
});

export const dateInput = (label: string): BatchInput => ({
  key: 'loadedAt',
  label,
  text: ({ loadedAt }) => loadedAt,
  enter: withLoadedAt,
});

/** A text that is no number, or none that may stand here; an empty one is sound. */
export const numberProblem =
  (sentence: string, mayStand = (_value: number) => true) =>
  (typed: string): string | undefined => {
    const value = readNumber(typed);
    return !typed.trim() || (value !== null && mayStand(value)) ? undefined : sentence;
  };

export const numberInput = (
  key: NumberMember,
  label: string,
  keyboard: 'decimal' | 'digits',
  problem: BatchInput['problem'] = numberProblem('Enter a valid number.'),
): BatchInput => ({
  key,
  label,
  keyboard,
  problem,
  text: (batch) => textOf(batch[key]),
  enter: (batch, typed) => ({ ...batch, [key]: readNumber(typed) }),
});

export const batchReferenceInput = (label: string): BatchInput => ({
  key: 'handwrittenBatchNumber',
  label,
  text: ({ handwrittenBatchNumber }) => handwrittenBatchNumber ?? '',
  enter: (batch, typed) => ({ ...batch, handwrittenBatchNumber: readTextOrNull(typed) }),
});

export const pageReferenceInput = (
  { pageIndex }: Pick<ReloadWorksheetPage, 'pageIndex'>,
  label: string,
): BatchInput => ({
  key: `page ${pageIndex}`,
  label,
  text: (batch) => batch.pages[pageIndex - 1]?.handwrittenPageNumber ?? '',
  enter: (batch, typed) =>
    withPage(batch, pageIndex, (page) => ({ ...page, handwrittenPageNumber: readTextOrNull(typed) })),
});

export const roundReferenceInput = ({ pageIndex, rowIndex }: RoundPlace, label: string): BatchInput => ({
  key: `round ${pageIndex}.${rowIndex}`,
  label,
  text: (batch) => rowAt(batch, pageIndex, rowIndex)?.handwrittenRoundNumber ?? '',
  enter: (batch, typed) =>
    withPage(batch, pageIndex, (page) => ({
      ...page,
      rows: page.rows.map((row) =>
        row.rowIndex === rowIndex ? { ...row, handwrittenRoundNumber: readTextOrNull(typed) } : row,
      ),
    })),
});

export const isRoundBlank = (batch: ReloadRecordBatch, { pageIndex, rowIndex }: RoundPlace): boolean =>
  !rowAt(batch, pageIndex, rowIndex)?.cells.some(isFilled);

const rowAt = ({ pages }: ReloadRecordBatch, pageIndex: number, rowIndex: number) =>
  pages[pageIndex - 1]?.rows[rowIndex];

const withPage = (
  batch: ReloadRecordBatch,
  pageIndex: number,
  change: (page: ReloadWorksheetPage) => ReloadWorksheetPage,
): ReloadRecordBatch => ({
  ...batch,
  pages: batch.pages.map((page) => (page.pageIndex === pageIndex ? change(page) : page)),
});

/** Where a cell is: in a round, or among the values of the whole batch. */
export type RoundPlace = Pick<ReloadRoundRow, 'pageIndex' | 'rowIndex'>;
export type CellPlace = RoundPlace | null;

export const placeKey = (place: CellPlace, fieldKey: string): string =>
  place ? `${place.pageIndex}.${place.rowIndex} ${fieldKey}` : `batch ${fieldKey}`;

/** The keys of all values in the order in which they stand on the form. */
export function valueKeys({ template, pages }: ReloadRecordBatch): string[] {
  const rows = template.layout === 'basic_summary' ? [null] : pages.flatMap((page) => page.rows);
  return rows.flatMap((row) => template.fields.map(({ key }) => placeKey(row, key)));
}

export function cellAt(batch: ReloadRecordBatch, place: CellPlace, fieldKey: string): ReloadCell | undefined {
  const cells = place ? rowAt(batch, place.pageIndex, place.rowIndex)?.cells : batch.cells;
  return cells?.find((cell) => cell.fieldKey === fieldKey);
}
