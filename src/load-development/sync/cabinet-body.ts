/*
 * Turns a local workspace profile into the body of the cabinet bootstrap request. Required values
 * are checked before the result is put together, so a bad profile throws and yields no partial
 * body. The setup and the projectile each become one object that is sent as a snapshot and also
 * fingerprinted, so each fingerprint covers exactly the snapshot beside it.
 */
import { type CanonicalQuantity, canonicalQuantity, PLAIN_DECIMAL } from '../commands/quantities';
import type { RifleProjectileProfile } from '../model/records/plan-types';
import { isoTime } from '../model/values/creation';
import { developmentFingerprint } from '../model/values/fingerprint';

/**
 * The negated test also catches NaN, which a plain `value <= 0` would let through. The text is
 * tested as well as the number because String() can give an exponent: 0.0000001 becomes "1e-7".
 */
function measured(value: number, unit: string, name: string): CanonicalQuantity {
  if (!(Number.isFinite(value) && value > 0)) {
    throw new Error(`${name} is required before canonical cabinet bootstrap.`);
  }
  const text = String(value);
  if (!PLAIN_DECIMAL.test(text)) throw new Error(`${name} must be an ordinary positive decimal.`);
  return canonicalQuantity(text, unit);
}

/** What the service must know of a workspace's rifle and projectile before it takes any record of it. */
export function createLoadDevelopmentCabinetBootstrapBody(
  { rifle, projectile, ...profile }: RifleProjectileProfile,
  effectiveFrom = profile.createdAt,
) {
  const chambering = (rifle.calibre ?? '').trim();
  if (!chambering) throw new Error('Rifle chambering is required before canonical cabinet bootstrap.');
  const { manufacturer, model, weightGrains, diameterInches } = projectile;
  const mass = measured(weightGrains, 'gr', 'Projectile mass');
  // Null means unknown and is passed on as null, while a zero or negative diameter still throws.
  const diameter = diameterInches === null ? null : measured(diameterInches, 'in', 'Projectile diameter');
  const partNumber = projectile.partNumber || null;
  // An empty version becomes null here, which makes catalogReference null too instead of an object
  // around an empty string.
  const version = projectile.catalogVersion || null;
  const setup = {
    barrelId: rifle.barrelId || null,
    barrelRoundCount: rifle.barrelRoundCount,
    clientRifleKey: rifle.id,
  };
  const bullet = {
    clientProjectileKey: projectile.key,
    manufacturer,
    model,
    weightGrains,
    diameterInches,
    partNumber,
    catalogVersion: version,
  };
  return {
    clientRifleKey: rifle.id,
    rifle: { nickname: rifle.name, manufacturer: null, model: null, chambering, notes: '' },
    rifleSetup: {
      reason: 'Initial Android load-development cabinet reconciliation',
      snapshot: setup,
      fingerprint: developmentFingerprint(setup),
      effectiveFrom: isoTime(effectiveFrom),
    },
    clientProjectileKey: projectile.key,
    projectile: {
      manufacturer,
      model,
      partNumber,
      mass,
      diameter,
      catalogReference: version && { version },
      snapshot: bullet,
      contentHash: developmentFingerprint(bullet),
    },
    profile: { displayName: profile.name, notes: profile.notes },
  };
}

export type CabinetBootstrapBody = ReturnType<typeof createLoadDevelopmentCabinetBootstrapBody>;
