/*
 * Checks how stored or half-filled values become sound worksheet templates, and when two templates
 * count as the same form. Most cases go through the normalizer with one odd member and look at
 * that member alone. Others compare object identity, because callers rely on sound templates
 * coming back unchanged.
 */
import { expect, test } from 'vitest';
import { reloadFieldKey } from './fields';
import { INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE } from './own-templates';
import { normalizeReloadWorksheetTemplate as normalize, sameReloadWorksheetStructure } from './template';

// Each run of other characters becomes one underscore, and those at the ends are cut off. "ä" is
// outside A to Z, so it turns into an underscore too.
test.each([
  ['Neck tension (mm)', 'neck_tension_mm'],
  ['  Case Length ', 'case_length'],
  ['CBTO-2', 'cbto-2'],
  ['__x__', 'x'],
  ['Länge', 'l_nge'],
  [null, ''],
])('%j is filed under %j', (label, key) => {
  expect(reloadFieldKey(label)).toBe(key);
});

test('nothing at all gives the form with the six own measurements', () => {
  expect(normalize(undefined)).toEqual({
    ...INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE,
    id: 'reload-worksheet',
    name: 'Reload worksheet',
  });
  // Neither entry yields a column, and an empty list falls back to the built-in ones.
  expect(normalize({ fields: [{ label: '' }, null] }).fields).toHaveLength(6);
});

// A built-in key decides the source, while a stored label or unit wins over the built-in one.
test.each([
  [{ key: 'coal' }, { key: 'coal', label: 'COAL', unit: 'mm', kind: 'number', source: 'built_in' }],
  [
    { key: 'coal', label: 'Length', unit: 'in', source: 'custom' },
    { key: 'coal', label: 'Length', unit: 'in', kind: 'number', source: 'built_in' },
  ],
  [
    { label: ' Wall (mm) ', kind: 'text' },
    { key: 'wall_mm', label: 'Wall (mm)', unit: null, kind: 'text', source: 'custom' },
  ],
])('the field %j is repaired', (stored, field) => {
  expect(normalize({ fields: [stored] }).fields).toEqual([field]);
});

test('only the first eight fields stay, and each key once', () => {
  const fields = ['Seat depth', 'seat_depth', ...'abcdefghij'].map((label) => ({ label }));
  // The second "seat_depth" is dropped before the cut to eight, so a to g still fit.
  expect(normalize({ fields }).fields.map(({ key }) => key)).toEqual(['seat_depth', ...'abcdefg']);
});

test.each([
  ['3', 3],
  ['2,9', 2],
  [0, 1],
  [-4, 1],
  ['two', 1],
])('revision %j counts as %i', (revision, expected) => {
  expect(normalize({ revision }).revision).toBe(expected);
});

test('a sound form, also one read from storage, comes back as the same object', () => {
  // The round trip makes new objects, so toBe holds only if the normalizer returns what it was
  // given.
  const stored = JSON.parse(JSON.stringify(INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE));
  expect(normalize(stored)).toBe(stored);
});

test('what makes another form is its layout and its columns, not its name', () => {
  const form = { name: 'A', revision: 1, fields: [{ label: 'COAL', unit: '' }] };
  expect(sameReloadWorksheetStructure(form, { ...form, name: 'B', revision: 2 })).toBe(true);
  expect(sameReloadWorksheetStructure(form, { ...form, layout: 'basic_summary' })).toBe(false);
  // Both labels give the key "coal", but the label is compared as well.
  expect(sameReloadWorksheetStructure(form, { ...form, fields: [{ label: 'Coal', unit: '' }] })).toBe(false);
});
