import { normalizeChambering } from '../../records/chambering';
import { powderKinship } from '../../records/powder-names';
import type { PublishedCharge } from '../../records/published-charges';
import { errorText } from '../../shared/error-text';
import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { listOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import { isSound } from '../kinds/record-members';
import { heavierAt } from '../model/plans/other-bullets';
import { limitsOfPowder, mostIn, named, powderNamedAt, publishedIn } from '../model/plans/plan-powders';
import { variedText } from '../model/plans/point-words';
import { isSamePowder, type Powder, powderText } from '../model/plans/powder';
import {
  assertStillPublished,
  type LatestLimits,
  rankIn,
  revisionWithLimits,
} from '../model/plans/published-limits';
import { type RoundCharge, roundCharges } from '../model/plans/round-charge';
import { mayExceed, valuesText, weightAboveMaximum } from '../model/plans/same-charge';
import { bulletName } from '../model/plans/workspace';
import type { AcceptedLoad } from '../model/records/outcome-types';
import type {
  DevelopmentPlan,
  DevelopmentRevision,
  DevelopmentStep,
  RifleProjectileProfile,
} from '../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import {
  type DevelopmentQuantity,
  developmentQuantityLabel,
  developmentQuantityNumber,
  grainsOf,
} from '../model/values/quantity';

// What is published belongs to a cartridge, a bullet and a powder, whichever plan says it. So a plan is held to its own last word,
// and to a lower maximum of another plan for the same, unless the owner has compared the two.

export type Plans = Pick<LoadDevelopmentSnapshot, 'plans' | 'profiles' | 'revisions'>;

export interface PlanAtHand {
  plan: DevelopmentPlan;
  snapshot: Plans;
}

const isForSameCartridge = (
  { rifle: one }: RifleProjectileProfile,
  { rifle: other }: RifleProjectileProfile,
): boolean => {
  const chambering = normalizeChambering(one.calibre ?? '');
  return (
    one.id === other.id || (chambering !== '' && chambering === normalizeChambering(other.calibre ?? ''))
  );
};

/** The same bullet may have several workspaces, because another load names it or a profile was imported. */
export const isSameBullet = (one: RifleProjectileProfile, other: RifleProjectileProfile): boolean =>
  isForSameCartridge(one, other) &&
  one.projectile.weightGrains === other.projectile.weightGrains &&
  bareName(one.projectile.model) === bareName(other.projectile.model);

interface Maximum {
  powder: Powder;
  maximum: DevelopmentQuantity;
}

const maximaIn = remembered((revision: DevelopmentRevision): Maximum[] => {
  const published = publishedIn(revision);
  const powders = new Map(published.map(({ powder }) => [powderText(powder), powder]));
  return [...powders.values()].flatMap((powder) => {
    const maximum = limitsOfPowder(published, powder).publishedMaxCharge;
    return maximum ? { powder, maximum } : [];
  });
});

// Every save makes a new snapshot, and hardly any a new revision.

/** A plan's revisions that can be read, the latest first. */
const revisionsOf = remembered((revisions: Plans['revisions']) => {
  const byPlan = grouped(revisions.filter(isSound), ({ planId }) => planId);
  return remembered((plan: DevelopmentPlan) =>
    [...(byPlan.get(plan.id) ?? [])].sort((a, b) => rankIn(plan, b) - rankIn(plan, a)),
  );
});

/** What a plan says by now of a powder's maximum, or said last. */
interface PlanWord extends Maximum {
  plan: DevelopmentPlan;
  /** By its latest revision. */
  title: string;
  /** The revision that gave the number. Whoever saves the plan without touching it says nothing new. */
  saidIn: string;
}

const wordsOf = remembered((revisions: Plans['revisions']) =>
  remembered((plan: DevelopmentPlan): PlanWord[] => {
    const newestFirst = revisionsOf(revisions)(plan);
    const said = newestFirst.flatMap((revision) =>
      maximaIn(revision).map((each) => ({ ...each, revisionId: revision.id })),
    );
    return groupedByPowder(said).map(([latest, ...before]) => {
      const { powder, maximum } = latest!;
      const changed = before.findIndex((each) => grainsOf(each.maximum) !== grainsOf(maximum));
      const saidIn = (changed < 0 ? before : before.slice(0, changed)).at(-1) ?? latest!;
      return { plan, title: newestFirst[0]!.title, powder, maximum, saidIn: saidIn.revisionId };
    });
  }),
);

