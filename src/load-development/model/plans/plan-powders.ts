import { isNameOfOwn, otherPowdersCalled } from '../../../records/charges/names/called-powders';
import { textOf } from '../../../shared/stored-values';
import { LETTER } from '../../../shared/words';
import type {
  ChargeLimits,
  DevelopmentRevision,
  DevelopmentStep,
  DevelopmentTestPoint,
  PointPowder,
} from '../records/plan-types';
import { chargeText, type DevelopmentQuantity, grainsOf } from '../values/quantity';
import { isNamed, isOnePowder, isSamePowder, type Powder, powderText } from './powder';
import { isBought } from './recipe-charge';

// A plan has a powder in its recipe, and its test points may name others. Each has published limits of its own.

/** Where a plan names its powders, and what is published for them. */
export type PowderPlan = Pick<DevelopmentRevision, 'fixedRecipe' | 'safetyEnvelope' | 'steps'> & {
  knownPowders?: KnownPowders;
};

/** The powders of the whole account, beside which a plan's words are read. */
export interface KnownPowders {
  /** By which names that of the plan's recipe is known. */
  own: readonly string[];
  others: readonly string[];
}

/** Where a plan names its powders alone. */
export type Powders = Pick<PowderPlan, 'fixedRecipe' | 'steps' | 'knownPowders'>;

type Varied = Pick<DevelopmentStep, 'variable' | 'hasOwnCharges'>;

/** Another powder has another charge and other limits. */
export const saysOwnCharges = ({ variable, hasOwnCharges }: Varied): boolean =>
  variable === 'powder' || (variable !== 'powder_charge_grains' && hasOwnCharges === true);

/** What the rounds of a point are loaded with in place of the recipe's powder; empty where that is in them. */
export function powderNamedAt(step: Varied, { value, powderName }: DevelopmentTestPoint): string {
  if (step.variable === 'powder') return textOf(value).trim();
  return saysOwnCharges(step) ? textOf(powderName).trim() : '';
}

const NOTHING_SAID = { charge: null, publishedStartCharge: null, publishedMaxCharge: null };

/**
 * What the point says of its own powder. Of another one that stood there before, nothing holds; what was entered before any had
 * a name belongs to the first.
 */
export function pointPowder(step: Varied, point: DevelopmentTestPoint): PointPowder {
  const name = powderNamedAt(step, point);
  const isOfIt = point.powder && ['', name].includes(point.powder.name);
  return { ...NOTHING_SAID, ...(isOfIt && point.powder), name };
}

/** As a test point names it. */
export const named = (powderName: string): Powder => ({ powderManufacturer: '', powderName });

export interface Published {
  powder: Powder;
  limits: ChargeLimits;
}

/** All that a plan says is published, by powder: for its recipe, and for those that its test points name. */
export function publishedIn(plan: PowderPlan): Published[] {
  // Whatever stands there, nobody loads by it.
  if (isBought(plan)) return [];
  const { fixedRecipe, safetyEnvelope, steps } = plan;
  const said: Published[] = [
    { powder: fixedRecipe, limits: safetyEnvelope },
    ...steps.filter(saysOwnCharges).flatMap((step) =>
      step.testPoints.flatMap((point) => {
        const { name, ...limits } = pointPowder(step, point);
        return name ? { powder: named(name), limits } : [];
      }),
    ),
  ];
  return said.map((each) =>
    hasMaximum(each.limits) ? each : { ...each, limits: { ...each.limits, publishedMaxCharge: null } },
  );
}

/** What a plan calls its powders. */
export const powdersIn = (plan: PowderPlan): string[] =>
  [...new Set(publishedIn(plan).map(({ powder }) => powderText(powder)))].filter(Boolean);

/** In grains, and without any end where nothing is published: 0 gr is no maximum. */
export const mostIn = ({ publishedMaxCharge: maximum }: ChargeLimits): number =>
  (maximum && grainsOf(maximum)) || Number.POSITIVE_INFINITY;

export const hasMaximum = (limits: ChargeLimits): boolean => Number.isFinite(mostIn(limits));

/**
 * What the rounds with a powder are held to. Whoever has entered the limits of one at a test point needn't do so at the next,
 * and of two maxima the lower one holds.
 */
