import {
  besideOthersText,
  beyondMagazineText,
  type Excess,
  excessDoubt,
  excessOf,
  farFromOthers,
  fineJumpOf,
  intoRiflingText,
} from '../../../records/rounds/length-doubts';
import { jumpToLands, ownJumpMm, type RoundLength, toldLengths } from '../../../records/rounds/round-lengths';
import type { Doubt } from '../../../ui/form/fields';
import type { DevelopmentStep, DevelopmentTestPoint, FixedRecipe } from '../records/plan-types';
import {
  type DevelopmentQuantity,
  type DevelopmentVariable,
  developmentQuantityLabel,
  quantityText,
} from '../values/quantity';
import { RECIPE_MEASURES, type RecipeMeasure } from './recipe-parts';

// How long a round is and how far its bullet jumps. Every place that tells, prints or keeps a round's lengths asks here.

const SET_BY: Partial<Record<DevelopmentVariable, RoundLength>> = {
  coal_mm: 'coal',
  cbto_mm: 'cbto',
  jump_thousandths_in: 'jump',
};

const LENGTH_UNITS = ['mm', 'in', 'thou'];

interface Plan {
  fixedRecipe: FixedRecipe;
}

interface Steps {
  steps: readonly DevelopmentStep[];
}

export const variesDepth = ({ variable, kind }: DevelopmentStep): boolean =>
  variable in SET_BY || (variable === 'custom' && kind === 'seating_depth');

/** The step whose finding says how deep the bullets of this one sit: the last before it that has varied that. */
export function depthTestBefore({ steps }: Steps, step: DevelopmentStep): DevelopmentStep | undefined {
  if (variesDepth(step)) return undefined;
  const place = steps.findIndex(({ id }) => id === step.id);
  return steps.slice(0, Math.max(0, place)).filter(variesDepth).at(-1);
}

/**
 * Whether the recipe's COAL, CBTO and jump aren't those of the step's rounds: with one of them the others change, too. A variable of
 * the owner's own that is measured as a length can be any of them.
 */
export const isSeatedOtherwise = (plan: Steps, step: DevelopmentStep): boolean =>
  variesDepth(step) ||
  depthTestBefore(plan, step) !== undefined ||
  (step.variable === 'custom' &&
    step.testPoints.some(({ quantity }) => LENGTH_UNITS.includes(quantity?.unit ?? '')));

/** The length by which the owner says how deep a step's bullets sit. */
export type DepthMeasure = Pick<RecipeMeasure, 'name' | 'variable' | 'unit'>;

/**
 * As the earlier step has measured it, whose finding this is; undefined where there is none. Where that was told in marks of a die, any
 * caliper measures the COAL.
 */
export function depthMeasure(plan: Steps, step: DevelopmentStep): DepthMeasure | undefined {
  const test = depthTestBefore(plan, step);
  if (!test) return undefined;
  const { semantic } = step.seated ?? { semantic: SET_BY[test.variable] ?? 'coal' };
  const measure = RECIPE_MEASURES.find(({ quantity }) => quantity === semantic)!;
  const measured = [step.seated, ...test.testPoints.map(({ quantity }) => quantity)].find(
    (quantity) => quantity?.semantic === semantic && LENGTH_UNITS.includes(quantity.unit),
  );
  return { ...measure, unit: measured?.unit ?? measure.unit };
}

/** "Jump" of "20 thou", which alone could be any length; empty for what is none of a round. */
export const lengthName = (quantity: DevelopmentQuantity | null): string =>
  RECIPE_MEASURES.find((measure) => measure.quantity === quantity?.semantic)?.name ?? '';

/** What the owner has said of it; null where nobody has, or no earlier step has varied it. */
const saidDepth = (plan: Steps, step: DevelopmentStep): DevelopmentQuantity | null =>
  (depthTestBefore(plan, step) && step.seated) ?? null;

/** The same on a box: "CBTO 56.9 mm"; empty where it goes without saying. */
export function saidDepthText(plan: Steps, step: DevelopmentStep): string {
  const said = saidDepth(plan, step);
  return said ? `${depthMeasure(plan, step)?.name} ${developmentQuantityLabel(said)}` : '';
}

