/*
 * Builds the inputs through which a batch and its rounds are edited, and tells what keeps the
 * batch from being saved. Each input loads its text from the batch, reads what is typed, and
 * enters it by returning a batch rather than changing the one it got. Questions about doubtful
 * values hang on the same inputs, while hard errors come from `problem`, or from the warnings that
 * a cell carries. entryProblems gathers those errors for the batch as a whole.
 */
import { PUBLISHED_MAXIMUM } from '../../records/charges/published/entered-maximum';
import { readNumber } from '../../shared/numbers';
import { readingNote } from '../../ui/form/typed-number';
import type { ReloadRecordBatch, ReloadWorksheetPage } from '../batch/batch-types';
import type { ReloadCell } from '../batch/cell';
import { greatestCharge } from '../batch/charge';
import {
  manualReloadCellText,
  setManualReloadBatchValue,
  setManualReloadRoundValue,
} from '../batch/manual-entry';
import { powderIn } from '../worksheet/charge-column';
import { labelWithUnit, type ReloadWorksheetField } from '../worksheet/fields';
import { RELOAD_WORKSHEET_ROWS_PER_PAGE } from '../worksheet/template';
import { addedRoundsDoubt } from './added-rounds';
import { type BatchEditorState, inputProblem } from './editor-state';
import {
  type BatchInput,
  batchReferenceInput,
  type CellPlace,
  cellAt,
  dateInput,
  isAnything,
  measurementDoubt,
  numberInput,
  ofSomeInput,
  POWDER_INSTEAD,
  pageReferenceInput,
  placeKey,
  type ReferenceInputs,
  roundNumber,
  roundReferenceInput,
  textInput,
} from './inputs';
import { LOT } from './lot-input';
import { batchChargeDoubt, copyDoubt, countDoubt, roundDoubt, valueDoubt } from './value-doubts';

const DATE = dateInput('Date loaded');
/** Whoever has said meanwhile what some of them hold isn't asked about the added ones, nor who types the next batch over this one. */
export const withAddedAsked = (count: BatchInput<number | null>): BatchInput<number | null> => ({
  ...count,
  // A charge of some that was emptied doesn't count as said: with 44 stored and nothing there now,
  // the question still comes, as long as the lot is the same. CHARGES is declared further down, so
  // this may only be called once the module has been loaded.
  besideStored: (rounds, stored, { grainsOfSome, lot }) =>
    (grainsOfSome && grainsOfSome !== stored.grainsOfSome) || lot !== stored.lot
      ? undefined
      : addedRoundsDoubt(rounds, stored.intendedRoundCount, greatestCharge(stored) ?? 0, CHARGES),
});

const QUANTITY = withAddedAsked(
  numberInput('intendedRoundCount', 'Quantity / intended rounds', {
    keyboard: 'digits',
    sentence: 'Enter a whole number.',
    // An empty field never gets here, as numberInput lets null pass: 0 is sound, while -1 and 2.5
    // get the sentence above.
    mayStand: (value) => value >= 0 && Number.isInteger(value),
    doubt: countDoubt,
  }),
);
const CHARGE = numberInput('powderChargeGrains', 'Batch powder charge (gr)', {
  keyboard: 'decimal',
  sentence: 'Enter a number that isn’t negative.',
  mayStand: (value) => value >= 0,
  doubt: batchChargeDoubt,
  // What is typed here is in grains already. The input for some rounds is spread from this one,
  // but puts knownGrains in its place, since it can also say that nobody knows.
  powderGrains: (grains) => grains,
});

/** Where it is entered what the whole batch holds, or some of its rounds. */
const OF_SOME = ofSomeInput(CHARGE, 'Charge of some rounds (gr)');
/**
 * `ofSome` and `unknown` are one input, because both answers are stored in `grainsOfSome`: as a
 * number, or as the word that nobody knows.
 */
export const CHARGES = {
  ...{ charge: CHARGE, ofSome: OF_SOME, powder: POWDER_INSTEAD, unknown: OF_SOME },
  maximum: PUBLISHED_MAXIMUM,
};

export const notesInput = (label: string): BatchInput => ({
  ...textInput('notes', label),
  multiline: true,
});

/** What is typed for the batch as a whole, from the top of the screen down. */
export const ENTRY_HEADER: readonly BatchInput[] = [
  LOT,
  DATE,
  QUANTITY,
  CHARGE,
  CHARGES.ofSome,
  { ...batchReferenceInput('Batch reference (optional)'), hint: 'The BATCH NO. of a printed form.' },
  notesInput('Batch notes'),
];

