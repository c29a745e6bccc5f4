/*
 * Checks how a photographed table becomes rows, how typed text changes them, and how a draft that
 * holds them survives being stored. Row tests feed loose objects through `normalize` and compare
 * units, millimetres and warnings. Draft tests send a fresh draft through JSON and back, as
 * storage would, and then edit or reread it. Several of them compare by identity, because reading
 * something sound has to give back the same object.
 */
import { expect, test } from 'vitest';
import { createReloadPhotoDraft, normalizeReloadPhotoDraft, rowsForReloadPhotoDraft } from './draft';
import { cellEdited, photoCellText, photoTableRefusal } from './table-edits';
import {
  appendReloadPhotoTableRow,
  normalizeReloadPhotoTableRows as normalize,
  type ReloadPhotoColumn,
  updateReloadPhotoTableCell,
} from './table-rows';

const UNIT_WARNING = 'Length unit is not shown. Confirm mm or in before saving this row.';
const rowOf = (value: object) => normalize([value])[0]!;

// In the first case 2.8 in × 25.4 gives 71.12 mm. A length without a unit keeps its written
// number, but loses its millimetres and gains the warning behind the row's own. A row without
// lengths needs no unit, so it gets neither 'unknown' nor a warning.
test.each([
  [
    { coal: '2,8', unit: 'Inches' },
    { sourceCoal: 2.8, sourceLengthUnit: 'in', coalMm: 71.12, rowWarning: null },
  ],
  [
    { coalMm: 71.12, unit: 'MM' },
    { sourceCoal: 71.12, sourceLengthUnit: 'mm', coalMm: 71.12 },
  ],
  [
    { coalMm: 71.12, rowWarning: 'Smudged' },
    { sourceCoal: 71.12, sourceLengthUnit: 'unknown', coalMm: null, rowWarning: `Smudged ${UNIT_WARNING}` },
  ],
  [{ lot: ' A ' }, { lot: 'A', sourceLengthUnit: null, rowWarning: null }],
])('the server’s row %j is read', (reply, row) => {
  expect(rowOf(reply)).toMatchObject(row);
  const stored = normalize([reply]);
  // A second reading must change nothing: the unit warning is cut out before it is added again, so
  // it can't pile up.
  expect(normalize(stored)).toBe(stored);
});

test('rows without a value are dropped', () => {
  // A unit or a warning alone doesn't count as a value, and a null entry reads like an empty row.
  expect(normalize([{ unit: 'mm' }, { rowWarning: 'Smudged' }, null])).toEqual([]);
});

// Each edit starts from a length of 71 with an unknown unit, so the warning is already there.
// Choosing inches gives 71 × 25.4 = 1803.4 and clears it. Emptying the unit keeps it, since the
// written length remains, while emptying the length removes its cause. Columns that have nothing
// to do with lengths leave it alone.
test.each<[ReloadPhotoColumn, string, object]>([
  ['sourceLengthUnit', 'mm', { coalMm: 71, rowWarning: null }],
  ['sourceLengthUnit', '"', { coalMm: 1803.4, rowWarning: null }],
  ['sourceLengthUnit', '', { sourceLengthUnit: null, coalMm: null, rowWarning: UNIT_WARNING }],
  ['sourceCoal', '', { coalMm: null, rowWarning: null }],
  ['rounds', 'fifty', { rounds: null, rowWarning: UNIT_WARNING }],
  ['powderChargeGrains', ' 41,5 ', { powderChargeGrains: 41.5 }],
])('%s becomes "%s"', (column, typed, row) => {
  const rows = normalize([{ coal: 71, rounds: 50 }, { lot: 'B' }]);
  const [edited, other] = updateReloadPhotoTableCell(rows, rows[0]!.id, column, typed);
  expect(edited).toMatchObject(row);
  // A row with another id is passed through as the same object, not as an equal copy.
  expect(other).toBe(rows[1]);
});

