/*
 * Makes, reads and demands the evidence scope, the record of which rifle, load and profile version
 * a session was saved against. Creating a scope trims its texts and fingerprints them. Reading a
 * stored one creates it anew from its texts and compares the fingerprints, so both ways must go on
 * building the content alike, or scopes saved earlier would no longer be accepted. Reading gives
 * damage back as text, whereas the demanding variant throws.
 */
import type { CalibrationLedger, CalibrationProfileVersion } from '../../calibration/ledger/ledger-types';
import { baselineCalibrationProfileVersion } from '../../calibration/profiles/baseline-profile';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { loadSaidThen } from '../../records/rounds/former-recipes';
import type { ChronographEvidenceScope } from '../../records/velocity/chronograph-session';
import { errorText } from '../../shared/error-text';
import { preferStored } from '../../shared/prefer-stored';
import { immutableSnapshot, recordFingerprint } from '../../shared/record-integrity';
import { isRecord, textOf } from '../../shared/stored-values';

type ScopeContent = Omit<ChronographEvidenceScope, 'schemaVersion' | 'recordFingerprint'>;

/**
 * The loop in createChronographEvidenceScope copies just the members named here. A member added to
 * the scope's type must be added here, too.
 */
const REQUIRED: readonly [member: keyof ScopeContent, name: string][] = [
  ['rifleId', 'rifle ID'],
  ['loadId', 'load ID'],
  ['profileVersionId', 'profile version ID'],
  ['profileFingerprint', 'profile fingerprint'],
];

/** Binds a session for good to the rifle, load and profile version that it was saved against. */
export function createChronographEvidenceScope(input: ScopeContent): ChronographEvidenceScope {
  // The cast claims members that the loop below has yet to fill. If one were missing from
  // REQUIRED, the compiler wouldn't say so.
  const content = { schemaVersion: 1 } as Omit<ChronographEvidenceScope, 'recordFingerprint'>;
  for (const [member, name] of REQUIRED) {
    // Trimmed before the fingerprint is taken, so "rifle-1 " and "rifle-1" give the same scope.
    content[member] = textOf(input[member]).trim();
    if (!content[member]) throw new Error(`Chronograph evidence ${name} is required.`);
  }
  // The fingerprint covers the schema version and the four texts, but not itself. That is why it
  // can be worked out again from a stored scope.
  return immutableSnapshot(
    { ...content, recordFingerprint: recordFingerprint(content) },
    'Chronograph evidence scope',
  );
}

/** The scope of what is saved to a load now, with the profile version that it names. */
export function scopeAt(
  ledger: CalibrationLedger,
  rifle: RifleProfile,
  load: LoadProfile,
  at: string,
): { evidenceScope: ChronographEvidenceScope; profileVersion: CalibrationProfileVersion } {
  // The scope takes its ID and fingerprint from this one version, which is also handed back, so
  // the caller holds the very version that the scope names.
  const profileVersion = baselineCalibrationProfileVersion(ledger, rifle, load, at);
  const evidenceScope = createChronographEvidenceScope({
    rifleId: rifle.id,
    loadId: load.id,
    profileVersionId: profileVersion.id,
    profileFingerprint: profileVersion.fingerprint,
  });
  return { evidenceScope, profileVersion };
}

/** What a session says that has just come to a load: nothing was made of it there. */
export const newToLoad = (
  { rifle, load }: Readonly<{ rifle: RifleProfile; load: LoadProfile }>,
  evidenceScope: ChronographEvidenceScope,
  at: string,
) => ({
  loadSaid: loadSaidThen(load),
  formerBarrelsKnown: rifle.formerBarrels?.length ?? 0,
  appliedVelocity: null,
  appliedG7: null,
  calibrationEvents: [],
  evidenceLinkEvents: [],
  evidenceScope,
  evidenceScopeIntegrityError: null,
  createdAt: at,
  updatedAt: at,
});

/**
 * One of the two is null at least. Both are null when nothing was stored, which callers must tell
 * apart from damage by integrityError.
 */
export interface ParsedEvidenceScope {
  scope: ChronographEvidenceScope | null;
  integrityError: string | null;
}

/** The stored scope when it still says what it said at the save, else why it can't be trusted. */
export function parseChronographEvidenceScope(stored: unknown, sessionLoadId: string): ParsedEvidenceScope {
  if (stored === undefined || stored === null) return { scope: null, integrityError: null };
  // The checks throw, and here that becomes text, so a damaged scope doesn't keep the rest of the
  // session from being read.
  try {
    return { scope: checkedScope(stored, sessionLoadId), integrityError: null };
  } catch (error) {
    return { scope: null, integrityError: errorText(error, 'Chronograph evidence scope is invalid.') };
  }
}

function checkedScope(stored: unknown, sessionLoadId: string): ChronographEvidenceScope {
  if (!isRecord(stored)) throw new Error('Evidence scope is not an object.');
  if (stored.schemaVersion !== 1) throw new Error('Evidence scope schema is unsupported.');
  // The cast proves nothing about the stored values; it is textOf and the test for empty texts in
  // there that judge them. The result carries a fingerprint worked out from what the record says
  // now.
  const scope = createChronographEvidenceScope(stored as unknown as ScopeContent);
  // A scope that is sound in itself may still belong to another load, so it is held against the
  // session's own load ID.
  if (scope.loadId !== sessionLoadId) {
    throw new Error('Evidence scope load ID does not match the chronograph session.');
  }
  // A stored scope without a fingerprint is accepted. If it has one, a changed text shows here:
  // "profile-2" in place of "profile-1" gives another fingerprint.
  if (stored.recordFingerprint && stored.recordFingerprint !== scope.recordFingerprint) {
    throw new Error('Evidence scope fingerprint does not match its immutable content.');
  }
  return immutableSnapshot(preferStored(stored, scope), 'Chronograph evidence scope');
}

/** For what can't be done without a scope. */
export function requireChronographEvidenceScope(
  stored: unknown,
  sessionLoadId: string,
): ChronographEvidenceScope {
  const { scope, integrityError } = parseChronographEvidenceScope(stored, sessionLoadId);
  if (scope) return scope;
  // Damage is told in its own words. The longer message is for a session in which no scope was
  // stored.
  throw new Error(
    integrityError ??
      'This legacy chronograph session has no immutable rifle/load/profile evidence scope. Re-import the original source before linking historical shots.',
  );
}
