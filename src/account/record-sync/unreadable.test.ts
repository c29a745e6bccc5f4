/*
 * Damages the server's copy of a record and checks what a newly bought phone makes of it. The
 * setup gives each test one phone with a full record, the server state as it was while sound, and
 * a function that changes that state behind the phones' backs. The new phone must still sync what
 * is sound and keep the rest apart unchanged. Where the first phone then comes back online, its
 * sound copy must leave nothing unreadable on either side.
 */
import { expect, test } from 'vitest';
import { storedLedger } from '../../calibration/testing/ledger-fixture';
import { photoOf, workspaceWith } from '../../targets/photos/testing/photographed-sheet';
import { keptBeside } from './kept-apart';
import { household } from './testing/household';
import { deleteForGood } from './testing/record-edits';
import { FAIR, OFFLINE } from './testing/weather';

type Holder = Record<string, unknown>;

/** A phone whose record has been through everything, and the server's copy of it, which anybody may have changed. */
async function withRecord() {
  const { world, network, buy } = household();
  const phone = buy('phone');
  await world.pass(1000);
  const targetPhotoWorkspace = workspaceWith({ originals: [photoOf()] });
  phone.edit((document) => ({ ...document, calibration: storedLedger(), targetPhotoWorkspace }));
  phone.put('rifle', 'rifle', { name: 'Hunting rifle' });
  // Trashing this record and then deleting it for good leaves the tombstone that several damages
  // change at index 0.
  phone.put('dopeRecord', 'old', {});
  phone.move('dopeRecord', 'old', 'trash');
  const hand = { world, kinds: ['dopeRecord'], name: '', now: phone.app.nowIso() } as const;
  phone.edit((document) =>
    deleteForGood(document, { ...hand, accountId: network.accountId, serverRevision: 1 }),
  );
  // The edits need this time to reach the server; the state read next is the yardstick for what
  // must come back after the damage.
  await world.pass(5000);
  const sound = (await network.read()).state;

  // Changes the state in place and puts it back under a revision one higher than the one read, as
  // a later write would have. The callback's return value is ignored, so it must alter the object
  // it is given.
  async function damage(change: (state: Holder) => void): Promise<void> {
    const { revision, state } = await network.read();
    change(state);
    network.putBack({ revision: revision + 1, updated_at: world.nowIso(), state: JSON.stringify(state) });
  }
  return { world, network, buy, phone, sound, damage };
}

/**
 * Walks the path one name or index at a time and returns the very object found there, not a copy,
 * so that Object.assign on it changes the state: entry(state, 'rifles', 0) is state.rifles[0]. A
 * missing step before the last one throws.
 */
const entry = (state: Holder, ...path: (string | number)[]) =>
  path.reduce<unknown>((part, name) => (part as Holder)[name], state) as Holder;

/** What somebody else's faulty program, or a thief, may write; and whether a new phone still gets all the rest. */
const DAMAGES: [what: string, change: (state: Holder) => void, note: string][] = [
  [
    'a changed calibration profile',
    (state) => Object.assign(entry(state, 'calibration', 'profileVersions', 0), { values: { bcG7: 9 } }),
    '',
  ],
  [
    'a changed shot',
    (state) => Object.assign(entry(state, 'calibration', 'shotEvents', 0, 'snapshot'), { rifle: {} }),
    'a shot at 300 m',
  ],
  [
    'a damaged step of a range day',
    (state) => Object.assign(entry(state, 'calibration', 'rangeDays', 0, 'events', 1), { at: 'noon' }),
    'a calibration step',
  ],
  [
    'a damaged deletion',
    (state) => Object.assign(entry(state, 'personalItemTombstones', 0), { revision: 'x' }),
    'the deletion of a record',
  ],
  [
    "another account's deletion",
    (state) => Object.assign(entry(state, 'personalItemTombstones', 0), { accountScopeHash: 'a'.repeat(64) }),
    'the deletion of a record',
  ],
  [
    'a changed photo',
    (state) => Object.assign(entry(state, 'targetPhotoWorkspace', 'originals', 0), { pixelWidth: 1 }),
    '',
  ],
  ['an emptied calibration', (state) => Object.assign(state, { calibration: 'none' }), ''],
  ['settings without times', (state) => Object.assign(entry(state, 'settings'), { changedAt: null }), ''],
  ['another owner', (state) => Object.assign(state, { ownerAccountId: 'account-2' }), ''],
];

