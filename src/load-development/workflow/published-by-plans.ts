import { isAboveMaximum, type Said } from '../../records/charges/known-charge';
import { powderInPlan } from '../../records/charges/maximum-in-words';
import { isSurelyOne } from '../../records/charges/names/powder-names';
import { saidOfNames } from '../../records/charges/names/powder-question';
import { type Meant, whichPowder } from '../../records/charges/names/which-powder';
import { countingFor } from '../../records/charges/published/counting-maxima';
import { besideHeavier, lowest } from '../../records/charges/published/left-by-others';
import type { PublishedCharge, ToldMaximum } from '../../records/charges/published/published-charges';
import { publishedInRifle } from '../../records/charges/published/rifle-maxima';
import { statementOf } from '../../records/charges/published/statement-of';
import { grouped } from '../../shared/grouped';
import { remembered, rememberedText } from '../../shared/remembered';
import { listOf, textOf } from '../../shared/stored-values';
import { mayBeOtherBullet } from '../model/plans/other-bullets';
import { named, type PowderPlan, publishedIn } from '../model/plans/plan-powders';
import { isNamed, isOnePowder, type Powder, powderText } from '../model/plans/powder';
import { bulletOf, makerAndModel, withBullet } from '../model/plans/workspace';
import type { RifleProjectileProfile } from '../model/records/plan-types';
import { chargeOfGrains, type DevelopmentQuantity, grainsOf } from '../model/values/quantity';
import {
  type LastWord,
  lastWords,
  type Maximum,
  maximaIn,
  ownLineOf,
  type PlanAtHand,
  type Plans,
  profileOf,
  revisionsOf,
} from './plan-words';
import {
  isForBulletOf,
  isForCartridgeOf,
  isForOneWeight,
  mayBeForRoundsOf,
  roundsOf,
} from './rounds-of-plans';

// What is published belongs to a cartridge, a bullet and a powder, whoever says it. So a plan is held to its own last word, and to a
// lower maximum of another plan for the same, here or elsewhere, or of another phone's version of this one, unless the owner has
// compared the two.

/**
 * What one name for a powder means beside another, also where only its owner knows that and has said so. A record of years compares few
 * names, each many times.
 */
export const kinFor = remembered(({ powders, answers = [] }: Plans) => {
  const kinOf = rememberedText((name) =>
    rememberedText(
      (powder): Meant =>
        isOnePowder(named(name), named(powder), powders)
          ? 'same'
          : whichPowder(name)({ powder, saidOfNames: saidOfNames({ powder }, answers) }),
    ),
  );
  return (one: Powder, other: Powder): Meant => kinOf(powderText(one))(powderText(other));
});

/** Names that are alike, such as “H435O” and “H4350”, are taken for one powder until its owner has said that they are two. */
export const isOneFor =
  (plans: Plans) =>
  (own: Powder, held: Powder): boolean =>
    ['same', 'alike'].includes(kinFor(plans)(own, held));

/** A maximum that plans are held to. */
interface Held extends Maximum {
  /** By which the owner's answer knows it. */
  id: string;
  said: PublishedCharge;
  isAside?: boolean;
}

const heardWord = (said: PublishedCharge): Held => ({
  id: statementOf(said),
  isAside: said.revisionId !== undefined,
  powder: named(said.powder),
  maximum: chargeOfGrains(said.mostGrains),
  said,
});

/** Plans with what is heard elsewhere as their rifle is held to it: a book may give that more than others. */
const heardFor = remembered((snapshot: Plans) =>
  rememberedText((rifleId): Plans => {
    const { elsewhere = NOTHING_HEARD } = snapshot;
    const ofRifle = publishedInRifle(elsewhere, rifleId);
    return ofRifle === elsewhere ? snapshot : { ...snapshot, elsewhere: ofRifle };
  }),
);

const NOTHING_HEARD: readonly PublishedCharge[] = [];

/** What this phone's plans say, and what is heard of others. */
const heldTo = remembered((snapshot: Plans): Held[] => [
  ...lastWords(snapshot).map((word) => ({ ...word, said: publishedBy(word, snapshot) })),
  ...(snapshot.elsewhere ?? []).map(heardWord),
]);

/** Every powder of which plans say what is published. */
export const powdersOfPlans = remembered((snapshot: Plans): string[] =>
  [...new Set(heldTo(snapshot).map(({ powder }) => powderText(powder)))].filter(Boolean),
);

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
    of: {
      recipe: { ...roundsOf(own, plans), powder: '', powderChargeGrains: 0 },
      publishedCharges: comparesBullets ? forBullet : forCartridge,
    },
    /** Whatever powder somebody has filled in, these rounds surely take so much of it. */
    leastForBullet: lowest(forBullet),
    plannedPowders: plan ? publishedIn(plan).flatMap(({ powder }) => powderText(powder) || []) : [],
  };
}

