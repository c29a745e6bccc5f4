import { isSameContent } from '../../shared/same-content';
import { recalculateReloadBatchAggregate } from './aggregate';
import type { ReloadRecordBatch } from './batch-types';
import { emptyReloadCell, type ReloadCell } from './cell';
import { POWDER_CHARGE_KEY } from './flat-values';
import { hasImportedReloadEvidence, manualReloadCellText } from './manual-entry';

// Whoever finds a saved batch still on the screen may type the next one over it.

/**
 * Whether the saved batch would give way to what seems to be the next: its name was replaced, and so was anything else that it said; or nearly
 * all was but the name. One that came from a photo gets its values only now.
 */
export function isNextBatch(saved: ReloadRecordBatch, typed: ReloadRecordBatch): boolean {
  if (hasImportedReloadEvidence(saved)) return false;
  const isReplaced = (member: 'lot' | 'loadedAt' | 'intendedRoundCount' | 'powderChargeGrains' | 'notes') =>
    Boolean(saved[member] && typed[member]) && saved[member] !== typed[member];
  const isMeasuredAnew = () => {
    const now = measuredIn(typed);
    return [...measuredIn(saved)].some(([place, value]) => (now.get(place) ?? value) !== value);
  };
  const others = (['loadedAt', 'intendedRoundCount', 'powderChargeGrains', 'notes'] as const).filter(
    isReplaced,
  );
  const count = others.length + (isMeasuredAnew() ? 1 : 0);
  return count >= (isReplaced('lot') ? 1 : MOST_CORRECTED);
}

/** Nobody corrects so much of a batch at once: another one may have no name, or the same. */
const MOST_CORRECTED = 3;

/** Each value that stands in the batch or at one of its rounds, by its place. */
const measuredIn = ({ cells, pages }: ReloadRecordBatch): Map<string, string> =>
  new Map(
    [cells, ...pages.flatMap(({ rows }) => rows.map((row) => row.cells))].flatMap((holder, place) =>
      holder.flatMap((cell) => {
        const text = manualReloadCellText(cell);
        return text ? [[`${place} ${cell.fieldKey}`, text] as const] : [];
      }),
    ),
  );

/** What was typed, without what only stands there because it was measured and noted for the saved batch. */
export function withoutValuesOf(saved: ReloadRecordBatch, typed: ReloadRecordBatch): ReloadRecordBatch {
  const typedOf = (cells: readonly ReloadCell[], before: readonly ReloadCell[] = []) =>
    cells.map((cell, place) => (isSameContent(cell, before[place]) ? emptyReloadCell(cell.fieldKey) : cell));
  const ofBatch = typedOf(typed.cells, saved.cells);
  return recalculateReloadBatchAggregate({
    ...typed,
    notes: typed.notes === saved.notes ? '' : typed.notes,
    handwrittenBatchNumber:
      typed.handwrittenBatchNumber === saved.handwrittenBatchNumber ? null : typed.handwrittenBatchNumber,
    // All rounds have the charge that the batch says.
    cells: typed.cells.map((cell, place) => (cell.fieldKey === POWDER_CHARGE_KEY ? cell : ofBatch[place]!)),
    pages: typed.pages.map((page, pagePlace) => ({
      ...page,
      rows: page.rows.map((row, rowPlace) => ({
        ...row,
        cells: typedOf(row.cells, saved.pages[pagePlace]?.rows[rowPlace]?.cells),
      })),
    })),
  });
}
