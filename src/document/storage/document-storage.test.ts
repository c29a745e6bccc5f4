/*
 * Runs the storage of the document on a simulated phone whose rows can be filled and compared
 * directly. A test usually stores a text, starts the phone, reads the record and then tries to
 * write. The order matters, because a reading that fails marks the key as protected and later
 * writes to it are refused. Stopping and starting again shows what has really been kept outside
 * memory.
 */
import { afterEach, expect, test } from 'vitest';
import { ledgerOfYears } from '../../calibration/testing/ledger-of-years';
import { photoOf, workspaceWith } from '../../targets/photos/testing/photographed-sheet';
import { createDefaultData } from '../defaults';
import { decodeRawLocalData } from './protected-state';
import { accountLocalDataKey, LEGACY_LOCAL_DATA_KEY, LOCAL_DATABASE_NAME } from './stored-keys';
import { createPhone, rowsOf } from './testing/phone';

/**
 * The id has blanks around it and a slash within: the key is made from the trimmed id,
 * percent-encoded, so it ends in 'owner%2F1'.
 */
const key = accountLocalDataKey(' owner/1 ');
const phone = createPhone();
// All tests share the one phone, so its rows must be gone before the next test begins.
afterEach(phone.erase);

test('an account finds its document again after a restart', () => {
  expect(key).toBe('quenlark.record.v2.owner%2F1');
  const records = phone.start();
  // A missing row gives null just as a damaged one does, but it protects nothing: the writes that
  // follow go through.
  expect(records.readStoredLocalData(key)).toBeNull();
  const document = { ...createDefaultData(), chatMessages: ['zeroed today'] };
  records.writeLocalData(createDefaultData(), key);
  records.writeLocalData(document, key);
  phone.stop();
  expect(phone.start().readStoredLocalData(key)).toEqual({ ...document, personalItemTombstones: [] });
});

test('what was opened and not changed isn’t written out again', () => {
  // Indented on purpose: the storage writes compact text, so a needless rewrite would show in the
  // row even with the same content.
  const text = JSON.stringify({ ...createDefaultData(), personalItemTombstones: [] }, null, 1);
  phone.store({ [key]: text });
  const records = phone.start();
  const document = records.readStoredLocalData(key)!;
  records.writeLocalData(document, key);
  expect(rowsOf(records)).toEqual({ [key]: text });
  const changed = { ...document, chatMessages: ['zeroed today'] };
  records.writeLocalData(changed, key);
  // This is the object that was opened, but the row holds the changed document by now. Skipping
  // the write because the object is known would lose the way back.
  records.writeLocalData(document, key);
  expect(rowsOf(records)).toEqual({ [key]: JSON.stringify(document) });
});

const INVALID = 'The local record is not a valid TallowVane-compatible data object.';

// Each row holds a stored value and the reason expected for it. Texts that don't parse are matched
// by the word JSON alone, as the wording of the rest belongs to the JavaScript engine. Version 7
// is refused because it is above `SCHEMA_VERSION`, which is 6.
test.each([
  ['a text cut off', '{"rifles": [{"id": "rif', /JSON/],
  ['an empty text', '', /JSON/],
  ['null', 'null', INVALID],
  ['a list', '[1]', INVALID],
  ['a number', '42', INVALID],
  ['bytes', new Uint8Array([1, 2]), 'The local SQLite record could not be read.'],
  [
    'a broken ledger',
    '{"calibration": {"shotEvents": [{"id": "a"}, {"id": "a"}]}}',
    'Shot events IDs must be unique.',
  ],
  ["a newer release's document", '{"schemaVersion": 7, "rifles": []}', 'A newer release of TallowVane'],
  ['broken tombstones', '{"personalItemTombstones": 5}', 'Permanent-delete tombstones must be an array.'],
])('never writes over a record that holds %s', (_, value, reason) => {
  phone.store({ [key]: value });
  const records = phone.start();
  expect(records.readStoredLocalData(key)).toBeNull();
  expect(records.protectedLocalRecords.get(key)).toMatch(reason);
  // The reason follows the colon; `toThrow` with a text asks only that the message contains it.
  expect(() => records.writeLocalData(createDefaultData(), key)).toThrow(
    `Local record ${key} is protected because recovery is required: `,
  );
  expect(rowsOf(records)).toEqual({ [key]: value });
});

test('a damaged history is found before the first save takes its place, whatever that says', () => {
  const { ledger } = ledgerOfYears(10);
  const sound = { ...createDefaultData(), calibration: ledger };
  // Still valid JSON with the right members: only one number differs, so that a stored fingerprint
  // no longer fits its content.
  const text = JSON.stringify(sound).replace('"elevationMoa":4', '"elevationMoa":5');
  phone.store({ [key]: text });
  const records = phone.start();
  expect(records.readStoredLocalData(key)).not.toBeNull();
  // Opening the record did not find the damage; the first save does, before it replaces the row.
  // The document handed over is sound, so it is the stored one that is checked.
  expect(() => records.writeLocalData(sound, key)).toThrow('snapshot fingerprint failed.');
  expect(records.protectedLocalRecords.has(key)).toBe(true);
  expect(records.readRawLocalValue(key)).toBe(text);
});

