import type { LocalData } from '../../document/local-data';
import { knownGrains, orNotKnown, readHeldGrains } from '../../records/charges/held-rounds';
import type { KnownCharge } from '../../records/charges/known-charge';
import { nameDoubt, notesDoubt } from '../../records/charges/words';
import type { Bullet } from '../../records/parts/bullet-names';
import { bulletOf } from '../../records/parts/surely-called';
import { readNumber } from '../../shared/numbers';
import { textOf } from '../../shared/stored-values';
import type { Doubt, RecordField } from '../../ui/form/fields';
import { AS_DATE } from '../../ui/form/typed-date';
import { readingNote, readTypedCount } from '../../ui/form/typed-number';
import type { ReloadRecordBatch, ReloadRoundRow, ReloadWorksheetPage } from '../batch/batch-types';
import { isFilled, type ReloadCell } from '../batch/cell';
import { UNDATED, withLoadedAt } from '../batch/create-batch';
import type { LoadedWith } from '../batch/loaded-with';
import { shotBeforeDoubt } from '../batch/shot-before';
import { readTextOrNull } from '../reading';
import type { ReloadWorksheetField } from '../worksheet/fields';
import { RELOAD_WORKSHEET_ROWS_PER_PAGE } from '../worksheet/template';

export interface BatchInput<Value = unknown> extends RecordField<ReloadRecordBatch, Value> {
  /** How much powder the value puts into a round, in grains: that is judged beside the batch's load. */
  powderGrains?(value: Value): number | null;
  /** Why the value looks like a slip beside the batch's load. */
  besideLoad?(value: Value, known: KnownCharge, batch: ReloadRecordBatch): Doubt | undefined;
  /** What there is to ask of the value beside the one that the record has. */
  besideStored?(value: Value, stored: ReloadRecordBatch, batch: ReloadRecordBatch): Doubt | undefined;
  /** The same beside what else the record tells of the batch. */
  besideRecord?(value: Value, batch: ReloadRecordBatch, document: LocalData): Doubt | undefined;
  /** Whoever loads or fires the rounds goes by what is written there. Of an input that doesn't say how, weights are read all the same. */
  wordsDoubt?: typeof nameDoubt;
  /** Anything may be written there, also a charge: what the rounds count as is told beside that. */
  isWords?: boolean;
  /** What the rounds hold, which the record says beside its sheet. */
  holds?(typed: string): LoadedWith;
  /** What becomes of the batch when the user says that a doubtful value is right. */
  stoodBy?(batch: ReloadRecordBatch): ReloadRecordBatch;
}

/** Where hardly anybody writes a charge, only a weight with its unit is taken for one. */
export const weightDoubt: typeof notesDoubt = (typed, known) =>
  notesDoubt(typed, { ...known, onlyWithUnit: true });

/** Any text will do. */
export const asTyped = { read: (typed: string): string => typed, isWords: true };

type TextMember = 'lot' | 'notes';
type NumberMember = 'intendedRoundCount' | 'powderChargeGrains';

export const textInput = (key: TextMember, label: string): BatchInput => ({
  ...asTyped,
  key,
  label,
  wordsDoubt: key === 'lot' ? nameDoubt : notesDoubt,
  load: (batch) => batch[key],
  enter: (batch, typed) => ({ ...batch, [key]: typed }),
});

/** `blank`: what an empty text says. */
export const dateInput = (label: string, blank = ''): BatchInput<string> => ({
  ...AS_DATE,
  key: 'loadedAt',
  label,
  load: ({ loadedAt }) => (loadedAt === UNDATED ? '' : loadedAt),
  enter: (batch, typed) => withLoadedAt(batch, AS_DATE.read(typed) || blank),
  besideRecord: (loadedAt, { id }, document) => shotBeforeDoubt(loadedAt, id, document),
});

/** Strict, as the worksheets are: "41 5" and "4e1" are no charges. An empty text is sound. */
export const numberReading = (sentence = 'Enter a valid number.', readTyped = readNumber) => ({
  note: readingNote,
  read(typed: string): number | null {
    const value = readTyped(typed);
    if (value === null && typed.trim()) throw new Error(sentence);
    return value;
  },
});

interface NumberRules {
  keyboard: 'decimal' | 'digits';
  /** What is told of a text that is no number, or none that may stand here. */
  sentence?: string;
  mayStand?(value: number): boolean;
  doubt?: BatchInput<number | null>['doubt'];
  powderGrains?: BatchInput<number | null>['powderGrains'];
}