interface LastWord extends PlanWord {
  profile: RifleProjectileProfile;
}

const lastWords = remembered(({ plans, profiles, revisions }: Plans): LastWord[] => {
  const profileById = new Map(profiles.map((profile) => [profile.id, profile]));
  return plans.flatMap((plan) => {
    const profile = profileById.get(plan.rifleProjectileProfileId);
    return profile ? wordsOf(revisions)(plan).map((word) => ({ ...word, profile })) : [];
  });
});

const wordsByPowder = remembered((snapshot: Plans) =>
  grouped(lastWords(snapshot), ({ powder }) => powderText(powder)),
);

function groupedByPowder<Said extends Maximum>(said: readonly Said[]): Said[][] {
  const groups: Said[][] = [];
  const byName = new Map<string, Said[]>();
  for (const each of said) {
    const name = powderText(each.powder);
    const known = byName.get(name) ?? groups.find(([first]) => isSamePowder(first!.powder, each.powder));
    const group = known ?? [];
    if (!known) groups.push(group);
    group.push(each);
    byName.set(name, group);
  }
  return groups;
}

const profileOf = ({ plan, snapshot }: PlanAtHand): RifleProjectileProfile | undefined =>
  snapshot.profiles.find(({ id }) => id === plan.rifleProjectileProfileId);

/** The lowest maximum among those that plans for the same cartridge give for a powder, as far as `isMeant` lets them count. */
function lowestOf(
  place: PlanAtHand,
  powder: Powder,
  isMeant: (word: LastWord, own: RifleProjectileProfile) => boolean,
): LastWord | undefined {
  const own = profileOf(place);
  if (!own) return undefined;
  const words = [...wordsByPowder(place.snapshot)]
    .filter(([name]) => powderKinship(name, powderText(powder)) === 'same')
    .flatMap(([, said]) => said)
    .filter((word) => isMeant(word, own) && isForSameCartridge(word.profile, own));
  return words.sort((a, b) => grainsOf(a.maximum) - grainsOf(b.maximum))[0];
}

const everOverruled = remembered(
  (revisions: Plans['revisions']) => new Set(revisions.flatMap(({ overrules }) => listOf(overrules))),
);

/**
 * Whether the owner has compared a plan's maximum, `most`, with another one's word. Said of 42.5, it says nothing of 45, nor of
 * another powder that the same revision names.
 */
const isOverruled = (
  { plan, snapshot: { revisions } }: PlanAtHand,
  { saidIn, powder }: LastWord,
  most: number,
): boolean =>
  everOverruled(revisions).has(saidIn) &&
  revisionsOf(revisions)(plan).some(
    (revision) =>
      listOf(revision.overrules).includes(saidIn) &&
      maximaIn(revision).some(
        (own) =>
          grainsOf(own.maximum) >= most &&
          powderKinship(powderText(own.powder), powderText(powder)) === 'same',
      ),
  );

/** The lowest maximum that another plan gives for the same, and that wasn't compared with this plan's own. */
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
      word.plan.id !== place.plan.id &&
      grainsOf(word.maximum) < most &&
      isSameBullet(word.profile, own) &&
      !isOverruled(place, word, most),
  );
}

/** The revisions whose lower maxima an owner has been asked about who saves this content. */
export const overruledBy = (place: PlanAtHand, content: PlanContent): string[] => {
  const own = profileOf(place);
  return lastWords(place.snapshot)
    .filter((word) => own && word.plan.id !== place.plan.id && isSameBullet(word.profile, own))
    .filter(({ powder, maximum }) =>
      publishedIn(content).some(
        (said) =>
          said.limits.publishedMaxCharge &&
          grainsOf(said.limits.publishedMaxCharge) > grainsOf(maximum) &&
          powderKinship(powderText(said.powder), powderText(powder)) === 'same',
      ),
    )
    .map(({ saidIn }) => saidIn);
};