/** Room to write it on paper that is printed before: "Jump _______ thou"; empty where it is known, or goes without saying. */
export function depthBlank(plan: Steps, step: DevelopmentStep): string {
  const measure = depthMeasure(plan, step);
  return measure && !step.seated ? `${measure.name} ${'_'.repeat(7)} ${measure.unit}` : '';
}

/** The one length that the bullets of a test point are seated to, where it isn't the recipe's. */
function setLength(plan: Steps, step: DevelopmentStep, point: DevelopmentTestPoint | null) {
  const length = SET_BY[step.variable] ? point?.quantity : saidDepth(plan, step);
  const set = Object.values(SET_BY).find((name) => name === length?.semantic);
  return set && length && { set, length };
}

export type RoundLengths = Readonly<Record<RoundLength, DevelopmentQuantity | null>>;

/** What was set or measured, and nothing that merely follows from it. */
export function roundLengths(
  plan: Plan & Steps,
  step: DevelopmentStep | undefined,
  point: DevelopmentTestPoint | null,
): RoundLengths {
  const { coal, cbto, jump } = plan.fixedRecipe;
  if (!step || !isSeatedOtherwise(plan, step)) return { coal, cbto, jump };
  const known = setLength(plan, step, point);
  return { coal: null, cbto: null, jump: null, ...(known && { [known.set]: known.length }) };
}

/** A later step may go on with the very depth that the recipe says. */
export const isAsInRecipe = (plan: Plan & Steps, step: DevelopmentStep): boolean =>
  !isSeatedOtherwise(plan, step) ||
  (!variesDepth(step) &&
    step.testPoints.every((point) => {
      const known = setLength(plan, step, point);
      const own = known && plan.fixedRecipe[known.set];
      return own && quantityText(known.length) === quantityText(own);
    }));

/** How far a bullet is in, by its jump: "1 mm into the rifling" where that is more than anybody means. */
const riflingText = (jump: number, excess: Excess): string =>
  jump <= 0 || excess.intoRifling > 0
    ? intoRiflingText(excess) || (jump < 0 ? 'into the rifling' : 'touching the rifling')
    : '';

/** The same of the recipe's own rounds: whoever measures a worn barrel anew may find them there. */
export const riflingTextOfRecipe = ({ fixedRecipe }: Plan): string =>
  riflingText(ownJumpMm(fixedRecipe), excessOf(fixedRecipe));

/** How far a point of a test of depths is from the others. */
function besideOthersAt(
  { fixedRecipe }: Plan,
  { variable, testPoints }: DevelopmentStep,
  { id, quantity }: DevelopmentTestPoint,
): number {
  const set = SET_BY[variable];
  const others = testPoints.filter((point) => point.id !== id).map((point) => point.quantity);
  return set ? farFromOthers(fixedRecipe, set, quantity, others) : 0;
}

/** Why the bullets of a test point raise the pressure by how they are seated; empty where they don't, or nobody knows. */
export function riskyDepthTextAt(
  plan: Plan & Steps,
  step: DevelopmentStep,
  point: DevelopmentTestPoint,
): string {
  const known = setLength(plan, step, point);
  if (!known) return isSeatedOtherwise(plan, step) ? '' : riflingTextOfRecipe(plan);
  const { set, length } = known;
  const told = toldLengths(roundLengths(plan, step, point), plan.fixedRecipe);
  // What is worked out is told in whole thousandths.
  const jump = set === 'jump' ? Number(length.canonicalDecimal) : Number.parseFloat(told.jump);
  const excess = {
    ...excessOf(plan.fixedRecipe, set, length),
    besideOthers: besideOthersAt(plan, step, point),
  };
  return riflingText(jump, excess) || besideOthersText(excess);
}

/**
 * "0.4 mm into the rifling: HIGHER PRESSURE", for wherever the charge of such rounds stands: it was published for bullets that leave it its room, and don't touch.
 * Shooters who jam them on purpose needn't answer for it.
 */
export function depthWarning(...rounds: Parameters<typeof riskyDepthTextAt>): string {
  const depth = riskyDepthTextAt(...rounds);
  return depth && `${depth}: HIGHER PRESSURE`;
}

