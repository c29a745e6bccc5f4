/*
 * Checks how a part that a rifle or load names is matched to the user's records, and how one value
 * typed into the component form is merged into those that are stored. The earlier tests hand
 * ensureManualComponent a short list of records and read back the part it settled on and the new
 * list; the later ones do the same with mergeComponentEditorValues. The last two run stored
 * records through normalizeComponents. The fixtures are shared and spread into variants, so
 * changing one shifts the expectations of many tests.
 */
import { expect, test } from 'vitest';
import { lifecycleOf, putAway } from '../../document/items/lifecycle';
import type { ComponentRecord, ComponentValue, LoadProfile } from '../record-types';
import { normalizeComponents } from '../repair/component';
import {
  componentValuesForLoad,
  componentValueTexts,
  ensureManualComponent,
  mergeComponentEditorValues,
} from './components';

/**
 * The label repeats the key, as publishedComponentValues writes it. "then" differs from the "now"
 * of the merges, so an expected value also shows whether it was edited.
 */
const published: ComponentValue = {
  fieldKey: 'projectile.bc_g7',
  label: 'projectile.bc_g7',
  value: 0.3,
  unit: null,
  origin: 'published_snapshot',
  updatedAt: 'then',
};
/**
 * The spaces around the name are there on purpose: names are compared trimmed and in lower case.
 */
const part = {
  id: 'c1',
  categoryCode: 'projectile',
  name: ' Karoo 140 ',
  manufacturer: 'Karoo',
  notes: 'old',
  values: [published],
  archivedAt: null,
} as unknown as ComponentRecord;

test('a part of the same kind and name is brought up to date instead of made again', () => {
  const spec = { categoryCode: 'projectile', name: 'KAROO 140', notes: ' new ' };
  const known = ensureManualComponent({ components: [part], formerRecords: [] }, spec);
  // Without valuesBefore the spec's texts win and the record fills the gaps: the notes become
  // "new", the maker stays "Karoo". The name keeps its spaces, as only a corrected slip renames a
  // part.
  expect(known.components).toEqual([{ ...part, notes: 'new', updatedAt: expect.any(String) }]);

  const otherKind = { ...part, categoryCode: 'powder' };
  expect(ensureManualComponent({ components: [otherKind], formerRecords: [] }, spec).components).toHaveLength(
    2,
  );
  // A blank name returns before anything is matched, so there is no component in the result.
  expect(ensureManualComponent({ components: [part], formerRecords: [] }, { ...spec, name: ' ' })).toEqual({
    components: [part],
  });
});

test('whoever names a part with its lot means the record that tells this lot', () => {
  const ofLot = (id: string, notes: string) => ({ ...part, id, name: 'Karoo', values: [], notes });
  const components = [ofLot('c1', 'Lot K-1'), ofLot('c2', 'Lot K-2, a gift')];
  const made = (name: string) =>
    ensureManualComponent({ components, formerRecords: [] }, { categoryCode: 'projectile', name });
  // Neither record is named "Karoo, lot K-2", so the match has to come from the lot in the notes.
  // No notes tell of K-3, hence a third part.
  expect(made('Karoo, lot K-2')).toMatchObject({ component: { id: 'c2' }, components: { length: 2 } });
  expect(made('Karoo, lot K-3').components).toHaveLength(3);
});

const inTrash = (name: string, members: Partial<ComponentRecord> = {}): ComponentRecord =>
  putAway(
    { ...part, catalogReference: undefined, name, values: [], ...members },
    { action: 'trash', nextState: 'trashed' },
    '2031-01-01T00:00:00.000Z',
  );

// An attachedId lets a part in Trash count as a namesake and keeps it from being taken back into
// use. Without one, only putAwayTwin can find it, and only after the parts in use were searched:
// so c2 is taken in the third row, and c1 stays put away.
test.each<[string, ComponentRecord[], attachedId: string | undefined, states: string[]]>([
  ['of its load stays there, and with its load', [inTrash('Karoo')], 'c1', ['trashed']],
  ['is back once a load is made with it anew', [inTrash('Karoo')], undefined, ['active']],
  [
    'stays there where another one of its name is in use',
    [inTrash('Karoo'), { ...part, id: 'c2', name: 'Karoo', values: [] }],
    undefined,
    ['trashed', 'active'],
  ],
  [
    'with a lot of its own may be another one',
    [inTrash('Karoo', { notes: 'Lot 7' })],
    undefined,
    ['trashed', 'active'],
  ],
  [
    'and had that name before may be another one',
    [inTrash('Kestrel', { names: ['Karoo'] })],
    undefined,
    ['trashed', 'active'],
  ],
])('a part in Trash %s', (_, components, attachedId, states) => {
  const spec = {
    categoryCode: 'projectile',
    name: 'Karoo',
    attachedId,
    values: [{ ...published, value: 0.31 }],
  };
  // Even an empty valuesBefore counts: it makes the load fill in what the part lacks instead of
  // publishing values anew. The trashed parts have no values, so 0.31 is found whether one is
  // reused or made.
  const ensured = ensureManualComponent({ components, formerRecords: [] }, { ...spec, valuesBefore: [] });
  expect(ensured.components.map((each) => lifecycleOf(each).state)).toEqual(states);
  expect(ensured.component?.values).toMatchObject([{ value: 0.31 }]);
});