/** A plan's own last word, unless another plan for the same gives less. */
function byNow(
  place: PlanAtHand,
  powder: Powder,
  own: Pick<LatestLimits, 'revisionNumber' | 'safetyEnvelope'> | undefined,
): LatestLimits | undefined {
  const lower = lowerElsewhere(place, powder, own?.safetyEnvelope.publishedMaxCharge);
  if (!lower) return own;
  const publishedStartCharge = own?.safetyEnvelope.publishedStartCharge ?? null;
  return {
    revisionNumber: own?.revisionNumber ?? 0,
    safetyEnvelope: { publishedStartCharge, publishedMaxCharge: lower.maximum },
    otherPlan: lower.title,
  };
}

/**
 * The revision whose published limits hold by now for the powder of an older one. Where the newest names no powder, it may
 * be another: then the lower maximum holds.
 */
export function limitsFor(
  { plan, snapshot }: PlanAtHand,
  { fixedRecipe }: DevelopmentRevision,
): DevelopmentRevision | undefined {
  const revisions = revisionsOf(snapshot.revisions)(plan);
  const ofPowder = revisions.filter((revision) => isSamePowder(revision.fixedRecipe, fixedRecipe));
  return [revisions, ofPowder]
    .flatMap((known) => revisionWithLimits(plan, known, fixedRecipe) ?? [])
    .sort((a, b) => mostIn(a.safetyEnvelope) - mostIn(b.safetyEnvelope))[0];
}

const limitsOfRecipe = (place: PlanAtHand, revision: DevelopmentRevision): LatestLimits | undefined =>
  byNow(place, revision.fixedRecipe, limitsFor(place, revision));

/** The limits that hold by now for a powder that a test point names. */
function limitsOfNamed(place: PlanAtHand, powderName: string): LatestLimits | undefined {
  const { plan, snapshot } = place;
  const powder = named(powderName);
  const saying = revisionsOf(snapshot.revisions)(plan).find(
    (revision) => limitsOfPowder(publishedIn(revision), powder).publishedMaxCharge,
  );
  const own = saying && {
    revisionNumber: saying.revisionNumber,
    safetyEnvelope: limitsOfPowder(publishedIn(saying), powder),
  };
  return byNow(place, powder, own);
}

/** What the rounds of a revision are held to by now. */
export function latestLimits(place: RevisionAtHand) {
  const ofRecipe = limitsOfRecipe(place, place.revision);
  const ofNamed = new Map<string, LatestLimits | undefined>();
  return (step: DevelopmentStep, { point, powder }: RoundCharge): LatestLimits | undefined => {
    if (!powderNamedAt(step, point)) return ofRecipe;
    if (!ofNamed.has(powder)) ofNamed.set(powder, limitsOfNamed(place, powder));
    return ofNamed.get(powder);
  };
}

type PlanContent = Pick<DevelopmentRevision, 'fixedRecipe' | 'safetyEnvelope' | 'steps'>;

/** What goes on without anybody having looked at it again brings back no maximum that was corrected since. */
export function withLatestLimits<Content extends PlanContent>(place: PlanAtHand, content: Content): Content {
  const { fixedRecipe, safetyEnvelope, steps } = content;
  const { publishedMaxCharge: maximum } = safetyEnvelope;
  const lower = maximum && lowerElsewhere(place, fixedRecipe, maximum);
  return {
    ...content,
    safetyEnvelope: lower
      ? {
          ...safetyEnvelope,
          publishedMaxCharge: lower.maximum,
          publishedMaxChargeGrains: developmentQuantityNumber(lower.maximum),
        }
      : safetyEnvelope,
    steps: steps.map((step) => ({
      ...step,
      testPoints: step.testPoints.map((point) => {
        const name = powderNamedAt(step, point);
        const latest = name !== '' && limitsOfNamed(place, name);
        if (!latest || !point.powder) return point;
        const { publishedStartCharge, publishedMaxCharge } = latest.safetyEnvelope;
        return { ...point, powder: { ...point.powder, publishedStartCharge, publishedMaxCharge } };
      }),
    })),
  };
}

export type RevisionAtHand = PlanAtHand & { revision: DevelopmentRevision };

/** What is published by now for an accepted load. */
function limitsOfLoad(place: RevisionAtHand, { recipe, provenance }: AcceptedLoad) {
  const isNamed = place.revision.steps.some((step) =>
    step.testPoints.some((point) => point.id === provenance.testPointId && powderNamedAt(step, point) !== ''),
  );
  return isNamed ? limitsOfNamed(place, recipe.powder.label) : limitsOfRecipe(place, place.revision);
}