export const numberInput = (
  key: NumberMember,
  label: string,
  { keyboard, sentence, mayStand, ...judged }: NumberRules,
): BatchInput<number | null> => {
  const isCount = keyboard === 'digits';
  const readTyped = isCount ? readTypedCount : readNumber;
  return {
    ...numberReading(sentence, readTyped),
    ...(isCount && { note: undefined }),
    key,
    label,
    keyboard,
    ...judged,
    problem: (value) => (value === null || !mayStand || mayStand(value) ? undefined : sentence),
    load: (batch) => textOf(batch[key]),
    enter: (batch, typed) => ({ ...batch, [key]: readTyped(typed) }),
  };
};

/** The powder that the batch's words name in place of its own: nobody types it unasked. */
export const POWDER_INSTEAD: BatchInput<string> = {
  ...asTyped,
  isWords: false,
  key: 'powder',
  label: 'Powder',
  load: () => '',
  enter: (batch) => batch,
  holds: (powder) => ({ powder }),
};

/** The same of a bullet: its weight belongs to it. */
export const bulletInstead = (bullet: Bullet) => ({
  into: [
    {
      field: { ...POWDER_INSTEAD, key: 'bullet', label: 'Bullet', holds: () => bulletOf(bullet) },
      text: bullet.bullet,
    },
  ],
});

/** What only some rounds hold, as the batch's words say: nobody types it unasked. */
export const ofSomeInput = (charge: BatchInput<number | null>, label: string): BatchInput<number | null> =>
  orNotKnown({
    ...charge,
    key: 'grainsOfSome',
    label,
    fullName: undefined,
    isOnlyAnswered: true,
    doubt: undefined,
    powderGrains: knownGrains,
    load: ({ grainsOfSome }) => textOf(grainsOfSome),
    enter: (batch, typed) => ({ ...batch, grainsOfSome: readHeldGrains(typed, () => readNumber(typed)) }),
  });

export const isWholeNumber = (typed: string): boolean => /^\s*\d+\s*$/.test(typed);
/** A whole number by itself is one of a batch, a page or a round. */
const referenceDoubt: typeof nameDoubt = (typed, known) =>
  isWholeNumber(typed) ? undefined : nameDoubt(typed, known);
const asReference = { ...asTyped, wordsDoubt: referenceDoubt };

export const batchReferenceInput = (label: string): BatchInput => ({
  ...asReference,
  key: 'handwrittenBatchNumber',
  label,
  load: ({ handwrittenBatchNumber }) => handwrittenBatchNumber ?? '',
  enter: (batch, typed) => ({ ...batch, handwrittenBatchNumber: readTextOrNull(typed) }),
});

export const pageReferenceInput = (
  { pageIndex }: Pick<ReloadWorksheetPage, 'pageIndex'>,
  label: string,
): BatchInput => ({
  ...asReference,
  key: `${pageIndex}. reference`,
  label,
  load: (batch) => batch.pages[pageIndex - 1]?.handwrittenPageNumber ?? '',
  enter: (batch, typed) =>
    withPage(batch, pageIndex, (page) => ({ ...page, handwrittenPageNumber: readTextOrNull(typed) })),
});

/** Several rounds have no one number: that is a value which belongs elsewhere. The first of them is asked about. */
function isFirstOfSeveral(batch: ReloadRecordBatch, typed: string, at: RoundPlace): boolean {
  const alike = batch.pages.flatMap(({ pageIndex, rows }) =>
    rows.flatMap(({ rowIndex, handwrittenRoundNumber: number }) =>
      number?.trim() === typed.trim() ? { pageIndex, rowIndex } : [],
    ),
  );
  const [first] = alike;
  return alike.length > 1 && first?.pageIndex === at.pageIndex && first.rowIndex === at.rowIndex;
}

export const roundReferenceInput = ({ pageIndex, rowIndex }: RoundPlace, label: string): BatchInput => ({
  ...asReference,
  key: `${pageIndex}.${rowIndex} reference`,
  label,
  besideLoad: (typed, known, batch) =>
    isWholeNumber(textOf(typed)) && isFirstOfSeveral(batch, textOf(typed), { pageIndex, rowIndex })
      ? nameDoubt(textOf(typed), known)
      : undefined,
  load: (batch) => rowAt(batch, pageIndex, rowIndex)?.handwrittenRoundNumber ?? '',
  enter: (batch, typed) =>
    withPage(batch, pageIndex, (page) => ({
      ...page,
      rows: page.rows.map((row) =>
        row.rowIndex === rowIndex ? { ...row, handwrittenRoundNumber: readTextOrNull(typed) } : row,
      ),
    })),
});

