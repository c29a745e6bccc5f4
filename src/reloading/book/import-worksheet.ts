import type { LocalData } from '../../document/local-data';
import type { LoadProfile } from '../../records/record-types';
import { isSameContent } from '../../shared/same-content';
import { listOf, membersOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import { photoReference } from '../batch/artifact';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { isFilled } from '../batch/cell';
import { UNDATED } from '../batch/create-batch';
import { type LoadedWith, partsOf } from '../batch/loaded-with';
import { type RecipeThen, recipeThen } from '../batch/recipe-then';
import { otherRecipeNotice, recipeOf, type SeenRecipe } from '../batch/seen-recipe';
import { batchRows, findActiveBatch, findBatchRow, withRecordBatch } from '../batch/stored-batches';
import type { ReloadPhotoDraft } from '../photo/draft';
import {
  applyReloadWorksheetPhotoExtraction,
  countReplacedValues,
  type ImportOptions,
  withBlankSheetNumbered,
} from '../photo/import-reading';
import { photoDrafts, withDraftChanged } from '../photo/stored-drafts';
import type { ReloadWorksheetPhotoExtraction } from '../photo/worksheet-reading';
import { chargeColumn } from '../worksheet/charge-column';
import { isSameReloadWorksheet, type ReloadWorksheetTemplate } from '../worksheet/template';
import { batchName } from './card-texts';
import { type LoadOnSheet, otherLoadOnSheet, otherPowderOnSheet } from './load-on-sheet';
import { idOfPhotographed, newWorksheetBatch } from './new-batch';

export interface WorksheetImport {
  batch: ReloadRecordBatch;
  /** What a batch that is there is called by now, without what the sheet says. */
  name: string;
  /** In the rounds, as far as anybody has said. */
  recipe: SeenRecipe;
  /** What the record is to say of a new batch's rounds. One that is there keeps what it was loaded with. */
  rounds: LoadedWith | undefined;
  /** The sheet names it, and the recipe has another one. */
  otherPowder: string | undefined;
  isNew: boolean;
  /** What to ask first, where the load has become another recipe since the photo was taken. */
  otherRecipe: string;
  /** The same where the load had something else when the rounds were loaded. */
  ofDay: RecipeThen | undefined;
  /** It is a new one, and nobody has said yet when it was loaded. */
  isUndated: boolean;
  /** How many of the batch's values give way to the photo's. */
  replaced: number;
  /** What stood there as the batch's number before. */
  numberBefore: string | null;
  /** The same, when another one stands on the sheet. */
  otherNumber: string | null;
  /** The sheet seems to be another load's. */
  otherLoad: LoadOnSheet | null;
  /** The batch was written down before, and nothing on this sheet says that it is of the same one. */
  isUnsure: boolean;
  /** A batch that seems to have this very sheet, while the import would make another batch or page of it. */
  broughtIn: ReloadRecordBatch | undefined;
}

export const PHOTO_TAKEN = 'the photo was taken';

/** What a read worksheet makes of its batch; "other form" when that batch was recorded on another one. */
export function planWorksheetImport(
  document: LocalData,
  draft: ReloadPhotoDraft,
  load: LoadProfile,
  { recipe: said, loadedAt, ...options }: ImportOptions & { recipe?: SeenRecipe; loadedAt?: string } = {},
): WorksheetImport | 'other form' | null {
  const { worksheetTemplate, worksheetExtraction } = draft;
  if (!worksheetTemplate || !worksheetExtraction) return null;
  const stored = findActiveBatch(document, draft.targetBatchId);
  const row = stored && findBatchRow(document, stored.id);
  if (stored && !isSameReloadWorksheet(stored.template, worksheetTemplate)) return 'other form';

  const now = recipeOf(load);
  const recipe = row ? recipeOf(row) : (said ?? draft.recipe ?? now);
  // The load's charge is none of rounds that have their own on the sheet, and by now says nothing of another day's.
  const isOtherCharge =
    tellsCharge(worksheetExtraction, worksheetTemplate) || (loadedAt === UNDATED && !said);
  const loaded = isOtherCharge ? { ...recipe, powderChargeGrains: 0 } : recipe;
  const before = withBlankSheetNumbered(
    stored ?? newWorksheetBatch(load, loaded, worksheetTemplate, loadedAt, idOfPhotographed(document, draft)),
    worksheetExtraction.handwrittenPageNumber,
  );
  const after = withWordsBeside(
    applyReloadWorksheetPhotoExtraction(before, worksheetExtraction, options),
    draft,
    load,
  );
  const photo = photoReference(draft, 'Original reusable worksheet photo');
  const isLinked = before.artifactRefs.some(({ id }) => id === draft.id);
  const isAdded = !stored || after.pages.length > stored.pages.length;
  return {
    broughtIn: isAdded ? batchWithSheet(document, draft, load) : undefined,
    name: row ? batchName(row, document) : '',
    batch: isLinked ? after : { ...after, artifactRefs: [...after.artifactRefs, photo] },
    recipe,
    rounds: stored ? undefined : partsOf(recipe),
    otherPowder: otherPowderOnSheet(document, draft, recipe, load),
    isNew: !stored,
    otherRecipe: stored || said ? '' : otherRecipeNotice({ recipe, compared: recipe }, now, PHOTO_TAKEN),
    ofDay: stored || said ? undefined : recipeThen(loaded, load, loadedAt ?? ''),
    isUndated: !stored && loadedAt === undefined,
    replaced: countReplacedValues(before, after),
    otherLoad: otherLoadOnSheet(document, draft, load),
    isUnsure: !isContinuedBy(before, worksheetExtraction),
    numberBefore: before.handwrittenBatchNumber,
    otherNumber:
      before.handwrittenBatchNumber === after.handwrittenBatchNumber ? null : before.handwrittenBatchNumber,
  };
}

/** What is written beside the table stands on the box, too, and is looked for by that. */
function withWordsBeside(
  batch: ReloadRecordBatch,
  { unresolvedText }: ReloadPhotoDraft,
  { name }: LoadProfile,
): ReloadRecordBatch {
  const isKnown = [batch.notes, name].some((words) =>
    bareName(words).includes(bareName(unresolvedText ?? '')),
  );
  if (!unresolvedText || isKnown) return batch;
  return { ...batch, notes: [batch.notes, unresolvedText].filter(Boolean).join('\n') };
}

function tellsCharge({ rows }: ReloadWorksheetPhotoExtraction, { fields }: ReloadWorksheetTemplate): boolean {
  const column = chargeColumn(fields);
  return rows.some(({ cells }) =>
    cells.some(({ fieldKey, proposed }) => fieldKey === column?.key && proposed !== null),
  );
}

/** Fewer are alike on two sheets by chance. */
const FEWEST_VALUES = 6;

/** What was read on a sheet, place by place; null where that is too little to know the sheet by. */
const valuesRead = (extraction: unknown): unknown[] | null => {
  const rows = listOf(membersOf(extraction).rows).map((row) => listOf(membersOf(row).cells).map(membersOf));
  const values = rows.map((cells) => cells.map(({ proposed }) => proposed ?? null));
  return values.flat().filter((value) => value !== null).length >= FEWEST_VALUES ? values : null;
};

/** The batch that an earlier photo has brought the same values into, else one with a photographed sheet of the same number. */
function batchWithSheet(
  document: LocalData,
  { id, worksheetExtraction: sheet, worksheetTemplate: form }: ReloadPhotoDraft,
  load: LoadProfile,
): ReloadRecordBatch | undefined {
  const values = valuesRead(sheet);
  const isSameSheet = ({ finalValues, ...other }: ReloadPhotoDraft) =>
    other.id !== id && isSameContent(valuesRead(finalValues?.worksheetExtraction), values);
  const earlier = values ? photoDrafts(document).filter(isSameSheet) : [];
  for (const { targetBatchId } of earlier) {
    const batch = findActiveBatch(document, targetBatchId);
    if (batch && hasSheet(batch)) return batch;
  }
  const number = bareName(sheet?.handwrittenBatchNumber ?? '');
  const rows = number ? batchRows(document).filter(({ loadId }) => loadId === load.id) : [];
  return rows
    .flatMap((row) => findActiveBatch(document, row.id) ?? [])
    .filter(hasSheet)
    .find(
      ({ handwrittenBatchNumber, template, artifactRefs }) =>
        artifactRefs.some(({ kind }) => kind === 'photo') &&
        bareName(handwrittenBatchNumber ?? '') === number &&
        form &&
        isSameReloadWorksheet(template, form),
    );
}

const filledSheets = ({ pages }: ReloadRecordBatch) =>
  pages.filter(({ rows }) => rows.some((row) => row.cells.some(isFilled)));

/** Whether anything measured stands in it: a sheet may have been taken out again. */
const hasSheet = (batch: ReloadRecordBatch): boolean =>
  batch.template.layout === 'basic_summary' ? batch.cells.some(isFilled) : filledSheets(batch).length > 0;

/** Whether the sheet's own numbers place it in the batch, as far as that says anything yet. Another batch's number is no doubt. */
function isContinuedBy(batch: ReloadRecordBatch, sheet: ReloadWorksheetPhotoExtraction): boolean {
  const { template, handwrittenBatchNumber, lot, notes, intendedRoundCount } = batch;
  const isOneSheet = template.layout === 'basic_summary';
  const isBegun = hasSheet(batch);
  // Whoever typed a batch may have photographed the next one's sheet.
  if (!isBegun && !lot && !notes && intendedRoundCount === null) return true;
  if (sheet.handwrittenBatchNumber) return handwrittenBatchNumber !== null;
  // An unnumbered first sheet is as much "1" as the one that says so.
  const isTaken = filledSheets(batch).some(
    ({ handwrittenPageNumber, pageIndex }) =>
      !handwrittenPageNumber && String(pageIndex) === sheet.handwrittenPageNumber,
  );
  return isBegun && !isOneSheet && sheet.handwrittenPageNumber !== null && !isTaken;
}

/** The document with the import done: the draft's work is finished. */
export const withWorksheetImported = (
  document: LocalData,
  { id, worksheetExtraction }: ReloadPhotoDraft,
  { batch, rounds, numberBefore }: WorksheetImport,
): LocalData =>
  withDraftChanged(withRecordBatch(document, batch, rounds), id, () => ({
    status: 'committed',
    targetBatchId: batch.id,
    finalValues: { worksheetExtraction, batchNumberBefore: numberBefore },
  }));
