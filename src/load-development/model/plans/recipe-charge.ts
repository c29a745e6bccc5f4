import { isSold } from '../../../records/charges/names/made-powders';
import { phrasesIn } from '../../../records/charges/names/powders-in-words';
import { weightsIn } from '../../../records/charges/numbers/weights-in-words';
import { membersOf, textOf } from '../../../shared/stored-values';
import type { DevelopmentRevision, DevelopmentStep, FixedRecipe } from '../records/plan-types';
import {
  createCanonicalDevelopmentQuantity,
  type DevelopmentQuantity,
  developmentQuantityLabel,
} from '../values/quantity';
import { enteredAt } from './point-words';

// What the recipe says is in each round whose step varies something else: a charge, no powder, or what its maker has put in.

/** Only what was typed counts, and nobody sees another number than the one that is compared with the limits. */
export function exactCharge({
  enteredText,
  unit,
  canonicalDecimal,
}: DevelopmentQuantity): DevelopmentQuantity | null {
  const charge = createCanonicalDevelopmentQuantity({ enteredText, unit, variable: 'powder_charge_grains' });
  return charge?.canonicalDecimal === canonicalDecimal && !charge.canonicalDecimal.startsWith('-')
    ? charge
    : null;
}

/**
 * Among the recipe's named texts, which every release and every phone keeps: "41.5 gr", or that the rounds are bought. Releases that don't
 * know the latter ask for the charge.
 */
const RECIPE_CHARGE = 'powderCharge';
const BOUGHT = 'factory ammunition';

const saidOfRounds = ({ additional }: Pick<FixedRecipe, 'additional'>): string =>
  textOf(membersOf(additional)[RECIPE_CHARGE]);

/** What each round gets whose step varies something else. */
export function recipeCharge(recipe: Pick<FixedRecipe, 'additional'>): DevelopmentQuantity | null {
  const [, enteredText = '', unit = ''] = /^(\S+) (gr)$/.exec(saidOfRounds(recipe)) ?? [];
  const charge = createCanonicalDevelopmentQuantity({ enteredText, unit, variable: 'powder_charge_grains' });
  return charge && exactCharge(charge);
}

export const withRecipeCharge = (recipe: FixedRecipe, charge: DevelopmentQuantity | null): FixedRecipe =>
  withSaidOfRounds(recipe, charge ? developmentQuantityLabel(charge) : '');

export const withBoughtRounds = (recipe: FixedRecipe): FixedRecipe => withSaidOfRounds(recipe, BOUGHT);

function withSaidOfRounds(recipe: FixedRecipe, said: string): FixedRecipe {
  const { [RECIPE_CHARGE]: _, ...others } = recipe.additional;
  return { ...recipe, additional: said ? { ...others, [RECIPE_CHARGE]: said } : others };
}

type Planned = Pick<DevelopmentRevision, 'fixedRecipe' | 'steps'>;

/** What can be varied of rounds that somebody else has loaded. */
const VARIED_WITH_BOUGHT: readonly DevelopmentStep['variable'][] = ['temperature_c', 'custom'];

/** What a step compares may be charges and powders, whatever it calls them: "41 gr", "N 140". */
const variesPowder = ({ name, customVariable, testPoints }: DevelopmentStep): boolean =>
  [name, customVariable, ...testPoints.flatMap((point) => [enteredAt(point), point.label])]
    .map(textOf)
    .some((words) => weightsIn(words).length > 0 || phrasesIn(words, 3).some(({ phrase }) => isSold(phrase)));

/** Whether the plan itself shows no sign of rounds that its owner loads. */
export const mayBeBought = ({ fixedRecipe, steps }: Planned): boolean =>
  [fixedRecipe.powderManufacturer, fixedRecipe.powderName, fixedRecipe.powderLot].every(
    (text) => textOf(text).trim() === '',
  ) &&
  steps.every(
    (step) => VARIED_WITH_BOUGHT.includes(step.variable) && !step.hasOwnCharges && !variesPowder(step),
  );

/** Whether its rounds are bought. The answer ends with the first powder or charge that the plan names. */
export const isBought = (plan: Planned): boolean =>
  saidOfRounds(plan.fixedRecipe) === BOUGHT && mayBeBought(plan);

/** Whether nobody has said yet what is in the rounds, and nothing else does. */
export const isOpenWhoLoads = (plan: Planned): boolean =>
  saidOfRounds(plan.fixedRecipe) === '' && mayBeBought(plan);