export function limitsOfPowder(published: readonly Published[], powder: Powder): ChargeLimits {
  // "N150 lot 7" is N 150 here as elsewhere. A powder without a name may be any of them.
  const isIt = (other: Powder) =>
    isSamePowder(other, powder) || (isNamed(other) && isNamed(powder) && isOnePowder(other, powder));
  const known = published.filter((each) => isIt(each.powder)).map(({ limits }) => limits);
  const [strictest] = [...known].sort((one, other) => mostIn(one) - mostIn(other));
  return {
    publishedStartCharge: known.find((limits) => limits.publishedStartCharge)?.publishedStartCharge ?? null,
    publishedMaxCharge: strictest?.publishedMaxCharge ?? null,
  };
}

/** What is published as the most for each powder of a plan, or less by now: "41.36 gr N 555". */
export const maximaIn = (
  plan: PowderPlan,
  lower: Readonly<Record<string, DevelopmentQuantity>> = {},
): string[] => {
  const published = publishedIn(plan);
  return powdersIn(plan).flatMap((name) => {
    const most = lower[name] ?? limitsOfPowder(published, named(name)).publishedMaxCharge;
    return most ? `${chargeText(most)} ${name}` : [];
  });
};

/** The powders that test points name beside the recipe's. */
export const otherPowders = ({ fixedRecipe, steps }: Powders): string[] => {
  const names = steps
    .filter(saysOwnCharges)
    .flatMap((step) => step.testPoints.map((point) => powderNamedAt(step, point)));
  return [...new Set(names)].filter((name) => name !== '' && !isSamePowder(fixedRecipe, named(name)));
};

/** Whether any round gets the recipe's powder. Where each test point names another one, nobody has to name it, nor enter its limits. */
export const loadsRecipePowder = ({ fixedRecipe, steps }: Powders): boolean =>
  steps.length === 0 ||
  steps.some((step) =>
    step.testPoints.some((point) => {
      const name = powderNamedAt(step, point);
      return name ? isSamePowder(fixedRecipe, named(name)) : step.variable !== 'powder';
    }),
  );

/** What the rounds of one of its steps are loaded with: "Kestrel N 150", or several. */
export function powdersOfStep({ fixedRecipe, steps }: Powders, stepId: string) {
  const step = steps.find(({ id }) => id === stepId);
  const names = step?.testPoints.map((point) => powderNamedAt(step, point) || powderText(fixedRecipe));
  return [...new Set(names)].filter(Boolean).join(', ');
}

/** "Peterson 2x" names no N 2. */
const WITHIN_WORD = `(?:${LETTER}|\\d)`;

/** Makers number their powders: whoever writes N 150 also writes N 135. */
const likeName = (name: string): RegExp => {
  const like = name
    .trim()
    .replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
    .replace(/[\s-]+|(?<=\D)(?=\d)/g, '[\\s-]*')
    .replace(/\d+/g, '\\d+');
  return new RegExp(`(?<!${WITHIN_WORD})${like}(?!${WITHIN_WORD})`, 'giu');
};

/** What in a text names no other spelling of the recipe's powder: "N135" beside N 150. */
export function otherPowdersIn(text: string, plan: Powders): string[] {
  const { fixedRecipe } = plan;
  const names = [fixedRecipe.powderName, ...otherPowders(plan)].filter((name) => /\p{L}/u.test(name));
  const found = names.flatMap((name) => text.match(likeName(name)) ?? []);
  return [...new Set(found)].filter((name) => !isSamePowder(fixedRecipe, named(name)));
}

const ownNames = ({ fixedRecipe, knownPowders }: Powders): string[] =>
  isNamed(fixedRecipe) ? [powderText(fixedRecipe), ...(knownPowders?.own ?? [])] : [];

/** Whether something is called after the recipe's powder, and nothing else. */
export const isOwnPowder = (name: string, plan: Powders): boolean => isNameOfOwn(name, ownNames(plan));

/** Which other powder than the recipe's something is called after, whoever makes it: "Tuva 200" beside N 150. */
export function otherPowdersNamed(name: string, plan: Powders): string[] {
  const own = ownNames(plan);
  return own.length > 0 ? otherPowdersCalled(name, own, plan.knownPowders?.others ?? []) : [];
}
