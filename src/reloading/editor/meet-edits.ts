/*
 * Merges two edited copies of one batch against the copy both started from. `meetEdits` sends the
 * form, the header members, the cells, the references and the date through one shared `meet`,
 * which picks a value and adds contradictions to a common `clashes` list. The form has to be met
 * first, since its fields decide which cells are compared. `differences` runs the same merge
 * without a base and keeps only the clashes.
 */
import { meetTexts } from '../../document/items/lines';
import { isSameContent } from '../../shared/same-content';
import { textOf } from '../../shared/stored-values';
import type { ReloadRecordBatch, ReloadRoundRow, ReloadWorksheetPage } from '../batch/batch-types';
import { emptyReloadCell, type ReloadCell, toldValue } from '../batch/cell';
import { withLoadedAt } from '../batch/create-batch';
import { normalizeReloadRecordBatch } from '../batch/repair-batch';
import { labelWithUnit } from '../worksheet/fields';
import { roundNumber } from './inputs';

/** A value that both have changed, each to something else. */
export interface Clash {
  label: string;
  mine: string;
  theirs: string;
}

export interface Versions<Value> {
  /** What both began with, where that is known: whatever differs is contradicted otherwise. */
  base: Value | undefined;
  mine: Value;
  theirs: Value;
}

const HEADER = {
  lot: 'Lot / batch name',
  intendedRoundCount: 'Quantity',
  powderChargeGrains: 'Batch powder charge',
  grainsOfSome: 'Charge of some rounds',
  handwrittenBatchNumber: 'Batch reference',
} as const;

/** Whose value stays where both have changed the same one. */
export type Stands = 'mine' | 'theirs';

/** Brings values together one by one, and notes which of them are contradicted. */
export function createMeeting(stands: Stands) {
  const clashes: Clash[] = [];
  // With base 42.8, mine 43 and theirs 42.8, the first test fails and the second returns 43. Were
  // theirs 42.5, both tests would fail and a clash would be noted. Without a base, values that
  // differ go on to the comparison of their texts.
  function meet<Value>(
    label: string,
    values: Versions<Value>,
    tell: (value: Value) => string = textOf,
  ): Value {
    if (isSameContent(values.mine, values.base)) return values.theirs;
    if (isSameContent(values.theirs, values.base)) return values.mine;
    // Values that differ in content but are told alike are no clash; mine is then kept, whatever
    // `stands` says.
    const [mine, theirs] = [tell(values.mine), tell(values.theirs)];
    if (mine === theirs) return values.mine;
    clashes.push({ label, mine, theirs });
    return values[stands];
  }
  return { meet, clashes };
}

export type Meet = ReturnType<typeof createMeeting>['meet'];

/** What two people have made of one batch, value by value; for which load it is, `meetLoads` tells. */
export function meetEdits(
  { base, mine, theirs }: Versions<ReloadRecordBatch>,
  stands: Stands = 'mine',
): { batch: ReloadRecordBatch; clashes: Clash[] } {
  const { meet, clashes } = createMeeting(stands);

  // A missing base stays undefined here, so `take` is never called on it.
  const each = <Value>(take: (batch: ReloadRecordBatch) => Value): Versions<Value> => ({
    base: base && take(base),
    mine: take(mine),
    theirs: take(theirs),
  });

  const template = meet(
    'Form',
    each((batch) => batch.template),
    ({ name, revision }) => `${name} R${revision}`,
  );
  // A cell that one side lacks is met as an empty one. Cells whose field is not in the chosen form
  // are left out of the result.
  const meetCells = (
    place: string,
    cellsIn: (batch: ReloadRecordBatch) => readonly ReloadCell[] = () => [],
  ) =>
    template.fields.map((field) =>
      meet(
        place + labelWithUnit(field),
        each(
          (batch) => cellsIn(batch).find((cell) => cell.fieldKey === field.key) ?? emptyReloadCell(field.key),
        ),
        toldValue,
      ),
    );

  function meetRow(row: ReloadRoundRow): ReloadRoundRow {
    // Rows are found by position: `pageIndex` counts from 1 and `rowIndex` from 0, so page 2, row
    // 0 is `pages[1].rows[0]`.
    const rowIn = ({ pages }: ReloadRecordBatch) => pages[row.pageIndex - 1]?.rows[row.rowIndex];
    const place = `Round ${roundNumber(row)}, `;
    return {
      ...row,
      handwrittenRoundNumber: meet(
        `${place}reference`,
        each((batch) => rowIn(batch)?.handwrittenRoundNumber ?? null),
      ),
      cells: meetCells(place, (batch) => rowIn(batch)?.cells ?? []),
    };
  }

  const meetPage = (page: ReloadWorksheetPage): ReloadWorksheetPage => ({
    ...page,
    handwrittenPageNumber: meet(
      `Page ${page.pageIndex} reference`,
      each(({ pages }) => pages[page.pageIndex - 1]?.handwrittenPageNumber ?? null),
    ),
    rows: page.rows.map(meetRow),
  });

  const header = Object.entries(HEADER).map(([member, label]) => [
    member,
    meet<unknown>(
      label,
      each((batch) => batch[member as keyof typeof HEADER]),
    ),
  ]);
  // The longer list of pages is walked, theirs on a tie, so that rounds only one side has are met
  // too, against null and empty cells.
  const { pages } = theirs.pages.length < mine.pages.length ? mine : theirs;
  // Members that are not met here, such as `loadId`, come from theirs. Notes are combined by
  // `meetTexts` and add no clash.
  const batch: ReloadRecordBatch = {
    ...theirs,
    ...Object.fromEntries(header),
    notes: meetTexts(base?.notes ?? '', theirs.notes, mine.notes),
    template,
    cells: meetCells('', ({ cells }) => cells),
    pages: pages.map(meetPage),
  };
  const dated = withLoadedAt(
    batch,
    meet(
      'Date loaded',
      each(({ loadedAt }) => loadedAt),
    ),
  );
  // What follows from the rounds is worked out anew.
  return { batch: normalizeReloadRecordBatch(dated) ?? dated, clashes };
}

/** What two accounts of one batch say of the same value. */
export const differences = (mine: ReloadRecordBatch, theirs: ReloadRecordBatch): Clash[] =>
  meetEdits({ base: undefined, mine, theirs }).clashes;
