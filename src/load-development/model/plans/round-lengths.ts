import { jumpToLands, type RoundLength, toldLengths } from '../../../records/round-lengths';
import type { DevelopmentStep, DevelopmentTestPoint, FixedRecipe } from '../records/plan-types';
import {
  type DevelopmentQuantity,
  type DevelopmentVariable,
  developmentQuantityLabel,
} from '../values/quantity';

// How long a round is and how far its bullet jumps. Every place that tells, prints or keeps a round's lengths asks here.

const SET_BY: Partial<Record<DevelopmentVariable, RoundLength>> = {
  coal_mm: 'coal',
  cbto_mm: 'cbto',
  jump_thousandths_in: 'jump',
};

const LENGTH_UNITS = ['mm', 'in', 'thou'];

/**
 * Whether the recipe's COAL, CBTO and jump aren't those of the step's rounds: with one of them the others change, too. A variable of
 * the owner's own that is measured as a length can be any of them.
 */
export const changesSeating = ({ variable, kind, testPoints }: DevelopmentStep): boolean =>
  variable in SET_BY ||
  (variable === 'custom' &&
    (kind === 'seating_depth' ||
      testPoints.some(({ quantity }) => LENGTH_UNITS.includes(quantity?.unit ?? ''))));

export type RoundLengths = Readonly<Record<RoundLength, DevelopmentQuantity | null>>;

/** What was set or measured, and nothing that merely follows from it. */
export function roundLengths(
  { coal, cbto, jump }: FixedRecipe,
  step: DevelopmentStep | undefined,
  point: DevelopmentTestPoint | null,
): RoundLengths {
  if (!step || !changesSeating(step)) return { coal, cbto, jump };
  const none = { coal: null, cbto: null, jump: null };
  const set = SET_BY[step.variable];
  return set && point?.quantity?.semantic === set ? { ...none, [set]: point.quantity } : none;
}

/** What else somebody who seats the bullets of a test point has to know: "COAL 70.99 mm (worked out) · CBTO 55.09 mm (worked out)". */
export function seatedText(recipe: FixedRecipe, step: DevelopmentStep, point: DevelopmentTestPoint): string {
  if (!changesSeating(step)) return '';
  const told = Object.entries(toldLengths(roundLengths(recipe, step, point), recipe));
  return told
    .flatMap(([name, text]) =>
      text && name !== SET_BY[step.variable] ? `${name.toUpperCase()} ${text}` : [],
    )
    .join(' · ');
}

/** Within what a caliper on the ogive tells. */
const NEAR_THOU = 2;

/** Of the recipe's jump, where its CBTO and the lands contact say another one. */
export function jumpDoubt(thou: number, { fixedRecipe }: { fixedRecipe: FixedRecipe }) {
  const measured = jumpToLands(fixedRecipe);
  if (!(Math.abs(thou - measured) > NEAR_THOU)) return undefined;
  const cbto = developmentQuantityLabel(fixedRecipe.cbto);
  const lands = developmentQuantityLabel(fixedRecipe.landsContactCbto);
  return {
    message: `A CBTO of ${cbto} is ${measured} thou from the lands at ${lands}. Is the jump ${thou} thou?`,
    instead: String(measured),
  };
}