test('a photo that was changed beside the record is put aside, and holds up no save', () => {
  phone.store({ [key]: JSON.stringify(createDefaultData()) });
  const ended = phone.start();
  const photos = JSON.stringify(workspaceWith({ originals: [photoOf()] }));
  // One pixel more than the photo was recorded with, so the entry contradicts its own record.
  const targetPhotoWorkspace = JSON.parse(photos.replace('"pixelWidth":2100', '"pixelWidth":2101'));
  // Goes beside the main row, which still holds the default document; the next start has to put
  // the two together.
  ended.writeEarly({ ...ended.readStoredLocalData(key)!, targetPhotoWorkspace }, key);
  phone.stop();
  const records = phone.start();
  const document = records.readStoredLocalData(key)!;
  // The photo is moved to `legacyUnmigrated` and not dropped. Unlike a damaged history, it leaves
  // the record open for saving.
  expect(document.targetPhotoWorkspace).toMatchObject({ originals: [], legacyUnmigrated: [{}] });
  expect(() => records.writeLocalData(document, key)).not.toThrow();
});

test('a database that another app holds protects the record until it can be read again', () => {
  phone.store({ [key]: JSON.stringify(createDefaultData()) });
  const records = phone.start();
  // Opens this side's connection before the other one takes its lock, so that it is the reading
  // that meets the lock.
  records.database();
  const other = phone.databases.open(LOCAL_DATABASE_NAME);
  other.exec('BEGIN EXCLUSIVE');
  expect(records.readStoredLocalData(key)).toBeNull();
  expect(records.protectedLocalRecords.get(key)).toMatch(/locked/);
  other.exec('COMMIT');
  // A reading that succeeds lifts the protection, so the write after it is accepted.
  expect(records.readStoredLocalData(key)).not.toBeNull();
  expect(() => records.writeLocalData(createDefaultData(), key)).not.toThrow();
});

test('what is saved while load development writes outlasts the app, and so does a note', async () => {
  phone.store({ [key]: JSON.stringify(createDefaultData()) });
  const records = phone.start();
  const opened = records.readStoredLocalData(key)!;
  records.writeLocalData(opened, key);
  const entered = { ...opened, chatMessages: ['just saved'], updatedAt: '2026-05-01T06:07:09.000Z' };
  // The transaction stays open until the callback ends, so everything tried inside it meets a
  // database that is being written.
  await records.database().later.exclusive(async ({ run }) => {
    await run("INSERT INTO kv_store VALUES ('another', 'record', '')");
    expect(() => records.writeLocalData(entered, key)).toThrow('locked');
    // The ordinary save has just failed with 'locked'. This one and the note go through under the
    // same lock, and the next start finds both.
    records.writeEarly(entered, key);
    records.writeNote('quenlark.range-captures.1', 'a shot');
  });
  phone.stop();
  const next = phone.start();
  expect(next.readStoredLocalData(key)?.chatMessages).toEqual(['just saved']);
  expect(next.readNote('quenlark.range-captures.1')).toBe('a shot');
});

test('a database that fails to open is tried again at the next use', () => {
  let failures = 1;
  const records = phone.start({
    ...phone.databases,
    open(name) {
      // Counts down after comparing: the first call sees 1 and throws, the second sees 0 and opens
      // the real database.
      if (failures-- > 0) throw new Error('disk I/O error');
      return phone.databases.open(name);
    },
  });
  expect(() => records.readRawLocalValue(key)).toThrow('disk I/O error');
  // Null means that the database was opened and has no such row; the failed attempt was not
  // remembered.
  expect(records.readRawLocalValue(key)).toBeNull();
});

// Besides the legacy key and missing ones, a key that begins like the app's own but names a
// recovery copy is refused too.
test.each([[LEGACY_LOCAL_DATA_KEY], [''], [null], ['quenlark.recovery.pre-build21.record.v2.owner']])(
  'writes nothing under the key %j',
  (foreignKey) => {
    const records = phone.start();
    expect(() => records.writeLocalData(createDefaultData(), foreignKey)).toThrow(
      'A verified account-scoped key is required for local record writes. The legacy v1 row is read-only.',
    );
    expect(rowsOf(records)).toEqual({});
  },
);

test('reads a record of 20 MB', () => {
  const notes = 'Seated on a warm afternoon. '.repeat(40);
  // Each note has 28 × 40 = 1,120 characters, and 18,000 of them make a little over 20 million.
  const dopeRecords = Array.from({ length: 18_000 }, (_, i) => ({ id: `dope-${i}`, notes }));
  phone.store({ [key]: JSON.stringify({ ...createDefaultData(), dopeRecords }) });
  expect(phone.start().readStoredLocalData(key)?.dopeRecords).toHaveLength(18_000);
});

test('a text that is no record decodes to nothing', () => {
  expect(decodeRawLocalData('[')).toBeNull();
  // A blank id is empty once trimmed; accepted, it would give a key that names no account.
  expect(() => accountLocalDataKey(' ')).toThrow(
    'A verified account id is required for local record storage.',
  );
});
