/*
 * Builds forms and batches for tests and finds single cells in them. `newBatch` starts from a full
 * set of defaults, with the form of `formOf`, and whatever the test gives is spread last and wins.
 */
import type { ReloadRecordBatch } from '../batch/batch-types';
import type { ReloadCell } from '../batch/cell';
import { createReloadRecordBatch, type NewReloadBatch } from '../batch/create-batch';
import { createReloadWorksheetTemplate, type ReloadWorksheetLayout } from '../worksheet/template';

const TIME = '2026-05-01T06:00:00.000Z';

/** A form with the fields "coal" (mm) and "remark" (a text). */
export const formOf = (layout: ReloadWorksheetLayout = 'individual_rounds') =>
  createReloadWorksheetTemplate({
    id: 'form',
    layout,
    builtInFieldKeys: ['coal'],
    customFields: [{ label: 'Remark', kind: 'text' }],
  });

export const newBatch = (given: Partial<NewReloadBatch> = {}): ReloadRecordBatch =>
  createReloadRecordBatch({
    id: 'reload-1',
    loadId: 'load-1',
    loadedAt: '2026-05-01',
    lot: 'Lot 1',
    intendedRoundCount: null,
    powderChargeGrains: null,
    notes: '',
    template: formOf(),
    createdAt: TIME,
    ...given,
  });

/** One value of a round, counted from 1. */
export const cellOfRound = ({ pages }: ReloadRecordBatch, round: number, fieldKey = 'coal'): ReloadCell => {
  // This counts on twelve rows to a page: round 14 is `pages[1]`, as 13 / 12 rounds down to 1, and
  // `rows[1]`, as 13 % 12 is 1. A round beyond the last page throws here.
  const row = pages[Math.floor((round - 1) / 12)]!.rows[(round - 1) % 12]!;
  return row.cells.find((cell) => cell.fieldKey === fieldKey)!;
};
