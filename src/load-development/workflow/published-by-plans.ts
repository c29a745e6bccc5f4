import { powderKinship } from '../../records/powder-names';
import type { PublishedCharge, ToldMaximum } from '../../records/published-charges';
import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { listOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import { type Powder, powderText } from '../model/plans/powder';
import type { RifleProjectileProfile } from '../model/records/plan-types';
import { type DevelopmentQuantity, grainsOf } from '../model/values/quantity';
import { isForSameCartridge, otherNamesOf } from './barrels';
import {
  type LastWord,
  lastWords,
  type Maximum,
  maximaIn,
  type PlanAtHand,
  type Plans,
  profileOf,
  revisionsOf,
} from './plan-words';

// What is published belongs to a cartridge, a bullet and a powder, whichever plan says it. So a plan is held to its own last word,
// and to a lower maximum of another plan for the same, or of another phone's version of this one, unless the owner has compared the
// two.

/** The same bullet may have several workspaces, because another load names it or a profile was imported. */
export const isSameBullet = (
  one: RifleProjectileProfile,
  other: RifleProjectileProfile,
  plans: Plans,
): boolean =>
  isForSameCartridge(one, other, plans) &&
  one.projectile.weightGrains === other.projectile.weightGrains &&
  bareName(one.projectile.model) === bareName(other.projectile.model);

const wordsByPowder = remembered((snapshot: Plans) =>
  grouped(lastWords(snapshot), ({ powder }) => powderText(powder)),
);

/** The lowest maximum among those that plans for the same cartridge give for a powder, as far as `isMeant` lets them count. */
export function lowestOf(
  place: PlanAtHand,
  powder: Powder,
  isMeant: (word: LastWord, own: RifleProjectileProfile) => boolean,
): LastWord | undefined {
  const own = profileOf(place);
  if (!own) return undefined;
  const words = [...wordsByPowder(place.snapshot)]
    .filter(([name]) => powderKinship(name, powderText(powder)) === 'same')
    .flatMap(([, said]) => said)
    .filter((word) => isMeant(word, own) && isForSameCartridge(word.profile, own, place.snapshot));
  return words.sort((a, b) => grainsOf(a.maximum) - grainsOf(b.maximum))[0];
}

const everOverruled = remembered(
  (revisions: Plans['revisions']) => new Set(revisions.flatMap(({ overrules }) => listOf(overrules))),
);

/** Whether the owner has compared a plan's maximum, `most`, with another one's word. Said of 42.5, it says nothing of 45. */
const isOverruled = (
  { plan, snapshot: { revisions } }: PlanAtHand,
  { id, powder }: LastWord,
  most: number,
): boolean =>
  everOverruled(revisions).has(id) &&
  revisionsOf(revisions)(plan).some(
    (revision) =>
      listOf(revision.overrules).includes(id) &&
      maximaIn(revision).some(
        (own) =>
          grainsOf(own.maximum) >= most &&
          powderKinship(powderText(own.powder), powderText(powder)) === 'same',
      ),
  );

const isElsewhere = ({ plan }: PlanAtHand, word: LastWord): boolean =>
  word.isAside === true || word.plan.id !== plan.id;

/** The lowest maximum that is given elsewhere for the same, and that wasn't compared with this plan's own. */
export function lowerElsewhere(
  place: PlanAtHand,
  powder: Powder,
  maximum: DevelopmentQuantity | null | undefined,
): LastWord | undefined {
  const most = maximum ? grainsOf(maximum) : Number.POSITIVE_INFINITY;
  return lowestOf(
    place,
    powder,
    (word, own) =>
      isElsewhere(place, word) &&
      grainsOf(word.maximum) < most &&
      isSameBullet(word.profile, own, place.snapshot) &&
      !isOverruled(place, word, most),
  );
}

/** The lower maxima elsewhere that the owner was asked about who stands by these. */
export function overruledBy(place: PlanAtHand, asked: readonly Maximum[]): string[] {
  const own = profileOf(place);
  return lastWords(place.snapshot)
    .filter((word) => own && isElsewhere(place, word) && isSameBullet(word.profile, own, place.snapshot))
    .filter((word) =>
      asked.some(
        ({ powder, maximum }) =>
          grainsOf(maximum) > grainsOf(word.maximum) &&
          powderKinship(powderText(powder), powderText(word.powder)) === 'same',
      ),
    )
    .map(({ id }) => id);
}

/** What another phone's version of a plan says ends once the plan's owner has compared it with the one that counts. */
const isSettled = (word: LastWord, snapshot: Plans): boolean =>
  word.isAside === true &&
  lastWords(snapshot).some(
    (own) =>
      !own.isAside &&
      own.plan.id === word.plan.id &&
      powderKinship(powderText(own.powder), powderText(word.powder)) === 'same' &&
      isOverruled({ plan: word.plan, snapshot }, word, grainsOf(own.maximum)),
  );

const standingWords = (snapshot: Plans): LastWord[] =>
  lastWords(snapshot).filter((word) => !isSettled(word, snapshot));

/**
 * What each plan says by now of its powders' maxima, or said last. Also what another plan has overruled: whoever loads outside of
 * plans has compared nothing.
 */
export const publishedChargesIn = (snapshot: Plans): PublishedCharge[] =>
  standingWords(snapshot).map((word) => publishedBy(word, snapshot));

/** The same of one of them, as the cabinet is told. */
export function publishedBy(
  word: Pick<LastWord, 'plan' | 'title' | 'profile' | 'isUnsaved' | keyof Maximum>,
  snapshot: Plans,
): PublishedCharge {
  const { plan, title, powder, maximum, profile, isUnsaved } = word;
  const { rifle, projectile } = profile;
  return {
    planId: plan.id,
    plan: title,
    rifleId: rifle.id,
    cartridge: rifle.calibre ?? '',
    ...otherNamesOf(rifle, snapshot),
    bullet: projectile.model,
    bulletWeightGrains: projectile.weightGrains,
    powder: powderText(powder),
    mostGrains: grainsOf(maximum),
    ...(isUnsaved && { isUnsaved }),
  };
}

/** What is saved of it, for the other phones. */
export function maximaToTell({ begun: _, ...saved }: Plans): ToldMaximum[] {
  const revisions = new Map(saved.revisions.map((revision) => [revision.id, revision]));
  return standingWords(saved).flatMap((word) => {
    const revision = revisions.get(word.revisionId);
    const { id, revisionId } = word;
    return revision ? { ...publishedBy(word, saved), id, revisionId, updatedAt: revision.createdAt } : [];
  });
}