/** What else somebody who seats the bullets of a test point has to know: "COAL 70.99 mm (worked out) · CBTO 55.09 mm (worked out)". */
export function seatedText(plan: Plan & Steps, step: DevelopmentStep, point: DevelopmentTestPoint): string {
  const { fixedRecipe } = plan;
  const known = setLength(plan, step, point);
  if (!known) return '';
  const { set, length } = known;
  const told = toldLengths(roundLengths(plan, step, point), fixedRecipe);
  return [
    ...Object.entries(told).map(([name, text]) => text && name !== set && `${name.toUpperCase()} ${text}`),
    beyondMagazineText(excessOf(fixedRecipe, set, length)),
  ]
    .filter(Boolean)
    .join(' · ');
}

/** The same for whoever stands at the press, also where all bullets sit as the recipe says: "COAL 71.3 mm · CBTO 55.6 mm". */
export function lengthsToSeat(...round: Parameters<typeof seatedText>): string {
  const [plan, step] = round;
  if (isSeatedOtherwise(plan, step)) return seatedText(...round);
  const told = Object.entries(toldLengths(roundLengths(...round), plan.fixedRecipe));
  return told.flatMap(([name, text]) => (text ? `${name.toUpperCase()} ${text}` : [])).join(' · ');
}

/** Of the recipe's COAL, where the magazine takes no such rounds. */
export const coalDoubt = (_mm: unknown, { fixedRecipe }: Plan): Doubt | undefined =>
  excessDoubt({ ...excessOf(fixedRecipe), intoRifling: 0, farJump: 0, fineJump: 0 });

/** Of its CBTO, or of its jump where that alone tells it: bullets that are pressed far into the rifling, or far from it. */
export const riflingDoubt = (_mm: unknown, { fixedRecipe }: Plan): Doubt | undefined =>
  excessDoubt({ ...excessOf(fixedRecipe), beyondMagazine: 0, fineJump: 0 });

/** The same of a step that varies the depth. It is asked about once, where its rounds are oddest, and not what the recipe was asked. */
export function oddestRound({ fixedRecipe }: Plan, step: DevelopmentStep) {
  const { variable, testPoints } = step;
  const set = SET_BY[variable];
  const known = excessOf(fixedRecipe);
  const fineJump = set === 'jump' ? fineJumpOf(testPoints.map(({ quantity }) => quantity)) : 0;
  const rounds = testPoints.flatMap((point) => {
    const { beyondMagazine, intoRifling, farJump } = excessOf(fixedRecipe, set, point.quantity);
    const besideOthers = besideOthersAt({ fixedRecipe }, step, point);
    const doubt = excessDoubt({
      beyondMagazine: known.beyondMagazine ? 0 : beyondMagazine,
      intoRifling: intoRifling > known.intoRifling ? intoRifling : 0,
      farJump: known.farJump ? 0 : farJump,
      fineJump: point.quantity ? fineJump : 0,
      besideOthers,
    });
    const excess = beyondMagazine + intoRifling + farJump;
    const apart = Math.abs(besideOthers);
    return set && doubt ? { pointId: point.id, doubt, excess, apart, isFine: fineJump > 0 } : [];
  });
  return rounds.sort((one, other) => other.excess - one.excess || other.apart - one.apart)[0];
}

/** Of the length that was said of a step's bullets. */
export const depthDoubt = (
  { fixedRecipe, steps }: Plan & Steps,
  step: DevelopmentStep,
): Doubt | undefined => {
  const said = setLength({ steps }, step, null);
  return said ? excessDoubt(excessOf(fixedRecipe, said.set, said.length)) : undefined;
};

/** Within what a caliper on the ogive tells. */
const NEAR_THOU = 2;

/** Of the recipe's jump, where its CBTO and the lands contact say another one. */
export function jumpDoubt(thou: number | null, plan: Plan): Doubt | undefined {
  const { fixedRecipe } = plan;
  const measured = jumpToLands(fixedRecipe);
  // Nothing is wrong with one that was left out.
  if (thou === null) return undefined;
  if (Number.isNaN(measured)) return excessDoubt({ ...excessOf(fixedRecipe), beyondMagazine: 0 });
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
