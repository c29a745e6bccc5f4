import { nameOfVersion, type PersonalItemLists, personalItemLabel } from '../../document/items/kinds';
import { isAboutLoading, notedText } from '../../records/charges/noted-rounds';
import { remembered } from '../../shared/remembered';
import { type Stored, textOf } from '../../shared/stored-values';
import type { ReloadBatchRow } from '../batch/batch-row';
import { loadedChargeText, unreviewedText } from '../batch/charge';
import type { FlatMeasurement } from '../batch/flat-values';
import { hasImportedReloadEvidence } from '../batch/manual-entry';
import { shortDecimal } from '../batch/statistics-table';
import { recordBatchOf, toldMeasurement } from '../batch/stored-batches';
import type { ReloadWorksheetLayout, ReloadWorksheetTemplate } from '../worksheet/template';

const LAYOUT_NAMES: Readonly<Record<ReloadWorksheetLayout, string>> = {
  basic_summary: 'BASIC BATCH',
  individual_rounds: 'INDIVIDUAL ROUNDS',
};

export const formLine = ({ name, revision, layout }: ReloadWorksheetTemplate): string =>
  `${name} · R${revision} · ${LAYOUT_NAMES[layout]}`;

/** What a batch is called in lists: its number, as on paper, or its lot when it has no worksheet. */
export const batchName = (row: ReloadBatchRow, document: PersonalItemLists): string =>
  nameOfVersion('reloadBatch', row, numberOf, document);

const numberOf = (row: Stored): string =>
  recordBatchOf(row as ReloadBatchRow)?.displayNumber ??
  personalItemLabel('reloadBatch', { ...row, copyOf: undefined });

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
  const grains = charge ? `${charge} gr` : unreviewed ? '' : missing;
  return [grains, row.powder, unreviewed && `(${unreviewed})`].filter(Boolean).join(' ');
}

/** What was noted of the powder in a batch, for where its charge stands without its notes. */
export function notedOfPowder(
  { notes, powder }: Pick<ReloadBatchRow, 'notes' | 'powder'>,
  powders: readonly string[],
): string {
  const note = textOf(notes).trim();
  return note && isAboutLoading(note, [textOf(powder), ...powders]) ? notedText([note]) : '';
}

/** Long batches have thousands of values to look through, and lists are drawn often. */
export const batchCardTexts = remembered((row: ReloadBatchRow): BatchCardTexts => {
  const batch = recordBatchOf(row);
  const rounds = (batch ? batch.intendedRoundCount : row.rounds) ?? 'Not recorded';
  const former = (row.formerNumbers ?? []).join(', ');
  const length = (name: FlatMeasurement) => shortDecimal(toldMeasurement(row, name), 4);
  return {
    lines: [
      ...(batch?.lot ? [batch.lot] : []),
      ...(former ? [`Before its date was corrected: ${former}`] : []),
      `${row.loadedAt} | ${rounds} rounds | ${loadedText(row, 'Not recorded gr')}`,
      `COAL ${length('coalMm')} | CBTO ${length('cbtoMm')} | bump ${length('shoulderBumpMm')} mm`,
    ],
    notes: row.notes,
    opensFor: batch && (hasImportedReloadEvidence(batch) ? 'review' : 'entry'),
  };
});
