import { knownGrains } from '../../records/charges/held-rounds';
import { chargeNear, isSameCharge } from '../../records/charges/numbers/charge-words';
import type { Driven } from '../../records/rounds/former-recipes';
import { roundTo } from '../../shared/numbers';
import { remembered } from '../../shared/remembered';
import { summaryOf } from '../../shared/summary';
import { counted } from '../../shared/words';
import { readNumberOrNull } from '../reading';
import { chargeColumn, columnGrains } from '../worksheet/charge-column';
import type { ReloadWorksheetField } from '../worksheet/fields';
import { LEGACY_BATCH_TEMPLATE, QUICK_BATCH_TEMPLATE } from '../worksheet/own-templates';
import type { ReloadBatchRow } from './batch-row';
import type { ReloadRecordBatch, ReloadRoundRow } from './batch-types';
import { isCounted, isFilled, type ReloadCell } from './cell';
import { POWDER_CHARGE_KEY } from './flat-values';
import { enterReloadBatchNumber } from './manual-entry';
import { recordBatchOf } from './stored-batches';

/**
 * The charge that was loaded, in grains: "41.5", or "41 to 42.5" when rounds have several; null while none is known. Where a sheet and
 * its batch tell two for all rounds, or the sheet's wasn't reviewed yet, nobody knows which is right: each is told with where it stands.
 */
export function loadedChargeText(batch: ReloadRecordBatch): string | null {
  const { measured, ofBatch, ofSome } = loadedCharges(batch);
  const charges = summaryOf([...measured, ...ofBatch, ...ofSome]);
  if (!charges) return null;
  const { minimum, maximum } = charges;
  const { ofRounds, ofSheet } = chargeCells(batch);
  const isAgreed = minimum === maximum && !ofSheet.some(isUnreviewed);
  if (isAgreed || ofRounds.length > 0 || ofSome.length > 0)
    return [...new Set([minimum, maximum])].join(' to ');
  return [
    ...measured.map((charge) => `measured ${charge}`),
    ...ofBatch.map((charge) => `batch charge ${charge}`),
  ].join(', ');
}

/** What all rounds were meant to have, in grains, where that is lost in the range that they were measured to have; null anywhere else. */
export function chargeWithinRange(batch: ReloadRecordBatch): number | null {
  const { ofRounds } = chargeCells(batch);
  const isRange = new Set(Object.values(loadedCharges(batch)).flat()).size > 1;
  const own = roundTo(batch.powderChargeGrains ?? 0, 3);
  return ofRounds.length > 0 && isRange && isLoaded(own) && !unlikeRounds(batch) ? own : null;
}

/**
 * A stored batch with the charges that are in its rounds: its own may only be what its load had when it was begun. What was read on their sheet
 * tells more of them than that, too, before anybody has reviewed it. Beside the clicks, those of years are asked for after each change of a load.
 */
export const asLoaded = remembered((row: ReloadBatchRow): ReloadBatchRow & Pick<Driven, 'upToGrains'> => {
  const batch = recordBatchOf(row);
  const charges =
    batch && (summaryOf(Object.values(loadedCharges(batch)).flat()) ?? summaryOf(unreviewedCharges(batch)));
  const least = charges?.minimum ?? row.powderChargeGrains;
  const most = batch ? (greatestCharge(batch) ?? 0) : knownGrains(row.grainsOfSome);
  return charges || most > least
    ? { ...row, powderChargeGrains: least, ...(most > least && { upToGrains: most }) }
    : row;
});

/**
 * The greatest that stands anywhere in the batch, in grains: its own charge also where rounds were measured to have less, and what
 * was read from a photo that nobody has looked through yet. Null while it has none.
 */
export const greatestCharge = remembered((batch: ReloadRecordBatch): number | null => {
  const ofBatch = isWeighedWhole(batch) ? 0 : roundTo(batch.powderChargeGrains ?? 0, 3);
  const { measured, ofSome } = loadedCharges(batch);
  const charges = [...measured, ...ofSome, ...unreviewedCharges(batch), ofBatch].filter(isLoaded);
  return summaryOf(charges)?.maximum ?? null;
});

/** What only some rounds hold says nothing of the others. */
export const withoutSome = <Rounds extends Pick<ReloadRecordBatch, 'grainsOfSome'>>(
  rounds: Rounds,
): Rounds => (rounds.grainsOfSome ? { ...rounds, grainsOfSome: undefined } : rounds);

