/*
 * Checks that a document whose long lists lie in database rows of their own stays whole through
 * saves, updates from the single-row form, damage and interruptions. The tests share one simulated
 * phone: its rows outlast stop and start, which is how a restart of the app is played, and are
 * erased after each test. Most of them write the same long document, restart, and compare what is
 * read with what was saved. Storage work that goes in steps is either run through with atOnce or
 * advanced by hand where something has to happen in between.
 */
import { afterEach, expect, test } from 'vitest';
import type { DatabaseConnection, Databases } from '../../platform/database';
import { storedBatchFromRecord } from '../../reloading/batch/batch-row';
import { fullBatch } from '../../reloading/testing/full-batch';
import { atOnce } from '../../shared/in-turns';
import { isReadLater } from '../../shared/read-later';
import { textOf } from '../../shared/stored-values';
import { createDefaultData } from '../defaults';
import { personalItemAccountScopeHash, personalItemIdHash } from '../items/tombstones';
import type { LocalData } from '../local-data';
import { normalizePersonalItemData } from '../normalize';
import { SCHEMA_VERSION } from '../schema';
import type { DocumentStorage } from './document-storage';
import { earlyEntries, withEarlyEntries } from './early-entries';
import { accountLocalDataKey } from './stored-keys';
import { createPhone, rowsOf } from './testing/phone';

const key = accountLocalDataKey('owner');
const phone = createPhone();
afterEach(phone.erase);

/**
 * 28 characters times 40 make 1,120 a note, so 300 entries hold 336,000 characters of notes. At
 * about 100,000 to a row, such a list needs several rows.
 */
const notes = 'Seated on a warm afternoon. '.repeat(40);
/**
 * The id is the index, so the entry at place 200 has the id '200'.
 */
const entries = (count: number) => Array.from({ length: count }, (_, i) => ({ id: `${i}`, notes }));

/** No first screen asks for them. */
const reloadBatches = Array.from({ length: 20 }, (_, i) => storedBatchFromRecord(fullBatch(`batch-${i}`, 1)));

/** As an older release has stored it: in one row. */
const long = {
  ...createDefaultData(),
  reloadBatches,
  dopeRecords: entries(300),
  later: { entries: entries(300) },
};
const longText = JSON.stringify(long);

/**
 * The other entries stay the same objects. Stored rows are recognised by the identity of their
 * entries, so copying them all would make every row of the list look new.
 */
const withNote = (document: LocalData, place: number, note: string): LocalData => ({
  ...document,
  dopeRecords: document.dopeRecords.map((entry, i) => (i === place ? { ...entry, notes: note } : entry)),
});

/**
 * Undefined when the record can't be read, so a comparison with a note fails then too.
 */
const noteAt = (records: DocumentStorage, place: number) =>
  records.readStoredLocalData(key)?.dopeRecords[place]?.notes;

/** Databases that tell how many characters were written. */
function counting(): { databases: Databases; written(): number } {
  let written = 0;
  const counted = (connection: DatabaseConnection): DatabaseConnection => ({
    ...connection,
    // Counts the strings passed as values, keys included; text inside the SQL itself isn't
    // counted.
    run(sql, values = []) {
      for (const value of values) written += typeof value === 'string' ? value.length : 0;
      return connection.run(sql, values);
    },
  });
  return {
    databases: { ...phone.databases, open: (name) => counted(phone.databases.open(name)) },
    // Starts again from zero with each call, so a test learns what was written since it last
    // asked.
    written() {
      const count = written;
      written = 0;
      return count;
    },
  };
}

