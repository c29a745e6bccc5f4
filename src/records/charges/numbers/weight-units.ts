import { roundTo } from '../../../shared/numbers';
import { GRAINS_PER_GRAM, GRAINS_PER_POUND } from '../../../shared/units';
import { LETTER } from '../../../shared/words';
import { PLAUSIBLE } from '../../plausible/plausible';

// How the unit of a weight is written, and what a number may mean with it.

/** Also a "Gran", "Korn", "grein" or "korrel" of elsewhere; but "un grand groupe" weighs nothing. */
const GRAINS = /korrels?|k[oö]rn(?:er)?|gr(?!and)(?:[aeã][iío]?[no]\p{L}*|ns?|s)?|gn/u;

/** How a weight's unit is written, and how many grains it has. */
const UNITS: readonly [written: RegExp, grains: number][] = [
  [/mg|mil+igram\p{L}*/u, GRAINS_PER_GRAM / 1000],
  [/kg|kilogram\p{L}*/u, GRAINS_PER_GRAM * 1000],
  [/gr?ms?|gram\p{L}*|g/u, GRAINS_PER_GRAM],
  [/oz|ounces?/u, GRAINS_PER_POUND / 16],
  [/lbs?|pounds?/u, GRAINS_PER_POUND],
  [GRAINS, 1],
];
const GRAINS_OF_UNIT = UNITS.map(
  ([written, grains]) => [new RegExp(`^(?:${written.source})$`, 'iu'), grains] as const,
);
export const UNIT = `(?:${UNITS.map(([written]) => written.source).join('|')})(?!${LETTER}|\\d)`;

/** "One more grain", "un gros grain" */
const FULL =
  'full|whole|good|big|small|scant|bare|more|extra|additional|(?:ganz|gut|voll|knapp|klein)e[nrs]?|mehr|heel|hele?|volle?|goeie|goed|meer|hel[at]?|godt?|till|liten|gros|petit|bon|plein|entero|buen|pieno|más|mais';
export const BEFORE_UNIT = `(?:(?:${FULL})[\\s-]+)?`;

/** How a share of the charge is written: a scale that is off is so by percent. */
export const PERCENT = '(?:%|pct|pro[csz]ent|(?:per|pour|por) ?(?:cent[os]?|cien(?:to)?))';

/** Nobody loads a rifle with fewer grains. */
export const FEWEST_GRAINS = 5;

/** Neither powder nor a bullet for usual rifles weighs so much: "42.4 g" means grains. */
const TOO_MANY_GRAMS = 20;
const MOST_IN_CASE = PLAUSIBLE.powderChargeGrains.to;

/** "2.8 gr" may be meant as grams: in some languages that is their short form. */
export function weighedIn(unit: string, weight: number): number[] {
  const [, grains] = GRAINS_OF_UNIT.find(([written]) => written.test(unit))!;
  if (grains === GRAINS_PER_GRAM && weight > TOO_MANY_GRAMS && weight < MOST_IN_CASE)
    return [weight * grains, weight];
  if (/^grs?$/i.test(unit) && weight < FEWEST_GRAINS) return [weight, weight * GRAINS_PER_GRAM];
  return [roundTo(weight * grains, 6)];
}
