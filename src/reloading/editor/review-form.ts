import type { Question } from '../../core/asking';
import { heldLabel } from '../../records/charges/held-rounds';
import type { KnownCharge } from '../../records/charges/known-charge';
import { readNumber } from '../../shared/numbers';
import { textOf } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import type { ReloadRecordBatch } from '../batch/batch-types';
import type { ReloadCell, ReloadCellPatch, ReloadReview } from '../batch/cell';
import { UNDATED } from '../batch/create-batch';
import { updateReloadBatchCell, updateReloadRecordCell } from '../batch/update-cells';
import { powderIn } from '../worksheet/charge-column';
import type { ReloadWorksheetField } from '../worksheet/fields';
import { recordedTooMuch } from './charge-of-rounds';
import type { BatchEditorState } from './editor-state';
import { notesInput, withAddedAsked } from './entry-form';
import {
  asTyped,
  type BatchInput,
  batchReferenceInput,
  type CellPlace,
  cellAt,
  dateInput,
  isAnything,
  measurementDoubt,
  numberInput,
  numberReading,
  ofSomeInput,
  pageReferenceInput,
  placeKey,
  type ReferenceInputs,
  roundNumber,
  roundReferenceInput,
  type ValueInput,
} from './inputs';
import { LOT } from './lot-input';
import { batchChargeDoubt, countDoubt, roundDoubt, valueDoubt } from './value-doubts';

const handwritten = (input: BatchInput): BatchInput => ({ ...input, inCapitals: true });

const CHARGE = {
  ...numberInput('powderChargeGrains', 'BATCH POWDER CHARGE (GR)', {
    keyboard: 'decimal',
    doubt: batchChargeDoubt,
    powderGrains: (grains) => grains,
  }),
  fullName: 'Batch powder charge',
};

/** What was read or is known of the batch as a whole, from the top of the screen down. */
export const REVIEW_HEADER: readonly BatchInput[] = [
  handwritten(batchReferenceInput('Handwritten batch number')),
  handwritten(LOT),
  { ...handwritten(dateInput('Date loaded', UNDATED)), placeholder: 'Not known' },
  {
    ...withAddedAsked(
      numberInput('intendedRoundCount', 'NUMBER OF ROUNDS', { keyboard: 'digits', doubt: countDoubt }),
    ),
    fullName: 'Number of rounds',
  },
  CHARGE,
  ofSomeInput(CHARGE, 'CHARGE OF SOME ROUNDS (GR)'),
  notesInput('BATCH NOTES'),
];

export const REVIEW_REFERENCES: ReferenceInputs = {
  ofPage: (page) =>
    handwritten(pageReferenceInput(page, `Handwritten page number - sheet ${page.pageIndex}`)),
  ofRound: (row) => ({
    ...handwritten(roundReferenceInput(row, 'HANDWRITTEN ROUND NO.')),
    fullName: `Handwritten round number on sheet ${row.pageIndex} row ${row.rowIndex + 1}`,
    placeholder: '#',
  }),
};

export const patchCellAt = (
  batch: ReloadRecordBatch,
  place: CellPlace,
  fieldKey: string,
  patch: ReloadCellPatch,
): ReloadRecordBatch =>
  place
    ? updateReloadRecordCell(batch, { ...place, fieldKey }, patch)
    : updateReloadBatchCell(batch, fieldKey, patch);

/** The two inputs of a value under review: what stands on the sheet, and what to use. */
export function reviewValueInputs(
  field: ReloadWorksheetField,
  place: CellPlace,
): { raw: BatchInput; value: BatchInput } {
  const { key: fieldKey, label, kind, unit } = field;
  const round = place ? `, round ${roundNumber(place)}` : '';
  const key = placeKey(place, fieldKey);
  return {
    raw: {
      key: `${key} raw`,
      label: place ? 'RAW OCR / NOTE' : 'RAW NOTE',
      fullName: place ? `Raw source for ${label}${round}` : `Raw batch note for ${label}`,
      placeholder: place ? 'What the sheet says' : undefined,
      ...asTyped,
      load: (batch) => cellAt(batch, place, fieldKey)?.raw ?? '',
      enter: (batch, raw) => patchCellAt(batch, place, fieldKey, { raw }),
    },
    value: {
      key,
      label: 'VALUE TO USE',
      fullName: place ? `Value to use for ${label}${round}` : `Batch value for ${label}`,
      ...(kind === 'number'
        ? { ...numberReading(), unit: unit ?? undefined, keyboard: 'decimal', placeholder: 'Numeric value' }
        : { ...asTyped, placeholder: 'Text value' }),
      doubt: (value, batch) => valueDoubt(field, value, batch),
      powderGrains: (value) => powderIn(field, value),
      besideLoad: (value, known, batch) => roundDoubt(field, value, known, batch, place),
      wordsDoubt: measurementDoubt(field),
      isWords: isAnything(field),
      load: (batch) => textOf(cellAt(batch, place, fieldKey)?.proposed),
      enter: (batch, typed) =>
        patchCellAt(batch, place, fieldKey, { proposed: kind === 'number' ? readNumber(typed) : typed }),
      stoodBy: (batch) => patchCellAt(batch, place, fieldKey, { review: place ? 'corrected' : 'manual' }),
    },
  };
}

/**
 * Whoever rejects a charge that is too much takes its warning away, and only they know whether it is in these rounds. Who has said that it was
 * misread isn't asked of the same number again.
 */
export function misreadQuestion(
  field: ReloadWorksheetField,
  { proposed, review }: ReloadCell,
  { pages }: ReloadRecordBatch,
  known: KnownCharge,
): (Question & { holds: string }) | undefined {
  const grains = powderIn(field, proposed) ?? 0;
  const tooMuch = grains > 0 && review !== 'rejected' ? recordedTooMuch(grains, known) : '';
  const isAnswered = pages
    .flatMap(({ rows }) => rows.flatMap(({ cells }) => cells))
    .some((cell) => cell.fieldKey === field.key && cell.review === 'rejected' && cell.proposed === proposed);
  return tooMuch && !isAnswered
    ? {
        title: 'Was it misread?',
        message: `${weighed(grains)} was read on the sheet of these rounds. ${tooMuch}`,
        confirm: 'IT WAS MISREAD',
        holds: heldLabel(weighed(grains), 'IT HOLDS'),
      }
    : undefined;
}

export const valueToUse: ValueInput = (field, place) => reviewValueInputs(field, place).value;

const BADGES: Readonly<Record<ReloadReview, string>> = {
  approved: 'Approved',
  corrected: 'Corrected',
  manual: 'Manual',
  not_required: 'No review needed',
  rejected: 'Rejected',
  unreviewed: 'Needs review',
};

export const reviewBadge = ({ review }: ReloadCell): string => BADGES[review];

export const confidenceText = ({ confidence }: ReloadCell): string =>
  confidence === null ? 'Manual' : `${Math.round(confidence * 100)}% confidence`;

/** A typed number that can't be read would be gone after saving, so it is named first. */
export const reviewProblems = ({ typed }: BatchEditorState): string[] =>
  [...typed.values()].flatMap(({ unreadable }) =>
    unreadable ? `${unreadable} must be a valid number.` : [],
  );
