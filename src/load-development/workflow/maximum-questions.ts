import type { Question } from '../../core/asking';
import type { Said } from '../../records/charges/known-charge';
import { powderInPlan, saidWords } from '../../records/charges/maximum-in-words';
import { saidOfNames } from '../../records/charges/names/powder-question';
import { isOfOtherRiflesPlan } from '../../records/charges/published/counting-maxima';
import { saidAgainst } from '../../records/charges/published/entered-maximum';
import type { PublishedCharge } from '../../records/charges/published/published-charges';
import { grouped } from '../../shared/grouped';
import { weighed } from '../../shared/units';
import { bareName, listed } from '../../shared/words';
import { named, type PowderPlan } from '../model/plans/plan-powders';
import { isNamed, isOnePowder, powderText } from '../model/plans/powder';
import type { DevelopmentRevision } from '../model/records/plan-types';
import { chargeText, grainsOf } from '../model/values/quantity';
import { type Cabinet, oneKeyAboveLoads } from './mistyped-maximum';
import { type Maximum, maximaIn, type PlanAtHand, profileOf } from './plan-words';
import { kinFor } from './powder-kin';
import { type ComparedMaximum, heldElsewhere } from './published-for-plans';
import { publishedBy } from './said-maxima';

// Published maxima are copied by hand: 45.1 for 41.5 would let every charge through. So a plan's owner is asked about each that is
// higher than what is known for the same, or for what may be the same under another name.

type Content = PowderPlan & Pick<DevelopmentRevision, 'title'>;

/** What speaks against a maximum that is entered, be it another one of the plan itself. */
function saidAgainstPlanned(
  { plan, snapshot }: PlanAtHand,
  content: Content,
  { powder, maximum }: Maximum,
  published: readonly PublishedCharge[],
): Said | undefined {
  const profile = profileOf({ plan, snapshot });
  if (!profile) return undefined;
  const { title } = content;
  const sayOf = (said: Maximum) => publishedBy({ ...said, plan, profile, title }, snapshot);
  const entered = sayOf({ powder, maximum });
  // "N 150 lot 7" beside N 150.
  const beside = maximaIn(content)
    .map(sayOf)
    .map((said) => ({ ...said, saidOfNames: saidOfNames(said, snapshot.answers ?? []) }))
    .filter((said) => said.powder && entered.powder && said.mostGrains < entered.mostGrains);
  return saidAgainst(entered, [...published, ...beside]);
}

/** The same of what no plan says: what its owner has loaded so far. */
function saidByCabinet(
  { plan, snapshot }: PlanAtHand,
  content: Content,
  entered: Maximum,
  cabinet: Cabinet,
): string | undefined {
  const profile = profileOf({ plan, snapshot });
  return (
    profile &&
    oneKeyAboveLoads(publishedBy({ ...entered, plan, profile, title: content.title }, snapshot), cabinet)
  );
}

/** With the reason why it has to do with the one that is entered, also where neither bullet nor case explains a difference. */
function withReason(said: Said, { powder }: Maximum, place: PlanAtHand): Said {
  const { snapshot } = place;
  // By the name that is told: it may have been entered under a former one.
  const other = named(powderInPlan(said));
  const why = () => {
    if (said.otherCartridge) return 'Both names may mean one cartridge.';
    if (!said.powder) return 'It names no powder, and may mean this one.';
    if (!isOnePowder(powder, other, snapshot.powders)) {
      return kinFor(snapshot)(powder, other) === 'same'
        ? 'You said that both names mean one powder.'
        : 'Both names may mean one powder.';
    }
    return bareName(said.bullet) === bareName(profileOf(place)?.projectile.model ?? '')
      ? 'That is less for the same powder and bullet.'
      : 'Bullets of nearly one weight take about the same.';
  };
  return { ...said, because: said.because ?? why() };
}

/** Nothing is loaded before its powder has a name: until then, a maximum can't be compared with that of another one. */
const maximaToCompare = (plan: PowderPlan): Maximum[] =>
  maximaIn(plan).filter(({ powder }) => isNamed(powder));

const LOWER_HOLDS = 'Until you say that it doesn’t count, the lower maximum holds.';
const LOWER_ONES_HOLD = 'Until you say that they don’t count, the lower maxima hold.';

