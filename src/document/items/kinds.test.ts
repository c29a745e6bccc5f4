/*
 * Checks what a record is called and how it is looked up by kind and id. The label is built in
 * steps: first the record's own words or its kind and id, then the mark of another version, then
 * in brackets what tells it from its namesakes. The last two depend on the lists handed along, so
 * the same record is called differently beside different documents.
 */
import { expect, test } from 'vitest';
import { getPersonalItem, type PersonalItemKind, personalItemLabel } from './kinds';

// No lists are given here, so a record with `copyOf` is marked without a look for its original. A
// distance of 0 counts as said, because its text "0" isn't empty. A photo draft goes by
// `createdAt` alone, and its `name` is passed over.
test.each<[PersonalItemKind, object, string]>([
  ['rifle', { name: 'Match rifle' }, 'Match rifle'],
  ['load', {}, 'load x'],
  ['equipmentSetting', { title: '' }, 'Setting x'],
  ['reloadBatch', { lot: '', loadedAt: '2026-05-01' }, '2026-05-01'],
  ['reloadBatch', {}, 'Batch x'],
  ['reloadBatch', { lot: 'Lot 7', id: 'x-copy-1A2B3C4', copyOf: 'x' }, 'Lot 7 (other version)'],
  ['reloadPhotoDraft', { name: 'Photo' }, 'Photo review x'],
  ['reloadPhotoDraft', { createdAt: '2026-12-29 08:57' }, 'Reloading photo of 2026-12-29 08:57'],
  ['dopeRecord', { distanceM: 0 }, '0 m DOPE'],
  ['dopeRecord', {}, 'Recorded m DOPE'],
  ['chronographSession', { capturedAt: '2026-05-01' }, '2026-05-01'],
])('a %s with %j is called %j', (kind, item, label) => {
  expect(personalItemLabel(kind, { id: 'x', ...item })).toBe(label);
});

// 600 yd are 548.64 m, so the stored 548.6 reads as 600 yd. The metres stay in brackets, and a
// no-break space holds the number to its unit.
test('a record that is called by its distance tells it in the chosen unit', () => {
  const record = { id: 'x', distanceM: 548.6 };
  const called = (distanceUnit: 'm' | 'yd') =>
    personalItemLabel('dopeRecord', record, { dopeRecords: [record], settings: { distanceUnit } });
  expect([called('m'), called('yd')]).toEqual(['548.6 m DOPE', '600\u00a0yd (548.6 m) DOPE']);
});

// The name `toString` is inherited by every plain object: only a check for own keys keeps it from
// passing as a kind.
test('finds an item in the list of its kind only', () => {
  const data = { rifles: [{ id: 'x' }], loads: [] };
  expect(getPersonalItem(data, { kind: 'rifle', id: 'x' })).toBe(data.rifles[0]);
  expect(getPersonalItem(data, { kind: 'load', id: 'x' })).toBeNull();
  expect(getPersonalItem(data, { kind: 'toString' as PersonalItemKind, id: 'x' })).toBeNull();
});

test('the other version of a record says so for as long as its original is there under the same name', () => {
  const original = { id: 'x', lot: 'Lot 7' };
  const copy = { id: 'x-copy-1A2B3C4', copyOf: 'x', lot: 'Lot 7' };
  const thrownAway = { trashedAt: '2026-05-01T00:00:00.000Z' };
  const named = (version: object, ...reloadBatches: { id: string }[]) =>
    personalItemLabel('reloadBatch', { ...copy, ...version }, { reloadBatches });
  expect(named({}, original)).toBe('Lot 7 (other version)');
  expect(named({ lot: 'Lot 8' }, original)).toBe('Lot 8');
  // One in Trash and one in use aren't namesakes, so the mark goes; with both in Trash, below, it
  // is back.
  expect(named({}, { ...original, ...thrownAway })).toBe('Lot 7');
  expect(named(thrownAway, { ...original, ...thrownAway })).toBe('Lot 7 (other version)');
  expect(named({})).toBe('Lot 7');
  // The end of the lot repeats the last characters of the copy's id, 1A2B3C4, and is cut off as
  // the app's own mark.
  expect(named({ lot: '20260501-X (copy 3C4)' })).toBe('20260501-X');
});

// The middle rifle is in both slices: beside another caliber it is told by its own, beside the
// same one nothing is left to add.
test('rifles of one name are called by what differs in them, where anything does', () => {
  const rifles = ['6.5 Creedmoor', '.308 Winchester', '.308 Winchester'].map((caliber, at) => ({
    id: `rifle ${at}`,
    name: 'Ridge',
    caliber,
  }));
  const labels = (among: typeof rifles) =>
    among.map((rifle) => personalItemLabel('rifle', rifle, { rifles: among }));
  expect(labels(rifles.slice(0, 2))).toEqual(['Ridge (6.5 Creedmoor)', 'Ridge (.308 Winchester)']);
  expect(labels(rifles.slice(1))).toEqual(['Ridge', 'Ridge']);
});

// The charges of 44 and 47 grains differ too, yet the rifle settles it. Two settings share the
// Mauser, so their load is added, by its bare name. The batches name no rifle: theirs is found
// through the load, from `g` to `a` to Sako.
test('records of one name are called by whose they are, before any figure, and by nothing where the name is theirs alone', () => {
  const among = {
    rifles: ['Sako', 'Mauser'].map((name) => ({ id: name, name })),
    loads: [
      { id: 'a', name: 'Match', rifleId: 'Sako', powderChargeGrains: 44 },
      { id: 'b', name: 'Match', rifleId: 'Mauser', powderChargeGrains: 47 },
      { id: 'c', name: 'Hunter', rifleId: 'Mauser', powderChargeGrains: 46 },
    ],
    equipmentSettings: [
      { id: 'd', title: 'Neck bushing', rifleId: 'Sako' },
      { id: 'e', title: 'Neck bushing', loadId: 'b', rifleId: 'Mauser' },
      { id: 'f', title: 'Neck bushing', loadId: 'c', rifleId: 'Mauser' },
    ],
    reloadBatches: [
      { id: 'g', lot: 'Q1', loadId: 'a' },
      { id: 'h', lot: 'Q1', loadId: 'b' },
    ],
  };
  const called = (kind: 'load' | 'equipmentSetting' | 'reloadBatch', items: readonly object[]) =>
    items.map((item) => personalItemLabel(kind, { ...item }, among));
  expect(called('load', among.loads)).toEqual(['Match (Sako)', 'Match (Mauser)', 'Hunter']);
  expect(called('equipmentSetting', among.equipmentSettings)).toEqual([
    'Neck bushing (Sako)',
    'Neck bushing (Mauser · Match)',
    'Neck bushing (Mauser · Hunter)',
  ]);
  expect(called('reloadBatch', among.reloadBatches)).toEqual(['Q1 (Sako)', 'Q1 (Mauser)']);
});
