import { sayerOf } from '../../records/charges/maximum-in-words';
import { isOfCartridge, isPartInDoubt } from '../../records/charges/published/counting-maxima';
import type { PublishedCharge } from '../../records/charges/published/published-charges';
import { bulletWithWeight } from '../../records/parts/bullet-names';
import { rememberedText } from '../../shared/remembered';
import { bareName, listed } from '../../shared/words';
import { heavierAt, limitsAt, mayBeOtherBullet, namesBullet } from '../model/plans/other-bullets';
import {
  limitsOfPowder,
  mostIn,
  named,
  type PowderPlan,
  pointPowder,
  powderNamedAt,
  publishedIn,
} from '../model/plans/plan-powders';
import { ownWords } from '../model/plans/point-words';
import {
  isNamed,
  isOnePowder,
  isSamePowder,
  type Powder,
  powderByNow,
  powderText,
  withPowderByNow,
} from '../model/plans/powder';
import { isMore, type LatestLimits, limitsText, revisionWithLimits } from '../model/plans/published-limits';
import { type RoundCharge, roundCharges, unloadedText } from '../model/plans/round-charge';
import { isSettled, powdersCalledAt } from '../model/plans/same-charge';
import { bulletName, bulletOf, makerAndModel } from '../model/plans/workspace';
import type { AcceptedLoad } from '../model/records/outcome-types';
import type {
  ChargeLimits,
  DevelopmentRevision,
  DevelopmentStep,
  DevelopmentTestPoint,
} from '../model/records/plan-types';
import { type DevelopmentQuantity, grainsOf } from '../model/values/quantity';
import { asInCabinet } from './barrels';
import { type LimitsInDoubt, limitsInDoubt } from './looked-up';
import {
  type Maximum,
  maximaIn,
  type PlanAtHand,
  profileOf,
  type RevisionAtHand,
  revisionsOf,
} from './plan-words';
import { kinFor } from './powder-kin';
import { countingInstead, lowestOf, powdersBeside } from './published-for-plans';
import { isForBulletOf, isForCartridgeOf } from './rounds-of-plans';

// What rounds are held to by now, whenever they were planned.

/** Another plan's word, as it is told beside the rounds of this one. */
function saidBeside(
  place: PlanAtHand,
  powder: Powder,
  said: PublishedCharge,
): LatestLimits['lowerElsewhere'] {
  const own = profileOf(place);
  const called = named(said.powder);
  const isSaid = kinFor(place.snapshot)(powder, called) === 'same';
  // Whoever is to compare the two looks for it by the name that it was entered for.
  const isCalledSo =
    own !== undefined &&
    isForBulletOf(said, own) &&
    [own.projectile.model, makerAndModel(own.projectile)].some(
      (name) => bareName(name) === bareName(said.bullet),
    );
  return {
    ...said,
    ...(!isOnePowder(powder, called, place.snapshot.powders) && {
      of: `${said.powder}, which ${isSaid ? 'you called' : 'may be'} the same powder,`,
    }),
    ...(!isCalledSo && { behind: bulletWithWeight(said) }),
  };
}

/** The powder, where the plan's current revision has only others. */
function leftBehind({ plan, snapshot }: PlanAtHand, powder: Powder): LatestLimits['leftBehind'] {
  const [current] = revisionsOf(snapshot.revisions)(plan);
  const planned = current ? publishedIn(current).map((each) => each.powder) : [];
  const isPlanned = planned.some(
    (each) => !isNamed(each) || !isNamed(powder) || isOnePowder(each, powder, snapshot.powders),
  );
  return isPlanned || planned.length === 0
    ? undefined
    : { powder: powderText(powder), plansNow: listed([...new Set(planned.map(powderText))]) };
}

/** A plan's own last word, unless another plan for the same gives less, or more by a word that its owner has compared with this one. */
function byNow(
  place: PlanAtHand,
  powder: Powder,
  own: Pick<LatestLimits, 'revisionNumber' | 'safetyEnvelope'> | undefined,
): LatestLimits | undefined {
  const maximum = own?.safetyEnvelope.publishedMaxCharge;
  const lower = countingInstead(place, powder, maximum);
  const left = leftBehind(place, powder);
  if (!lower) return own && { ...own, leftBehind: left };
  const publishedStartCharge = own?.safetyEnvelope.publishedStartCharge ?? null;
  return {
    leftBehind: left,
    revisionNumber: own?.revisionNumber ?? 0,
    safetyEnvelope: { publishedStartCharge, publishedMaxCharge: lower.maximum },
    lowerElsewhere: saidBeside(place, powder, lower.said),
  };
}

