import { areOneLine } from '../../records/parts/surely-called';
import { loadsRecipePowder, type PowderPlan } from '../model/plans/plan-powders';
import { isNamed, type PowderNames, powderText, withPowderByNow } from '../model/plans/powder';
import { limitsText } from '../model/plans/published-limits';
import { isBought } from '../model/plans/recipe-charge';
import { RECIPE_TEXTS, type RecipeText } from '../model/plans/recipe-parts';
import { isDevelopmentPlanHidden } from '../model/plans/visibility';
import type { DevelopmentPlan, DevelopmentRevision } from '../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { quantityText } from '../model/values/quantity';
import { enterQuantity, RECIPE_QUANTITIES } from './inputs';
import { enterRecipeText } from './lots';
import { enterLimits, type Part } from './parts-of-load';

// The next plan for a rifle and bullet mostly has the recipe of the one before it: typed again, each of its numbers can go wrong.

/** The plan of the same workspace that was saved last with a recipe, as it is now. */
export function planBefore(
  { id, rifleProjectileProfileId }: DevelopmentPlan,
  { plans, revisions }: Pick<LoadDevelopmentSnapshot, 'plans' | 'revisions'>,
): DevelopmentRevision | undefined {
  const others = plans.filter(
    (plan) =>
      plan.id !== id &&
      plan.rifleProjectileProfileId === rifleProjectileProfileId &&
      !isDevelopmentPlanHidden(plan),
  );
  return others
    .flatMap(({ activeRevisionId }) => revisions.find((revision) => revision.id === activeRevisionId) ?? [])
    .filter(({ fixedRecipe }) => isNamed(fixedRecipe))
    .sort((a, b) => Number(a.createdAt < b.createdAt) - Number(a.createdAt > b.createdAt))[0];
}

/**
 * The same as its powder is called by now. What was published for another one that it was taken for is looked up anew.
 */
export function recipeByNow(
  revision: DevelopmentRevision,
  powders: PowderNames | undefined,
): { revision: DevelopmentRevision; isOfOther: boolean } {
  const byNow = withPowderByNow(revision, powders);
  const [before, now] = [revision, byNow].map(({ fixedRecipe }) => powderText(fixedRecipe)) as [
    string,
    string,
  ];
  return { revision: byNow, isOfOther: before !== now && !areOneLine('powder', before, now) };
}

/**
 * What it says for a plan that has no recipe yet, but for the charge: that is what plans are to find. Its maximum is proposed no more
 * once another one counts in its place.
 */
export function partsOfPlan(
  { fixedRecipe: recipe, safetyEnvelope: limits }: DevelopmentRevision,
  plan: PowderPlan,
  isOverruled = false,
): Part[] {
  const { fixedRecipe, safetyEnvelope } = plan;
  const isBegun =
    RECIPE_TEXTS.some(([member]) => fixedRecipe[member].trim() !== '') ||
    RECIPE_QUANTITIES.some(({ quantity }) => fixedRecipe[quantity as keyof typeof fixedRecipe]) ||
    safetyEnvelope.publishedMaxCharge !== null;
  if (isBegun || isBought(plan) || !loadsRecipePowder(plan)) return [];
  const toldOf = (member: RecipeText, name: string, text: string): string => {
    if (member === 'powderManufacturer') return '';
    if (member === 'powderName') return powderText(recipe);
    return member.endsWith('Lot') ? `${name} ${text}` : text;
  };
  const texts = RECIPE_TEXTS.flatMap(([member, name]) => {
    const text = recipe[member].trim();
    return text ? { told: toldOf(member, name, text), enter: enterRecipeText(member, text) } : [];
  });
  const lengths = RECIPE_QUANTITIES.flatMap((input) => {
    const value = recipe[input.quantity as 'coal'];
    const name = input.label.replace(` (${input.unit})`, '');
    return value?.unit === input.unit
      ? { told: `${name} ${quantityText(value)}`, enter: enterQuantity(input, value.enteredText) }
      : [];
  });
  const published = {
    told: `published ${limitsText(limits)}`,
    enter: enterLimits({ source: limits.publishedDataReference, limits }),
  };
  return [...texts, ...lengths, ...(limits.publishedMaxCharge && !isOverruled ? [published] : [])];
}
