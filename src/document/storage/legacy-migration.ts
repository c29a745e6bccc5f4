import { inTransaction } from '../../platform/in-transaction';
import { errorText } from '../../shared/error-text';
import type { Steps } from '../../shared/in-turns';
import { preferStored } from '../../shared/prefer-stored';
import { sha256Text } from '../../shared/sha256';
import { textOf } from '../../shared/stored-values';
import { createDefaultData } from '../defaults';
import type { LocalData } from '../local-data';
import { normalizePersonalItemData } from '../normalize';
import { withOwnerAddress } from '../owner-addresses';
import { type DocumentStorage, INSERT } from './document-storage';
import {
  LEGACY_RECOVERY_COPY_PREFIX,
  legacyMigrationClaimKey,
  legacyRecoveryCopyKey,
  parseLegacyMigrationClaim,
} from './legacy-claim';
import { planLegacyLocalMigration } from './legacy-plan';
import { decodeRawLocalData } from './protected-state';
import {
  PRE_BUILD21_SCOPED_RECOVERY_COMPLETE,
  preBuild21ScopedRecoveryMarkerKey,
  preserveExactLegacyRecoveryCopy,
  preservePreBuild21ScopedRow,
  type RawRows,
} from './recovery-copies';
import { accountLocalDataKey, LEGACY_LOCAL_DATA_KEY } from './stored-keys';

const INSERT_IF_ABSENT = 'INSERT OR IGNORE INTO kv_store (key, value, updated_at) VALUES (?, ?, ?)';
const FIND_COPY = 'SELECT key FROM kv_store WHERE key BETWEEN ? AND ? AND value = ?';

export interface VerifiedAccount {
  accountId: string;
  accountEmail: string;
  serverAddress: string;
}

/**
 * Opens a verified account's document, a little at a time. On the way, and once each, it keeps a copy of the record as older releases
 * left it and takes over the phone's single-user record when that is this account's. Whatever fails there
 * protects the key: the account opens with what could be read, and nothing is written over.
 */
export function* localDataForVerifiedAccount(
  records: DocumentStorage,
  account: VerifiedAccount,
): Steps<{ key: string; data: LocalData }> {
  const key = accountLocalDataKey(account.accountId);
  const { found, failure } = keepFoundRecord(records, key);
  const own = yield* records.openLocalData(key);
  if (failure !== null) records.protectedLocalRecords.set(key, failure);

  const legacyValue = records.readRawLocalValue(LEGACY_LOCAL_DATA_KEY);
  const migrated = legacyValue === null ? null : takeOverLegacyRecord(records, account, legacyValue, found);
  return { key, data: ownedBy(account, own ?? migrated ?? createDefaultData()) };
}

/** Whether the account has a record, which is copied first if this release hasn't opened it before. */
function keepFoundRecord(records: DocumentStorage, key: string): { found: boolean; failure: string | null } {
  try {
    const marker = records.readRawLocalValue(preBuild21ScopedRecoveryMarkerKey(key));
    // Read for nothing, years of records would hold up every start.
    if (marker === PRE_BUILD21_SCOPED_RECOVERY_COMPLETE)
      return { found: records.holdsRow(key), failure: null };
    const { sourceRawValue } = preservePreBuild21ScopedRow(rowsOf(records), key);
    return { found: sourceRawValue !== null, failure: null };
  } catch (error) {
    const failure = errorText(error, 'The exact pre-Build21 scoped recovery value could not be verified.');
    return { found: records.readRawLocalValue(key) !== null, failure };
  }
}

/** Secures a copy of the single-user record and, when that is the account's, moves it in. */
function takeOverLegacyRecord(
  records: DocumentStorage,
  account: VerifiedAccount,
  legacyValue: string,
  accountRecordExists: boolean,
): LocalData | null {
  const key = accountLocalDataKey(account.accountId);
  const digest = legacyDigest(records, legacyValue);
  const claimKey = legacyMigrationClaimKey(digest);
  // An account with a record of its own takes nothing over, so the old one needn't even be understood.
  const legacy = accountRecordExists ? null : decodeRawLocalData(legacyValue);
  const readClaim = () => parsedOrText(records.readRawLocalValue(claimKey));
  const planNow = () =>
    planLegacyLocalMigration({
      accountId: account.accountId,
      accountEmail: account.accountEmail,
      accountRecordExists,
      rawLegacyValue: legacyValue,
      knownSha256: digest,
      decodedLegacyAvailable: legacy !== null,
      legacyOwner: legacy?.settings.ownerUserId,
      storedClaimValue: readClaim(),
      now: records.now(),
    });
  const keepCopy = () =>
    preserveExactLegacyRecoveryCopy(rowsOf(records), legacyRecoveryCopyKey(digest), legacyValue);
  const protect = (error: unknown, otherwise: string) => {
    records.protectedLocalRecords.set(key, errorText(error, otherwise));
    return null;
  };

  const { action } = planNow();
  try {
    keepCopy();
  } catch (error) {
    return protect(error, 'The legacy recovery copy could not be verified.');
  }
  if (action !== 'copy_matching_legacy' || !legacy) return null;

  try {
    const migrated = inTransaction(records.database(), () => {
      if (records.readRawLocalValue(key) !== null) return null;
      const { action: allowed, reason, claim } = planNow();
      if (allowed !== 'copy_matching_legacy') throw new Error(reason);
      keepCopy();
      const document = ownedBy(account, { ...legacy, pendingSync: true });
      records.database().run(INSERT, [key, JSON.stringify(document), records.now()]);
      rowsOf(records).insertRawValueIfAbsent(claimKey, JSON.stringify(claim));
      const held = parseLegacyMigrationClaim(readClaim());
      if (held?.destinationKey !== key || held.sourceSha256 !== digest) {
        throw new Error('The one-account legacy migration claim could not be verified.');
      }
      return document;
    });
    return migrated ?? records.readStoredLocalData(key);
  } catch (error) {
    return protect(error, 'Legacy migration stopped safely.');
  }
}

const rowsOf = (records: DocumentStorage): RawRows => ({
  readRawValue: records.readRawLocalValue,
  insertRawValueIfAbsent: (key, value) => {
    records.database().run(INSERT_IF_ABSENT, [key, value, records.now()]);
  },
});

/**
 * The legacy record stays on the phone for good, and hashing it would cost a second or more at every start. Its
 * verified copy carries the digest in its key.
 */
function legacyDigest(records: DocumentStorage, legacyValue: string): string {
  const copy = records
    .database()
    .first(FIND_COPY, [`${LEGACY_RECOVERY_COPY_PREFIX}0`, `${LEGACY_RECOVERY_COPY_PREFIX}g`, legacyValue]);
  return copy ? textOf(copy.key).slice(LEGACY_RECOVERY_COPY_PREFIX.length) : sha256Text(legacyValue);
}

function parsedOrText(value: string | null): unknown {
  try {
    return value === null ? null : JSON.parse(value);
  } catch {
    return value;
  }
}

function ownedBy({ accountEmail, serverAddress }: VerifiedAccount, document: LocalData): LocalData {
  const owned = withOwnerAddress({ ...document.settings, serverAddress }, accountEmail);
  const settings = preferStored(document.settings, owned);
  return normalizePersonalItemData(preferStored(document, { ...document, settings }));
}