type WithRecipe = Pick<DevelopmentRevision, 'fixedRecipe'>;

/**
 * The revision whose published limits hold by now for the powder of an older one. Where the newest names no powder, it may
 * be another: then the lower maximum holds.
 */
export function limitsFor(
  { plan, snapshot }: PlanAtHand,
  { fixedRecipe }: WithRecipe,
): DevelopmentRevision | undefined {
  const { powders } = snapshot;
  const recipe = { ...fixedRecipe, ...powderByNow(fixedRecipe, powders) };
  const revisions = revisionsOf(snapshot.revisions)(plan).map((each) => withPowderByNow(each, powders));
  const ofPowder = revisions.filter((revision) => isSamePowder(revision.fixedRecipe, recipe));
  return [revisions, ofPowder]
    .flatMap((known) => revisionWithLimits(plan, known, recipe) ?? [])
    .sort((a, b) => mostIn(a.safetyEnvelope) - mostIn(b.safetyEnvelope))[0];
}

/** Rounds that were planned before their powder had a name got what the plan calls it by now. */
const recipeByNow = ({ plan, snapshot }: PlanAtHand, { fixedRecipe }: WithRecipe): Powder =>
  isNamed(fixedRecipe) ? fixedRecipe : (revisionsOf(snapshot.revisions)(plan)[0]?.fixedRecipe ?? fixedRecipe);

const limitsOfRecipe = (place: PlanAtHand, revision: WithRecipe): LatestLimits | undefined =>
  byNow(place, recipeByNow(place, revision), limitsFor(place, revision));

/** A plan's own last word on a powder that its test points name. */
function ownLimitsOf({ plan, snapshot }: PlanAtHand, powder: Powder) {
  const limitsIn = (revision: DevelopmentRevision) =>
    limitsOfPowder(
      publishedIn(revision).map((each) => ({
        ...each,
        powder: powderByNow(each.powder, snapshot.powders),
      })),
      powder,
    );
  const saying = revisionsOf(snapshot.revisions)(plan).find(
    (revision) => limitsIn(revision).publishedMaxCharge,
  );
  return saying && { revisionNumber: saying.revisionNumber, safetyEnvelope: limitsIn(saying) };
}

/** The limits that hold by now for a powder that a test point names. */
function limitsOfNamed(place: PlanAtHand, powderName: string): LatestLimits | undefined {
  const powder = powderByNow(named(powderName), place.snapshot.powders);
  return byNow(place, powder, ownLimitsOf(place, powder));
}

/** What the rounds of a revision are held to by now. */
export function latestLimits(place: RevisionAtHand) {
  const ofRecipe = limitsOfRecipe(place, place.revision);
  const ofNamed = new Map<string, LatestLimits | undefined>();
  const ofPowder = (step: DevelopmentStep, { point, powder, instead }: RoundCharge) => {
    if (!instead?.isOtherPowder && !powderNamedAt(step, point)) return ofRecipe;
    if (!ofNamed.has(powder)) ofNamed.set(powder, limitsOfNamed(place, powder));
    return ofNamed.get(powder);
  };
  return (step: DevelopmentStep, round: RoundCharge): LatestLimits | undefined => {
    if (round.isBought) return undefined;
    const planned = ofPowder(step, round);
    const called = publishedForCalled(place, step, round);
    const isLess = called && (!planned || mostIn(called.safetyEnvelope) < mostIn(planned.safetyEnvelope));
    const own = isLess ? called : planned;
    const other = publishedForBullet(place, step, round);
    if (other && (!own || grainsOf(other.maximum) < mostIn(own.safetyEnvelope))) {
      const safetyEnvelope = { publishedStartCharge: null, publishedMaxCharge: other.maximum };
      return {
        revisionNumber: own?.revisionNumber ?? 0,
        safetyEnvelope,
        lowerElsewhere: saidBeside(place, named(round.powder), other.said),
        leftBehind: own?.leftBehind,
      };
    }
    return own && round.by === 'point'
      ? { ...own, safetyEnvelope: limitsAt(step, round.point, own.safetyEnvelope) }
      : own;
  };
}

