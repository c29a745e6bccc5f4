import type { Question } from '../../core/asking';
import { answerAbout, isOfOneRifle, isSameCartridge } from '../../records/cartridges/same-cartridge';
import { isOneByAnswer } from '../../records/charges/names/one-by-answer';
import { isMisspelt } from '../../records/charges/names/powder-names';
import { isSaidToHoldFor } from '../../records/charges/published/looked-up';
import { IS_ONE } from '../../records/charges/published/published-charges';
import { lineOf } from '../../records/charges/published/statement-of';
import { bulletWithWeight } from '../../records/parts/bullet-names';
import { areOneLine } from '../../records/parts/surely-called';
import { listed } from '../../shared/words';
import { named } from '../model/plans/plan-powders';
import { isNamed, isOnePowder, type Powder, powderByNow, powderText } from '../model/plans/powder';
import type { LookedUpMaximum, RifleProjectileProfile } from '../model/records/plan-types';
import { chargeText, grainsOf } from '../model/values/quantity';
import { asInCabinet } from './barrels';
import { type Maximum, maximaIn, type PlanAtHand, revisionsOf } from './plan-words';
import { publishedChargesIn } from './published-by-plans';

// Limits are looked up by a name. Once their owner says that a powder, cartridge or bullet was always another one, they were looked up
// for something that isn't in these rounds: they go on to hold, but nobody is told that they are enough.

const asLookedUp = (
  { rifle, projectile }: RifleProjectileProfile,
  powder: Powder,
  mostGrains: number,
): LookedUpMaximum => ({
  powder: powderText(powder),
  cartridge: rifle.calibre ?? '',
  bullet: projectile.model,
  bulletWeightGrains: projectile.weightGrains,
  mostGrains,
});

/** The workspace as it was opened: the cabinet may call its parts otherwise since. */
const storedProfile = ({ plan, snapshot }: PlanAtHand): RifleProjectileProfile | undefined =>
  snapshot.profiles.find(({ id }) => id === plan.rifleProjectileProfileId);

const PARTS = ['powder', 'cartridge', 'bullet'] as const;
type Part = (typeof PARTS)[number];

/** Of two names for one cartridge, their owner was told that the limits count for both. A slip in the rifle's record says nothing of them. */
function wasNeverFired(rifle: Parameters<typeof answerAbout>[0], before: string, now: string): boolean {
  const answer = answerAbout(rifle, before, now);
  return answer !== undefined && isOfOneRifle(answer);
}

/** Which of the names may mean another thing by now. */
function renamedIn({ plan, snapshot }: PlanAtHand, before: LookedUpMaximum, now: LookedUpMaximum): Part[] {
  const rifleId = storedProfile({ plan, snapshot })?.rifle.id;
  const rifle = snapshot.rifles?.find(({ id }) => id === rifleId);
  const isSame: Record<Part, () => boolean> = {
    powder: () => !before.powder || areOneLine('powder', before.powder, now.powder),
    cartridge: () =>
      !before.cartridge ||
      isSameCartridge(before.cartridge, now.cartridge) ||
      isMisspelt(before.cartridge, now.cartridge) ||
      !(rifle && wasNeverFired(rifle, before.cartridge, now.cartridge)),
    bullet: () =>
      before.bulletWeightGrains === now.bulletWeightGrains &&
      areOneLine('bullet', before.bullet, now.bullet, now.bulletWeightGrains),
  };
  return PARTS.filter((part) => !isSame[part]() && !isSettled({ plan, snapshot }, part, before, now));
}

/** Whether its owner was asked the same elsewhere: of a part that got another name, or at a load. */
function isSettled(
  { plan, snapshot }: PlanAtHand,
  part: Part,
  before: LookedUpMaximum,
  now: LookedUpMaximum,
): boolean {
  const { answers = [] } = snapshot;
  if (answers.length === 0 || (part === 'bullet' && before.bulletWeightGrains !== now.bulletWeightGrains))
    return false;
  if (part !== 'cartridge' && isOneByAnswer(part, before, now, answers)) return true;
  const lines = publishedChargesIn(snapshot).flatMap((said) => (said.planId === plan.id ? lineOf(said) : []));
  return isSaidToHoldFor(answers, lines, [before[part], now[part]], IS_ONE[part]);
}

