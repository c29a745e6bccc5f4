/*
 * Checks which loads and batches are counted as made with a given powder tin when several tins
 * share one name. The builders make plain records around a single load, and `madeWith` boils the
 * answer for one tin down to a string of ids. Most cases ask this for two namesakes in turn, so a
 * batch credited to the wrong tin shows up in both answers. The last case instead renames a tin
 * and looks at the texts that result.
 */
import { expect, test } from 'vitest';
import { dependenciesFor } from '../../cabinet/dependencies';
import { workspace } from '../../cabinet/testing/workspace';
import type { LocalData } from '../../document/local-data';
import { withPartCalled } from './renamed-part';

const TIME = '2031-03-01T09:00:00.000Z';
const partOf = (id: string, members: object = {}) => ({
  ...{ id, name: 'Harrier 4', categoryCode: 'powder', createdAt: TIME, updatedAt: TIME, ...members },
});
const ofLot = (lot: string) => ({ values: [{ fieldKey: 'lot', label: 'Lot', value: lot, unit: null }] });
/**
 * The batch's own `lot` is just its id; a tin's lot is read from the `powder` text. `members` is
 * spread last, so a case can replace either date.
 */
const batchOf = (id: string, powder: string, members: object = {}) => ({
  ...{ id, loadId: 'load', lot: id, powder, loadedAt: '2031-03-20', createdAt: '2031-03-20T09:00:00.000Z' },
  ...members,
});
/**
 * The load stays attached to `first` even when `components` has no such part, which the deletion
 * case relies on.
 */
const recordOf = (components: readonly object[], reloadBatches: readonly object[], attachedTo = 'first') =>
  workspace({
    components,
    reloadBatches,
    loads: [
      {
        ...{ id: 'load', name: 'Match', rifleId: 'rifle', powder: 'Harrier 4', updatedAt: TIME },
        componentAttachments: [{ componentId: attachedTo, role: 'powder' }],
      },
    ],
    ...{ reloadPhotoDrafts: [], dopeRecords: [], chronographSessions: [], equipmentSettings: [] },
  });
/**
 * Sorting makes the answer independent of record order. Ids may contain spaces, so "of winter" is
 * one batch.
 */
const madeWith = (document: LocalData, id: string): string =>
  dependenciesFor(document, { kind: 'component', id })
    .map(({ item }) => item.id)
    .sort()
    .join(' ');

test('a batch counts for the tin whose lot it names, and else for that of its load', () => {
  const document = recordOf(
    [partOf('first', ofLot('HA-2261')), partOf('second', { notes: 'Lot HA-2390. Opened in May' })],
    [
      batchOf('worded', 'Harrier 4, lot HA-2390'),
      batchOf('bare', 'Harrier 4 HA-2390'),
      batchOf('unsaid', 'Harrier 4'),
      batchOf('own', 'Harrier 4 (lot HA 2261)'),
      batchOf('unknown', 'Harrier 4, lot HA-9'),
      batchOf('other', 'Harrier 4 XL, lot HA-2390'),
    ],
  );
  // `unsaid` names no lot and follows its load's attachment to `first`. `unknown` and `other`
  // belong to neither tin: one names a lot that neither has, the other a different powder.
  expect(madeWith(document, 'first')).toBe('load own unsaid');
  expect(madeWith(document, 'second')).toBe('bare worded');
});

test('what was loaded after a tin went to the archive came from the one that was open', () => {
  const archivedAt = '2031-03-20T08:00:00.000Z';
  const document = recordOf(
    [partOf('first', { ...ofLot('HA-2261'), archivedAt }), partOf('second', ofLot('HA-2390'))],
    [
      batchOf('after', 'Harrier 4'),
      batchOf('before', 'Harrier 4', { createdAt: TIME }),
      batchOf('written late', 'Harrier 4', { loadedAt: '2031-03-19' }),
      batchOf('of winter', 'Harrier 4', { loadedAt: 'Feb 2031' }),
    ],
  );
  // The archiving was at 08:00 on 20 March. `after` was entered at 09:00 with that day as its
  // loading date, so it goes to `second`; `written late` was entered then too, but loaded on the
  // 19th.
  expect(madeWith(document, 'first')).toBe('before load of winter written late');
  expect(madeWith(document, 'second')).toBe('after');
});

test('once a second record of a part is deleted for good, the one that stays has all that was made with it', () => {
  const document = recordOf([partOf('second')], [batchOf('box', 'Harrier 4')]);
  // A missing attached part is not enough: until `formerRecords` lists it as deleted, the load
  // still counts as made with `first`.
  expect(madeWith(document, 'second')).toBe('');
  const formerRecords = [
    { id: 'component:first', name: 'Harrier 4', editedAt: TIME, updatedAt: TIME },
  ] as LocalData['formerRecords'];
  expect(madeWith({ ...document, formerRecords }, 'second')).toBe('box load');
});

test('a part’s new name reaches the batches that name their lot, and leaves them that', () => {
  const document = recordOf(
    [partOf('first'), partOf('second', ofLot('HA-7'))],
    [batchOf('worded', 'Harrier 4, lot HA-2390'), batchOf('others', 'Harrier 4 lot HA-7')],
  );
  const { loads, reloadBatches } = withPartCalled('first', 'Harrier 4 XL')(document);
  // Loads come first in the array, then batches in their given order. `others` keeps its text
  // because HA-7 is the lot of `second`.
  expect([...loads, ...reloadBatches]).toMatchObject([
    { powder: 'Harrier 4 XL' },
    { powder: 'Harrier 4 XL, lot HA-2390' },
    { powder: 'Harrier 4 lot HA-7' },
  ]);
});