/** What is published by now for the rounds of a step, and who says so, beside the charges that somebody loads: a slip there lets each of them through. */
export function publishedFor(place: RevisionAtHand, step: DevelopmentStep): string[] {
  const { revision, snapshot } = place;
  const latestOf = latestLimits(place);
  const ofPlan = revisionsOf(snapshot.revisions)(place.plan);
  const own = profileOf(place)?.projectile;
  const comparesBullets =
    own && step.testPoints.some((point) => mayBeOtherBullet(step, point, bulletOf(own)));
  const told = roundCharges(withPowderByNow(revision, snapshot.powders), step).flatMap((round) => {
    if (unloadedText(round)) return [];
    const latest = latestOf(step, round);
    const {
      safetyEnvelope,
      lowerElsewhere: other,
      revisionNumber,
      called: powder = round.powder,
    } = latest ?? {};
    const limits = safetyEnvelope ?? round.limits;
    if (!limits.publishedMaxCharge) return [];
    const saying = ofPlan.find((each) => each.revisionNumber === revisionNumber) ?? revision;
    const source = other ? sayerOf(other) : saying.safetyEnvelope.publishedDataReference.trim();
    // Above several bullets, the limits of one would read as those of all.
    const behind = comparesBullets ? ` behind ${other?.behind ?? bulletName(own)}` : '';
    const ofPowder = `Published${powder && ` for ${powder}`}${behind}: ${limitsText(limits)}`;
    return [ofPowder, source].filter(Boolean).join(' · ');
  });
  return [...new Set(told)];
}

/**
 * An older revision as it comes back: a maximum that the plan's owner has corrected in it since stays corrected. What others say counts
 * as well, but is never written down as this plan's word.
 */
export function withOwnCorrections(place: PlanAtHand, historical: DevelopmentRevision): PowderPlan {
  const { fixedRecipe, steps } = historical;
  const { safetyEnvelope } = limitsFor(place, historical) ?? historical;
  const saidThen = publishedIn(historical);
  return {
    fixedRecipe,
    safetyEnvelope,
    steps: steps.map((step) => ({
      ...step,
      testPoints: step.testPoints.map((point) => {
        const name = powderNamedAt(step, point);
        if (!name || !point.powder) return point;
        const latest = ownLimitsOf(place, powderByNow(named(name), place.snapshot.powders))?.safetyEnvelope;
        const isCorrected = latest && mostIn(latest) !== mostIn(limitsOfPowder(saidThen, named(name)));
        return isCorrected ? { ...point, powder: { ...point.powder, ...latest } } : point;
      }),
    })),
  };
}

/** What the words and charges of a plan are held to before it is saved: the maxima that count by now, in place of its own, and all powders. */
export function heldByNow<Plan extends PowderPlan>(place: PlanAtHand, plan: Plan): Plan {
  const published = publishedIn(plan);
  const limitsOf = (powder: Powder): ChargeLimits => {
    const own = limitsOfPowder(published, powder);
    // Of a powder that isn't named yet, nobody knows whether another plan's maximum is for it.
    const isKnown = isNamed(powder) || own.publishedMaxCharge !== null;
    const counting = isKnown && countingInstead(place, powder, own.publishedMaxCharge);
    return counting ? { ...own, publishedMaxCharge: counting.maximum } : own;
  };
  const limitsOfNamed = rememberedText((name) => limitsOf(named(name)));
  const heldAt = (step: DevelopmentStep, point: DevelopmentTestPoint): DevelopmentTestPoint => {
    const name = powderNamedAt(step, point);
    return name ? { ...point, powder: { ...pointPowder(step, point), ...limitsOfNamed(name) } } : point;
  };
  return {
    ...plan,
    knownPowders: powdersBeside(place.snapshot, plan.fixedRecipe),
    safetyEnvelope: { ...plan.safetyEnvelope, ...limitsOf(plan.fixedRecipe) },
    steps: plan.steps.map((step) => ({
      ...step,
      testPoints: step.testPoints.map((point) => heldAt(step, point)),
    })),
  };
}

interface CorrectedMaximum extends Maximum {
  /** Its owner has read it in their book for what these rounds are called by now. */
  isForToday?: boolean;
}

function isForToday(place: PlanAtHand, powder: Powder, said: LatestLimits['lowerElsewhere']): boolean {
  const own = profileOf(place);
  const called = powderText(powderByNow(powder, place.snapshot.powders));
  const isOwnBook = said?.isOfBook === true && !said.loadId && !said.behind;
  if (!own || !isOwnBook || bareName(said.powder) !== bareName(called)) return false;
  const { rifle } = asInCabinet(own, place.snapshot);
  return isOfCartridge(said, rifle.calibre ?? '') && !isPartInDoubt(said);
}

