import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LocalData } from '../../../document/local-data';
import { activeLoad, activeRifle, loadsByUse } from '../../../records/active-pair';
import { assessLoadRifleCompatibility } from '../../../records/cartridges/load-fit';
import { isAmong, namesOf } from '../../../records/parts/part-names';
import type { LoadProfile } from '../../../records/record-types';
import { knownCaliber } from '../../../records/repair/rifle';
import { isForOtherBullet, recipeAt } from '../../../records/rounds/former-recipes';
import { textOf } from '../../../shared/stored-values';
import { bulletName, NO_MANUFACTURER } from '../../model/plans/workspace';
import type {
  DevelopmentProjectile,
  DevelopmentRifle,
  RifleProjectileProfile,
} from '../../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { PROJECTILE_KEY_LENGTH } from '../../model/values/field-rules';
import { otherBarrelOf } from '../../workflow/barrels';

const attachedTo = (record: Pick<LoadProfile, 'componentAttachments'>, role: string) =>
  record.componentAttachments.find((attachment) => attachment.role === role)?.componentId;

/** The rifles of the cabinet that a load can be developed for. */
export const developmentRifles = ({ rifles }: LocalData): DevelopmentRifle[] =>
  rifles.filter(isPersonalItemVisible).map((rifle) => ({
    id: rifle.id,
    name: rifle.name,
    calibre: knownCaliber(rifle),
    barrelId: attachedTo(rifle, 'barrel') ?? rifle.catalogReferences?.barrel?.researchKey ?? null,
    barrelRoundCount: null,
  }));

type Workspaces = Pick<LoadDevelopmentSnapshot, 'plans' | 'profiles'>;

/** The workspace that a load came of; none for one that was imported with a rifle. */
function workspaceOf(
  { acceptedLoadProvenance: origin, rifleId }: LoadProfile,
  { plans, profiles }: Workspaces,
): RifleProjectileProfile | undefined {
  const plan = origin && plans.find(({ id }) => id === origin.planId);
  return profiles.find(({ id, rifle }) => id === plan?.rifleProjectileProfileId && rifle.id === rifleId);
}

/** The cabinet's loads whose projectile can be developed. That of a workspace is listed already. */
const loadsToDevelop = (document: LocalData, workspaces: Workspaces): LoadProfile[] =>
  document.loads.filter((load) => {
    if (!isPersonalItemVisible(load) || workspaceOf(load, workspaces)) return false;
    const rifle = document.rifles.find(({ id }) => id === load.rifleId);
    return rifle && isPersonalItemVisible(rifle) && assessLoadRifleCompatibility(rifle, load).compatible;
  });

/** Those that could be, if their owner had said what their bullet weighs. */
export const loadsWithoutWeight = (document: LocalData, workspaces: Workspaces): LoadProfile[] =>
  loadsToDevelop(document, workspaces).filter(({ bulletWeightGrains }) => !bulletWeightGrains);

/** The projectiles that the cabinet's loads put into its rifles, each once for its rifle. */
export function developmentProjectiles(document: LocalData, workspaces: Workspaces): DevelopmentProjectile[] {
  const projectiles = new Map<string, DevelopmentProjectile>();
  for (const load of loadsToDevelop(document, workspaces)) {
    if (!load.bulletWeightGrains) continue;
    const projectile = projectileOf(load, document, workspaces);
    const place = JSON.stringify([projectile.rifleId, projectile.key]);
    if (!projectiles.has(place)) projectiles.set(place, projectile);
  }
  return [...projectiles.values()];
}

/** The rifle that is shot at present, and the projectile of its active load. */
export function pairInUse(
  document: LocalData,
  workspaces: Workspaces,
): { rifleId?: string; projectileKey?: string } {
  const rifleId = activeRifle(document)?.id;
  const load = activeLoad(document);
  const workspace = load && workspaceOf(load, workspaces);
  return { rifleId, projectileKey: workspace?.projectile.key ?? (load && keyOf(load, document, workspaces)) };
}

/** Whether a load has the projectile that a workspace develops, or came of it. */
export const isOfWorkspace = (
  load: LoadProfile,
  { id, rifle, projectile }: RifleProjectileProfile,
  document: Parts,
  workspaces: Workspaces,
): boolean => {
  const origin = workspaceOf(load, workspaces);
  return origin
    ? origin.id === id
    : load.rifleId === rifle.id && sourceOf(load, document).keys.includes(projectile.key);
};

/** An accepted load goes on naming its plan, whatever bullet its owner puts into it later. */
const hasOtherBullet = (load: LoadProfile): boolean =>
  load.acceptedLoadProvenance !== undefined && isForOtherBullet(load, recipeAt(load, textOf(load.createdAt)));

