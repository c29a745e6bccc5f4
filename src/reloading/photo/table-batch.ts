import { besideLoadDoubt } from '../../records/charges/charge-doubts';
import { type KnownCharge, NOTHING_KNOWN } from '../../records/charges/known-charge';
import { AS_DATE } from '../../ui/form/typed-date';
import { photoReference } from '../batch/artifact';
import { type ReloadBatchRow, storedBatchFromRecord } from '../batch/batch-row';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { appendIndividualRoundsPage, createReloadRecordBatch } from '../batch/create-batch';
import { reviewReloadRecordCell, updateReloadRecordCell } from '../batch/update-cells';
import { besideUsualDoubt, valueDoubt } from '../editor/value-doubts';
import { powderIn } from '../worksheet/charge-column';
import { PHOTO_TABLE_TEMPLATE } from '../worksheet/own-templates';
import { RELOAD_WORKSHEET_ROWS_PER_PAGE } from '../worksheet/template';
import type { CandidateField } from './candidate';
import type { ReloadPhotoDraft } from './draft';
import type { ReloadPhotoTableRow } from './table-rows';

/** Which of a photographed row's values each field of the batch takes. */
const VALUES: Readonly<Record<string, CandidateField>> = {
  powder_charge: 'powderChargeGrains',
  coal: 'coalMm',
  cbto: 'cbtoMm',
  case_length: 'caseLengthMm',
  shoulder_bump: 'shoulderBumpMm',
  neck_tension: 'neckTensionMm',
  anneal_cycle: 'annealCycle',
  notes: 'notes',
};

/** The stored batch that a corrected photo table makes: one round for each of its rows, on as many pages as it takes. */
export function batchOfPhotoTable(
  draft: ReloadPhotoDraft,
  rows: readonly ReloadPhotoTableRow[],
  { id, loadId, loadedAt, at }: { id: string; loadId: string; loadedAt: string; at: string },
  known = NOTHING_KNOWN,
): ReloadBatchRow {
  const [first] = rows;
  let batch = createReloadRecordBatch({
    id,
    loadId,
    loadedAt: AS_DATE.read(loadedAt),
    lot: first?.lot ?? '',
    intendedRoundCount: first?.rounds ?? rows.length,
    powderChargeGrains: first?.powderChargeGrains ?? null,
    notes: 'Imported from the legacy fixed-column photo table.',
    template: PHOTO_TABLE_TEMPLATE,
    artifactRefs: [photoReference(draft, 'Original legacy reloading-table photo')],
    createdAt: at,
  });
  rows.forEach((row, i) => {
    const pageIndex = Math.floor(i / RELOAD_WORKSHEET_ROWS_PER_PAGE) + 1;
    const rowIndex = i % RELOAD_WORKSHEET_ROWS_PER_PAGE;
    if (pageIndex > batch.pages.length) batch = appendIndividualRoundsPage(batch);
    for (const { key: fieldKey } of PHOTO_TABLE_TEMPLATE.fields) {
      const name = VALUES[fieldKey]!;
      const proposed = row[name];
      if (proposed === null || proposed === '') continue;
      batch = updateReloadRecordCell(
        batch,
        { pageIndex, rowIndex, fieldKey },
        { raw: String(proposed), proposed, confidence: draft.confidenceByField[name], review: 'corrected' },
      );
    }
  });
  const { schemaVersion, extractionJobId, confidenceByField, warnings, userEdits, serverMediaId } = draft;
  return {
    ...storedBatchFromRecord(withSlipsOpen(batch, known)),
    ...(serverMediaId && { photoMediaId: serverMediaId }),
    extractionProvenance: {
      schemaVersion,
      candidate: { rows, extractionJobId },
      confidenceByField,
      warnings,
      userEdits,
    },
  };
}

/** The review asks about what looks like a slip, and it counts only then. */
function withSlipsOpen(batch: ReloadRecordBatch, known: KnownCharge): ReloadRecordBatch {
  const { template, pages } = batch;
  const slips = pages
    .flatMap(({ rows }) => rows)
    .flatMap(({ pageIndex, rowIndex, cells }) =>
      template.fields
        .filter((field, i) => {
          const value = cells[i]?.proposed;
          const grains = powderIn(field, value);
          return (
            valueDoubt(field, value, batch) ??
            (grains ? besideLoadDoubt(grains, known) : besideUsualDoubt(field, value, known))
          );
        })
        .map(({ key: fieldKey }) => ({ pageIndex, rowIndex, fieldKey })),
    );
  return slips.reduce((current, place) => reviewReloadRecordCell(current, place, 'unreviewed'), batch);
}
