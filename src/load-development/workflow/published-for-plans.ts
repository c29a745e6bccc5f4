import { isAboveMaximum, type Said } from '../../records/charges/known-charge';
import { powderInPlan } from '../../records/charges/maximum-in-words';
import { isSurelyOne } from '../../records/charges/names/powder-names';
import { countingFor } from '../../records/charges/published/counting-maxima';
import { besideHeavier, lowest } from '../../records/charges/published/left-by-others';
import type { PublishedCharge } from '../../records/charges/published/published-charges';
import { publishedInRifle } from '../../records/charges/published/rifle-maxima';
import { statementOf } from '../../records/charges/published/statement-of';
import { grouped } from '../../shared/grouped';
import { remembered, rememberedText } from '../../shared/remembered';
import { listOf, textOf } from '../../shared/stored-values';
import { mayBeOtherBullet } from '../model/plans/other-bullets';
import { type KnownPowders, named, type PowderPlan, publishedIn } from '../model/plans/plan-powders';
import { isOnePowder, type Powder, powderText } from '../model/plans/powder';
import { bulletOf, makerAndModel, withBullet } from '../model/plans/workspace';
import type { RifleProjectileProfile } from '../model/records/plan-types';
import { type DevelopmentQuantity, grainsOf } from '../model/values/quantity';
import { type Maximum, maximaIn, type PlanAtHand, type Plans, profileOf, revisionsOf } from './plan-words';
import { isOneFor, kinFor } from './powder-kin';
import { publishedChargesIn } from './published-by-plans';
import {
  isForBulletOf,
  isForCartridgeOf,
  isForOneWeight,
  mayBeForRoundsOf,
  roundsOf,
} from './rounds-of-plans';
import { everOverruled, type Held, heardFor, heldTo, isOverruled } from './said-maxima';

// What is published belongs to a cartridge, a bullet and a powder, whoever says it. So a plan is held to its own last word, and to a
// lower maximum of another plan for the same, here or elsewhere, or of another phone's version of this one, unless the owner has
// compared the two.

/** Every powder of which plans say what is published. */
export const powdersOfPlans = remembered((snapshot: Plans): string[] =>
  [...new Set(heldTo(snapshot).map(({ powder }) => powderText(powder)))].filter(Boolean),
);

const allPowders = remembered((snapshot: Plans): string[] => [
  ...new Set([
    ...powdersOfPlans(snapshot),
    ...(snapshot.powdersInUse ?? []),
    ...(snapshot.powders ?? []).flat(),
  ]),
]);

/** What the account calls powders, beside the one of a recipe. What may be the same one is no other. */
const powdersFor = remembered((snapshot: Plans) =>
  rememberedText((recipe): KnownPowders => {
    const kinOf = kinFor(snapshot);
    const known = allPowders(snapshot).map((name) => ({ name, kin: kinOf(named(recipe), named(name)) }));
    return {
      own: known.flatMap(({ name, kin }) => (kin === 'same' ? name : [])),
      others: known.flatMap(({ name, kin }) => (kin === 'same' || kin === 'alike' ? [] : name)),
    };
  }),
);

export const powdersBeside = (snapshot: Plans, recipe: Powder): KnownPowders =>
  powdersFor(snapshot)(powderText(recipe));

const heldByPowder = remembered((snapshot: Plans) =>
  grouped(heldTo(snapshot), ({ powder }) => powderText(powder)),
);

type IsMeant = (each: Held, own: RifleProjectileProfile) => boolean;

/** The maxima that are given for a powder, as far as `isMeant` lets them count: the lowest first. */
function heldFor(place: PlanAtHand, powder: Powder, isMeant: IsMeant): Held[] {
  const own = profileOf(place);
  if (!own) return [];
  const held = [...heldByPowder(heardFor(place.snapshot)(own.rifle.id))]
    .filter(([name]) => isOneFor(place.snapshot)(powder, named(name)))
    .flatMap(([, each]) => each)
    .filter((each) => isMeant(each, own));
  return held.sort((a, b) => grainsOf(a.maximum) - grainsOf(b.maximum));
}

export const lowestOf = (...given: Parameters<typeof heldFor>): Held | undefined => heldFor(...given)[0];

const saidOfAll = remembered((snapshot: Plans) => heldTo(snapshot).map(({ said }) => said));

/** What is said for a workspace's cartridge, and of that, for its bullet. */
const saidForRounds = remembered((plans: Plans) =>
  remembered((own: RifleProjectileProfile) => {
    const forCartridge = saidOfAll(heardFor(plans)(own.rifle.id)).filter(
      (said) => said.powder !== '' && isForCartridgeOf(said, own),
    );
    return { forCartridge, forBullet: forCartridge.filter((said) => isForBulletOf(said, own)) };
  }),
);

