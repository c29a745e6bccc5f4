import { numberOrNull, type Stored } from '../../../shared/stored-values';
import { EMPTY_FIXED_RECIPE } from '../../model/plans/plans';
import { RECIPE_MEASURES, RECIPE_TEXTS, type RecipeMeasure } from '../../model/plans/recipe-parts';
import type { FixedRecipe } from '../../model/records/plan-types';
import { developmentQuantityNumber } from '../../model/values/quantity';
import { ANY_LENGTH, optionalText, record } from '../field-checks';
import { localQuantity } from '../quantities';

const isGiven = (value: unknown): boolean => value !== undefined && value !== null && value !== '';

/** A measure of the recipe, with its number for charts. */
function measured({ quantity, number, variable }: RecipeMeasure, value: unknown, label: string) {
  const exact = localQuantity(value, variable, label);
  return { [quantity]: exact, [number]: developmentQuantityNumber(exact) };
}

/** The recipe as the phone sent it. Of old ones some measures are a number alone. */
function ownRecipe(value: unknown): FixedRecipe {
  const sent = record(value, 'Canonical Android fixed recipe');
  const texts = RECIPE_TEXTS.map(([member]) => [
    member,
    optionalText(sent[member], `Fixed recipe ${member}`, ANY_LENGTH),
  ]);
  const measures = RECIPE_MEASURES.map((measure) => {
    const exact = sent[measure.quantity];
    if (isGiven(exact)) return measured(measure, exact, `Fixed recipe ${measure.quantity}`);
    return { [measure.number]: numberOrNull(sent[measure.number]) };
  });
  const additional = sent.additional ?? {};
  return Object.assign(
    { ...EMPTY_FIXED_RECIPE, ...Object.fromEntries(texts) },
    ...measures,
    { landsMeasuredAt: optionalText(sent.landsMeasuredAt, 'Lands measurement time') || null },
    { additional: { ...record(additional, 'Fixed recipe additional fields') } },
  );
}

const WEB_TEXTS: readonly [member: keyof FixedRecipe, sent: string, label: string][] = [
  ['powderName', 'powder', 'Fixed powder'],
  ['powderLot', 'powderLot', 'Fixed powder lot'],
  ['primer', 'primer', 'Fixed primer'],
  ['primerLot', 'primerLot', 'Fixed primer lot'],
  ['brass', 'brass', 'Fixed brass'],
  ['brassLot', 'brassLot', 'Fixed brass lot'],
];

const WEB_ADDITIONS: readonly [member: string, label: string][] = [
  ['cartridge', 'Fixed cartridge'],
  ['projectileLabel', 'Fixed projectile label'],
  ['casePreparation', 'Fixed case preparation'],
  ['firearmConfiguration', 'Fixed firearm configuration'],
];

/** What a seating depth can be measured by there. */
const SEATING = RECIPE_MEASURES.filter(({ quantity }) => ['coal', 'cbto', 'jump'].includes(quantity));

/** The recipe of a plan that was made in the browser. */
function webRecipe(value: unknown): FixedRecipe {
  const sent = record(value, 'Canonical web fixed configuration');
  const texts = WEB_TEXTS.map(([member, name, label]) => [member, optionalText(sent[name], label)]);
  const seating = SEATING.find(({ quantity }) => quantity === sent.seatingBasis);
  return {
    ...EMPTY_FIXED_RECIPE,
    ...Object.fromEntries(texts),
    ...(seating && isGiven(sent.seatingValue) && measured(seating, sent.seatingValue, 'Fixed seating value')),
    additional: Object.fromEntries(
      WEB_ADDITIONS.map(([member, label]) => [member, optionalText(sent[member], label)]),
    ),
  };
}

/** What stays the same in a test, whoever planned it. */
export function recipeFromProtocol(protocol: Stored): FixedRecipe {
  if (protocol.fixedRecipe !== undefined) return ownRecipe(protocol.fixedRecipe);
  if (protocol.fixedConfiguration !== undefined) return webRecipe(protocol.fixedConfiguration);
  return { ...EMPTY_FIXED_RECIPE, additional: {} };
}