test('a save of a long record writes what has changed, and the next start finds it all', () => {
  phone.store({ [key]: longText });
  const { databases, written } = counting();
  const records = phone.start(databases);
  let document = records.readStoredLocalData(key)!;
  atOnce(records.writeAhead(document, key));
  // The two lists of 300 entries alone hold 672,000 characters of notes, so this shows that both
  // were written ahead.
  expect(written()).toBeGreaterThan(600_000);
  records.writeLocalData(document, key);
  // The save that follows finds the rows stored and has little more to write than the record's own
  // row.
  expect(written()).toBeLessThan(50_000);

  // A look at another account in between must not make the storage forget which rows it has.
  // Writing both lists again would take over 600,000 characters and break the limit below.
  const other = accountLocalDataKey('friend');
  expect(atOnce(records.readBesideOpen(other))).toBeNull();
  // One save changes an entry in the middle and the next adds one at the end, so rows in two
  // places are replaced while the others have to stay.
  document = withNote(document, 200, 'Cold barrel');
  records.writeLocalData(document, key);
  document = { ...document, dopeRecords: [...document.dopeRecords, { id: 'new', notes: 'One more' }] };
  records.writeLocalData(document, key);
  expect(written()).toBeLessThan(300_000);
  phone.stop();
  // Read after a restart, so the entries come from the database and not from memory.
  const { dopeRecords, ...rest } = phone.start().readStoredLocalData(key)!;
  expect(dopeRecords).toEqual(document.dopeRecords);
  expect(rest).toMatchObject({ later: long.later });
});

test('a start alone writes nothing, though it makes some entries anew', () => {
  const dopeRecords = Array.from({ length: 2000 }, (_, i) => ({ id: `dope-${i}` }));
  phone.start().writeLocalData(normalizePersonalItemData({ ...createDefaultData(), dopeRecords }), key);
  phone.stop();
  const { databases, written } = counting();
  const records = phone.start(databases);
  const document = records.readStoredLocalData(key)!;
  atOnce(records.writeAhead(document, key));
  records.writeLocalData(document, key);
  // The ids of the 2,000 entries alone come to more than 16,000 characters, so a list that was
  // written again would go far past this.
  expect(written()).toBeLessThan(1000);
});

test('an older release takes a long record for a newer one’s, and a short one for its own', () => {
  const records = phone.start();
  // Reads the version from the record's own row, as a release would that knows nothing of the
  // other rows.
  const versionOfRow = () => JSON.parse(records.readRawLocalValue(key)!).schemaVersion;
  records.writeLocalData(long as LocalData, key);
  expect(versionOfRow()).toBeGreaterThan(SCHEMA_VERSION);
  // The first releases open whatever passes this.
  expect(() => normalizePersonalItemData(JSON.parse(records.readRawLocalValue(key)!))).toThrow(
    'Permanent-delete',
  );
  const short = createDefaultData();
  records.writeLocalData(short, key);
  // Once the document is short again, the rows of its former lists have to be gone and its own row
  // is plain JSON.
  expect(rowsOf(records)).toEqual({ [key]: JSON.stringify(short) });
});

/**
 * Each statement takes the key of one row. '[{' fails in JSON.parse, '{}' is JSON but no list, and
 * '[]' is a list whose 0 entries don't agree with the count kept in the record's own row.
 */
const DAMAGES: [name: string, damage: string, reason: string | RegExp][] = [
  ['missing', 'DELETE FROM kv_store WHERE key = ?', 'missing'],
  ['cut off', "UPDATE kv_store SET value = '[{' WHERE key = ?", /JSON/],
  ['another value', "UPDATE kv_store SET value = '{}' WHERE key = ?", 'damaged'],
  ['shorter', "UPDATE kv_store SET value = '[]' WHERE key = ?", 'damaged'],
];

/**
 * The key of the first row besides the record's own that contains the text. It throws if there is
 * none, so a test can't go on without having damaged anything.
 */
const rowWith = (records: DocumentStorage, text: string): string =>
  Object.entries(rowsOf(records)).find(([name, value]) => name !== key && textOf(value).includes(text))![0];

