/*
 * Repairs stored loads, and reads the copy of a load that measured rounds keep. A load is never
 * dropped for a gap: each gets a default, and its rifle and cartridge may come from the list of
 * rifles. The copy is treated more strictly, because a guess there would misstate what was in the
 * rounds: it is either readable as a recipe or undefined. Both keep only those former recipes that
 * are sound.
 */
import { personalListNormalizer } from '../../document/repair/item-list';
import { idOf, recordTimes } from '../../document/repair/values';
import { firstText } from '../../shared/first-text';
import { preferStored, soundEntries } from '../../shared/prefer-stored';
import { membersOf, numberOr, numberOrNull, textOf } from '../../shared/stored-values';
import type { LoadProfile, RifleProfile } from '../record-types';
import type { Driven, FormerRecipe, LoadSaidThen } from '../rounds/former-recipes';
import type { NotedLine } from '../rounds/noted-lines';
import { normalParts } from './catalog-references';

export const normalizeLoads = personalListNormalizer(
  (stored, position, rifles: readonly RifleProfile[]): LoadProfile => {
    // A load’s own coefficient goes before the published one, and each fills in for the other.
    // With only a publishedBc of 0.3 both become 0.3, with only a bcG7 of 0.28 both become 0.28,
    // and with neither both are 0.
    const bcG7 =
      numberOrNull(stored.bcG7 ?? stored.ballisticCoefficient) ??
      numberOr(stored.publishedBcG7 ?? stored.publishedBc, 0);
    // The lists of recipes and lines are added only where the stored load has them. An added empty
    // list would make a sound load look repaired.
    const load = preferStored<LoadProfile>(stored, {
      ...stored,
      id: idOf(stored, 'load'),
      rifleId: firstText(stored.rifleId, rifles[0]?.id),
      name: firstText(stored.name, `Load ${position + 1}`),
      cartridge: firstText(stored.cartridge),
      bullet: firstText(stored.bullet),
      bulletWeightGrains: numberOr(stored.bulletWeightGrains, 0),
      dragModel: 'G7',
      bcG7,
      publishedBcG7: numberOr(stored.publishedBcG7 ?? stored.publishedBc, bcG7),
      publishedG7FactKey: firstText(stored.publishedG7FactKey).trim() || undefined,
      muzzleVelocityFps: numberOr(stored.muzzleVelocityFps, 2600),
      powder: firstText(stored.powder),
      powderChargeGrains: numberOr(stored.powderChargeGrains ?? stored.chargeGrains, 0),
      primer: firstText(stored.primer),
      brass: firstText(stored.brass),
      notes: firstText(stored.notes),
      verified: Boolean(stored.verified),
      ...('formerRecipes' in stored && {
        formerRecipes: soundEntries(stored.formerRecipes, isFormerRecipe),
      }),
      ...('wrongRecipes' in stored && { wrongRecipes: soundEntries(stored.wrongRecipes, isFormerRecipe) }),
      ...(stored.notedLines !== undefined && { notedLines: soundEntries(stored.notedLines, isNotedLine) }),
      ...normalParts(stored),
      ...recordTimes(stored),
    });
    // A load that lacks nothing else may have had its rifle guessed here: it mustn't take on that chambering too.
    const isWhole = load === (stored as object);
    // An empty cartridge in a load that needed no repair is left empty: it was saved that way.
    if (load.cartridge || isWhole) return load;
    // Looks for the stored rifle id, not the one in load, which may be just the first rifle. A
    // load without a rifle thus gets that rifle’s id, but its cartridge stays empty.
    const ownRifle = rifles.find((rifle) => rifle.id === textOf(stored.rifleId));
    return { ...load, cartridge: ownRifle?.caliber ?? '' };
  },
  (load, rifles) => load.rifleId !== '' || rifles.length === 0,
);

/**
 * Checks without repairing: both texts must be there, though they may be empty, and both weights
 * must be readable as numbers.
 */
function isRecipe(stored: unknown): stored is Driven {
  const { bullet, powder, bulletWeightGrains, powderChargeGrains } = membersOf(stored);
  return (
    [bullet, powder].every((text) => typeof text === 'string') &&
    [bulletWeightGrains, powderChargeGrains].every((grains) => numberOrNull(grains) !== null)
  );
}

/**
 * Without the time until which it held, nobody could tell which rounds were fired with it.
 */
const isFormerRecipe = (stored: unknown): stored is FormerRecipe =>
  isRecipe(stored) && typeof membersOf(stored).until === 'string';

const isNotedLine = (stored: unknown): stored is NotedLine =>
  isRecipe(stored) && typeof membersOf(stored).line === 'string';

/** What measured rounds keep of their load; undefined where that can't be read: then the load tells what was in them. */
export function readLoadSaid(stored: unknown): LoadSaidThen | undefined {
  // One unreadable member rejects the whole copy, whereas an unsound former recipe below is only
  // left out of its list.
  if (!isRecipe(stored)) return undefined;
  const { formerRecipes } = membersOf(stored);
  return preferStored<LoadSaidThen>(stored, {
    ...stored,
    ...(formerRecipes !== undefined && { formerRecipes: soundEntries(formerRecipes, isFormerRecipe) }),
  });
}