/** For what these maxima are by now. */
function neededFor(place: PlanAtHand, maxima: readonly Maximum[]): LookedUpMaximum[] {
  const stored = storedProfile(place);
  if (!stored) return [];
  const profile = asInCabinet(stored, place.snapshot);
  return maxima
    .filter(({ powder }) => isNamed(powder))
    .map(({ powder, maximum }) =>
      asLookedUp(profile, powderByNow(powder, place.snapshot.powders), grainsOf(maximum)),
    );
}

/** What the owner has looked up for a plan, the last first. */
function everLookedUp(place: PlanAtHand): LookedUpMaximum[] {
  const stored = storedProfile(place);
  if (!stored) return [];
  const revisions = revisionsOf(place.snapshot.revisions)(place.plan);
  // What was entered before a powder had its name belongs to the first one that was named.
  const firstNamedAfter = (at: number) =>
    revisions.slice(0, at).findLast(({ fixedRecipe }) => isNamed(fixedRecipe))?.fixedRecipe;
  const inRevisions = revisions.flatMap((revision, at) =>
    maximaIn(revision).map(({ powder, maximum }) =>
      asLookedUp(stored, isNamed(powder) ? powder : (firstNamedAfter(at) ?? powder), grainsOf(maximum)),
    ),
  );
  return [...(place.plan.lookedUp ?? []), ...inRevisions];
}

/** What a plan keeps once its owner has looked these maxima up by the names of today: the revision and workspace say the former ones. */
export function withLookedUp(place: PlanAtHand, maxima: readonly Maximum[]): PlanAtHand['plan'] {
  const { plan } = place;
  const stored = storedProfile(place);
  const news = maxima.flatMap((each) =>
    neededFor(place, [each]).filter(
      (now) => stored && renamedIn(place, asLookedUp(stored, each.powder, now.mostGrains), now).length > 0,
    ),
  );
  if (news.length === 0) return plan;
  const others = (plan.lookedUp ?? []).filter((known) =>
    news.every((now) => renamedIn(place, known, now).length > 0),
  );
  return { ...plan, lookedUp: [...news, ...others] };
}

export interface LimitsInDoubt {
  /** "N 140", or several names. */
  now: string;
  question: Question;
}

const nameOf: Record<Part, (each: LookedUpMaximum) => string> = {
  powder: ({ powder }) => powder,
  cartridge: ({ cartridge }) => cartridge,
  bullet: bulletWithWeight,
};

/** The maxima that were looked up for something else; null where nothing has got another name, or its owner has said that they hold. */
export function limitsInDoubt(place: PlanAtHand, maxima: readonly Maximum[]): LimitsInDoubt | null {
  const known = everLookedUp(place);
  const doubted = neededFor(place, maxima).flatMap((now) => {
    const allowing = known.filter(
      ({ powder, mostGrains }) =>
        mostGrains >= now.mostGrains && isOnePowder(named(powder), named(now.powder), place.snapshot.powders),
    );
    const [renamed = []] = allowing
      .map((before) =>
        renamedIn(place, before, now).map((part) => ({
          part,
          before: nameOf[part](before),
          now: nameOf[part](now),
        })),
      )
      .sort((a, b) => a.length - b.length);
    return renamed;
  });
  const [first] = doubted;
  if (!first) return null;
  const all = (which: 'before' | 'now') => listed([...new Set(doubted.map((each) => each[which]))]);
  const now = all('now');
  const numbers = listed([...new Set(maxima.map(({ maximum }) => chargeText(maximum)))]);
  return {
    now,
    question: {
      title: `Do the limits hold for ${now}?`,
      message: `The limits of this plan, up to ${numbers}, were entered for ${all('before')}. Every ${first.part} has published limits of its own: look them up for ${now}.`,
      confirm: 'THEY HOLD',
      cancel: 'CHANGE THEM',
      // Pressed out of habit, it would let charges of another powder or cartridge through.
      isDestructive: true,
      isCancelFirst: true,
    },
  };
}

export function assertLookedUp(doubt: LimitsInDoubt | null): void {
  if (doubt)
    throw new Error(
      `The published limits of this plan were entered before you said that it is for ${doubt.now}. Say at the top of this page whether they hold.`,
    );
}