test.each(DAMAGES)('a record with a row that is %s is protected', (_, damage, reason) => {
  const before = phone.start();
  before.writeLocalData(long as LocalData, key);
  before.database().run(damage, [rowWith(before, notes)]);
  // Taken after the damage: from here on nothing may change, so that what is left can still be
  // recovered.
  const found = rowsOf(before);
  phone.stop();

  const records = phone.start();
  expect(records.readStoredLocalData(key)).toBeNull();
  expect(records.protectedLocalRecords.get(key)).toMatch(reason);
  expect(() => records.writeLocalData(createDefaultData(), key)).toThrow('protected');
  // Unlike a save, writing ahead raises no error here, so the rows are compared to show that it
  // left them alone.
  atOnce(records.writeAhead(long as LocalData, key));
  expect(rowsOf(records)).toEqual(found);
});

const FAILURES = [['crash'], ['failure'], ['late failure']] as const;

/** The long record after its update, opened anew and not proven yet. */
function opened() {
  phone.start().writeLocalData(long as unknown as LocalData, key);
  phone.stop();
  const records = phone.start();
  return { records, document: atOnce(records.openLocalData(key))! };
}

test('what the first screen doesn’t ask for is read behind it, or when somebody looks there', () => {
  const { records, document } = opened();
  // A change elsewhere in the document must not cause the batches to be read.
  const entered = normalizePersonalItemData({ ...document, chatMessages: ['Cold barrel'] });
  expect(isReadLater(entered.reloadBatches)).toBe(true);
  expect(entered.reloadBatches).toHaveLength(20);
  expect(entered.reloadBatches[15]).toEqual(reloadBatches[15]);
  records.writeEarly(entered, key);
  phone.stop();

  const again = phone.start();
  const found = atOnce(again.openLocalData(key))!;
  expect(found.chatMessages).toEqual(['Cold barrel']);
  // Proving reads the rest, after which the list no longer counts as read later and an ordinary
  // save can follow.
  atOnce(again.proveOpened(key));
  expect(isReadLater(found.reloadBatches)).toBe(false);
  again.writeLocalData({ ...found, reloadBatches: found.reloadBatches.slice(1) }, key);
  phone.stop();
  expect(phone.start().readStoredLocalData(key)!.reloadBatches).toEqual(reloadBatches.slice(1));
});

test('rows that don’t tell how many entries they hold, as older releases wrote them, are read at once', () => {
  const before = phone.start();
  before.writeLocalData(long as unknown as LocalData, key);
  // Without counts, their number no longer equals that of the rows, which is what makes a list be
  // read at once instead of later.
  const text = before.readRawLocalValue(key)!.replace(/,"counts":\[[\d,]+\]/g, '');
  before.database().run('UPDATE kv_store SET value = ? WHERE key = ?', [text, key]);
  phone.stop();
  const document = atOnce(phone.start().openLocalData(key))!;
  expect(text).not.toContain('counts');
  expect(isReadLater(document.reloadBatches)).toBe(false);
  expect(document).toMatchObject({ reloadBatches, dopeRecords: long.dopeRecords });
});

test('an entry that only an older release kept doesn’t keep the others from opening', () => {
  // Entry 150 is one that normalisation drops. While the list is read behind the first screen, it
  // keeps its place there, so that the places and the stored counts still agree.
  const sessions = entries(300).map((entry) => ({ ...entry, loadId: entry.id === '150' ? '' : 'load' }));
  phone.start().writeLocalData({ ...long, chronographSessions: sessions } as unknown as LocalData, key);
  phone.stop();
  const records = phone.start();
  const document = atOnce(records.openLocalData(key))!;
  expect(isReadLater(document.chronographSessions)).toBe(true);
  atOnce(records.proveOpened(key));
  // The whole list passes its repair only with a change after the proof; then entry 150 goes and
  // the others keep their order.
  const { chronographSessions } = normalizePersonalItemData({ ...document, chatMessages: ['Cold barrel'] });
  expect(chronographSessions.map(({ id }) => id)).toEqual(
    sessions.map(({ id }) => id).filter((id) => id !== '150'),
  );
});

