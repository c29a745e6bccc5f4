import { chargeNear } from '../../records/charge-words';
import { roundTo } from '../../shared/numbers';
import { remembered } from '../../shared/remembered';
import { summaryOf } from '../../shared/summary';
import { inGrains } from '../../shared/units';
import { counted } from '../../shared/words';
import { readNumberOrNull } from '../reading';
import type { ReloadWorksheetField } from '../worksheet/fields';
import { LEGACY_BATCH_TEMPLATE, QUICK_BATCH_TEMPLATE } from '../worksheet/own-templates';
import type { ReloadRecordBatch } from './batch-types';
import { isCounted, isFilled, type ReloadCell } from './cell';
import { POWDER_CHARGE_KEY } from './flat-values';
import { enterReloadBatchNumber } from './manual-entry';

/** The charge that was loaded, in grains: "41.5", or "41 to 42.5" when there are several; null while none is known. */
export function loadedChargeText(batch: ReloadRecordBatch): string | null {
  const charges = summaryOf(loadedCharges(batch));
  if (!charges) return null;
  const { minimum, maximum } = charges;
  return minimum === maximum ? `${minimum}` : `${minimum} to ${maximum}`;
}

/**
 * The greatest that stands anywhere in the batch, in grains: its own charge also where rounds were measured to have less, and what
 * was read from a photo that nobody has looked through yet. Null while it has none.
 */
export const greatestCharge = remembered((batch: ReloadRecordBatch): number | null => {
  const unreviewed = numbersIn(Object.values(chargeCells(batch)).flat().filter(isUnreviewed));
  const read = unreviewed.map((charge) => chargeInGrains(batch, charge));
  const ofBatch = isWeighedWhole(batch) ? 0 : (batch.powderChargeGrains ?? 0);
  const charges = [...loadedCharges(batch), ...read, ofBatch].filter(isLoaded);
  return summaryOf(charges)?.maximum ?? null;
});

/** Whether each of its rounds has a charge of its own: then the batch's says nothing of any. */
const isWeighedWhole = (batch: ReloadRecordBatch): boolean =>
  (batch.intendedRoundCount ?? 0) > 0 &&
  chargeCells(batch).ofRounds.filter(isCounted).length >= batch.intendedRoundCount!;

/** How many were read from a photo and wait for somebody to look at them; empty where none does. */
export function unreviewedText(batch: ReloadRecordBatch): string {
  const { length } = Object.values(chargeCells(batch)).flat().filter(isUnreviewed);
  return length > 0 ? `${counted(length, 'charge')} not reviewed` : '';
}

/** What is said of the rounds beside a charge for the whole batch that none of them has; empty where they agree. */
export function unlikeRounds(batch: ReloadRecordBatch): string {
  const loaded = loadedChargeText(batch);
  const own = roundTo(batch.powderChargeGrains ?? 0, 3);
  return own === 0 || loaded === null || loadedCharges(batch).includes(own)
    ? ''
    : `Measured: ${loaded} gr. Cards and reports say that, not the ${own} gr above.`;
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

/** Whether the form's two fields for the charge of the whole batch mean one: nobody has said that they differ. */
function hasOneCharge(batch: ReloadRecordBatch): boolean {
  const cell = chargeOfSheet(batch);
  if (!cell || batch.template.layout !== 'basic_summary') return false;
  return !isFilled(cell) || chargeInGrains(batch, Number(cell.proposed)) === batch.powderChargeGrains;
}

/** After one of the two was edited: the other follows, unless they differed when the editing began. */
export function withOneCharge(
  edited: ReloadRecordBatch,
  before: ReloadRecordBatch,
  opened: ReloadRecordBatch,
): ReloadRecordBatch {
  if (!hasOneCharge(opened)) return edited;
  const [cell, former] = [edited, before].map(chargeOfSheet);
  const { powderChargeGrains: charge } = edited;
  if (cell !== former) {
    const measured = readNumberOrNull(cell?.proposed);
    return measured === null ? edited : { ...edited, powderChargeGrains: chargeInGrains(edited, measured) };
  }
  const isCopied = charge !== null && charge !== before.powderChargeGrains && cell && isFilled(cell);
  return isCopied ? enterReloadBatchNumber(edited, POWDER_CHARGE_KEY, charge) : edited;
}

/**
 * A batch begins with its load's charge, so whatever was measured of its rounds or photographed says more. Of rounds that nobody
 * weighed, the batch's own charge tells. Where both were typed for the batch as a whole, nobody knows which is right, and both are
 * told.
 */
function loadedCharges(batch: ReloadRecordBatch): number[] {
  const { template, powderChargeGrains, intendedRoundCount } = batch;
  const { ofRounds, ofSheet } = chargeCells(batch);
  const own = [roundTo(powderChargeGrains ?? 0, 3)].filter(isLoaded);

  const measured = [ofRounds, ofSheet]
    .map((charges) => numbersIn(charges.filter(isCounted)).map((charge) => chargeInGrains(batch, charge)))
    .find(({ length }) => length > 0);
  const isTypedTwice =
    FORMS_WITH_COPY.includes(template.id) ||
    (ofRounds.length === 0 && ofSheet.some(({ review }) => review === 'manual'));
  const isRestUnweighed = ofRounds.length > 0 && ofRounds.length < (intendedRoundCount ?? 0);
  if (measured) return isTypedTwice || isRestUnweighed ? [...measured, ...own] : measured;
  return [...ofRounds, ...ofSheet].some(isUnreviewed) ? [] : own;
}

/** Of a value in the worksheet's own unit. */
const chargeInGrains = (batch: ReloadRecordBatch, charge: number): number =>
  roundTo(inGrains(charge, chargeField(batch)?.unit ?? 'gr'), 3);

const chargeCells = (batch: ReloadRecordBatch) => {
  const key = chargeField(batch)?.key ?? POWDER_CHARGE_KEY;
  const { ofRounds, ofSheet } = filledCells(batch);
  const isCharge = (cell: ReloadCell) => cell.fieldKey === key;
  return { ofRounds: ofRounds.filter(isCharge), ofSheet: ofSheet.filter(isCharge) };
};

const filledCells = ({ cells, pages }: ReloadRecordBatch) => ({
  ofRounds: pages.flatMap(({ rows }) => rows.flatMap((row) => row.cells)).filter(isFilled),
  ofSheet: cells.filter(isFilled),
});

/**
 * The measurement that tells the charge. A form without the app's own may have one of its owner's, which weighs about as much as
 * the batch was begun with.
 */
const chargeField = remembered((batch: ReloadRecordBatch): ReloadWorksheetField | undefined => {
  const { template, powderChargeGrains: ofBatch } = batch;
  const own = template.fields.find(({ key }) => key === POWDER_CHARGE_KEY);
  if (own || !ofBatch) return own;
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
