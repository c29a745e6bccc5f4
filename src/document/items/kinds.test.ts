import { expect, test } from 'vitest';
import { getPersonalItem, type PersonalItemKind, personalItemLabel } from './kinds';

test.each<[PersonalItemKind, object, string]>([
  ['rifle', { name: 'Match rifle' }, 'Match rifle'],
  ['load', {}, 'load x'],
  ['equipmentSetting', { title: '' }, 'Setting x'],
  ['reloadBatch', { lot: '', loadedAt: '2026-05-01' }, '2026-05-01'],
  ['reloadBatch', {}, 'Batch x'],
  ['reloadBatch', { lot: 'Lot 7', id: 'x-copy-1A2B3C4', copyOf: 'x' }, 'Lot 7 (copy 3C4)'],
  ['reloadPhotoDraft', { name: 'Photo' }, 'Photo review x'],
  ['reloadPhotoDraft', { createdAt: '2026-12-29 08:57' }, 'Reloading photo of 2026-12-29 08:57'],
  ['dopeRecord', { distanceM: 0 }, '0 m DOPE'],
  ['dopeRecord', {}, 'Recorded m DOPE'],
  ['chronographSession', { capturedAt: '2026-05-01' }, '2026-05-01'],
])('a %s with %j is called %j', (kind, item, label) => {
  expect(personalItemLabel(kind, { id: 'x', ...item })).toBe(label);
});

test('finds an item in the list of its kind only', () => {
  const data = { rifles: [{ id: 'x' }], loads: [] };
  expect(getPersonalItem(data, { kind: 'rifle', id: 'x' })).toBe(data.rifles[0]);
  expect(getPersonalItem(data, { kind: 'load', id: 'x' })).toBeNull();
  expect(getPersonalItem(data, { kind: 'toString' as PersonalItemKind, id: 'x' })).toBeNull();
});
