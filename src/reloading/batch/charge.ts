import { roundTo } from '../../shared/numbers';
import { remembered } from '../../shared/remembered';
import { summaryOf } from '../../shared/summary';
import { inGrains } from '../../shared/units';
import { counted } from '../../shared/words';
import { readNumberOrNull } from '../reading';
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
  const charges = [...loadedCharges(batch), ...read, batch.powderChargeGrains ?? 0].filter(isLoaded);
  return summaryOf(charges)?.maximum ?? null;
});

/** How many were read from a photo and wait for somebody to look at them; empty where none does. */
export function unreviewedText(batch: ReloadRecordBatch): string {
  const { length } = Object.values(chargeCells(batch)).flat().filter(isUnreviewed);
  return length > 0 ? `${counted(length, 'charge')} not reviewed` : '';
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

/**
 * A batch whose own charge was corrected, with the copy that the app keeps among its values. One that says something else
 * was measured, and stays.
 */
export function withChargeCopied(
  batch: ReloadRecordBatch,
  before: ReloadRecordBatch | null,
): ReloadRecordBatch {
  const charge = before?.powderChargeGrains ?? null;
  const isCopy = ({ cells }: ReloadRecordBatch) =>
    cells.some(({ fieldKey, proposed }) => fieldKey === POWDER_CHARGE_KEY && proposed === charge);
  return charge !== null &&
    charge !== batch.powderChargeGrains &&
    FORMS_WITH_COPY.includes(batch.template.id) &&
    [before!, batch].every(isCopy)
    ? enterReloadBatchNumber(batch, POWDER_CHARGE_KEY, batch.powderChargeGrains)
    : batch;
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
function chargeInGrains({ template }: ReloadRecordBatch, charge: number): number {
  const unit = template.fields.find(({ key }) => key === POWDER_CHARGE_KEY)?.unit ?? 'gr';
  return roundTo(inGrains(charge, unit), 3);
}

const chargeCells = ({ cells, pages }: ReloadRecordBatch) => ({
  ofRounds: pages.flatMap(({ rows }) => rows.flatMap((row) => row.cells)).filter(isCharge),
  ofSheet: cells.filter(isCharge),
});

const isCharge = (cell: ReloadCell): boolean => cell.fieldKey === POWDER_CHARGE_KEY && isFilled(cell);

const isUnreviewed = ({ review }: ReloadCell): boolean => review === 'unreviewed';

const isLoaded = (charge: number): boolean => charge > 0;

const numbersIn = (cells: readonly ReloadCell[]): number[] =>
  cells.map(({ proposed }) => readNumberOrNull(proposed) ?? 0).filter(isLoaded);
