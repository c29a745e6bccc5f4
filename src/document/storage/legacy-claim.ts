import { isRecord, textOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import { canonicalTime } from '../repair/values';
import { accountLocalDataKey, LEGACY_LOCAL_DATA_KEY } from './stored-keys';

export const LEGACY_RECOVERY_COPY_PREFIX = 'quenlark.record.v1.quarantine.sha256.';
export const LEGACY_MIGRATION_CLAIM_PREFIX = 'quenlark.record.v1.claim.sha256.';

/** Binds the exact bytes of a legacy record to the one account that took it over. */
export interface LegacyMigrationClaim {
  schemaVersion: 1;
  sourceKey: string;
  sourceSha256: string;
  destinationKey: string;
  accountId: string;
  claimedAt: string;
  recoveryCopyKey: string;
}

function completeDigest(digest: unknown): string {
  const hex = textOf(digest).trim().toLowerCase();
  if (!/^[0-9a-f]{64}$/.test(hex)) throw new Error('A complete SHA-256 digest is required.');
  return hex;
}

export const legacyRecoveryCopyKey = (digest: string): string =>
  LEGACY_RECOVERY_COPY_PREFIX + completeDigest(digest);

export const legacyMigrationClaimKey = (digest: string): string =>
  LEGACY_MIGRATION_CLAIM_PREFIX + completeDigest(digest);

export function createLegacyMigrationClaim(
  digest: string,
  account: string,
  claimedAt?: string | null,
): LegacyMigrationClaim {
  const sourceSha256 = completeDigest(digest);
  const accountId = textOf(account).trim();
  if (!accountId) throw new Error('A verified account id is required for a migration claim.');
  const time = canonicalTime(claimedAt || nowIso());
  if (!time) throw new Error('Migration claim time must be valid.');
  return {
    schemaVersion: 1,
    sourceKey: LEGACY_LOCAL_DATA_KEY,
    sourceSha256,
    destinationKey: accountLocalDataKey(accountId),
    accountId,
    claimedAt: time,
    recoveryCopyKey: legacyRecoveryCopyKey(sourceSha256),
  };
}

/** The claim that a stored value holds; null unless it is consistent in itself. */
export function parseLegacyMigrationClaim(value: unknown): LegacyMigrationClaim | null {
  if (!isRecord(value)) return null;
  try {
    const claim = createLegacyMigrationClaim(
      textOf(value.sourceSha256),
      textOf(value.accountId),
      textOf(value.claimedAt),
    );
    const repeated = ['schemaVersion', 'sourceKey', 'destinationKey', 'recoveryCopyKey'] as const;
    return repeated.every((member) => value[member] === claim[member]) ? claim : null;
  } catch {
    return null;
  }
}