/** What one of its rounds has, in grains, where that was weighed. */
export function chargeOfRound(
  batch: ReloadRecordBatch,
  { cells }: Pick<ReloadRoundRow, 'cells'>,
): number | undefined {
  const key = chargeField(batch)?.key ?? POWDER_CHARGE_KEY;
  const [charge] = numbersIn(cells.filter((cell) => cell.fieldKey === key && isCounted(cell)));
  return charge && chargeInGrains(batch, charge);
}

/** Whether each of its rounds has a charge of its own: then the batch's says nothing of any. */
const isWeighedWhole = (batch: ReloadRecordBatch): boolean =>
  (batch.intendedRoundCount ?? 0) > 0 &&
  chargeCells(batch).ofRounds.filter(isCounted).length >= batch.intendedRoundCount!;

/** What all rounds of a batch are said to have, in grains; null where some were weighed, or two charges are told. */
export function chargeOfAll(batch: ReloadRecordBatch): number | null {
  const { ofRounds, ofSheet } = chargeCells(batch);
  const isWeighed = ofSheet.some((cell) => cell.fieldKey !== POWDER_CHARGE_KEY || isUnreviewed(cell));
  const { ofSome, ...told } = loadedCharges(batch);
  const [charge = null, ...others] = new Set(Object.values(told).flat());
  others.push(...ofSome.filter((each) => each !== charge));
  return ofRounds.length > 0 || isWeighed || others.length > 0 ? null : charge;
}

/** How many were read from a photo and wait for somebody to look at them; empty where none does. */
export function unreviewedText(batch: ReloadRecordBatch): string {
  const { length } = Object.values(chargeCells(batch)).flat().filter(isUnreviewed);
  return length > 0 ? `${counted(length, 'charge')} not reviewed` : '';
}

/** What is said of the rounds beside a charge for the whole batch that none of them has; empty where they agree. */
export function unlikeRounds(batch: ReloadRecordBatch): string {
  const { measured, ofBatch } = loadedCharges(batch);
  const own = roundTo(batch.powderChargeGrains ?? 0, 3);
  return own === 0 ||
    measured.length === 0 ||
    [...measured, ...ofBatch].some((charge) => isSameCharge(charge, own))
    ? ''
    : `Measured: ${loadedChargeText(batch)} gr. Cards and reports say that, not the ${own} gr above.`;
}

/** These forms keep the batch's own charge among their values as well, and either may have been corrected since. */
const FORMS_WITH_COPY = [LEGACY_BATCH_TEMPLATE.id, QUICK_BATCH_TEMPLATE.id];

/** Whether that copy says another charge than the batch does. */
export const isOtherThanBatch = (batch: ReloadRecordBatch, fieldKey: string, value: unknown): boolean =>
  fieldKey === POWDER_CHARGE_KEY &&
  FORMS_WITH_COPY.includes(batch.template.id) &&
  typeof value === 'number' &&
  isLoaded(batch.powderChargeGrains ?? 0) &&
  roundTo(value, 3) !== roundTo(batch.powderChargeGrains!, 3);

const chargeOfSheet = ({ cells }: ReloadRecordBatch) =>
  cells.find(({ fieldKey }) => fieldKey === POWDER_CHARGE_KEY);

/** Whether a form's two fields for the charge of the whole batch mean one. Until a batch is saved, its own is only its load's. */
function hasOneCharge(batch: ReloadRecordBatch, isBegun: boolean): boolean {
  const cell = chargeOfSheet(batch);
  if (!cell || batch.template.layout !== 'basic_summary') return false;
  return isFilled(cell) ? chargeInGrains(batch, Number(cell.proposed)) === batch.powderChargeGrains : isBegun;
}

