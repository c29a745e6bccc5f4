import { afterEach, expect, test } from 'vitest';
import { atOnce } from '../../shared/in-turns';
import { sha256Text } from '../../shared/sha256';
import type { DocumentStorage } from './document-storage';
import { createLegacyMigrationClaim, legacyMigrationClaimKey, legacyRecoveryCopyKey } from './legacy-claim';
import { localDataForVerifiedAccount, type VerifiedAccount } from './legacy-migration';
import {
  PRE_BUILD21_SCOPED_RECOVERY_COMPLETE,
  preBuild21ScopedRecoveryKey,
  preBuild21ScopedRecoveryMarkerKey,
} from './recovery-copies';
import { accountLocalDataKey, LEGACY_LOCAL_DATA_KEY } from './stored-keys';
import { createPhone, NOW, rowsOf } from './testing/phone';

const ANNA = { accountId: 'anna', accountEmail: ' Anna@Example.com ', serverAddress: 'https://new.example' };
const BEN = { ...ANNA, accountId: 'ben' };
const annasKey = accountLocalDataKey(ANNA.accountId);

const phone = createPhone();
afterEach(phone.erase);

const opened = (records: DocumentStorage, account: VerifiedAccount) =>
  atOnce(localDataForVerifiedAccount(records, account));

const legacyRecord = (ownerUserId?: string) =>
  JSON.stringify({ rifles: [{ id: 'rifle-1', name: 'Old rifle' }], settings: { ownerUserId } });
const annasOldRecord = legacyRecord('anna@example.com');
const annasDigest = sha256Text(annasOldRecord);

test("moves the phone's old record into its owner's account once, and into no other", () => {
  phone.store({ [LEGACY_LOCAL_DATA_KEY]: annasOldRecord });
  const records = phone.start();

  const { key, data } = opened(records, ANNA);
  expect(key).toBe(annasKey);
  expect(data).toMatchObject({
    rifles: [{ name: 'Old rifle' }],
    pendingSync: true,
    settings: { ownerUserId: 'anna@example.com', serverAddress: 'https://new.example' },
  });
  expect(rowsOf(records)).toEqual({
    [LEGACY_LOCAL_DATA_KEY]: annasOldRecord,
    [legacyRecoveryCopyKey(annasDigest)]: annasOldRecord,
    [legacyMigrationClaimKey(annasDigest)]: JSON.stringify(
      createLegacyMigrationClaim(annasDigest, 'anna', NOW),
    ),
    [annasKey]: JSON.stringify(data),
    [preBuild21ScopedRecoveryMarkerKey(annasKey)]: PRE_BUILD21_SCOPED_RECOVERY_COMPLETE,
  });

  expect(opened(records, BEN).data.rifles).toEqual([]);
  expect(opened(records, ANNA).data).toEqual(data);

  records.database().run('DELETE FROM kv_store WHERE key = ?', [annasKey]);
  expect(opened(records, ANNA).data.rifles).toHaveLength(1);
  expect(records.protectedLocalRecords.size).toBe(0);
});

test.each([
  ['no owner', legacyRecord()],
  ['another owner', legacyRecord('ben@example.com')],
  ['no readable text', '{"rifles": ['],
])('leaves an old record with %s where it is, with a copy', (_, legacy) => {
  phone.store({ [LEGACY_LOCAL_DATA_KEY]: legacy });
  const records = phone.start();
  expect(opened(records, ANNA).data.rifles).toEqual([]);
  expect(rowsOf(records)).toEqual({
    [LEGACY_LOCAL_DATA_KEY]: legacy,
    [legacyRecoveryCopyKey(sha256Text(legacy))]: legacy,
    [preBuild21ScopedRecoveryMarkerKey(annasKey)]: PRE_BUILD21_SCOPED_RECOVERY_COMPLETE,
  });
});

test('an account keeps its own record, and a copy of it as older releases left it', () => {
  const own = JSON.stringify({ loads: [{ name: 'Own load' }] });
  phone.store({ [LEGACY_LOCAL_DATA_KEY]: annasOldRecord, [annasKey]: own });
  const records = phone.start();
  const { data } = opened(records, ANNA);
  expect(data).toMatchObject({ rifles: [], loads: [{ name: 'Own load' }] });
  records.writeLocalData(data, annasKey);
  opened(records, ANNA);
  expect(rowsOf(records)).toMatchObject({ [preBuild21ScopedRecoveryKey(annasKey)]: own });
});

test.each([
  [
    'an unknown marker',
    { [preBuild21ScopedRecoveryMarkerKey(annasKey)]: 'half done' },
    'The pre-Build21 preservation marker is invalid; local writes remain protected.',
  ],
  [
    'other bytes in the recovery slot',
    { [annasKey]: '{}', [preBuild21ScopedRecoveryKey(annasKey)]: 'other' },
    'The pre-Build21 recovery slot already contains different bytes; it was not overwritten.',
  ],
  [
    "other bytes in the old record's copy",
    {
      [LEGACY_LOCAL_DATA_KEY]: annasOldRecord,
      [legacyRecoveryCopyKey(annasDigest)]: 'other',
    },
    'The legacy recovery slot contains different bytes; migration stopped safely.',
  ],
])('opens the account read-only beside %s', (_, rows, reason) => {
  phone.store(rows);
  const records = phone.start();
  const { key, data } = opened(records, ANNA);
  expect(records.protectedLocalRecords.get(key)).toBe(reason);
  expect(() => records.writeLocalData(data, key)).toThrow(reason);
  expect(rowsOf(records)).toMatchObject(rows);
});

test('an unreadable claim keeps the old record in quarantine', () => {
  phone.store({
    [LEGACY_LOCAL_DATA_KEY]: annasOldRecord,
    [legacyMigrationClaimKey(annasDigest)]: 'not JSON',
  });
  const records = phone.start();
  expect(opened(records, ANNA).data.rifles).toEqual([]);
});

test.each([['crash'], ['failure']] as const)(
  'a %s at any step loses nothing, and the next start goes on',
  (kind) => {
    let steps = 0;
    for (let isDone = false; !isDone; steps += 1) {
      phone.store({ [LEGACY_LOCAL_DATA_KEY]: annasOldRecord });
      const failing = phone.failingAt(steps + 1, kind);
      try {
        const interrupted = phone.start(failing.databases);
        const { key, data } = opened(interrupted, ANNA);
        // What the app saves next must not take the place of the record that is still to come.
        interrupted.writeLocalData(data, key);
      } catch {
        // The account didn't open, or its record is protected.
      }
      isDone = !failing.wasReached();
      phone.stop();

      const records = phone.start();
      expect(opened(records, ANNA).data.rifles, `after step ${steps}`).toHaveLength(1);
      expect(records.protectedLocalRecords.size).toBe(0);
      expect(rowsOf(records)).toMatchObject({
        [LEGACY_LOCAL_DATA_KEY]: annasOldRecord,
        [legacyRecoveryCopyKey(annasDigest)]: annasOldRecord,
      });
      phone.erase();
    }
    expect(steps).toBeGreaterThan(15);
  },
);