const everOverruled = remembered(
  (revisions: Plans['revisions']) =>
    new Set(revisions.flatMap(({ overrules }) => listOf(overrules).map(textOf))),
);

/**
 * Whether the owner has compared a plan's maximum, `most`, with another one's word. That was said of these two numbers: once either of them
 * has changed, it is to be said anew. Said of a powder without a name, it says nothing of `own` that has one.
 */
function isOverruled(
  { plan, snapshot }: PlanAtHand,
  { id, powder }: Pick<Held, 'id' | 'powder'>,
  most: number,
  own: Powder,
): boolean {
  if (!everOverruled(snapshot.revisions).has(id)) return false;
  for (const revision of ownLineOf(plan, snapshot.revisions)) {
    const compared = maximaIn(revision).filter((each) => isOneFor(snapshot)(each.powder, powder));
    if (compared.length === 0) continue;
    const same = compared.filter(({ maximum }) => grainsOf(maximum) === most);
    if (same.length === 0) return false;
    const isMeant = same.some((each) => isNamed(each.powder) || !isNamed(own));
    if (isMeant && listOf(revision.overrules).map(textOf).includes(id)) return true;
  }
  return false;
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

/** What another phone's version of a plan says ends once the plan's owner has compared it with the one that counts. */
const isSettled = (word: LastWord, snapshot: Plans): boolean =>
  word.isAside === true &&
  lastWords(snapshot).some(
    (own) =>
      !own.isAside &&
      own.plan.id === word.plan.id &&
      isOneFor(snapshot)(own.powder, word.powder) &&
      isOverruled({ plan: word.plan, snapshot }, word, grainsOf(own.maximum), own.powder),
  );

const standingWords = (snapshot: Plans): LastWord[] =>
  lastWords(snapshot).filter((word) => !isSettled(word, snapshot));

/** What each plan says by now of its powders' maxima, or said last, and which others its owner has compared with that. */
export const publishedChargesIn = (snapshot: Plans): PublishedCharge[] =>
  standingWords(snapshot)
    .filter((word) => !isNamedSince(word, snapshot))
    .map((word) => {
      const overrules = overruledByWord(word, snapshot);
      return {
        ...publishedBy(word, snapshot),
        ...(overrules.length > 0 && { overrules }),
      };
    });

function overruledByWord({ plan, powder, maximum, profile, isAside }: LastWord, snapshot: Plans): string[] {
  if (isAside || everOverruled(snapshot.revisions).size === 0) return [];
  const most = grainsOf(maximum);
  return heldTo(heardFor(snapshot)(profile.rifle.id))
    .filter(
      (each) =>
        each.said.planId !== plan.id &&
        grainsOf(each.maximum) < most &&
        isOneFor(snapshot)(powder, each.powder) &&
        mayBeForRoundsOf(each.said, profile, snapshot) &&
        isOverruled({ plan, snapshot }, each, most, powder),
    )
    .map(({ id }) => id);
}

/** What was entered before a plan named its powder was said of the one that it has now. */
function isNamedSince({ plan, powder, isAside }: LastWord, { revisions }: Plans): boolean {
  const [current] = revisionsOf(revisions)(plan);
  return !isAside && !isNamed(powder) && current !== undefined && isNamed(current.fixedRecipe);
}

/** The same of one of them, as the cabinet is told. */
export function publishedBy(
  word: Pick<LastWord, 'plan' | 'title' | 'profile' | 'isUnsaved' | keyof Maximum> &
    Partial<Pick<LastWord, 'id'>>,
  snapshot: Plans,
): PublishedCharge {
  const { id, plan, title, powder, maximum, profile, isUnsaved } = word;
  // Its cartridge, powder or bullet may have got another name since: it was looked up for what they were called then.
  const looked = plan.lookedUp?.find(
    (each) =>
      each.mostGrains >= grainsOf(maximum) && isOnePowder(named(each.powder), powder, snapshot.powders),
  );
  const rifle = looked ? { ...profile.rifle, calibre: looked.cartridge } : profile.rifle;
  const { projectile } = snapshot.profiles.find((stored) => stored.id === profile.id) ?? profile;
  return {
    ...(id && { id }),
    planId: plan.id,
    plan: title,
    ...roundsOf({ ...profile, rifle, projectile }, snapshot),
    ...(looked && { bullet: looked.bullet, bulletWeightGrains: looked.bulletWeightGrains }),
    powder: looked?.powder ?? powderText(powder),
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
