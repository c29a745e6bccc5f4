import { roomFor } from '../../records/charges/numbers/charge-words';
import { mayBeCharge } from '../../records/charges/numbers/written-values';
import { gramsInGrains } from '../../shared/units';
import type { DevelopmentRun } from '../model/records/run-types';
import { grainsOf } from '../model/values/quantity';
import { numericCell } from './point-matching';

// People call the column with their charges "grani", "dose" or "N150". Its numbers tell what it is: they run beside the plan's.

export interface UnnamedCharges {
  at: number;
  /** As such a cell would be written in words: "42.6 gr". */
  chargeIn(cells: readonly string[]): string;
}

/** One number that all rounds share may be anything, unless it has tenths. */
const areTelling = (cells: readonly string[]): boolean =>
  cells.some((cell) => /[.,]\d/.test(cell)) || new Set(cells).size > 1;

/** Among the columns that nothing else is read from; undefined where none is like that. */
export function unnamedChargesIn(
  { results }: Pick<DevelopmentRun, 'results'>,
  header: readonly string[],
  rows: readonly (readonly string[])[],
  isRead: (at: number) => boolean,
): UnnamedCharges | undefined {
  const planned = results.flatMap(({ testPointQuantity: of }) =>
    of?.semantic === 'powder_charge' ? grainsOf(of) : [],
  );
  const isBesidePlan = (grains: number) =>
    planned.some((charge) => grains < roomFor(charge) && charge < roomFor(grains));
  const units = { gr: (weight: number) => weight, g: gramsInGrains };
  for (const [at, head] of header.entries()) {
    const cells = isRead(at) ? [] : rows.flatMap((row) => (/\d/.test(row[at] ?? '') ? row[at]!.trim() : []));
    const numbers = cells.map(numericCell);
    if (cells.length === 0 || !areTelling(cells) || !cells.every((cell) => mayBeCharge(head, cell))) continue;
    for (const [unit, inGrains] of Object.entries(units)) {
      if (numbers.every((number) => number !== null && isBesidePlan(inGrains(number))))
        return { at, chargeIn: (row) => (row[at] ?? '').trim().replace(/^[\d.,]+$/, `$& ${unit}`) };
    }
  }
  return undefined;
}