test('a part that only one load names gets its name without the slip, and stays the same part', () => {
  const known = { ...part, name: 'Karo Match' };
  const corrected = (name: string, correctedId?: string) =>
    ensureManualComponent(
      { components: [known], formerRecords: [] },
      { categoryCode: 'projectile', name, correctedId },
    ).components.map((each) => each.name);
  // Only the part under correctedId may be renamed, and only for a slip: without the id the same
  // name makes a second part, and "Kestrel" is too far from "Karo Match" even with it.
  expect(corrected('Karoo Match', 'c1')).toEqual(['Karoo Match']);
  expect(corrected('Karoo Match')).toEqual(['Karo Match', 'Karoo Match']);
  expect(corrected('Kestrel', 'c1')).toEqual(['Karo Match', 'Kestrel']);
  // One letter makes another part, where it stands in a short word.
  known.name = 'Magpie SR';
  expect(corrected('Magpie LR', 'c1')).toEqual(['Magpie SR', 'Magpie LR']);
  // Both names have the number 140, so the letters alone must tell them apart. The helper reads
  // the name when it is called, so setting it here is enough.
  known.name = 'VMax 140';
  expect(corrected('AMax 140', 'c1')).toEqual(['VMax 140', 'AMax 140']);
});

test('what its owner wrote of a part stays when the catalogue tells of it anew', () => {
  const own: ComponentValue = { ...published, fieldKey: 'runout_mm', value: 0.02, origin: 'measured' };
  const known = { ...part, values: [own, published] };
  const spec = { categoryCode: 'projectile', name: 'Karoo 140', values: [{ ...published, value: 0.31 }] };
  // No valuesBefore here, so this takes the path for published values: 0.3 gives way to 0.31, and
  // the measured one keeps its value and place.
  const { component } = ensureManualComponent({ components: [known], formerRecords: [] }, spec);
  expect(component?.values.map(({ value }) => value)).toEqual([0.02, 0.31]);
});

test.each([
  ['an untouched value stays published', { specification: 'BC G7', value: '0.3', unit: '' }, published],
  [
    'an edited one becomes the user’s under the same key',
    { specification: 'projectile.bc_g7', value: ' 0.308 ', unit: '' },
    { ...published, value: 0.308, origin: 'user_entered', updatedAt: 'now' },
  ],
  [
    'another specification gets a key of its own',
    { specification: 'Neck tension (thou)', value: '1,5', unit: ' thou ' },
    {
      fieldKey: 'neck_tension_thou',
      label: 'Neck tension (thou)',
      value: '1,5',
      unit: 'thou',
      origin: 'user_entered',
      updatedAt: 'now',
    },
  ],
  [
    'thousands stay as they are written',
    { specification: 'Stock', value: '1.000', unit: 'pcs' },
    {
      fieldKey: 'stock',
      label: 'Stock',
      value: '1.000',
      unit: 'pcs',
      origin: 'user_entered',
      updatedAt: 'now',
    },
  ],
  [
    'a specification of signs only still gets a key',
    { specification: '±', value: '1', unit: '' },
    { fieldKey: 'custom_value', label: '±', value: 1, unit: null, origin: 'user_entered', updatedAt: 'now' },
  ],
  [
    'an emptied value stays as it was',
    { specification: 'projectile.bc_g7', value: ' ', unit: '' },
    published,
  ],
])('%s', (_, form, first) => {
  // A second value shows that an edit leaves the others alone, and where the edited one lands: in
  // its old place under the same key, in front under a new one.
  const other = { ...published, fieldKey: 'other', label: 'Other' };
  const typed = { ...componentValueTexts(published), ...form };
  // Another specification takes nobody's place.
  const kept = first.fieldKey === published.fieldKey ? [other] : [published, other];
  expect(mergeComponentEditorValues([published, other], typed, 'now')).toEqual([first, ...kept]);
});

