import {
  beyondMagazineText,
  excessDoubt,
  excessOf,
  intoRiflingText,
  jumpToLands,
  type RoundLength,
  toldLengths,
} from '../../../records/round-lengths';
import type { Doubt } from '../../../ui/form/fields';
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
  const set = SET_BY[step.variable];
  const told = Object.entries(toldLengths(roundLengths(recipe, step, point), recipe));
  const excess = excessOf(recipe, set, point.quantity);
  return [
    ...told.map(([name, text]) => text && name !== set && `${name.toUpperCase()} ${text}`),
    ...(set ? [beyondMagazineText(excess), intoRiflingText(excess)] : []),
  ]
    .filter(Boolean)
    .join(' · ');
}

interface Plan {
  fixedRecipe: FixedRecipe;
}

/** Of the recipe's COAL, where the magazine takes no such rounds. */
export const coalDoubt = (_mm: unknown, { fixedRecipe }: Plan): Doubt | undefined =>
  excessDoubt({ ...excessOf(fixedRecipe), intoRifling: 0 });

/** Of its CBTO, or of its jump where that alone tells it: bullets that are pressed far into the rifling. */
export const riflingDoubt = (_mm: unknown, { fixedRecipe }: Plan): Doubt | undefined =>
  excessDoubt({ ...excessOf(fixedRecipe), beyondMagazine: 0 });

/** The same of a step that varies the depth. It is asked about once, where its rounds are longest, and not what the recipe was asked. */
export function longestRound({ fixedRecipe }: Plan, { variable, testPoints }: DevelopmentStep) {
  const set = SET_BY[variable];
  const known = excessOf(fixedRecipe);
  const rounds = testPoints.flatMap((point) => {
    const { beyondMagazine, intoRifling } = excessOf(fixedRecipe, set, point.quantity);
    const doubt = excessDoubt({
      beyondMagazine: known.beyondMagazine ? 0 : beyondMagazine,
      intoRifling: intoRifling > known.intoRifling ? intoRifling : 0,
    });
    return set && doubt ? { pointId: point.id, doubt, excess: beyondMagazine + intoRifling } : [];
  });
  return rounds.sort((one, other) => other.excess - one.excess)[0];
}

/** Within what a caliper on the ogive tells. */
const NEAR_THOU = 2;

/** Of the recipe's jump, where its CBTO and the lands contact say another one. */
export function jumpDoubt(thou: number | null, plan: Plan): Doubt | undefined {
  const { fixedRecipe } = plan;
  const measured = jumpToLands(fixedRecipe);
  // Nothing is wrong with one that was left out.
  if (thou === null) return undefined;
  if (Number.isNaN(measured)) return riflingDoubt(thou, plan);
  if (Math.abs(thou - measured) <= NEAR_THOU) return undefined;
  const cbto = developmentQuantityLabel(fixedRecipe.cbto);
  const lands = developmentQuantityLabel(fixedRecipe.landsContactCbto);
  const where = measured < 0 ? `${-measured} thou beyond` : `${measured} thou from`;
  return {
    message: `A CBTO of ${cbto} is ${where} the lands at ${lands}. Is the jump ${thou} thou?`,
    // One of the two lengths is more likely the slip.
    instead: riflingDoubt(thou, plan) ? undefined : String(measured),
  };
}