/** What is published by now for the powders of a revision that said more. */
const correctedMaxima = (place: RevisionAtHand): CorrectedMaximum[] =>
  maximaIn(place.revision).flatMap(({ powder, maximum }) => {
    const latest = isSamePowder(powder, place.revision.fixedRecipe)
      ? limitsOfRecipe(place, place.revision)
      : limitsOfNamed(place, powderText(powder));
    const most = latest?.safetyEnvelope.publishedMaxCharge;
    return most && isMore(maximum, most)
      ? [{ powder, maximum: most, isForToday: isForToday(place, powder, latest.lowerElsewhere) }]
      : [];
  });

/** The same by powder. */
export const lowerMaxima = (place: RevisionAtHand): Readonly<Record<string, DevelopmentQuantity>> =>
  Object.fromEntries(correctedMaxima(place).map(({ powder, maximum }) => [powderText(powder), maximum]));

/** What the rounds of a revision are held to, by powder. */
export function maximaByNow(place: RevisionAtHand): CorrectedMaximum[] {
  const corrected = correctedMaxima(place);
  return maximaIn(place.revision).map(
    (said) => corrected.find(({ powder }) => powder === said.powder) ?? said,
  );
}

/** Whether the limits of a revision were looked up for something else than its rounds are by now. */
export const doubtOfLimits = (place: RevisionAtHand): LimitsInDoubt | null =>
  // Hardly anything is ever renamed, and every page asks.
  limitsInDoubt(place, maximaIn(place.revision)) &&
  limitsInDoubt(
    place,
    maximaByNow(place).filter((each) => !each.isForToday),
  );

/** What is published by now for an accepted load. */
export function limitsOfLoad(place: RevisionAtHand, { recipe, provenance }: AcceptedLoad) {
  const isNamedThere = place.revision.steps.some((step) =>
    step.testPoints.some((point) => point.id === provenance.testPointId && powderNamedAt(step, point) !== ''),
  );
  if (isNamedThere) return limitsOfNamed(place, recipe.powder.label);
  const { fixedRecipe } = place.revision;
  // Earlier releases loaded rounds of a powder without a name, which only their load says.
  const shot = isNamed(fixedRecipe) ? fixedRecipe : named(recipe.powder.label);
  return limitsOfRecipe(place, { fixedRecipe: { ...fixedRecipe, ...shot } });
}

/**
 * The powder that a point is called after, and what that is held to, where it is the least of those: its rounds may hold it, whatever else the
 * plan has for them.
 */
export function publishedForCalled(
  { plan, revision, snapshot }: RevisionAtHand,
  step: DevelopmentStep,
  { point, instead }: RoundCharge,
): (LatestLimits & { called: string }) | undefined {
  // Most points name nothing, and whoever has found another powder in the rounds knows which.
  if (instead?.isOtherPowder || ownWords([point]).length === 0) return undefined;
  const knownPowders = powdersBeside(snapshot, revision.fixedRecipe);
  const found = powdersCalledAt(step, point, { ...revision, knownPowders });
  if (found.length === 0) return undefined;
  // A run stays with its revision, and its owner answers in the current one.
  const versions = revisionsOf(snapshot.revisions)(plan).flatMap(({ steps }) =>
    steps.filter(({ id }) => id === step.id),
  );
  return found
    .filter((called) => !versions.some((version) => isSettled(version, called)))
    .flatMap((called) => {
      const latest = limitsOfNamed({ plan, snapshot }, called);
      return latest ? { ...latest, called } : [];
    })
    .sort((a, b) => mostIn(a.safetyEnvelope) - mostIn(b.safetyEnvelope))[0];
}

/** A step may compare bullets, and the plan's limits are those of its own. */
export function publishedForBullet(place: PlanAtHand, step: DevelopmentStep, { point, powder }: RoundCharge) {
  // Most points name nothing, and every page that tells of charges asks for each.
  if (ownWords([point]).length === 0) return undefined;
  const heaviest = heavierAt(step, point, profileOf(place)?.projectile.weightGrains ?? 0);
  return lowestOf(place, named(powder), ({ said }, own) => {
    const isNoLighterThan =
      said.bulletWeightGrains > own.projectile.weightGrains && said.bulletWeightGrains <= heaviest;
    const isMeant = isNoLighterThan || namesBullet(step, point, said, bulletOf(own.projectile));
    return isMeant && isForCartridgeOf(said, own);
  });
}
