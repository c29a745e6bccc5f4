import { withLot } from '../../../records/charges/names/words-of-name';
import type { LoadProfile } from '../../../records/record-types';
import { changedSinceAccepted } from '../../../records/rounds/changed-since-accepted';
import type { AcceptedLoad } from '../records/outcome-types';
import type { RifleProjectileProfile } from '../records/plan-types';
import { type DevelopmentQuantity, grainsOf } from '../values/quantity';
import { isSameRecipe } from './same-load';

export interface CabinetProjection {
  /** "identical": the cabinet holds the load already, wherever it was put there. */
  outcome: 'created' | 'identical';
  load: LoadProfile;
}

function chargeInGrains(charge: DevelopmentQuantity): number {
  const grains = grainsOf(charge);
  if (Number.isFinite(grains) && grains > 0) return grains;
  throw new Error('Accepted load powder charge cannot be projected to grains.');
}

/** Another phone may have put it there under another name, before the two have met. */
function isMadeOf(
  { loadVersionId, contentFingerprint, recipe }: AcceptedLoad,
  { acceptedLoadProvenance: origin }: LoadProfile,
): boolean {
  if (!origin) return false;
  const isSameVersion = origin.loadVersionId === loadVersionId && isSameRecipe(origin.recipe, recipe);
  return isSameVersion || origin.contentFingerprint === contentFingerprint;
}

/** The load where the cabinet holds it already: under its own id, or put there under another one. */
export function cabinetLoadOf(
  accepted: AcceptedLoad,
  loads: readonly LoadProfile[],
): LoadProfile | undefined {
  const same = loads.filter((load) => isMadeOf(accepted, load));
  return (
    same.find(({ id }) => id === accepted.loadId) ?? same.find(({ rifleId }) => rifleId === accepted.rifleId)
  );
}

/** Whether the cabinet has another recipe for it by now. */
export function isRemade(accepted: AcceptedLoad, loads: readonly LoadProfile[]): boolean {
  const load = cabinetLoadOf(accepted, loads);
  return load !== undefined && changedSinceAccepted(load) !== '';
}

/** The load while it is still what was tested: no velocity from there is that of another recipe. */
export const testedLoadOf = (
  accepted: AcceptedLoad,
  loads: readonly LoadProfile[],
): LoadProfile | undefined => (isRemade(accepted, loads) ? undefined : cabinetLoadOf(accepted, loads));

/**
 * What its owner said of their choice. Of two phones that accept one load only the first one's record stays, so all words stand in
 * the cabinet's notes, where those of both meet.
 */
export const wordsOfOwner = ({ provenance }: AcceptedLoad): string[] =>
  [provenance.userInterpretation, provenance.comments].filter(Boolean);

/** The load as the personal cabinet keeps it. What wasn't tested, such as its velocity, is left to the owner. */
export function projectAcceptedLoadToCabinet({
  acceptedLoad,
  profile,
  existingLoads,
}: {
  acceptedLoad: AcceptedLoad;
  profile: RifleProjectileProfile;
  existingLoads: readonly LoadProfile[];
}): CabinetProjection {
  const { loadId, rifleId, recipe, provenance, contentFingerprint, createdAt } = acceptedLoad;
  if (acceptedLoad.rifleProjectileProfileId !== profile.id || rifleId !== profile.rifle.id) {
    throw new Error('Accepted load cannot be projected into a different rifle cabinet.');
  }
  if (existingLoads.some((load) => load.id === loadId && !isMadeOf(acceptedLoad, load))) {
    throw new Error('Accepted load ID already belongs to different cabinet content.');
  }
  const present = cabinetLoadOf(acceptedLoad, existingLoads);
  if (present) return { outcome: 'identical', load: present };

  const { weightGrains, diameterInches } = profile.projectile;
  const { canonicalDecimal, enteredText, unit } = recipe.powderCharge;
  const load: LoadProfile = {
    id: loadId,
    rifleId,
    name: acceptedLoad.name,
    cartridge: profile.rifle.calibre ?? '',
    bullet: recipe.projectile.label,
    bulletWeightGrains: weightGrains,
    ...(diameterInches ? { bulletDiameterInches: diameterInches } : {}),
    dragModel: 'G7',
    bcG7: 0,
    publishedBcG7: 0,
    muzzleVelocityFps: 0,
    powder: withLot(recipe.powder.label, recipe.powderLotId),
    powderChargeGrains: chargeInGrains(recipe.powderCharge),
    primer: withLot(recipe.primer?.label, recipe.primerLotId),
    brass: withLot(recipe.brass?.label, recipe.brassLotId),
    verified: false,
    // Its bullet goes by the name that the cabinet knows it by.
    notes: [recipe.notes, withLot('Bullet', recipe.fixedRecipeSnapshot.projectileLot)]
      .filter((line) => line && line !== 'Bullet')
      .join('\n'),
    componentAttachments: [],
    acceptedLoadProvenance: {
      source: 'load_development_decision',
      loadVersionId: acceptedLoad.loadVersionId,
      decisionId: provenance.decisionId,
      analysisRunId: provenance.analysisRunId,
      userInterpretation: provenance.userInterpretation,
      comments: provenance.comments,
      testPointId: provenance.testPointId,
      contentFingerprint,
      powderCharge: { canonicalDecimal, enteredText, unit },
      recipe,
    },
    createdAt,
    updatedAt: createdAt,
  };
  return { outcome: 'created', load };
}
