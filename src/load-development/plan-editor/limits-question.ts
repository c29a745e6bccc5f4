import type { Question } from '../../core/asking';
import { powderKinship } from '../../records/powder-names';
import { named, publishedIn } from '../model/plans/plan-powders';
import { isSamePowder, type Powder, powderText } from '../model/plans/powder';
import { limitsText } from '../model/plans/published-limits';
import type { DevelopmentRevision } from '../model/records/plan-types';
import { type DevelopmentQuantity, developmentQuantityLabel, grainsOf } from '../model/values/quantity';
import type { RevisionContent } from './editing-state';

/**
 * Limits are published for one powder. Another one takes them over only when the owner says so. `enteredFor` is the powder that
 * stood there when the maximum was entered, if that was since the revision.
 */
export function limitsQuestion(
  { fixedRecipe: recipeBefore, safetyEnvelope: known }: DevelopmentRevision,
  { fixedRecipe, safetyEnvelope }: RevisionContent,
  enteredFor = '',
): Question | null {
  const maximum = safetyEnvelope.publishedMaxCharge?.canonicalDecimal;
  if (maximum === undefined || !fixedRecipe.powderName.trim()) return null;
  const isKept = maximum === known.publishedMaxCharge?.canonicalDecimal;
  if (!isKept && !enteredFor) return null;
  const before = isKept ? recipeBefore : named(enteredFor);
  const powder = powderText(fixedRecipe);
  if (before.powderName.trim() && powderKinship(powderText(before), powder) === 'same') return null;
  const origin = before.powderName.trim() ? `for ${powderText(before)}` : 'before a powder was named';
  return {
    title: `Do the limits hold for ${powder}?`,
    message: `The limits ${limitsText(safetyEnvelope)} were entered ${origin}. Every powder has published limits of its own: look them up for ${powder}.`,
    confirm: 'THEY HOLD',
    cancel: 'CHANGE THEM',
    // Pressed out of habit, it would let charges of another powder through.
    isDestructive: true,
    isCancelFirst: true,
  };
}

type Plan = Pick<DevelopmentRevision, 'title' | 'fixedRecipe' | 'safetyEnvelope' | 'steps'>;

/** What a plan gives as the most of a powder. */
interface Maximum {
  powder: Powder;
  maximum: DevelopmentQuantity;
}

interface Elsewhere extends Maximum {
  title: string;
}

/** The same for a powder which is, or may be, the one in question. */
interface Known extends Elsewhere {
  /** From the same name, to one that is easily taken for it, to none. */
  distance: number;
}

function distanceOf(one: Powder, other: Powder): number | null {
  const names = [powderText(one), powderText(other)] as const;
  return names.includes('') ? 2 : { same: 0, alike: 1, other: null }[powderKinship(...names)];
}

const knownIn = (plan: Plan, powder: Powder): Known[] =>
  publishedIn(plan).flatMap((said) => {
    const distance = distanceOf(said.powder, powder);
    const maximum = said.limits.publishedMaxCharge;
    return distance === null || !maximum ? [] : { title: plan.title, powder: said.powder, maximum, distance };
  });

/** What is nearest to the powder; of that, what a plan said last comes first. */
const nearestFirst = (known: readonly Known[]): Known[] =>
  [...known].sort((one, other) => one.distance - other.distance);

/** Of several plans, the one that gives least speaks for all. */
const strictestFirst = (known: readonly Known[]): Known[] =>
  nearestFirst([...known].sort((one, other) => grainsOf(one.maximum) - grainsOf(other.maximum)));

/**
 * Published maxima are copied by hand: 45.1 for 41.5 would let every charge through. Each that is higher than what a plan gives
 * for that powder has a question of its own. `plans` are those for this rifle and projectile, each with its latest revision first.
 * `lowerElsewhere` knows the least that is given elsewhere for that very powder and that nobody has compared with it yet: whoever
 * says yes overrules it, so no question may pass over it. Whoever saves the plan without having entered a maximum compares nothing.
 */
export function maximumQuestions(
  before: DevelopmentRevision,
  content: RevisionContent,
  plans: readonly (readonly Plan[])[],
  lowerElsewhere: (powder: Powder, maximum: DevelopmentQuantity) => Elsewhere | undefined,
  hasEnteredMaximum: boolean,
): (Maximum & { question: Question })[] {
  const questions = publishedIn(content).flatMap(({ powder, limits: { publishedMaxCharge: maximum } }) => {
    if (!maximum) return [];
    const most = grainsOf(maximum);
    const isKept = knownIn(before, powder).some(
      (known) => isSamePowder(known.powder, powder) && grainsOf(known.maximum) === most,
    );
    if (isKept && !hasEnteredMaximum) return [];
    const lastWords = plans.flatMap(
      (revisions) => nearestFirst(revisions.flatMap((revision) => knownIn(revision, powder)))[0] ?? [],
    );
    // "N 150 lot 7" beside N 150; of one powder, the lower maximum holds anyway.
    const beside = knownIn(content, powder).filter(
      (known) => known.distance < 2 && !isSamePowder(known.powder, powder),
    );
    const elsewhere = lowerElsewhere(powder, maximum);
    const [lower] = strictestFirst([
      ...(elsewhere ? [{ ...elsewhere, distance: 0 }] : []),
      ...(isKept ? [] : [...lastWords, ...beside]).filter((known) => grainsOf(known.maximum) < most),
    ]);
    return lower ? { powder, maximum, question: maximumQuestion(powder, maximum, lower) } : [];
  });
  const titles = questions.map(({ question }) => question.title);
  return questions.filter(({ question }, i) => titles.indexOf(question.title) === i);
}

function maximumQuestion(powder: Powder, maximum: DevelopmentQuantity, lower: Elsewhere): Question {
  const name = powderText(powder);
  const now = developmentQuantityLabel(maximum);
  return {
    title: `Is ${now} published for ${name || 'this powder'}?`,
    message: `“${lower.title}” gives ${developmentQuantityLabel(lower.maximum)} as the most for ${powderText(lower.powder) || 'its powder'} behind this projectile. Compare ${now} with its source, digit by digit${name ? '' : ', and name the powder'}.`,
    confirm: `${now.toUpperCase()} IS PUBLISHED`,
    cancel: 'CHANGE IT',
    isDestructive: true,
    isCancelFirst: true,
  };
}
