import type { Bullet } from '../../../records/parts/bullet-names';
import { isSameContent } from '../../../shared/same-content';
import { numberOrNull, textOf } from '../../../shared/stored-values';
import type { DevelopmentProjectile, DevelopmentRifle, RifleProjectileProfile } from '../records/plan-types';
import { type CreationOptions, isoTime } from '../values/creation';
import {
  givenText,
  ID_LENGTH,
  NOTES_LENGTH,
  optionalText,
  PROJECTILE_KEY_LENGTH,
  requiredText,
} from '../values/field-rules';
import { developmentFingerprint } from '../values/fingerprint';
import { stableDevelopmentUuid } from '../values/ids';

const ACCOUNT_ID_LENGTH = 200;

/** Members that a rifle or projectile may lack are null or left out. */
export type RifleEntry = Pick<DevelopmentRifle, 'id' | 'name'> & Partial<DevelopmentRifle>;

export type ProjectileEntry = Omit<
  DevelopmentProjectile,
  'diameterInches' | 'partNumber' | 'catalogVersion'
> & {
  /** A number, or one typed with a point or comma. */
  diameterInches?: number | string | null;
  partNumber?: string | null;
  catalogVersion?: string | null;
};

export function validateRifle(rifle: RifleEntry): DevelopmentRifle {
  const roundCount = numberOrNull(rifle.barrelRoundCount);
  return {
    id: requiredText(rifle.id, 'Rifle ID', ID_LENGTH),
    name: requiredText(rifle.name, 'Rifle name'),
    calibre: givenText(rifle.calibre, 'Calibre'),
    barrelId: givenText(rifle.barrelId, 'Barrel ID'),
    barrelRoundCount: roundCount === null ? null : Math.max(0, Math.trunc(roundCount)),
  };
}

export function validateProjectile(projectile: ProjectileEntry): DevelopmentProjectile {
  const { weightGrains } = projectile;
  if (!Number.isFinite(weightGrains) || weightGrains <= 0) {
    throw new Error('Projectile weight must be a positive number of grains.');
  }
  return {
    key: requiredText(projectile.key, 'Projectile product key', PROJECTILE_KEY_LENGTH),
    rifleId: requiredText(projectile.rifleId, 'Projectile rifle ID', ID_LENGTH),
    manufacturer: requiredText(projectile.manufacturer, 'Projectile manufacturer'),
    model: requiredText(projectile.model, 'Projectile model'),
    weightGrains,
    diameterInches: numberOrNull(textOf(projectile.diameterInches).replace(',', '.')),
    partNumber: givenText(projectile.partNumber, 'Projectile part number'),
    catalogVersion: givenText(projectile.catalogVersion, 'Projectile catalog version'),
  };
}

type NamedProjectile = Pick<DevelopmentProjectile, 'manufacturer' | 'model'>;

/** Many write the maker into a bullet's name, too. */
export const withMaker = ({ manufacturer, model }: NamedProjectile): string =>
  model.toLowerCase().startsWith(`${manufacturer.toLowerCase()} `) ? model : `${manufacturer} ${model}`;

/** As workspaces are named when they are made. */
function projectileName(projectile: DevelopmentProjectile): string {
  const { model, weightGrains } = projectile;
  const weight = `${weightGrains} gr`;
  return `${withMaker(projectile)}${model.endsWith(weight) ? '' : ` ${weight}`}`;
}

/** Stands for the maker of a bullet whose owner named none. */
export const NO_MANUFACTURER = 'User recorded';

export const makerAndModel = (projectile: NamedProjectile): string =>
  projectile.manufacturer === NO_MANUFACTURER ? projectile.model : withMaker(projectile);

/** As it is compared with those of the cabinet. */
export const bulletOf = ({
  model,
  weightGrains,
}: Pick<DevelopmentProjectile, 'model' | 'weightGrains'>): Bullet => ({
  bullet: model,
  bulletWeightGrains: weightGrains,
});