/** The message names them all, and whose word each is. */
const MOST_ON_BUTTON = 2;

interface Asked {
  question: Question;
  maxima: ComparedMaximum[];
  /** Where others give less for the same: the answer that leaves that in force. */
  bothStand?: string;
}

/**
 * Asks once of all maxima that something speaks against. Whoever says that one is published knows its source, and not that of somebody
 * else’s lower one: this goes on to hold until an answer names both. So the question passes over none of those; a maximum that stays is
 * compared with nothing else, and with nothing at all where none was entered.
 */
export function maximumQuestion(
  place: PlanAtHand,
  before: PowderPlan,
  content: Content,
  cabinet: Cabinet,
  hasEnteredMaximum: boolean,
): Asked | null {
  const doubted = maximaToCompare(content).flatMap((entered) => {
    const isKept = maximaToCompare(before).some(
      ({ powder, maximum }) =>
        isOnePowder(powder, entered.powder, place.snapshot.powders) &&
        grainsOf(maximum) === grainsOf(entered.maximum),
    );
    if (isKept && !hasEnteredMaximum) return [];
    const held = heldElsewhere(place, entered);
    const other = isKept ? undefined : saidAgainstPlanned(place, content, entered, cabinet.publishedCharges);
    const isLowest = other && held.every(({ mostGrains }) => other.mostGrains < mostGrains);
    const plans = isLowest ? [other, ...held] : held;
    const told = plans.map((said) => saidWords(withReason(said, entered, place)));
    const said = told.join('\n\n') || (!isKept && saidByCabinet(place, content, entered, cabinet));
    const lower = amountsOf(held);
    const named = lower.length > 0 ? lower : amountsOf(plans);
    return said ? { entered: { ...entered, named }, held, lower, said } : [];
  });
  if (doubted.length === 0) return null;
  const maxima = doubted.map(({ entered }) => entered);
  const against = grouped(doubted, ({ said }) => said);
  const lines = [...against].map(([said, each]) =>
    against.size > 1 ? `${listed(each.map(({ entered }) => maximumText(entered)))}: ${said}` : said,
  );
  const numbers = listed(maxima.map(({ maximum }) => chargeText(maximum)));
  const isOne = maxima.length === 1;
  const lower = doubted.flatMap((each) => each.lower);
  const compare = [
    `Compare ${numbers} with ${isOne ? 'its' : 'their'} source, digit by digit.`,
    ...(lower.length > 0 ? [lower.length > 1 ? LOWER_ONES_HOLD : LOWER_HOLDS] : []),
  ].join(' ');
  const isPublished = isOne ? `${numbers.toUpperCase()} IS PUBLISHED` : 'ALL ARE PUBLISHED';
  const ended = isOne && lower.length <= MOST_ON_BUTTON ? lower.map(weighed).join(' or ') : 'the lower ones';
  const rifle = profileOf(place)?.rifle;
  // They go on to hold there: some books give old actions less.
  const areOfOtherRifles = doubted.every(({ held }) => held.every(isOfOtherRiflesPlan(rifle?.id ?? '')));
  const counts = `${isOne ? `${numbers} counts` : 'These count'}${areOfOtherRifles ? ` for ${rifle?.name}` : `, not ${ended}`}`;
  return {
    maxima,
    ...(lower.length > 0 && { bothStand: `${isPublished}, TOO` }),
    question: {
      title:
        against.size > 1
          ? 'Are these maxima published?'
          : `Is ${listed(maxima.map((each, i) => maximumText(each, i === 0 ? ' published' : '')))}?`,
      message: against.size > 1 ? [...lines, compare].join('\n\n') : `${lines[0]} ${compare}`,
      confirm: lower.length > 0 ? counts.toUpperCase() : isPublished,
      cancel: 'CHANGE IT',
      isDestructive: true,
      isCancelFirst: true,
    },
  };
}

const amountsOf = (said: readonly Said[]): number[] => [...new Set(said.map(({ mostGrains }) => mostGrains))];

/** "41.5 gr for Kestrel N 150" */
const maximumText = ({ powder, maximum }: Maximum, isPublished = ''): string =>
  `${chargeText(maximum)}${isPublished} for ${powderText(powder)}`;
