import { ACCOUNT_LOCAL_DATA_PREFIX } from './stored-keys';

export const PRE_BUILD21_SCOPED_RECOVERY_PREFIX = 'quenlark.recovery.pre-build21.record.v2.';
export const PRE_BUILD21_SCOPED_RECOVERY_MARKER_PREFIX = 'quenlark.recovery.pre-build21.complete.record.v2.';
export const PRE_BUILD21_SCOPED_RECOVERY_COMPLETE = 'build21-pre-hydration-preservation-complete-v1';

/** Rows that are written once and then only read. */
export interface RawRows {
  readRawValue(key: string): string | null;
  insertRawValueIfAbsent(key: string, value: string): void;
}

export interface PreBuild21Preservation {
  status: 'already_completed' | 'preserved' | 'source_missing';
  /** The account's record as it was found. */
  sourceRawValue: string | null;
  recoveryKey: string;
  markerKey: string;
}

function accountPart(key: string): string {
  const account = key.startsWith(ACCOUNT_LOCAL_DATA_PREFIX)
    ? key.slice(ACCOUNT_LOCAL_DATA_PREFIX.length)
    : '';
  if (!account) throw new Error('A verified account-scoped local data key is required.');
  return account;
}

export const preBuild21ScopedRecoveryKey = (key: string): string =>
  PRE_BUILD21_SCOPED_RECOVERY_PREFIX + accountPart(key);

export const preBuild21ScopedRecoveryMarkerKey = (key: string): string =>
  PRE_BUILD21_SCOPED_RECOVERY_MARKER_PREFIX + accountPart(key);

/** Keeps the account's record as older releases left it, once, before this one first reads and rewrites it. */
export function preservePreBuild21ScopedRow(rows: RawRows, key: string): PreBuild21Preservation {
  const recoveryKey = preBuild21ScopedRecoveryKey(key);
  const markerKey = preBuild21ScopedRecoveryMarkerKey(key);
  const sourceRawValue = rows.readRawValue(key);
  const found = { sourceRawValue, recoveryKey, markerKey };

  const marker = rows.readRawValue(markerKey);
  if (marker === PRE_BUILD21_SCOPED_RECOVERY_COMPLETE) return { status: 'already_completed', ...found };
  if (marker !== null) {
    throw new Error('The pre-Build21 preservation marker is invalid; local writes remain protected.');
  }
  if (sourceRawValue !== null) {
    insertOnce(rows, recoveryKey, sourceRawValue, {
      taken: 'The pre-Build21 recovery slot already contains different bytes; it was not overwritten.',
      unverified: 'The exact pre-Build21 scoped recovery value could not be verified.',
    });
  }
  const unverified = 'The pre-Build21 preservation completion marker could not be verified.';
  insertOnce(rows, markerKey, PRE_BUILD21_SCOPED_RECOVERY_COMPLETE, { taken: unverified, unverified });
  return { status: sourceRawValue === null ? 'source_missing' : 'preserved', ...found };
}

/** Writes a row that nothing ever changes, and proves it by reading it back. */
function insertOnce(
  rows: RawRows,
  key: string,
  value: string,
  failures: { taken: string; unverified: string },
): void {
  const stored = rows.readRawValue(key);
  if (stored === value) return;
  if (stored !== null) throw new Error(failures.taken);
  rows.insertRawValueIfAbsent(key, value);
  if (rows.readRawValue(key) !== value) throw new Error(failures.unverified);
}

export function preserveExactLegacyRecoveryCopy(
  rows: RawRows,
  recoveryKey: string,
  legacyValue: string,
): void {
  insertOnce(rows, recoveryKey, legacyValue, {
    taken: 'The legacy recovery slot contains different bytes; migration stopped safely.',
    unverified: 'The exact legacy recovery copy could not be verified.',
  });
}