/** The bullet as its owner calls it, on every screen and paper: "140 gr match", "Acme Match 140 gr". */
export function bulletName(
  projectile: NamedProjectile & Pick<DevelopmentProjectile, 'weightGrains'>,
): string {
  const weight = `${projectile.weightGrains} gr`;
  const name = makerAndModel(projectile);
  return ` ${projectile.model} `.includes(` ${weight} `) ? name : `${name} ${weight}`;
}

/** Equal for the same projectile in the same rifle of one account, whatever the workspace's own ids. */
export function rifleProjectileScopeFingerprint(
  accountId: string,
  rifleId: string,
  projectileKey: string,
): string {
  return developmentFingerprint({
    accountId: requiredText(accountId, 'Account ID', ACCOUNT_ID_LENGTH),
    rifleId: requiredText(rifleId, 'Rifle ID', ID_LENGTH),
    projectileKey: requiredText(projectileKey, 'Projectile product key', PROJECTILE_KEY_LENGTH),
  });
}

/** Two phones that open a workspace before they have met make the same one. */
export function workspaceNames(accountId: string, rifleId: string, projectileKey: string) {
  const scopeFingerprint = rifleProjectileScopeFingerprint(accountId, rifleId, projectileKey);
  return {
    id: stableDevelopmentUuid(`rifle-projectile-profile|${scopeFingerprint}`),
    workspaceId: stableDevelopmentUuid(`workspace|${scopeFingerprint}`),
    scopeFingerprint,
  };
}

const workspaceName = (rifleName: string, projectile: DevelopmentProjectile): string =>
  `${rifleName} / ${projectileName(projectile)}`;

/** The same once its bullet got its true name or weight there. */
export function withBullet(
  profile: RifleProjectileProfile,
  bullet: Partial<Pick<DevelopmentProjectile, 'model' | 'weightGrains'>>,
): RifleProjectileProfile {
  const { rifle, projectile } = profile;
  const renamed = { ...projectile, ...bullet };
  if (isSameContent(renamed, projectile)) return profile;
  const isNamedByThem = profile.name === workspaceName(rifle.name, projectile);
  return {
    ...profile,
    projectile: renamed,
    name: isNamedByThem ? workspaceName(rifle.name, renamed) : profile.name,
  };
}

/** The workspace as it is shown once its rifle or that one's cartridge is called something else in the cabinet. */
export function withRifleNames(
  profile: RifleProjectileProfile,
  { name, calibre }: Pick<DevelopmentRifle, 'name' | 'calibre'>,
): RifleProjectileProfile {
  const { rifle, projectile } = profile;
  if (name === rifle.name && calibre === rifle.calibre) return profile;
  const isNamedByThem = profile.name === workspaceName(rifle.name, projectile);
  return {
    ...profile,
    rifle: { ...rifle, name, calibre },
    name: isNamedByThem ? workspaceName(name, projectile) : profile.name,
  };
}

export function createRifleProjectileProfile(
  entry: { accountId: string; rifle: RifleEntry; projectile: ProjectileEntry; name?: string; notes?: string },
  { now }: Pick<CreationOptions, 'now'> = {},
): RifleProjectileProfile {
  const createdAt = isoTime(now);
  const rifle = validateRifle(entry.rifle);
  const projectile = validateProjectile(entry.projectile);
  if (projectile.rifleId !== rifle.id) {
    throw new Error('A projectile development profile cannot be attached to another rifle.');
  }
  const accountId = requiredText(entry.accountId, 'Account ID', ACCOUNT_ID_LENGTH);
  return {
    schemaVersion: 1,
    ...workspaceNames(accountId, rifle.id, projectile.key),
    accountId,
    rifle,
    projectile,
    canonicalScope: null,
    name: optionalText(entry.name) || workspaceName(rifle.name, projectile),
    notes: optionalText(entry.notes, NOTES_LENGTH),
    createdAt,
    updatedAt: createdAt,
  };
}
