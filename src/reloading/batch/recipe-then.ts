import type { LoadProfile } from '../../records/record-types';
import { recipeAt, roundThen, withFormerRecipe } from '../../records/rounds/former-recipes';
import { isSameContent } from '../../shared/same-content';
import { daysOf } from '../../ui/form/typed-date';
import { isSameRecipe, recipeOf, type SeenRecipe, toldDifferences } from './seen-recipe';

// Boxes are often written down late. Their load may have got another powder, bullet or charge since, and all that a form fills in is what it has
// now: so their owner is asked once which of the two is in the rounds.

/** What the load said on the first day that this date can mean, or before its last change. Undefined where it never said anything else. */
function recipeOn(load: LoadProfile, loadedAt: string): SeenRecipe | undefined {
  const [day] = daysOf(loadedAt) ?? [];
  const then = day ? recipeAt(load, new Date(`${day}T23:59`).toISOString()) : load.formerRecipes?.at(-1);
  // What was only entered since was in them, too.
  return then && then !== load ? recipeOf(withFormerRecipe(load, roundThen(then, load))) : undefined;
}

/** The weight is the bullet's, and so is how long a round is with it. */
const MEMBERS = {
  powder: ['powder'],
  primer: ['primer'],
  bullet: ['bullet', 'bulletWeightGrains', 'lengths'],
  powderChargeGrains: ['powderChargeGrains'],
} as const satisfies Partial<Record<keyof SeenRecipe, readonly (keyof SeenRecipe)[]>>;

type FilledIn = keyof typeof MEMBERS;

/** The answers, wherever it is asked whether rounds are as their load was. */
export const AS_IT_WAS = 'AS IT WAS';
export const AS_IT_IS_NOW = 'AS IT IS NOW';

export interface RecipeThen {
  /** What there is to ask. */
  message: string;
  /** What is in the rounds if they are as their load was then. */
  then: SeenRecipe;
}

/**
 * What to ask of rounds that were loaded on this day, if their load had something else then. Where they don't have what it has now, and of what
 * was `typed` for them, somebody has said it already.
 */
export function recipeThen(
  rounds: SeenRecipe,
  load: LoadProfile,
  loadedAt: string,
  typed: readonly FilledIn[] = [],
): RecipeThen | undefined {
  const former = loadedAt.trim() && recipeOn(load, loadedAt);
  if (!former) return undefined;
  const now = recipeOf(load);
  const isOfLoad = (part: FilledIn) => isSameContent(rounds[part], now[part]);
  const withParts = (parts: readonly FilledIn[], from: Partial<SeenRecipe>): SeenRecipe => ({
    ...rounds,
    ...Object.fromEntries(parts.flatMap((part) => MEMBERS[part]).map((member) => [member, from[member]])),
  });
  const filledIn = (Object.keys(MEMBERS) as FilledIn[]).filter(isOfLoad);
  const then = withParts(filledIn, former);
  const untold = Object.fromEntries(typed.map((part) => [part, part === 'powderChargeGrains' ? 0 : '']));
  const compared = [
    { ...then, ...untold },
    { ...rounds, ...untold },
  ] as const;
  const [had, has] = toldDifferences(...compared);
  return isSameRecipe(...compared)
    ? undefined
    : {
        message: `When these rounds were loaded, the load had ${had}; by now it is ${has}. Which of the two is in them?`,
        then,
      };
}
