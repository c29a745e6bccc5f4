import { changedFields, type FieldsByMember } from '../../document/items/fields';
import { editedAtOf } from '../../document/items/lifecycle';
import type { StoredRecord } from '../../document/local-data';
import { checksum } from '../../shared/checksum';
import { remembered } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import { isRecord } from '../../shared/stored-values';
import { RELOAD_WORKSHEET_ROWS_PER_PAGE } from '../worksheet/template';
import { photoOf } from './artifact';
import { type ReloadBatchRow, storedBatchFromRecord } from './batch-row';
import type { ReloadRecordBatch, ReloadWorksheetPage } from './batch-types';
import { emptyReloadCell, type ReloadCell, toldValue } from './cell';
import { FLAT_MEASUREMENTS, POWDER_CHARGE_KEY } from './flat-values';
import { normalizeReloadRecordBatch } from './repair-batch';
import { recordBatchOf } from './stored-batches';

/**
 * A stored batch as a record whose members people change one by one: the words at its head, each value on its sheets, each
 * file. What follows from others is left out, and so is a place where nothing stands.
 */
export type BatchFacts = StoredRecord;

/** Their names are those of fields, too: without blanks, and short, because the time of each change stands beside one. */
const PAGE = 'page/';
const FILE = 'file/';
const WHOLE_BATCH = 'batch/';
const roundOf = (pageIndex: number, rowIndex: number) => `${pageIndex}/${rowIndex + 1}/`;
const REFERENCE = '#';

/** A charge is a danger with another powder or bullet. */
const CHARGE = 'charge';

/** Rounds that were weighed keep their own charges, whatever is said of the whole batch. */
export const BATCH_FIELDS: FieldsByMember = {
  loadId: CHARGE,
  cartridge: CHARGE,
  powder: CHARGE,
  bullet: CHARGE,
  bulletWeightGrains: CHARGE,
  powderChargeGrains: CHARGE,
  grainsOfSome: CHARGE,
  isChargeUnknown: CHARGE,
  [WHOLE_BATCH + POWDER_CHARGE_KEY]: CHARGE,
};

/** The charge that stands in a field, if it is one for charges. */
export function chargeIn(facts: BatchFacts, field: string): unknown {
  if (field === CHARGE) return facts.powderChargeGrains;
  return field.endsWith(`/${POWDER_CHARGE_KEY}`) ? (facts[field] as ReloadCell | undefined)?.proposed : null;
}

/** Two versions of one batch. Where no repair could make sense of one, both stay as they are stored. */
export function factsOfBoth(one: StoredRecord, other: StoredRecord): [BatchFacts, BatchFacts] {
  const areBatches = [one, other].every((row) => recordBatchOf(row as ReloadBatchRow));
  return areBatches ? [factsOf(one), factsOf(other)] : [one, other];
}

const factsOf = remembered((stored: StoredRecord): BatchFacts => {
  const { recordV2, rounds, ...row } = stored as ReloadBatchRow;
  const batch = recordBatchOf(stored as ReloadBatchRow)!;
  const { handwrittenBatchNumber, intendedRoundCount, powderChargeGrains, template, artifactRefs } = batch;
  const { loadId, loadedAt, lot, notes } = batch;
  const facts: Record<string, unknown> = {
    ...row,
    ...{ loadId, loadedAt, lot, notes, handwrittenBatchNumber, intendedRoundCount },
    ...{ powderChargeGrains, template },
  };
  for (const [name, key] of Object.entries(FLAT_MEASUREMENTS)) {
    if (template.fields.some((field) => field.key === key)) delete facts[name];
  }
  if (photoOf(batch)?.uri === row.photoUri && !row.photoMediaId) {
    for (const name of ['photoUri', 'photoDraftId', 'photoMediaId']) delete facts[name];
  }
  const add = (place: string, cells: readonly ReloadCell[]) => {
    for (const cell of cells) {
      if (!isSameContent(cell, emptyReloadCell(cell.fieldKey))) facts[place + cell.fieldKey] = cell;
    }
  };
  add(WHOLE_BATCH, batch.cells);
  for (const { rows, ...page } of batch.pages) {
    facts[PAGE + page.pageIndex] = page;
    for (const { pageIndex, rowIndex, handwrittenRoundNumber, cells } of rows) {
      const place = roundOf(pageIndex, rowIndex);
      if (handwrittenRoundNumber) facts[place + REFERENCE] = handwrittenRoundNumber;
      add(place, cells);
    }
  }
  for (const file of artifactRefs) facts[FILE + checksum(`${file.id} ${file.uri}`)] = file;
  return facts as BatchFacts;
});

/** What a batch was once called is no account of it, nor what its load said, nor whether it is fired. */
const NO_ACCOUNT: readonly string[] = [
  'formerNumbers',
  'formerNames',
  'loadSaid',
  'saidOfRounds',
  'notedWith',
] satisfies (keyof ReloadBatchRow)[];

const toldFact = (fact: unknown): unknown =>
  isRecord(fact) && 'review' in fact ? toldValue(fact as unknown as ReloadCell) : fact;

const asTold = (facts: BatchFacts): object =>
  Object.fromEntries(
    Object.entries(facts).flatMap(([name, fact]) =>
      NO_ACCOUNT.includes(name) ? [] : [[name, toldFact(fact)]],
    ),
  );

/** Whether nobody who compares two accounts of a batch would find that they differ. */
export const tellTheSame = (one: BatchFacts, other: BatchFacts): boolean =>
  changedFields(BATCH_FIELDS, asTold(one), asTold(other)).size === 0;

/** The stored batch that says all this. */
export function batchOfFacts(facts: BatchFacts): StoredRecord {
  const { handwrittenBatchNumber, intendedRoundCount, template, ...members } = facts;
  if (!template) return facts;
  const { fields } = template as ReloadRecordBatch['template'];
  const cellsAt = (place: string) => fields.flatMap(({ key }) => facts[place + key] ?? []);
  const named = (kind: string) =>
    Object.entries(facts).flatMap(([name, fact]) => (name.startsWith(kind) && fact ? [fact] : []));
  const pages = (named(PAGE) as Omit<ReloadWorksheetPage, 'rows'>[])
    .sort((one, other) => one.pageIndex - other.pageIndex)
    .map((page) => ({
      ...page,
      rows: Array.from({ length: RELOAD_WORKSHEET_ROWS_PER_PAGE }, (_, rowIndex) => {
        const place = roundOf(page.pageIndex, rowIndex);
        return { handwrittenRoundNumber: facts[place + REFERENCE], cells: cellsAt(place) };
      }),
    }));
  const row = Object.fromEntries(Object.entries(members).filter(([name]) => !name.includes('/')));
  const batch = normalizeReloadRecordBatch({
    ...row,
    handwrittenBatchNumber,
    intendedRoundCount,
    template,
    cells: cellsAt(WHOLE_BATCH),
    pages,
    artifactRefs: named(FILE),
    updatedAt: editedAtOf(facts),
  });
  return storedBatchFromRecord(batch!, row);
}