test('a batch that is deleted for good before all are read stays away', () => {
  const { document } = opened();
  // The tombstone names the batch by hashes made for this account and kind, so it has to be
  // matched with a list whose rows may still be unread.
  const tombstone = {
    schemaVersion: 1,
    kind: 'reloadBatch',
    accountScopeHash: personalItemAccountScopeHash('owner'),
    idHash: personalItemIdHash('owner', 'reloadBatch', 'batch-3'),
    deletedAt: document.updatedAt,
    revision: 1,
  };
  const after = normalizePersonalItemData({ ...document, personalItemTombstones: [tombstone] });
  expect(after.reloadBatches.map(({ id }) => id)).toEqual(
    reloadBatches.map(({ id }) => id).filter((id) => id !== 'batch-3'),
  );
});

test.each(DAMAGES)(
  'so is one with a row that is %s and read behind the first screen',
  (_, damage, reason) => {
    const before = phone.start();
    before.writeLocalData(long as unknown as LocalData, key);
    before.database().run(damage, [rowWith(before, 'batch-9')]);
    const found = rowsOf(before);
    phone.stop();

    const records = phone.start();
    // Opening succeeds because the damaged row hasn't been looked at yet; the lists that the first
    // screen needs are there.
    const document = atOnce(records.openLocalData(key))!;
    expect(document.dopeRecords).toHaveLength(300);
    // Even a save that would empty the list is refused: the damage comes to light first, and from
    // then on the record is protected like one that was found damaged at the start.
    expect(() => records.writeLocalData({ ...document, reloadBatches: [] }, key)).toThrow(reason);
    expect(records.protectedLocalRecords.get(key)).toMatch(reason);
    expect(records.readStoredLocalData(key)).toBeNull();
    expect(() => records.writeLocalData(createDefaultData(), key)).toThrow('protected');
    expect(rowsOf(records)).toEqual(found);
  },
);

test.each(FAILURES)('a %s at any step of an update or a save loses nothing that was saved', (kind) => {
  let steps = 0;
  // Each round fails one step later than the one before, until a round ends without reaching its
  // failure. Then every step has had its turn.
  for (let isDone = false; !isDone; steps += 1) {
    phone.store({ [key]: longText });
    const failing = phone.failingAt(steps + 1, kind);
    const running = phone.start(failing.databases);
    // The notes that may be found after the restart. A note is added before its save and the
    // former one removed once the save returns: notes, then notes and first, then first. If the
    // save breaks off in between, either of the two is right.
    const saved: string[] = [notes];
    let document: LocalData | null = null;
    try {
      document = running.readStoredLocalData(key)!;
      const ahead = running.writeAhead(document, key);
      // Only one step of the update is taken, so the first save falls into the middle of it.
      ahead.next();
      // Somebody saves before the update is through.
      for (const note of ['first', 'second']) {
        const changed = withNote(document, 200, note);
        saved.push(note);
        running.writeLocalData(changed, key);
        saved.shift();
        document = changed;
        atOnce(ahead);
      }
    } catch {
      // The last save wasn't confirmed. The change is taken back, and something else saved.
      if (document && kind !== 'crash') {
        // The same running storage must still be able to save after a failure. As this save goes
        // without the failed note, that note may not be found any more: first and second become
        // first.
        running.writeLocalData({ ...document, chatMessages: ['Cold barrel'] }, key);
        saved.pop();
      }
    }
    isDone = !failing.wasReached();
    phone.stop();

    const records = phone.start();
    expect(saved, `after step ${steps}`).toContain(noteAt(records, 200));
    expect(records.readStoredLocalData(key)!.dopeRecords).toHaveLength(300);
    // Nothing is left of what was begun.
    records.writeLocalData(withNote(records.readStoredLocalData(key)!, 0, 'third'), key);
    // After one more save, the record's own row has to name each row that is stored; one it
    // doesn't name would be a leftover.
    const named = records.readRawLocalValue(key)!;
    for (const row of Object.keys(rowsOf(records))) if (row !== key) expect(named).toContain(row);
    expect(noteAt(records, 0)).toBe('third');
    // The next round needs an empty phone, and afterEach runs only after the last one.
    phone.erase();
  }
  // Keeps the loop from passing for nothing: at least 16 rounds means that at least 15 of them met
  // their failure.
  expect(steps).toBeGreaterThan(15);
});