/** After one of the two was edited: the other follows, unless they were two when the editing began. */
export function withOneCharge(
  edited: ReloadRecordBatch,
  before: ReloadRecordBatch,
  { opened, isBegun }: { opened: ReloadRecordBatch; isBegun: boolean },
): ReloadRecordBatch {
  if (!hasOneCharge(opened, isBegun)) return edited;
  const [cell, former] = [edited, before].map(chargeOfSheet);
  const { powderChargeGrains: charge } = edited;
  if (cell !== former) {
    const measured = readNumberOrNull(cell?.proposed);
    // Deleted digit by digit, 41.5 was 4 at last.
    const own = measured === null ? opened.powderChargeGrains : chargeInGrains(edited, measured);
    return { ...edited, powderChargeGrains: own };
  }
  const isCopied = charge !== null && charge !== before.powderChargeGrains && cell && isFilled(cell);
  if (!isCopied) return edited;
  // Typed back, it stands as it was written.
  return charge === opened.powderChargeGrains
    ? { ...edited, cells: edited.cells.map((each) => (each === cell ? chargeOfSheet(opened)! : each)) }
    : enterReloadBatchNumber(edited, POWDER_CHARGE_KEY, charge);
}

/**
 * Of rounds that were weighed, their own charges tell, and the batch's of the others. A sheet's single charge leaves the batch's
 * standing: it may be misread, as the batch's may only be its load's.
 */
function loadedCharges(batch: ReloadRecordBatch): Record<'measured' | 'ofBatch' | 'ofSome', number[]> {
  const { ofRounds, ofSheet } = chargeCells(batch);
  const hasRounds = ofRounds.length > 0;
  const measured = numbersIn((hasRounds ? ofRounds : ofSheet).filter(isCounted));
  const isToldByRounds =
    hasRounds && (measured.length === 0 || ofRounds.length >= (batch.intendedRoundCount ?? 0));
  return {
    measured: measured.map((charge) => chargeInGrains(batch, charge)),
    ofBatch: isToldByRounds ? [] : [roundTo(batch.powderChargeGrains ?? 0, 3)].filter(isLoaded),
    ofSome: [roundTo(knownGrains(batch.grainsOfSome), 3)].filter(isLoaded),
  };
}

/** What was read from a photo, in grains, and waits for somebody to look at it. */
const unreviewedCharges = (batch: ReloadRecordBatch): number[] =>
  numbersIn(Object.values(chargeCells(batch)).flat().filter(isUnreviewed))
    .map((charge) => chargeInGrains(batch, charge))
    .filter(isLoaded);

/** Of a value in the worksheet's own unit. */
const chargeInGrains = (batch: ReloadRecordBatch, charge: number): number =>
  roundTo(columnGrains(chargeField(batch), charge), 3);

/** Each value of a long sheet is judged beside them. */
const chargeCells = remembered((batch: ReloadRecordBatch) => {
  const key = chargeField(batch)?.key ?? POWDER_CHARGE_KEY;
  const { ofRounds, ofSheet } = filledCells(batch);
  const isCharge = ({ fieldKey, review }: ReloadCell) => fieldKey === key && review !== 'rejected';
  return { ofRounds: ofRounds.filter(isCharge), ofSheet: ofSheet.filter(isCharge) };
});

const filledCells = ({ cells, pages }: ReloadRecordBatch) => ({
  ofRounds: pages.flatMap(({ rows }) => rows.flatMap((row) => row.cells)).filter(isFilled),
  ofSheet: cells.filter(isFilled),
});

/** The measurement that tells the charge. Where none is called so, the owner's own may weigh as much as the batch was begun with. */
const chargeField = remembered((batch: ReloadRecordBatch): ReloadWorksheetField | undefined => {
  const { template, powderChargeGrains: ofBatch } = batch;
  const named = chargeColumn(template.fields);
  if (named || !ofBatch) return named;
  const { ofRounds, ofSheet } = filledCells(batch);
  const cells = [...ofRounds, ...ofSheet];
  return template.fields.find(({ key, kind, unit, source }) => {
    const weights = cells
      .filter(({ fieldKey }) => fieldKey === key)
      .map(({ proposed }) => `${proposed} ${unit}`);
    const isCharge = (weight: string) => chargeNear(weight, ofBatch, { onlyWithUnit: true }) !== undefined;
    return source === 'custom' && kind === 'number' && weights.length > 0 && weights.every(isCharge);
  });
});

const isUnreviewed = ({ review }: ReloadCell): boolean => review === 'unreviewed';

const isLoaded = (charge: number): boolean => charge > 0;

const numbersIn = (cells: readonly ReloadCell[]): number[] =>
  cells.map(({ proposed }) => readNumberOrNull(proposed) ?? 0).filter(isLoaded);