// The first phone stays offline until the new one has met the damage, made an edit and sent it.
// Otherwise its sound copy could mend the server before the notes and the kept records are looked
// at.
test.each(DAMAGES)('%s parts no phone from the rest', async (_, change, named) => {
  const { world, network, buy, phone, sound, damage } = await withRecord();
  await damage(change);
  const damaged = (await network.read()).state;

  phone.phone.weather = OFFLINE;
  const next = buy('next');
  expect(await next.sync()).toMatchObject({ done: true });
  expect(next.find('rifle', 'rifle')).toMatchObject({ name: 'Hunting rifle' });
  const notes = keptBeside(next.document()).join();
  expect(notes).toContain(named);
  // Each string contains the empty text, so for the rows with '' the line above proves nothing,
  // and this one shows that no note was made.
  expect(notes === '').toBe(named === '');

  // It goes on from there, and what it can't read stays as it came.
  next.put('rifle', 'rifle', { name: 'Old rifle' });
  await world.pass(5000);
  const { rifles, unreadable } = (await network.read()).state;
  expect(rifles).toMatchObject([{ name: 'Old rifle' }]);
  for (const { value } of unreadable) {
    // The kept value may carry a rangeDayId beside what came from the server, so that member is
    // left out. The rest is compared as text, which also requires its members to be in their old
    // order.
    const { rangeDayId: _, ...asItCame } = value;
    expect(JSON.stringify(damaged)).toContain(JSON.stringify(asItCame));
  }

  phone.phone.weather = FAIR;
  // The phone with the sound record goes first, so that the new one finds it on the server when
  // its turn comes; the last sync lets the first phone meet what the new one sent.
  for (const one of [phone, next, phone]) expect(await one.sync()).toMatchObject({ done: true });
  const { calibration, personalItemTombstones, unreadable: left } = (await network.read()).state;
  expect({ calibration, personalItemTombstones }).toEqual({
    calibration: sound.calibration,
    personalItemTombstones: sound.personalItemTombstones,
  });
  expect(left).toEqual([]);
  expect(next.document().unreadable).toEqual([]);
});

test('what lies at the very depth that a server takes is sent back no deeper', async () => {
  const { world, network, buy, phone, damage } = await withRecord();
  // This is an array nested 390 deep. The test expects it back inside a text member, where its
  // brackets are mere characters and add no depth to the JSON around them.
  const deep = '['.repeat(390) + ']'.repeat(390);
  await damage((state) =>
    Object.assign(entry(state, 'personalItemTombstones', 0), { revision: JSON.parse(deep) }),
  );
  phone.phone.weather = OFFLINE;
  const next = buy('next');
  next.put('rifle', 'rifle', { name: 'Old rifle' });
  await world.pass(5000);
  const { unreadable } = (await network.read()).state;
  expect(unreadable).toMatchObject([{ value: { text: expect.stringContaining(deep) } }]);
  phone.phone.weather = FAIR;
  for (const one of [phone, next]) expect(await one.sync()).toMatchObject({ done: true });
  expect(next.document().unreadable).toEqual([]);
});

test('of two records with one id, both are kept', async () => {
  const { buy, damage } = await withRecord();
  await damage((state) => {
    // Flattening joins the old list and the copy into one list. The copy keeps the id of the first
    // rifle and differs in its name alone.
    state.rifles = [state.rifles, { ...entry(state, 'rifles', 0), name: 'Match rifle' }].flat();
  });
  const next = buy('next');
  expect(await next.sync()).toMatchObject({ done: true });
  expect(next.document().rifles.map(({ name }) => name)).toEqual(['Hunting rifle', 'Match rifle']);
});