test('what was entered before the record was proven outlasts the app, unless the record has changed since', () => {
  phone.store({ [key]: longText });
  const ended = phone.start();
  ended.writeEarly(withNote(ended.readStoredLocalData(key)!, 200, 'Cold barrel'), key);
  // Early entries are kept apart, so the record itself stays as it was, character for character.
  expect(ended.readRawLocalValue(key)).toBe(longText);
  phone.stop();

  const records = phone.start();
  expect(noteAt(records, 200)).toBe('Cold barrel');
  // Another updatedAt stands for a record that was saved since. What was entered early belonged to
  // the former one and must not be laid over it.
  const ofOlderRelease = { ...long, updatedAt: '2026-05-02T06:07:08.000Z' };
  records
    .database()
    .run('UPDATE kv_store SET value = ? WHERE key = ?', [JSON.stringify(ofOlderRelease), key]);
  expect(noteAt(records, 200)).toBe(notes);
});

test('what was entered early leaves the rest of its list the record’s own, which needn’t be proven twice', () => {
  const record = normalizePersonalItemData(long);
  const found = atOnce(withEarlyEntries(record, earlyEntries(record, withNote(record, 200, 'Cold barrel'))));
  // Compared by identity, not by content: apart from the changed entry, the list has to hold the
  // record's own objects.
  expect(found.dopeRecords.filter((entry, i) => entry !== record.dopeRecords[i])).toMatchObject([
    { id: '200', notes: 'Cold barrel' },
  ]);
});

test('what was entered early is read beside a list that is damaged', () => {
  const { records, document } = opened();
  // The early entries have to carry the shortened list by themselves, because the row with batch-9
  // is deleted next and the record can no longer supply it.
  records.writeEarly({ ...document, reloadBatches: document.reloadBatches.slice(1) }, key);
  records.database().run('DELETE FROM kv_store WHERE key = ?', [rowWith(records, 'batch-9')]);
  phone.stop();
  expect(atOnce(phone.start().openLocalData(key))!.reloadBatches).toEqual(reloadBatches.slice(1));
});

test('updates that are killed again and again don’t fill the phone', () => {
  phone.store({ [key]: longText });
  // Each round stops after the rows were written ahead but before a save names them. The same
  // number of rows each time shows that the leftovers of one round don't add to those of the next.
  const counts = [1, 2, 3].map(() => {
    const records = phone.start();
    atOnce(records.writeAhead(records.readStoredLocalData(key)!, key));
    const count = Object.keys(rowsOf(records)).length;
    phone.stop();
    return count;
  });
  expect(counts).toEqual([counts[0], counts[0], counts[0]]);
  expect(noteAt(phone.start(), 200)).toBe(notes);
});

test('whose record it is can be told of a short one and of one in rows', () => {
  const settings = { ...long.settings, ownerUserId: 'anna@example.org' };
  const records = phone.start(phone.databases);
  for (const document of [
    { ...createDefaultData(), settings },
    { ...long, settings },
  ]) {
    // The second document is long, so its settings lie one level deeper in the record's own row,
    // inside the document that is wrapped there. The owner has to be found in both forms.
    records.writeLocalData(document, key);
    expect(records.ownerOf(key).emails).toContain('anna@example.org');
  }
});