export const ENTRY_REFERENCES: ReferenceInputs = {
  // Only the page has its number in the label; rounds all share one label and are told apart by
  // their keys.
  ofPage: (page) => pageReferenceInput(page, `Page ${page.pageIndex} reference (optional)`),
  ofRound: (row) => roundReferenceInput(row, 'Round reference (optional)'),
};

/** A measurement of a round, or of the whole batch. */
export const entryValueInput = (field: ReloadWorksheetField, place: CellPlace): BatchInput => ({
  key: placeKey(place, field.key),
  label: labelWithUnit(field),
  unit: field.unit ?? undefined,
  keyboard: field.kind === 'number' ? 'decimal' : undefined,
  note: field.kind === 'number' ? readingNote : undefined,
  // Unlike numberInput, this doesn't throw at a text that is no number. The text is entered all
  // the same, and its cell carries the warning.
  read: (typed) => (field.kind === 'number' ? readNumber(typed) : typed),
  load: (batch) => manualReloadCellText(cellAt(batch, place, field.key)),
  // The value is ignored here: the warnings are those of the cell in the batch, so what was typed
  // has to be entered before this can judge it. No cell, or one without warnings, gives undefined.
  problem: (_value, batch) => cellAt(batch, place, field.key)?.warnings.join(' ') || undefined,
  // copyDoubt is asked only of a value for the whole batch, and only when the value itself raised
  // no doubt.
  doubt: (value, batch) =>
    valueDoubt(field, value, batch) ?? (place ? undefined : copyDoubt(field.key, value, batch)),
  powderGrains: (value) => powderIn(field, value),
  besideLoad: (value, known, batch) => roundDoubt(field, value, known, batch, place),
  wordsDoubt: measurementDoubt(field),
  isWords: isAnything(field),
  // Beneath each of fifty rounds, nobody would read it.
  isNote: field.kind === 'text' && !place,
  enter: (batch, typed) =>
    place
      ? setManualReloadRoundValue(batch, { ...place, fieldKey: field.key }, typed)
      : setManualReloadBatchValue(batch, field.key, typed),
});

/** The first and the last round of a page, counted through the whole batch. */
export function roundsOfPage({ pageIndex }: ReloadWorksheetPage): [first: number, last: number] {
  // Must agree with roundNumber: if a page had 50 rows, page 2 would give 51 and 100, and its row
  // 0 is round 51. It goes by the rows of a page, not by how many rounds were intended.
  const last = pageIndex * RELOAD_WORKSHEET_ROWS_PER_PAGE;
  return [last - RELOAD_WORKSHEET_ROWS_PER_PAGE + 1, last];
}

/**
 * An empty list means that nothing was found, and the messages keep the order of the checks.
 * Quantity and charge share one check, so two wrong fields give one message.
 */
export function entryProblems(state: BatchEditorState): string[] {
  const unreadable = firstUnreadable(state.batch);
  const checks: [sound: boolean, problem: string][] = [
    [state.batch.loadedAt !== '', 'Enter the date on which you loaded the batch.'],
    [
      !inputProblem(state, QUANTITY) && !inputProblem(state, CHARGE),
      'Quantity must be a whole number and powder charge must be a valid non-negative number.',
    ],
    [!unreadable, `Enter a valid number in each highlighted field before saving this batch.\n${unreadable}`],
  ];
  return checks.filter(([sound]) => !sound).map(([, problem]) => problem);
}

/** Names a value that is no number: it may stand far away, on a page that is closed. */
function firstUnreadable({ template, cells, pages }: ReloadRecordBatch): string | undefined {
  const nameIn = (holder: readonly ReloadCell[], place = ''): string | undefined => {
    // Only a cell with the review state `manual` counts here; warnings in other cells don't hold
    // up the save.
    const cell = holder.find(({ review, warnings }) => review === 'manual' && warnings.length > 0);
    const field = cell && template.fields.find(({ key }) => key === cell.fieldKey);
    return field && `${place}${labelWithUnit(field)}: “${cell.raw}”`;
  };
  // Rounds come before the values of the whole batch, and the search ends at the first find, so
  // one message names one value even if several are wrong.
  for (const row of pages.flatMap(({ rows }) => rows)) {
    const name = nameIn(row.cells, `Round ${roundNumber(row)}, `);
    if (name) return name;
  }
  return nameIn(cells);
}