/** What words beside the rounds of a plan are read with, or of a workspace that has none open. */
export function knownOfRounds(own: RifleProjectileProfile, plans: Plans, plan?: PowderPlan | null) {
  const { forCartridge, forBullet } = saidForRounds(plans)(own);
  // There, words may name any of them.
  const comparesBullets = plan?.steps.some((step) =>
    step.testPoints.some((point) => mayBeOtherBullet(step, point, bulletOf(own.projectile))),
  );
  return {
    bulletWeightGrains: own.projectile.weightGrains,
    answers: plans.answers,
    roundsNamed: plans.roundsNamed?.(textOf(own.rifle.calibre)),
    of: {
      recipe: { ...roundsOf(own, plans), powder: '', powderChargeGrains: 0 },
      publishedCharges: comparesBullets ? forBullet : forCartridge,
      bullets: comparesBullets ? [] : plans.profiles.map(({ projectile }) => bulletOf(projectile)),
    },
    /** Whatever powder somebody has filled in, these rounds surely take so much of it. */
    leastForBullet: lowest(forBullet),
    plannedPowders: plan ? publishedIn(plan).flatMap(({ powder }) => powderText(powder) || []) : [],
  };
}

/**
 * Words that hold no more for the rounds of a rifle, because its owner has compared them with a higher one: by the rule that its loads and
 * batches go by.
 */
const endedFor = remembered((snapshot: Plans) => {
  const { revisions, elsewhere = [] } = snapshot;
  // Their owner's book overrules plans as well.
  const isAny =
    everOverruled(revisions).size > 0 ||
    elsewhere.some(({ overrules, forRifles }) => forRifles || listOf(overrules).length > 0);
  const all = isAny ? [...publishedChargesIn(snapshot), ...elsewhere] : [];
  return remembered((own: RifleProjectileProfile) => {
    const ofRifle = publishedInRifle(all, own.rifle.id);
    return rememberedText((powder): ReadonlySet<string> => {
      // As loads call their bullet.
      const rounds = { ...roundsOf(own, snapshot), powder, bullet: makerAndModel(own.projectile) };
      const counting = isAny ? countingFor(rounds, ofRifle) : ofRifle;
      return new Set(ofRifle.filter((said) => !counting.includes(said)).map(statementOf));
    });
  });
});

/** Whether a maximum that a plan gives, maybe this one, still holds for the plan's rounds with a powder. */
function isCounting(place: PlanAtHand, powder: Powder, said: PublishedCharge): boolean {
  const own = profileOf(place);
  return !own || !endedFor(place.snapshot)(own)(powderText(powder)).has(statementOf(said));
}

const isElsewhere = ({ plan }: PlanAtHand, { isAside, said }: Held): boolean =>
  isAside === true || said.planId !== plan.id;

/** What the plan itself gives for one of its powders, by a name that may mean another one: "Varget 39" beside Varget. */
const isOfOtherName = ({ plan, snapshot }: PlanAtHand, { powder: named }: Held, powder: Powder): boolean => {
  const [current] = revisionsOf(snapshot.revisions)(plan);
  return (
    !isOnePowder(named, powder) &&
    current !== undefined &&
    maximaIn(current).some((each) => isOnePowder(each.powder, named))
  );
};

/**
 * Whether it may be for the rounds of a plan, or for what their bullet was taken for when the plan's own limits were looked up: these go on to hold,
 * and so does what is less for the same.
 */
const mayBeForPlan = (
  { plan, snapshot }: PlanAtHand,
  said: PublishedCharge,
  own: RifleProjectileProfile,
): boolean =>
  mayBeForRoundsOf(said, own, snapshot) ||
  saidOfAll(snapshot).some(
    ({ planId, bullet, bulletWeightGrains }) =>
      planId === plan.id &&
      mayBeForRoundsOf(said, withBullet(own, { model: bullet, weightGrains: bulletWeightGrains }), snapshot),
  );

/** The lower maxima that are given elsewhere for the same, and that weren't compared with this plan's own: the lowest first. */
function allLowerElsewhere(
  place: PlanAtHand,
  powder: Powder,
  maximum: DevelopmentQuantity | null | undefined,
): Held[] {
  const most = maximum ? grainsOf(maximum) : Number.POSITIVE_INFINITY;
  return heldFor(
    place,
    powder,
    (each, own) =>
      isAboveMaximum(most, grainsOf(each.maximum)) &&
      (isElsewhere(place, each) || isOfOtherName(place, each, powder)) &&
      mayBeForPlan(place, each.said, own) &&
      !isOverruled(place, each, most, powder) &&
      isCounting(place, powder, each.said),
  );
}

