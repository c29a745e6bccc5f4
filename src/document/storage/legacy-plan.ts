/*
 * Turns what is known about a legacy record and the account that opens into a plan: an action, its
 * reason, and the keys and claim that go with it. The owner named by the record is first compared
 * with the account, then an ordered list of rules picks the action. Where there is legacy text,
 * its digest leads to the keys of the recovery copy and the claim. The caller has to carry the
 * plan out.
 */
import { sha256Text } from '../../shared/sha256';
import { textOf } from '../../shared/stored-values';
import {
  createLegacyMigrationClaim,
  type LegacyMigrationClaim,
  legacyMigrationClaimKey,
  legacyRecoveryCopyKey,
  parseLegacyMigrationClaim,
} from './legacy-claim';

export type LegacyMigrationAction =
  'no_legacy_record' | 'use_existing_account_record' | 'quarantine_only' | 'copy_matching_legacy';

/** What to do with the legacy record when an account opens, and why. */
export interface LegacyMigrationPlan {
  action: LegacyMigrationAction;
  reason: string;
  sourceSha256: string | null;
  recoveryCopyKey: string | null;
  claimKey: string | null;
  /**
   * Set for a copy, null for a quarantine. Where the account's own record is used, it is the claim
   * that already stands, if there is one.
   */
  claim: LegacyMigrationClaim | null;
}

export interface LegacyMigrationQuestion {
  rawLegacyValue: string | null;
  /** The digest of that text, where it is known: a phone needs long to compute it. */
  knownSha256?: string;
  /** Whether the legacy record can be read. */
  decodedLegacyAvailable: boolean;
  legacyOwner: unknown;
  accountId: string;
  accountEmail: string;
  accountRecordExists: boolean;
  /** The claim that stands on the legacy record, parsed or as its text. */
  storedClaimValue?: unknown;
  now?: string;
}

export type LegacyOwnership =
  'invalid_account' | 'unclaimed_quarantine' | 'matching_account' | 'different_account';

export function legacyRecordOwnership(
  legacyOwner: unknown,
  accountId: string,
  accountEmail: string,
): LegacyOwnership {
  const [owner, ...names] = [legacyOwner, accountId, accountEmail].map((name) =>
    textOf(name).trim().toLowerCase(),
  );
  if (!names.some(Boolean)) return 'invalid_account';
  // Has to come before the comparison: one of id and email is enough for a valid account, so a
  // blank owner would otherwise match the one that is blank.
  if (!owner) return 'unclaimed_quarantine';
  return names.includes(owner) ? 'matching_account' : 'different_account';
}

/** Decides by the first rule that applies. */
export function planLegacyLocalMigration(question: LegacyMigrationQuestion): LegacyMigrationPlan {
  const { rawLegacyValue, accountId, accountRecordExists, storedClaimValue } = question;
  const isReadable = question.decodedLegacyAvailable;
  const isClaimed = storedClaimValue !== undefined && storedClaimValue !== null;
  const claim = parseLegacyMigrationClaim(storedClaimValue);
  const ownership = legacyRecordOwnership(question.legacyOwner, accountId, question.accountEmail);

  // The order matters. A claim that is invalid or another account's stands before the check for
  // the account's own record, so even an account that has one gets quarantine_only then. A
  // readable record opened with neither id nor email falls through to the last rule.
  const rules: [applies: boolean, action: LegacyMigrationAction, reason: string][] = [
    [
      rawLegacyValue === null && accountRecordExists,
      'use_existing_account_record',
      'The verified account already has its own scoped local record.',
    ],
    [rawLegacyValue === null, 'no_legacy_record', 'No legacy local record exists.'],
    [
      isClaimed && !claim,
      'quarantine_only',
      'The existing migration claim is invalid, so the legacy record remains quarantined.',
    ],
    [
      claim !== null && claim.accountId !== accountId.trim(),
      'quarantine_only',
      'This exact legacy record was already claimed by another verified account.',
    ],
    [
      accountRecordExists,
      'use_existing_account_record',
      'The account-scoped record takes precedence; the legacy row remains as a recovery copy.',
    ],
    [
      isReadable && ownership === 'matching_account',
      'copy_matching_legacy',
      'The explicit legacy owner matches the verified account.',
    ],
    [!isReadable, 'quarantine_only', 'The legacy value could not be decoded safely.'],
    [ownership === 'unclaimed_quarantine', 'quarantine_only', 'The legacy record has no verifiable owner.'],
    [true, 'quarantine_only', 'The legacy record does not belong to this verified account.'],
  ];
  // The last rule applies to everything, so one is found.
  const [, action, reason] = rules.find(([applies]) => applies)!;
  if (rawLegacyValue === null) {
    return { action, reason, sourceSha256: null, recoveryCopyKey: null, claimKey: null, claim: null };
  }

  // A known digest must be that of rawLegacyValue, because both keys and a new claim are built
  // from it.
  const sourceSha256 = question.knownSha256 ?? sha256Text(rawLegacyValue);
  // A function, so that a claim is made only for a copy that has none yet; one the account already
  // holds is kept.
  const newClaim = () => createLegacyMigrationClaim(sourceSha256, accountId, question.now);
  return {
    action,
    reason,
    sourceSha256,
    recoveryCopyKey: legacyRecoveryCopyKey(sourceSha256),
    claimKey: legacyMigrationClaimKey(sourceSha256),
    claim:
      action === 'copy_matching_legacy' ? (claim ?? newClaim()) : action === 'quarantine_only' ? null : claim,
  };
}