test('a value that was removed elsewhere comes back for whoever keeps theirs, and no other one goes', () => {
  const weight = { ...published, fieldKey: 'projectile_weight_gr', label: 'Projectile weight', value: 140 };
  const typed = { ...componentValueTexts(weight), value: '141' };
  // The stored list lacks the weight, so its key comes from what the form shows. Made from the
  // label it would be "projectile_weight", and the value would lose its tie to
  // "projectile_weight_gr".
  const [kept, ...others] = mergeComponentEditorValues([published], typed, 'now');
  expect(kept).toMatchObject({ fieldKey: weight.fieldKey, value: 141 });
  expect(others).toEqual([published]);
});

test('a specification in another alphabet takes no other one’s place', () => {
  const said = (specification: string, value: string) => ({ specification, value, unit: '' });
  const length = mergeComponentEditorValues([], said('Длина', '30'), 'now');
  const typed = { ...componentValueTexts(length[0]), ...said('Вес', '9') };
  const both = mergeComponentEditorValues(length, typed, 'now');
  expect(both.map(({ label, value }) => [label, value])).toEqual([
    ['Вес', 9],
    ['Длина', 30],
  ]);
  // Keys keep letters of every alphabet. Were they cut down to Latin ones, both names would end as
  // "custom_value".
  expect(new Set(both.map(({ fieldKey }) => fieldKey)).size).toBe(2);
});

test('the same value under a better name is no second one', () => {
  const lot = { ...published, fieldKey: 'lott', label: 'Lott', value: 'L5' };
  const typed = { ...componentValueTexts(lot), specification: 'Lot' };
  // The value is still "L5", so the form's entry replaces the shown one, although "Lot" makes
  // another key than "lott".
  expect(mergeComponentEditorValues([lot], typed, 'now')).toMatchObject([{ label: 'Lot', value: 'L5' }]);
});

test('a specification whose name and value were emptied is gone', () => {
  // This is the key that an empty specification would be turned into. The lookup must skip empty
  // names, or this value would be removed instead of the shown one.
  const other = { ...published, fieldKey: 'custom_value' };
  const emptied = { ...componentValueTexts(published), specification: '', value: ' ', unit: 'gr' };
  expect(mergeComponentEditorValues([published, other], emptied, 'now')).toEqual([other]);
});

// Each breaks as a number in its own way: the leading zero goes, 21E4 reads as 210000, and 19
// digits are more than a number holds exactly.
test.each(['0412', '21E4', '1234567890123456789'])('the lot %s stays as it was typed', (value) => {
  const [lot] = mergeComponentEditorValues([], { specification: 'Lot', value, unit: '' }, 'now');
  expect(lot?.value).toBe(value);
});

test('a powder doesn’t tell the charge of whichever load was saved last, but what its owner wrote', () => {
  const said = (label: string) => ({ ...published, fieldKey: 'charge_gr', label, value: 41 });
  // Both values have the same key, so only the label can tell the load's charge from the owner's.
  const powder = { id: 'powder', name: 'N 150', values: [said('Charge'), said('Charge (gr)')] };
  const [repaired] = normalizeComponents([powder]);
  expect(repaired?.values.map(({ label }) => label)).toEqual(['Charge (gr)']);
});

test('a bullet doesn’t say 0 of what nobody entered, neither out of its load nor out of an older record', () => {
  const load = { bullet: 'Match 140', bulletWeightGrains: 140, bcG7: 0, publishedBcG7: 0 } as LoadProfile;
  const ofLoad = componentValuesForLoad('projectile', load);
  expect(ofLoad.map(({ fieldKey }) => fieldKey)).toEqual(['projectile_weight_gr']);

  const zero = { ...published, fieldKey: 'published_bc_g7', value: 0, origin: 'user_entered' };
  // A runout of 0 is a real measurement and must survive, so a zero is dropped by its key and not
  // for being zero.
  const values = [...ofLoad, zero, { ...zero, fieldKey: 'runout_mm' }];
  const [repaired] = normalizeComponents([{ id: 'bullet', name: 'Match 140', values }]);
  expect(repaired?.values.map(({ fieldKey }) => fieldKey)).toEqual(['projectile_weight_gr', 'runout_mm']);
});
