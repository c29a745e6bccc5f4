import { roundTo } from '../../shared/numbers';
import { MM_PER_INCH } from '../../shared/units';
import type { CommandScope } from '../commands/envelope';
import { record, text, uuid } from '../commands/field-checks';
import type { EntityProjection } from '../commands/projections';
import { createRifleProjectileProfile, rifleProjectileScopeFingerprint } from '../model/plans/workspace';
import type { CanonicalScope, RifleProjectileProfile } from '../model/records/plan-types';

/** What the server says of a workspace beside its history. */
export interface DescribedWorkspace {
  /** Of the whole reply. Before 3 every projectile had a diameter. */
  schemaVersion: number;
  scope: CommandScope;
  /** The client keys are what the phone calls them. */
  rifle: { clientKey: string | null; name: string; caliber: string };
  projectile: {
    clientKey: string | null;
    versionId: string;
    version: number;
    manufacturer: string;
    model: string;
    weightGrains: number;
    /** In millimetres. */
    diameter: number | null;
    partNumber: string;
  };
  profile: {
    projectileDefinitionVersionId: string;
    rifleSetupVersionId: string;
    configurationEpochId: string;
    name: string;
    notes: string;
    createdAt: string;
    updatedAt: string;
  };
}

type Projection = Pick<
  EntityProjection,
  'entityType' | 'entityId' | 'operation' | 'entityVersion' | 'snapshot'
>;

const canonicalScopeOf = ({ scope, profile }: DescribedWorkspace): CanonicalScope => ({
  ...scope,
  projectileDefinitionVersionId: profile.projectileDefinitionVersionId,
  rifleSetupVersionId: profile.rifleSetupVersionId,
  rifleConfigurationEpochId: profile.configurationEpochId,
});

const NOT_SHAPED = 'Projected rifle/projectile profile is not Android-shaped.';
const CROSSED = 'Projected Android profile crossed its canonical cabinet scope.';

/** In this order: the first that differs is examined no further. */
const SCOPE_LABELS: readonly [member: keyof CommandScope, label: string][] = [
  ['ownerUserId', 'Projected profile canonical owner'],
  ['rifleId', 'Projected profile canonical rifle'],
  ['projectileDefinitionId', 'Projected profile canonical projectile'],
  ['rifleProjectileProfileId', 'Projected profile canonical ID'],
  ['workspaceId', 'Projected profile canonical workspace'],
];

function assertDiameter(diameter: unknown, schemaVersion: number): void {
  const isMeasured = typeof diameter === 'number' && Number.isFinite(diameter) && diameter > 0;
  if (isMeasured || (diameter === null && schemaVersion >= 3)) return;
  throw new Error(
    schemaVersion >= 3
      ? 'Projected Android projectile diameter must be null or a positive number.'
      : 'Projected Android projectile diameter is invalid for a legacy workspace schema.',
  );
}

/** The workspace as a phone sent it, once it is sure that it is this one. */
function projectedProfile(
  { snapshot, entityId }: Projection,
  workspace: DescribedWorkspace,
): RifleProjectileProfile {
  const { schemaVersion, id, accountId, canonicalScope, scopeFingerprint } = snapshot;
  const { scope } = workspace;
  if (schemaVersion !== 1 || typeof id !== 'string' || typeof accountId !== 'string') {
    throw new Error(NOT_SHAPED);
  }
  const rifle = record(snapshot.rifle, 'Projected Android rifle');
  const projectile = record(snapshot.projectile, 'Projected Android projectile');
  if (canonicalScope === undefined) throw new Error(NOT_SHAPED);
  const sentScope =
    canonicalScope === null ? null : record(canonicalScope, 'Projected Android canonical scope');
  if (uuid(id, 'Projected Android profile ID') !== entityId) {
    throw new Error('Projected Android profile ID does not match its command envelope.');
  }
  if (uuid(accountId, 'Projected profile account') !== scope.ownerUserId) throw new Error(CROSSED);
  assertDiameter(projectile.diameterInches, workspace.schemaVersion);
  const fingerprint = rifleProjectileScopeFingerprint(
    scope.ownerUserId,
    text(rifle.id, 'Projected rifle ID'),
    text(projectile.key, 'Projected projectile key'),
  );
  if (scopeFingerprint !== fingerprint || projectile.rifleId !== rifle.id) {
    throw new Error('Projected Android profile scope fingerprint is invalid.');
  }
  // The server may have gone on to another version of the rifle or the projectile since.
  const isSame = ([member, label]: (typeof SCOPE_LABELS)[number]) =>
    uuid(sentScope?.[member], label) === scope[member];
  if (sentScope && !SCOPE_LABELS.every(isSame)) throw new Error(CROSSED);
  const profile = snapshot as unknown as RifleProjectileProfile;
  return { ...profile, canonicalScope: profile.canonicalScope ?? canonicalScopeOf(workspace) };
}

/** The workspace as phones sent it last; null when none did, or when it was deleted. */
export function exactProfileFrom(
  workspace: DescribedWorkspace,
  projections: Iterable<Projection>,
): RifleProjectileProfile | null {
  let profile: RifleProjectileProfile | null = null;
  let version = 0;
  for (const projection of projections) {
    const { entityType, entityVersion, operation } = projection;
    if (entityType !== 'rifle_projectile_profile' || entityVersion < version) continue;
    profile = operation === 'deleted' ? null : projectedProfile(projection, workspace);
    version = entityVersion;
  }
  return profile;
}

/**
 * The workspace made of what the server knows of its rifle and projectile. It gets the id that a phone gave it, where
 * its other records name one.
 */
export function descriptorProfile(
  workspace: DescribedWorkspace,
  id: string | null = null,
): RifleProjectileProfile {
  const { scope, rifle, projectile, profile } = workspace;
  const { manufacturer, model, weightGrains, diameter, partNumber, version } = projectile;
  const rifleId = rifle.clientKey ?? scope.rifleId;
  const made = createRifleProjectileProfile(
    {
      accountId: scope.ownerUserId,
      rifle: { id: rifleId, name: rifle.name, calibre: rifle.caliber },
      projectile: {
        key: projectile.clientKey ?? projectile.versionId,
        rifleId,
        manufacturer,
        model,
        weightGrains,
        // Six digits: 0.224 in must not come back as 0.22400000000000003.
        diameterInches: diameter && roundTo(diameter / MM_PER_INCH, 6),
        partNumber,
        catalogVersion: String(version),
      },
      name: profile.name,
      notes: profile.notes,
    },
    { now: profile.createdAt },
  );
  const { updatedAt } = profile;
  return { ...made, id: id ?? made.id, canonicalScope: canonicalScopeOf(workspace), updatedAt };
}
