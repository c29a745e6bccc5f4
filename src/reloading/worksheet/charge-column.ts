import { isChargeHead } from '../../records/charges/numbers/charge-names';
import { weightsIn } from '../../records/charges/numbers/weights-in-words';
import { inGrains } from '../../shared/units';
import { POWDER_CHARGE_KEY } from '../batch/flat-values';
import type { ReloadWorksheetField } from './fields';

// Which column of a worksheet tells how much powder its rounds have: the app's own, or one that its owner calls so.

/** "Charge (gr)" has its unit in its name. */
const UNIT_IN_LABEL = /[\s,/([]+(\p{L}+)[\s.)\]]*$/u;

const headOf = ({ label, unit }: ReloadWorksheetField): string => (unit ? `${label} (${unit})` : label);

const isChargeColumn = (field: ReloadWorksheetField): boolean =>
  field.key === POWDER_CHARGE_KEY ||
  (field.source === 'custom' && field.kind === 'number' && isChargeHead(headOf(field)));

export const chargeColumn = (fields: readonly ReloadWorksheetField[]): ReloadWorksheetField | undefined =>
  fields.find(({ key }) => key === POWDER_CHARGE_KEY) ?? fields.find(isChargeColumn);

/** Of a weight in such a column. In the owner's own, "2.69 gr" or a mere 2.69 are grams: no rifle is loaded with so few grains. */
export function columnGrains(field: ReloadWorksheetField | undefined, value: number): number {
  if (field?.source !== 'custom') return inGrains(value, field?.unit || 'gr');
  const [, unit] = UNIT_IN_LABEL.exec(headOf(field)) ?? [];
  const readings = [`${value} ${unit}`, `${value} gr`].map(weightsIn).find(({ length }) => length > 0);
  // Of two readings, the last is the one that fits a case.
  return readings?.at(-1)?.grains ?? value;
}

/** How much powder a worksheet's value puts into a round, in grains; null where it measures something else. */
export const powderIn = (field: ReloadWorksheetField, value: unknown): number | null =>
  isChargeColumn(field) && typeof value === 'number' ? columnGrains(field, value) : null;