export const lowerElsewhere = (...given: Parameters<typeof allLowerElsewhere>): Held | undefined =>
  allLowerElsewhere(...given)[0];

/** What is less than a charge, for such a bullet, and wasn't compared with this plan's own maximum. */
export const lessForOneWeight = (
  place: PlanAtHand,
  powder: Powder,
  grains: number,
): PublishedCharge | undefined => {
  const most = lowestOf(place, powder, (each) => !isElsewhere(place, each))?.maximum;
  return lowestOf(
    place,
    powder,
    (each, own) =>
      isAboveMaximum(grains, grainsOf(each.maximum)) &&
      isForOneWeight(each.said, own, place.snapshot) &&
      !(most && isOverruled(place, each, grainsOf(most), powder)),
  )?.said;
};

/** The least that is given for any other bullet in the plan's cartridge, where that is less than a charge. */
export const lessForOthers = (
  place: PlanAtHand,
  powder: Powder,
  grains: number,
): PublishedCharge | undefined =>
  lowestOf(
    place,
    powder,
    (each, own) =>
      isAboveMaximum(grains, grainsOf(each.maximum)) &&
      isForCartridgeOf(each.said, own) &&
      !isForBulletOf(each.said, own),
  )?.said;

/** What holds in place of a plan's own last word, where its owner has compared that with a higher one for the same rifle. */
function confirmedInstead(
  place: PlanAtHand,
  powder: Powder,
  maximum: DevelopmentQuantity | null | undefined,
): Held | undefined {
  const own = maximum && lowestOf(place, powder, (each) => isOwnWord(place, each, maximum));
  return own && !isCounting(place, powder, own.said) ? lowerElsewhere(place, powder, null) : undefined;
}

/** The maximum that counts for a plan's rounds in place of the one that it gives itself, which may be lower, or confirmed. */
export const countingInstead = (...given: Parameters<typeof lowerElsewhere>): Held | undefined =>
  confirmedInstead(...given) ?? lowerElsewhere(...given);

const isOwnWord = (place: PlanAtHand, each: Held, maximum: DevelopmentQuantity): boolean =>
  !isElsewhere(place, each) && grainsOf(each.maximum) === grainsOf(maximum);

/** A plan for which its owner enters a maximum: what was compared with another number of it says nothing of this one. */
function whileEntered({ plan, snapshot }: PlanAtHand, { powder, maximum }: Maximum): PlanAtHand {
  const isSaidIn = (revision: PowderPlan) =>
    maximaIn(revision).some(
      (said) => grainsOf(said.maximum) === grainsOf(maximum) && isOneFor(snapshot)(said.powder, powder),
    );
  const revisions = snapshot.revisions.map((revision) =>
    revision.planId === plan.id && revision.overrules && !isSaidIn(revision)
      ? { ...revision, overrules: [] }
      : revision,
  );
  return { plan, snapshot: { ...snapshot, revisions } };
}

/**
 * The same as its owner is told of it who enters a maximum: with the cartridge, where that has another name, and each amount once for every
 * powder that a name may mean. The answer holds for all of them.
 */
export function heldElsewhere(place: PlanAtHand, { powder, maximum }: Maximum): Said[] {
  const own = profileOf(place);
  const lower = allLowerElsewhere(whileEntered(place, { powder, maximum }), powder, maximum);
  return lower
    .map(({ said }) => said)
    .filter(
      (said, at, all) =>
        !all
          .slice(0, at)
          .some(
            (each) =>
              each.mostGrains === said.mostGrains && isSurelyOne(powderInPlan(each), powderInPlan(said)),
          ),
    )
    .map((said) => {
      const told = own ? besideHeavier(said, bulletOf(own.projectile)) : said;
      return !own || isForCartridgeOf(said, own) ? told : { ...told, otherCartridge: said.cartridge };
    });
}

export interface ComparedMaximum extends Maximum {
  /** The lower ones that the question about it names, in grains: nothing else ends by the answer. */
  named?: readonly number[];
}

/** The lower maxima elsewhere that the owner was asked about who stands by these. */
export function overruledBy(place: PlanAtHand, asked: readonly ComparedMaximum[]): string[] {
  const own = profileOf(place);
  if (!own) return [];
  return heldTo(heardFor(place.snapshot)(own.rifle.id))
    .filter((each) =>
      asked.some(
        ({ powder, maximum, named: lower }) =>
          grainsOf(maximum) > grainsOf(each.maximum) &&
          (isElsewhere(place, each) || isOfOtherName(place, each, powder)) &&
          (!lower || lower.includes(each.said.mostGrains)) &&
          isOneFor(place.snapshot)(powder, each.powder) &&
          (mayBeForPlan(place, each.said, own) || isForOneWeight(each.said, own, place.snapshot)),
      ),
    )
    .map(({ id }) => id);
}
