import type { FixedRecipe } from '../records/plan-types';
import type { DevelopmentVariable } from '../values/quantity';

// What a fixed recipe says, each with its name for the owner.

/** A member that is a text. */
export type RecipeText = {
  [Name in keyof FixedRecipe]: FixedRecipe[Name] extends string ? Name : never;
}[keyof FixedRecipe];

export const RECIPE_TEXTS: readonly (readonly [member: RecipeText, name: string])[] = [
  ['powderManufacturer', 'Powder manufacturer'],
  ['powderName', 'Powder'],
  ['powderLot', 'Powder lot'],
  ['primer', 'Primer'],
  ['primerLot', 'Primer lot'],
  ['brass', 'Brass'],
  ['brassLot', 'Brass lot'],
  ['projectileLot', 'Projectile lot'],
];

export interface RecipeMeasure {
  name: string;
  unit: string;
  variable: DevelopmentVariable;
  /** Where the exact value stands, and its number for charts. Old recipes have the number alone. */
  quantity: 'coal' | 'cbto' | 'jump' | 'magazineMaxCoal' | 'landsContactCbto';
  number: keyof FixedRecipe;
}

const length = (
  name: string,
  quantity: Exclude<RecipeMeasure['quantity'], 'jump'>,
  variable: DevelopmentVariable,
): RecipeMeasure => ({ name, unit: 'mm', variable, quantity, number: `${quantity}Mm` });

export const RECIPE_MEASURES: readonly RecipeMeasure[] = [
  length('COAL', 'coal', 'coal_mm'),
  length('CBTO', 'cbto', 'cbto_mm'),
  {
    name: 'Jump',
    unit: 'thou',
    variable: 'jump_thousandths_in',
    quantity: 'jump',
    number: 'jumpThousandthsIn',
  },
  length('Magazine max COAL', 'magazineMaxCoal', 'coal_mm'),
  length('Lands-contact CBTO', 'landsContactCbto', 'cbto_mm'),
];