/** What each plan says by now of its powders' maxima, or said last; without those that the owner has overruled in another one. */
export function publishedChargesIn(snapshot: Plans): PublishedCharge[] {
  const words = lastWords(snapshot);
  const isStanding = (word: LastWord) =>
    !everOverruled(snapshot.revisions).has(word.saidIn) ||
    !words.some(
      (other) =>
        grainsOf(other.maximum) > grainsOf(word.maximum) &&
        powderKinship(powderText(other.powder), powderText(word.powder)) === 'same' &&
        isOverruled({ plan: other.plan, snapshot }, word, grainsOf(other.maximum)),
    );
  return words.filter(isStanding).map(({ plan, profile: { rifle, projectile }, title, powder, maximum }) => ({
    planId: plan.id,
    plan: title,
    rifleId: rifle.id,
    cartridge: rifle.calibre ?? '',
    bullet: projectile.model,
    bulletWeightGrains: projectile.weightGrains,
    powder: powderText(powder),
    mostGrains: grainsOf(maximum),
  }));
}

/** Nobody loads by a maximum that was corrected since. */
export function assertLoadStillPublished(place: RevisionAtHand, load: AcceptedLoad): void {
  const latest = limitsOfLoad(place, load);
  if (latest) assertStillPublished([load.recipe.powderCharge], latest);
}

/** A step may compare bullets, and the plan's limits are those of its own. */
function assertPublishedForBullet(
  place: PlanAtHand,
  step: DevelopmentStep,
  { point, powder, charge }: RoundCharge,
): void {
  const bullet = heavierAt(step, point, profileOf(place)?.projectile.weightGrains ?? 0);
  if (bullet === 0) return;
  const lower = lowestOf(place, named(powder), ({ profile: { projectile } }, own) => {
    const { weightGrains } = projectile;
    return weightGrains > own.projectile.weightGrains && weightGrains <= bullet;
  });
  if (!lower || !charge || grainsOf(charge) <= grainsOf(lower.maximum)) return;
  throw new Error(
    `${variedText(point)} in “${step.name}” may be a bullet of ${bullet} gr, and gets ${developmentQuantityLabel(charge)}. The plan “${lower.title}” gives ${developmentQuantityLabel(lower.maximum)} as the most for this powder behind ${bulletName(lower.profile.projectile)}. Choose ANOTHER AT EACH POINT at that step and enter the charge of each bullet; if it is no bullet, write it without the number.`,
  );
}

/** The same for all that a plan's steps load. What was planned before anybody was asked for its charge may hold too much. */
export function assertPlanStillPublished(place: RevisionAtHand, steps = place.revision.steps): void {
  const latestOf = latestLimits(place);
  for (const step of steps) {
    for (const round of roundCharges(place.revision, step)) {
      const { point, charge } = round;
      assertPublishedForBullet(place, step, round);
      const latest = latestOf(step, round);
      const maximum = latest?.safetyEnvelope.publishedMaxCharge;
      if (!latest || !maximum) continue;
      if (charge && charge.canonicalDecimal !== '0') assertStillPublished([charge], latest);
      const weight = weightAboveMaximum({ ...round, limits: latest.safetyEnvelope });
      if (weight) {
        throw new Error(
          `“${weight}” stands at ${point.label} of “${step.name}”, more than the published maximum, ${developmentQuantityLabel(maximum)}. Open the plan’s current revision, say there how much powder these rounds get, and begin a new run.`,
        );
      }
      if (charge || !mayExceed(point, maximum)) continue;
      throw new Error(
        `How much powder do the rounds of “${step.name}” get? ${valuesText(step)} may be more than the published maximum, ${developmentQuantityLabel(maximum)}. Open the plan’s current revision, say it there, and begin a new run.`,
      );
    }
  }
}

export const assertRunStillPublished = (place: RevisionAtHand & { step: DevelopmentStep | null }): void =>
  assertPlanStillPublished(place, place.step ? [place.step] : []);

/** What one of these checks has to say to whoever looks at rounds or a load from before; empty while all is well. */
export function limitsNotice(check: () => void): string {
  try {
    check();
    return '';
  } catch (error) {
    return errorText(error, 'The published limits of this plan could not be compared.');
  }
}
