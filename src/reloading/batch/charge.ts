import { roundTo } from '../../shared/numbers';
import { remembered } from '../../shared/remembered';
import { summaryOf } from '../../shared/summary';
import { inGrains } from '../../shared/units';
import { readNumberOrNull } from '../reading';
import { LEGACY_BATCH_TEMPLATE, QUICK_BATCH_TEMPLATE } from '../worksheet/own-templates';
import type { ReloadRecordBatch } from './batch-types';
import { isCounted, isFilled, type ReloadCell } from './cell';
import { POWDER_CHARGE_KEY } from './flat-values';

/** The charge that was loaded, in grains: "41.5", or "41 to 42.5" when there are several; null while none is known. */
export function loadedChargeText(batch: ReloadRecordBatch): string | null {
  const charges = summaryOf(loadedCharges(batch));
  if (!charges) return null;
  const { minimum, maximum } = charges;
  return minimum === maximum ? `${minimum}` : `${minimum} to ${maximum}`;
}

/**
 * The greatest that stands anywhere in the batch, in grains: its own charge also where rounds were measured to have less. Null
 * while it has none.
 */
export const greatestCharge = remembered((batch: ReloadRecordBatch): number | null => {
  const charges = [...loadedCharges(batch), batch.powderChargeGrains ?? 0].filter(isLoaded);
  return summaryOf(charges)?.maximum ?? null;
});

/** How many were read from a photo and wait for somebody to look at them. */
export const unreviewedCharges = (batch: ReloadRecordBatch): number =>
  Object.values(chargeCells(batch)).flat().filter(isUnreviewed).length;

/** These forms keep the batch's own charge among their values as well, and either may have been corrected since. */
const FORMS_WITH_COPY = [LEGACY_BATCH_TEMPLATE.id, QUICK_BATCH_TEMPLATE.id];

/**
 * A batch begins with its load's charge, so whatever was measured of its rounds or photographed says more. Where both were typed
 * for the batch as a whole, nobody knows which is right, and both are told.
 */
function loadedCharges(batch: ReloadRecordBatch): number[] {
  const { template, powderChargeGrains } = batch;
  const { ofRounds, ofSheet } = chargeCells(batch);
  const unit = template.fields.find(({ key }) => key === POWDER_CHARGE_KEY)?.unit ?? 'gr';
  const own = [roundTo(powderChargeGrains ?? 0, 3)].filter(isLoaded);

  const measured = [ofRounds, ofSheet]
    .map((charges) => countedNumbers(charges).map((charge) => roundTo(inGrains(charge, unit), 3)))
    .find(({ length }) => length > 0);
  const isTypedTwice =
    FORMS_WITH_COPY.includes(template.id) ||
    (ofRounds.length === 0 && ofSheet.some(({ review }) => review === 'manual'));
  if (measured) return isTypedTwice ? [...measured, ...own] : measured;
  return [...ofRounds, ...ofSheet].some(isUnreviewed) ? [] : own;
}

const chargeCells = ({ cells, pages }: ReloadRecordBatch) => ({
  ofRounds: pages.flatMap(({ rows }) => rows.flatMap((row) => row.cells)).filter(isCharge),
  ofSheet: cells.filter(isCharge),
});

const isCharge = (cell: ReloadCell): boolean => cell.fieldKey === POWDER_CHARGE_KEY && isFilled(cell);

const isUnreviewed = ({ review }: ReloadCell): boolean => review === 'unreviewed';

const isLoaded = (charge: number): boolean => charge > 0;

const countedNumbers = (cells: readonly ReloadCell[]): number[] =>
  cells
    .filter(isCounted)
    .map(({ proposed }) => readNumberOrNull(proposed) ?? 0)
    .filter(isLoaded);
