import { personalItemLabel } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { BY_LOAD } from '../../records/rounds/boxes';
import { remembered } from '../../shared/remembered';
import { alsoInGrams, weighed } from '../../shared/units';
import type { ReloadBatchRow } from '../batch/batch-row';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { numberOnPaper } from '../batch/batch-words';
import { loadedChargeText, unreviewedText } from '../batch/charge';
import type { FlatMeasurement } from '../batch/flat-values';
import { hasImportedReloadEvidence } from '../batch/manual-entry';
import { roundsText } from '../batch/round-count';
import { shortDecimal } from '../batch/statistics-table';
import { recordBatchOf, toldMeasurement } from '../batch/stored-batches';
import { heldIn } from '../editor/held-powder';
import type { ReloadWorksheetLayout, ReloadWorksheetTemplate } from '../worksheet/template';

const LAYOUT_NAMES: Readonly<Record<ReloadWorksheetLayout, string>> = {
  basic_summary: 'BASIC BATCH',
  individual_rounds: 'INDIVIDUAL ROUNDS',
};

export const formLine = ({ name, revision, layout }: ReloadWorksheetTemplate): string =>
  `${name} · R${revision} · ${LAYOUT_NAMES[layout]}`;

type Batches = Pick<LocalData, 'reloadBatches'>;
/** What a batch is called where one is chosen or named. */
export const batchName = (row: ReloadBatchRow, document: Batches): string =>
  personalItemLabel('reloadBatch', { ...row }, document);

/** The same of one that may not be saved yet. */
export const nameOfBatch = (batch: ReloadRecordBatch): string =>
  personalItemLabel('reloadBatch', { id: batch.id, lot: batch.displayNumber, recordV2: batch });

export interface BatchCardTexts {
  lines: readonly string[];
  notes: string;
  /** How it opens; null for a row that no repair could make a batch of. */
  opensFor: 'entry' | 'review' | null;
}

/** What was loaded: "41.3 gr N140", and how much of it nobody has looked through yet. */
export function loadedText(row: ReloadBatchRow, missing = ''): string {
  const batch = recordBatchOf(row);
  const charge = batch ? loadedChargeText(batch) : row.powderChargeGrains;
  const unreviewed = batch ? unreviewedText(batch) : '';
  const { isOfLoad, grains: ofLoad } = heldIn(row);
  if (!charge && !unreviewed && isOfLoad)
    return [weighed(ofLoad), row.powder, BY_LOAD].filter(Boolean).join(' ');
  const grains = charge ? `${charge} gr${alsoInGrams(Number(charge))}` : unreviewed ? '' : missing;
  return [grains, row.powder, unreviewed && `(${unreviewed})`].filter(Boolean).join(' ');
}

/** Long batches have thousands of values to look through, and lists are drawn often. */
export const batchCardTexts = remembered((row: ReloadBatchRow): BatchCardTexts => {
  const batch = recordBatchOf(row);
  const onPaper = numberOnPaper({ ...row });
  const former = (row.formerNumbers ?? []).join(', ');
  const length = (name: FlatMeasurement) => shortDecimal(toldMeasurement(row, name), 4);
  return {
    lines: [
      ...(onPaper ? [onPaper] : []),
      ...(batch && nameOfBatch(batch) !== batch.displayNumber ? [`Batch ${batch.displayNumber}`] : []),
      ...(former ? [`Before its date was corrected: ${former}`] : []),
      `${row.loadedAt} | ${roundsText({ ...row }) || 'Not recorded rounds'} | ${loadedText(row, 'Not recorded gr')}`,
      `COAL ${length('coalMm')} | CBTO ${length('cbtoMm')} | bump ${length('shoulderBumpMm')} mm`,
    ],
    notes: row.notes,
    opensFor: batch && (hasImportedReloadEvidence(batch) ? 'review' : 'entry'),
  };
});