/** The cabinet's loads with the projectile that a workspace develops, also those that came of it: the likeliest to be meant first. */
export const loadsOfWorkspace = (
  profile: RifleProjectileProfile,
  document: LocalData,
  workspaces: Workspaces,
): LoadProfile[] =>
  loadsByUse(document, profile.rifle.id).filter(
    (load) => isOfWorkspace(load, profile, document, workspaces) && !hasOtherBullet(load),
  );

type Parts = Pick<LocalData, 'components' | 'loads'>;

/** What is known of a load's projectile. The first key names it; a load without parts may get them later. */
function sourceOf(load: LoadProfile, { components, loads }: Parts) {
  const component = components.find(({ id }) => id === attachedTo(load, 'projectile'));
  const reference = load.catalogReferences?.projectile ?? component?.catalogReference;
  // Bullets of one name are one part, whatever they weigh: the others are known by the first load that has them.
  const [first, ...others] = loads.filter(
    (other) =>
      component && other.rifleId === load.rifleId && attachedTo(other, 'projectile') === component.id,
  );
  const isLike = ({ bulletWeightGrains }: LoadProfile) => bulletWeightGrains === load.bulletWeightGrains;
  const keys =
    !first || isLike(first)
      ? [component?.id, reference?.researchKey, load.id]
      : [others.find(isLike)?.id, load.id];
  const ofNewBarrel = `${load.id} ${load.cartridge}`.slice(0, PROJECTILE_KEY_LENGTH);
  return { component, reference, keys: [...keys, ofNewBarrel].flatMap((key) => key ?? []) };
}

/** A workspace for the rifle's former barrel keeps its key, and the same bullet gets another one for the new barrel. */
function keyOf(load: LoadProfile, document: LocalData, { profiles }: Workspaces): string {
  const isOfFormer = (wanted: string) =>
    profiles.some(
      (profile) =>
        profile.rifle.id === load.rifleId &&
        profile.projectile.key === wanted &&
        otherBarrelOf(profile, document)?.isCertain,
    );
  const { component, keys } = sourceOf(load, document);
  const own = keys.find((key) => !isOfFormer(key)) ?? keys.at(-1)!;
  const ofRifle = profiles.filter(
    ({ rifle, projectile }) =>
      rifle.id === load.rifleId && projectile.weightGrains === load.bulletWeightGrains,
  );
  if (!component || ofRifle.some(({ projectile }) => projectile.key === own)) return own;
  // Two phones may have named one bullet before they met, and a part may have got the name of another one: its plans are theirs, too.
  const ofNamesake = ofRifle.find(({ projectile: { key } }) => {
    const other = document.components.find(({ id }) => id === key);
    return other && !isOfFormer(key) && namesOf(other).some((name) => isAmong([component.name], name));
  });
  return ofNamesake?.projectile.key ?? own;
}

function projectileOf(load: LoadProfile, document: LocalData, workspaces: Workspaces): DevelopmentProjectile {
  const { component, reference } = sourceOf(load, document);
  const published = reference?.publishedFacts.find(({ source }) => source?.documentRevision);
  return {
    key: keyOf(load, document, workspaces),
    rifleId: load.rifleId,
    manufacturer: reference?.manufacturer || component?.manufacturer || NO_MANUFACTURER,
    model:
      `${reference?.model ?? ''} ${reference?.variant ?? ''}`.trim() ||
      component?.model ||
      component?.name ||
      load.bullet ||
      // The load's own name may tell its charge, and the workspace and its loads would go on telling that.
      'Bullet',
    weightGrains: load.bulletWeightGrains,
    diameterInches: load.bulletDiameterInches ?? null,
    partNumber: reference?.partNumber || reference?.sku || component?.partNumber || null,
    catalogVersion: published?.source?.documentRevision ?? reference?.researchKey ?? null,
  };
}

/** Tells a projectile from the others of its rifle: loads that were typed by hand may call theirs the same. */
export function projectileLabel(
  projectile: DevelopmentProjectile,
  others: readonly DevelopmentProjectile[],
  { loads }: Pick<LocalData, 'loads'>,
): string {
  const name = bulletName(projectile);
  const isShared = others.some((other) => other.key !== projectile.key && bulletName(other) === name);
  const load = isShared && loads.find(({ id }) => id === projectile.key);
  return load ? `${name} · ${load.name}` : name;
}

/** A workspace stays within reach when its rifle or load has left the cabinet. */
export function withWorkspaces(
  rifles: readonly DevelopmentRifle[],
  projectiles: readonly DevelopmentProjectile[],
  profiles: readonly RifleProjectileProfile[],
): { rifles: DevelopmentRifle[]; projectiles: DevelopmentProjectile[] } {
  const all = { rifles: [...rifles], projectiles: [...projectiles] };
  for (const { rifle, projectile } of profiles) {
    if (!all.rifles.some(({ id }) => id === rifle.id)) all.rifles.push(rifle);
    const isListed = all.projectiles.some(
      ({ key, rifleId }) => key === projectile.key && rifleId === projectile.rifleId,
    );
    if (!isListed) all.projectiles.push(projectile);
  }
  return all;
}
