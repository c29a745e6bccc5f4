/*
 * Checks the functions that put a worksheet form together, from the first selection through
 * changes of layout and fields to the finished template. They return new values instead of
 * changing what they are given, which is why the tests can share one `selection`.
 */
import { expect, test } from 'vitest';
import {
  initialWorksheetSelection,
  readCopies,
  reloadTemplateFromBuilderSelection,
  WORKSHEET_CATALOGUE,
  withCustomField,
  withFieldMoved,
  withFieldToggled,
  withLayout,
} from './builder';
import type { ReloadWorksheetField } from './fields';
import { INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE } from './own-templates';
import { sameReloadWorksheetStructure } from './template';

const selection = initialWorksheetSelection(INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE);
const keys = (fields: readonly ReloadWorksheetField[]) => fields.map(({ key }) => key);
/**
 * Each label is added to the result of the one before, so its key is chosen against those already
 * taken.
 */
const adding = (...labels: string[]) =>
  labels.reduce<readonly ReloadWorksheetField[]>(
    (fields, label) => withCustomField(fields, { label, unit: ' ', kind: 'number' }),
    [],
  );

test('an untouched form keeps its structure and gets a name when it has none', () => {
  // A name of blanks counts as none, so the name that belongs to the layout is put in.
  const template = reloadTemplateFromBuilderSelection({ ...selection, name: ' ' });
  expect(sameReloadWorksheetStructure(template, INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE)).toBe(true);
  expect(template).toMatchObject({
    ...INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE,
    name: 'Individual-round reloading worksheet',
  });
});

test('a form that becomes one for the whole batch isn’t called individual rounds, but keeps a name of its own', () => {
  expect(withLayout(selection, 'basic_summary').name).toBe('Basic reloading batch');
  // The layout is the one it already has, so the selection comes back as it is and keeps its
  // shorter name.
  expect(withLayout(selection, 'individual_rounds').name).toBe('Individual rounds');
  expect(withLayout({ ...selection, name: 'Mine' }, 'basic_summary').name).toBe('Mine');
});

test('each layout has the measurements that were last chosen for it', () => {
  const batch = withCustomField(withLayout(selection, 'basic_summary').fields, {
    ...{ label: 'Times fired', unit: '', kind: 'number' },
  });
  const basic = { ...withLayout(selection, 'basic_summary'), fields: batch };
  // The last earlier form with the wanted layout supplies the fields. Without earlier forms, as
  // where `batch` is made, the current fields stay.
  const rounds = withLayout(basic, 'individual_rounds', [INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE, basic]);
  expect(rounds.fields).toEqual(selection.fields);
  expect(withLayout(rounds, 'basic_summary', [basic, rounds]).fields).toEqual(batch);
});

test('measurements are taken out, put in at the end and moved', () => {
  const { field: cbto } = WORKSHEET_CATALOGUE[0]!;
  const without = withFieldToggled(selection.fields, cbto);
  expect(without).toHaveLength(5);
  const again = withFieldToggled(without, cbto);
  expect(keys(again).at(-1)).toBe('cbto');
  // The field put back stands at index 5; one place up, it changes places with `powder_charge` at
  // index 4.
  expect(keys(withFieldMoved(again, 5, -1)).slice(4)).toEqual(['cbto', 'powder_charge']);
  // Index 6 holds no neighbour, so the very same array is returned.
  expect(withFieldMoved(again, 5, 1)).toBe(again);
});

// The number of a repeated key starts from how many keys begin with the same text. At the second
// "Seat" these are `seat_depth` and `seat`, so it becomes `seat_3` and not `seat_2`. In the last
// case the ninth label finds the form full.
test.each([
  [
    ['Neck wall thickness', 'Neck wall thickness', 'Neck wall thickness'],
    ['neck_wall_thickness', 'neck_wall_thickness_2', 'neck_wall_thickness_3'],
  ],
  [
    ['Seat depth', 'Seat', 'Seat'],
    ['seat_depth', 'seat', 'seat_3'],
  ],
  [['!', ' '], []],
  [[...'abcdefghi'], [...'abcdefgh']],
])('the measurements %j are filed under %j', (labels, expected) => {
  expect(keys(adding(...labels))).toEqual(expected);
});

test('a key that is taken after something was removed is passed over', () => {
  // `seat` and `seat_3` remain. Counting starts at 2, the first try is `seat_3`, which is taken,
  // and the next is `seat_4`.
  const [first, , third] = adding('Seat', 'Seat', 'Seat');
  const fields = withCustomField([first!, third!], { label: 'Seat', unit: 'mm', kind: 'text' });
  expect(fields[2]).toMatchObject({ key: 'seat_4', unit: 'mm', kind: 'text' });
});

// What gives no number, or 0, falls back to 1, and 75 is cut to the most that one file holds.
test.each([
  ['', 1],
  ['0', 1],
  ['007', 7],
  ['75', 50],
])('"%s" copies are %i', (typed, copies) => {
  expect(readCopies(typed)).toBe(copies);
});