test('a new row repeats the one above under its own id', () => {
  const rows = appendReloadPhotoTableRow(normalize([{ lot: 'A', rounds: 50 }]));
  expect(rows[1]).toMatchObject({ lot: 'A', rounds: 50 });
  expect(rows[1]!.id).not.toBe(rows[0]!.id);
});

const newDraft = () =>
  createReloadPhotoDraft({ id: 'draft', ownerUserId: 'a', loadId: 'load', localImageUri: 'file:///1.jpg' });
/**
 * The fallback owner and load differ from those in `newDraft`, so a result shows whether a draft
 * kept its own or was given these.
 */
const stored = (value: unknown) => normalizeReloadPhotoDraft(JSON.parse(JSON.stringify(value)), 'b', 'other');

test('values without a table keep their lengths, however often they are read', () => {
  const candidate = { lot: 'A', coalMm: 71.12 };
  const once = stored({ ...newDraft(), candidate, rows: [] })!;
  // Bare values are taken as millimetres. Without that, the unit would be unknown and 71.12 would
  // be lost from `coalMm`.
  expect(once.rows).toMatchObject([{ coalMm: 71.12, sourceLengthUnit: 'mm', rowWarning: null }]);
  expect(stored(once)).toEqual(once);
});

test('the one empty row of an empty table takes what is typed into it', () => {
  const draft = stored({ ...newDraft(), candidate: {} })!;
  const [row] = rowsForReloadPhotoDraft(draft);
  // Generated row ids have a random part, so the edit must meet the very row that was shown. With
  // an id that matches nothing, the typed text would vanish.
  const edited = { ...draft, ...cellEdited(draft, row!.id, 'lot', 'A') };
  expect(rowsForReloadPhotoDraft(stored(edited)!)).toMatchObject([{ id: row!.id, lot: 'A' }]);
});

// A numeric cell can hold a number or null, so "4l" alone would turn into an empty cell. The typed
// text has to be kept beside the rows, both to show it and to refuse saving. The unfinished "41."
// is shown as typed too, but refuses nothing.
test('what is no number stays in sight, and isn’t saved as nothing', () => {
  const draft = stored({ ...newDraft(), rows: [{ lot: 'A', charge: 41.5 }] })!;
  const edit = (typed: string) => {
    const edited = { ...draft, ...cellEdited(draft, draft.rows[0]!.id, 'powderChargeGrains', typed) };
    const [row] = edited.rows;
    return [
      photoCellText(edited, row!, 'powderChargeGrains'),
      photoTableRefusal(edited, edited.rows)?.message,
    ];
  };
  expect(edit('41.')).toEqual(['41.', undefined]);
  expect(edit('4l')).toEqual(['4l', 'Powder (gr) in row 1 must be a valid number: "4l" is none.']);
});

// A null stands for a draft that is given up altogether; the others are mended, with an unknown
// status becoming 'failed' and empty ids taking the fallbacks.
test.each([
  [{ capturePurpose: 'target' }, null],
  [{ localImageUri: ' ' }, null],
  [
    { status: 'lost', ownerUserId: '', loadId: '' },
    { status: 'failed', ownerUserId: 'b', loadId: 'other' },
  ],
  [{ schemaVersion: '3', confidenceByField: { lot: '0,5', rounds: 7 } }, { schemaVersion: 3 }],
])('a stored draft with %j is repaired', (change, expected) => {
  const draft = stored({ ...newDraft(), ...change });
  if (expected) expect(draft).toMatchObject(expected);
  else expect(draft).toBeNull();
});

test('a sound draft comes back as the same object', () => {
  const draft = JSON.parse(JSON.stringify({ ...newDraft(), rows: normalize([{ lot: 'A' }]) }));
  // Empty fallbacks do no harm here, because the draft brings its own owner and load.
  expect(normalizeReloadPhotoDraft(draft, '', '')).toBe(draft);
});