/** The owner's own measurement may be another name for the charge: "Last ten: 44 gr". */
export const measurementDoubt =
  (field: ReloadWorksheetField): typeof notesDoubt =>
  (typed, known) =>
    field.source === 'custom' && typed.trim()
      ? nameDoubt(measurementText(field, typed), known)
      : weightDoubt(typed, known);

/** Of a number with a unit, that tells whether it is a charge. */
export const isAnything = ({ kind, source, unit }: ReloadWorksheetField): boolean =>
  kind === 'text' || (source === 'custom' && !unit);

export const measurementText = ({ label, unit }: ReloadWorksheetField, value: unknown): string =>
  `${label}: ${textOf(value)} ${textOf(unit)}`;

/** How a form names its references: no step from value to value leads there. */
export interface ReferenceInputs {
  ofPage(page: Pick<ReloadWorksheetPage, 'pageIndex'>): BatchInput;
  ofRound(row: RoundPlace): BatchInput;
}

export const referenceInputs = (
  { pages }: ReloadRecordBatch,
  { ofPage, ofRound }: ReferenceInputs,
): BatchInput[] => pages.flatMap((page) => [ofPage(page), ...page.rows.map(ofRound)]);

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

/** What a round is called on the screen and on paper: counted through the whole batch, because each sheet may begin with 1. */
export const roundNumber = ({ pageIndex, rowIndex }: RoundPlace): number =>
  (pageIndex - 1) * RELOAD_WORKSHEET_ROWS_PER_PAGE + rowIndex + 1;

/** What somebody has written on the sheet in place of the number of a round or page; empty where it is the same. */
export function otherNumberOnSheet(number: number, written: string | null): string {
  const own = written?.trim() ?? '';
  return own === String(number) ? '' : own;
}

export const placeKey = (place: CellPlace, fieldKey: string): string =>
  place ? `${place.pageIndex}.${place.rowIndex} ${fieldKey}` : `batch ${fieldKey}`;

/** Whether both keys belong to the same measurement, each of a round. */
export function isOfOneColumn(one: string, other: string): boolean {
  const [column, ofOther] = [one, other].map((key) => key.match(/^\d+\.\d+ (.+)/)?.[1]);
  return column !== undefined && column === ofOther;
}

/** The round that an input's key belongs to. */
export function roundOfKey(batch: ReloadRecordBatch, key: string): ReloadRoundRow | undefined {
  const [, pageIndex, rowIndex] = /^(\d+)\.(\d+) /.exec(key) ?? [];
  return rowAt(batch, Number(pageIndex), Number(rowIndex));
}

/** Whether an input's key belongs to a value on this page. */
export const isOnPage = (key: string, pageIndex: number): boolean => key.startsWith(`${pageIndex}.`);

/** The page of the first round after the last one that says anything. */
export function pageInWork({ pages }: ReloadRecordBatch): number {
  const rows = pages.flatMap((page) => page.rows);
  const lastFilled = rows.findLastIndex(({ cells }) => cells.some(isFilled));
  return (rows[lastFilled + 1] ?? rows[lastFilled])?.pageIndex ?? 1;
}

export type ValueInput = (field: ReloadWorksheetField, place: CellPlace) => BatchInput;

/** The inputs of all values in the order in which they stand on the form. */
export function valueInputs({ template, pages }: ReloadRecordBatch, inputOf: ValueInput): BatchInput[] {
  const rows = template.layout === 'basic_summary' ? [null] : pages.flatMap((page) => page.rows);
  return rows.flatMap((row) => template.fields.map((field) => inputOf(field, row)));
}

/** What the rounds before this one have there. */
export const valuesBefore = (
  { pages }: ReloadRecordBatch,
  place: CellPlace,
  fieldKey: string,
): readonly unknown[] =>
  pages
    .flatMap(({ rows }) => rows)
    .filter((row) => place !== null && roundNumber(row) < roundNumber(place))
    .map(({ cells }) => cells.find((cell) => cell.fieldKey === fieldKey)?.proposed);

export function cellAt(batch: ReloadRecordBatch, place: CellPlace, fieldKey: string): ReloadCell | undefined {
  const cells = place ? rowAt(batch, place.pageIndex, place.rowIndex)?.cells : batch.cells;
  return cells?.find((cell) => cell.fieldKey === fieldKey);
}
