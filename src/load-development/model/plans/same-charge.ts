import { isSold } from '../../../records/charges/names/made-powders';
import { phrasesIn } from '../../../records/charges/names/powders-in-words';
import { numberNamed } from '../../../records/charges/numbers/charge-names';
import {
  chargeAbove,
  chargeBeside,
  numbersAbove,
  perhapsAbove,
} from '../../../records/charges/numbers/charge-words';
import { withoutNumbersOf } from '../../../records/charges/numbers/known-names';
import { moreWithoutNumber } from '../../../records/charges/numbers/mishaps';
import { plainNumbers, weightsIn } from '../../../records/charges/numbers/weights-in-words';
import { textOf } from '../../../shared/stored-values';
import { isOfGrams } from '../../../shared/units';
import type { ChargeLimits, DevelopmentStep, DevelopmentTestPoint } from '../records/plan-types';
import { type DevelopmentQuantity, developmentQuantityLabel, grainsOf } from '../values/quantity';
import {
  isOwnPowder,
  otherPowders,
  otherPowdersIn,
  otherPowdersNamed,
  type Powders,
  powderNamedAt,
  saysOwnCharges,
} from './plan-powders';
import { enteredAt, isByTheApp } from './point-words';
import { powderText } from './powder';
import { isBought, recipeCharge } from './recipe-charge';
import { isNoWeight } from './units';

// Whether all rounds of a step get what the recipe says. What the owner has written there may mean something else.

const SEPARATOR = ' · ';

const MEASURED: readonly DevelopmentStep['variable'][] = [
  'coal_mm',
  'cbto_mm',
  'jump_thousandths_in',
  'temperature_c',
];

/** A mere number, as it is typed where nobody has chosen a unit; else NaN. */
const countAt = ({ quantity }: DevelopmentTestPoint): number =>
  quantity && ['count', ''].includes(quantity.unit) ? Number(quantity.canonicalDecimal) : Number.NaN;

/** "in-lb" of "Torque (in-lb)" */
const UNIT_NAMED = /([^\s()[\]]+)[\s)\]]*$/;

/** "50 in-lb" */
const WITH_UNIT = /^\s*\d+(?:[.,]\d+)?\s*([^\s\d]+)\s*$/;

/** Whether nobody weighs powder in the unit that is found so. */
const isOtherUnit = ([, unit]: readonly string[]): boolean =>
  unit !== undefined && numbersAbove(`50 ${unit}`, 0).length === 0;

/** Whether a value says by its unit that it is no weight. */
export const isOtherMeasure = (entered: string): boolean => isOtherUnit(WITH_UNIT.exec(entered) ?? []);

type Compared = Pick<DevelopmentStep, 'testPoints'> & Partial<Pick<DevelopmentStep, 'customVariable'>>;

/** The charges that one step compares lie close together: what goes from 0 to 50 are the clicks of a tuner. Tenths are hardly ever counted. */
export function countsOther({ testPoints, customVariable }: Compared): boolean {
  const counts = testPoints.map(countAt);
  if (isOtherUnit(UNIT_NAMED.exec(textOf(customVariable)) ?? [])) return counts.every(Number.isFinite);
  return counts.length > 1 && counts.every(Number.isInteger) && 2 * Math.min(...counts) < Math.max(...counts);
}

/** What stands on a point's box and target besides its charge; a length in its unit can't be one. */
function shownAt(point: DevelopmentTestPoint, isOtherCount = false): string[] {
  const { quantity, value, label } = point;
  const shown = enteredAt(point);
  const isMeasure = isOtherCount || (quantity !== null && isNoWeight(quantity.unit));
  const isOwnLabel = !isByTheApp(label) && label.trim() !== shown.trim();
  return [isMeasure || textOf(value) === '' ? '' : shown, isOwnLabel ? label : ''];
}

/** The owner's own words at a point. They may say anything, also a charge. */
const wordsAt = (point: DevelopmentTestPoint, isOtherCount = false): string =>
  [...shownAt(point, isOtherCount), point.notes]
    .map((text) => text.trim())
    .filter(Boolean)
    .join(', ');

const weightWords = (text: string): string => (weightsIn(text).length > 0 ? text.trim() : '');

/** Whether all rounds of a step get the one charge of the recipe, and not only its powder. */
export const getsRecipeCharge = (step: DevelopmentStep): boolean =>
  step.variable !== 'powder_charge_grains' && !saysOwnCharges(step);

/** What the owner has written at the points besides plain lengths, temperatures and clicks. */
function wordsAtPoints(step: Compared): string[] {
  const isOtherCount = countsOther(step);
  return step.testPoints.map((point) => wordsAt(point, isOtherCount));
}

function wordsOf({ name, customVariable, instructions, testPoints }: DevelopmentStep): string {
  const words = [...wordsAtPoints({ testPoints, customVariable }), weightWords(textOf(instructions))];
  return [name, textOf(customVariable), ...words].filter(Boolean).join(SEPARATOR);
}

/** Points that say how much powder they get, but not of which. */
export const unnamedPoints = (step: DevelopmentStep): DevelopmentTestPoint[] =>
  step.testPoints.filter((point) => point.powder?.charge && powderNamedAt(step, point) === '');

/** What comes later says nothing of rounds that are loaded before it. */
function plannedUpTo(step: DevelopmentStep, plan: Powders): Powders {
  const at = plan.steps.findIndex(({ id }) => id === step.id);
  return at < 0 ? plan : { ...plan, steps: plan.steps.slice(0, at + 1) };
}

/** Where test points name other powders, rounds of a later step may be meant for one of those. So may those of a step that is called so. */
export const mayGetOther = (step: DevelopmentStep, plan: Powders): boolean =>
  [...otherPowders(plannedUpTo(step, plan)), ...otherPowdersIn(step.name, plan)].length > 0;

/** What the owner stands by who says that all rounds of a step get the recipe's powder; null where nothing else can be meant. */
function saidBeside(step: DevelopmentStep, plan?: Powders): string | null {
  const { variable, name, customVariable, instructions } = step;
  const recipePowder = plan ? powderText(plan.fixedRecipe) : '';
  const isOther = plan !== undefined && mayGetOther(step, plan);
  if (!getsRecipeCharge(step)) {
    const isLadder = variable === 'powder_charge_grains';
    const words = isLadder ? [] : wordsAtPoints({ testPoints: unnamedPoints(step) }).filter(Boolean);
    const isOpen = words.length > 0 || (isOther && (isLadder || unnamedPoints(step).length > 0));
    return isOpen ? [name, ...words, recipePowder].join(SEPARATOR) : null;
  }
  const powder = isOther ? recipePowder : '';
  const isPlain =
    (MEASURED.includes(variable) || countsOther(step)) &&
    wordsAtPoints(step).every((words) => words === '') &&
    [name, customVariable, instructions].every((text) => weightWords(textOf(text)) === '');
  return isPlain && !powder ? null : [wordsOf(step), powder].filter(Boolean).join(SEPARATOR);
}

/** Whether nothing in the step can be meant for a charge, or the owner has said that nothing is. Fewer words ask nothing new. */
function isSameChargeSaid(step: DevelopmentStep, plan?: Powders): boolean {
  if (step.variable === 'powder') return true;
  const words = saidBeside(step, plan);
  const said = step.sameChargeBeside?.split(SEPARATOR) ?? [];
  return words === null || words.split(SEPARATOR).every((each) => said.includes(each));
}

/** Among what they stand by: a tuner's 44 is no charge, whatever the recipe's becomes. */
const noCharge = (word: string): string => `not ${word}`;

/** Whether the owner has said that such a word is neither the charge nor the powder of these rounds. */
export const isSettled = ({ sameChargeBeside }: DevelopmentStep, word: string): boolean =>
  sameChargeBeside?.split(SEPARATOR).includes(noCharge(word)) === true;

/** Whatever its owner calls what is compared: where one point is called after the plan's own powder, the others have others. */
const comparesPowders = ({ testPoints }: DevelopmentStep, plan: Powders): boolean =>
  testPoints.some((point) => isOwnPowder(shownAt(point)[0]!, plan));

/** Which powders a point is called after that is to get the recipe's, until its owner has said that they aren't in it. */
export function powdersCalledAt(step: DevelopmentStep, point: DevelopmentTestPoint, plan: Powders): string[] {
  if (step.variable === 'powder' || powderNamedAt(step, point) !== '') return [];
  const [value = ''] = shownAt(point);
  const known = shownAt(point).flatMap((name) => otherPowdersNamed(name, plan));
  // What has a weight is a bullet, or says a charge.
  const mayBePowder = /\p{L}/u.test(value) && weightsIn(value).length === 0 && !isOwnPowder(value, plan);
  const isAmongPowders = known.length === 0 && mayBePowder && comparesPowders(step, plan);
  return (isAmongPowders ? [value.trim()] : known).filter((name) => !isSettled(step, name));
}

/** The same of all its points. */
export const powdersCalledIn = (step: DevelopmentStep, plan: Powders): string[] =>
  step.testPoints.flatMap((point) => powdersCalledAt(step, point, plan));

/** Whether the owner must still say that the step's rounds all get the recipe's powder, and its charge unless they have their own. */
export const isSameChargeOpen = (step: DevelopmentStep, plan?: Powders): boolean =>
  !isSameChargeSaid(step, plan) || (plan !== undefined && powdersCalledIn(step, plan).length > 0);

/** So many cartridges are in a magazine: rounds that were called dummies hold no 5 gr. */
const mayBeMore = (words: string, grains: number, upTo?: number): string[] =>
  numbersAbove(words, grains, upTo).filter((number) => grains > 0 || !/^\d$/.test(number));

const withoutNumbers = (text: string): string => text.replace(/\d+(?:[.,]\d+)?/g, '#').toLowerCase();

/** What stands in the plan's other steps, and was said there to be no charge: finalists are chosen among what was compared. */
const saidElsewhere = (step: DevelopmentStep, plan: Powders): string[] =>
  plan.steps
    .filter((other) => getsRecipeCharge(other) === getsRecipeCharge(step) && isSameChargeSaid(other, plan))
    .flatMap((other) => saidBeside(other, plan)?.split(SEPARATOR) ?? []);

/**
 * Whether the owner's answer still holds, though values have changed since: the same words with other numbers, none of which may be
 * a greater charge or another powder, or words that were answered at another step.
 */
function isStillSaid(step: DevelopmentStep, plan: Powders): boolean {
  const charge = recipeCharge(plan.fixedRecipe);
  const said = step.sameChargeBeside?.split(SEPARATOR) ?? [];
  if (charge === null || said.length === 0) return false;
  const known = said.map(withoutNumbers);
  const elsewhere = saidElsewhere(step, plan);
  const isHarmless = (text: string) =>
    text !== powderText(plan.fixedRecipe) &&
    known.includes(withoutNumbers(text)) &&
    otherPowdersIn(text, plan).length === 0 &&
    mayBeMore(text, grainsOf(charge)).length === 0 &&
    !chargeBeside(text, grainsOf(charge));
  const added = saidBeside(step, plan)
    ?.split(SEPARATOR)
    .filter((each) => !said.includes(each));
  return (added ?? []).every((text) => elsewhere.includes(text) || isHarmless(text));
}

/** The same step with the owner's answer, where nobody needs to be asked again. */
export const withStandingAnswer = (step: DevelopmentStep, plan: Powders): DevelopmentStep =>
  !isSameChargeSaid(step, plan) && isStillSaid(step, plan) ? withSameCharge(step, plan) : step;

/** The owner has seen what stands there, and says that each round gets what the recipe says. */
export function withSameCharge(step: DevelopmentStep, plan?: Powders): DevelopmentStep {
  if (isSameChargeSaid(step, plan)) return step;
  const words = saidBeside(step, plan);
  const settled =
    step.sameChargeBeside?.split(SEPARATOR).filter((each) => each.startsWith(noCharge(''))) ?? [];
  return { ...step, sameChargeBeside: words === null ? undefined : [words, ...settled].join(SEPARATOR) };
}

/** The same once they were asked about each word of it that may mean another charge or powder. */
export function withDoubtsSettled(step: DevelopmentStep, plan: Powders): DevelopmentStep {
  const said = withSameCharge(step, plan);
  const open = openDoubts(said, plan).map(noCharge);
  const isAsked = said.sameChargeBeside !== undefined || powdersCalledIn(said, plan).length > 0;
  return isAsked && open.length > 0
    ? { ...said, sameChargeBeside: [said.sameChargeBeside ?? '', ...open].filter(Boolean).join(SEPARATOR) }
    : said;
}

/** Which of its words may mean another charge or powder, and were never said to be none. */
export function openDoubts(step: DevelopmentStep, plan: Powders): string[] {
  const { powders, numbers } = doubtfulWords(step, plan);
  return [...powders, ...numbers].filter((word) => !isSettled(step, word));
}

/** Whether each number in these words was said to be no charge there: a plan’s title repeats what it compares. */
export function isNumberedAlike({ sameChargeBeside = '' }: DevelopmentStep, text: string): boolean {
  const said = sameChargeBeside.split(SEPARATOR);
  const numbers = numbersAbove(text, 0);
  return (
    numbers.length > 0 &&
    weightsIn(text).length === 0 &&
    numberNamed(text) !== 'charge' &&
    numbers.every((number) => said.includes(noCharge(number)))
  );
}

/** "N560" is no charge of 560 gr. */
const powdersWritten = (words: string): string[] =>
  phrasesIn(words, 3).flatMap(({ phrase }) => (isSold(phrase) ? phrase : []));

/** What in the step's words may mean another powder than the recipe's, more of it, or another weight: "N135", "43.8", "39 gr". */
export function doubtfulWords(
  step: DevelopmentStep,
  plan: Powders,
  upTo?: number,
): { powders: string[]; numbers: string[] } {
  const words = wordsOf(saysOwnCharges(step) ? { ...step, testPoints: unnamedPoints(step) } : step);
  const numbered = withoutNumbersOf(powdersWritten(words), words);
  const charge = getsRecipeCharge(step) ? recipeCharge(plan.fixedRecipe) : null;
  const most = charge ? grainsOf(charge) : 0;
  const other = charge ? chargeBeside(words, most, { onlyWithUnit: true }) : undefined;
  // Into bought rounds nobody puts powder here, as into dummies.
  const above =
    charge || isBought(plan)
      ? mayBeMore(numbered, most, upTo)
      : unnamedPoints(step).flatMap((point) =>
          numbersAbove(wordsAt(point), grainsOf(point.powder!.charge!), upTo),
        );
  return {
    powders: [...new Set([...powdersCalledIn(step, plan), ...otherPowdersIn(words, plan)])],
    numbers: above.length === 0 && other ? [other] : above,
  };
}

/** Beside a charge, a single digit is no other one, unless it came on top. */
const mayTellOfPowder = (words: string, grains: number): boolean =>
  /\d{2}|\d[.,]\d/.test(plainNumbers(words)) ||
  numberNamed(words) === 'charge' ||
  moreWithoutNumber(words) !== undefined ||
  perhapsAbove(words, grains, { charge: grains }) !== undefined ||
  phrasesIn(words, 3).some(({ phrase }) => isSold(phrase));

/**
 * Whether the owner has written nothing but values at a step's points, and nowhere a weight. What a length or temperature is called there, such
 * as “just off the lands”, tells no more.
 */
export const hasOnlyValues = (step: DevelopmentStep, charge: DevelopmentQuantity): boolean =>
  step.testPoints.every((point) =>
    [shownAt(point)[1]!, point.notes].every(
      (words) =>
        words.trim() === '' ||
        (MEASURED.includes(step.variable) && !mayTellOfPowder(words, grainsOf(charge))),
    ),
  ) && weightsIn(wordsOf(step)).length === 0;

/** What the owner is to look at: "43 count · 44 count". */
export function valuesText(step: DevelopmentStep): string {
  const points = saysOwnCharges(step) ? unnamedPoints(step) : step.testPoints;
  return [
    ...points.map((point) => wordsAt(point) || developmentQuantityLabel(point.quantity, point.value)),
    weightWords(textOf(step.instructions)),
  ]
    .filter(Boolean)
    .join(SEPARATOR);
}

/** A new step, as a template gives it: of what the app itself has written there, nobody is asked. Whoever writes on is. */
export const unwritten = (step: DevelopmentStep): DevelopmentStep => {
  const bare = withoutAnswers(step);
  const isWritten = step.testPoints.some((point) => wordsAt(point) !== '');
  return isWritten || weightWords(wordsOf(step)) !== '' ? bare : withSameCharge(bare);
};

/** For a step that is planned elsewhere: what was said of one plan's rounds says nothing of another's. */
export function withoutAnswers(step: DevelopmentStep): DevelopmentStep {
  const { sameChargeBeside: _, seated: __, ...rest } = step;
  return { ...rest, testPoints: step.testPoints.map(({ powder, powderName, ...point }) => point) };
}

/**
 * What may be more than this in the words at rounds that were planned before anybody was asked. Then nobody is asked any more, so every
 * number counts, up to so many times as much, but for that of a powder which is called so there.
 */
export function moreInWords(
  { point, by, powder }: Pick<Round, 'point' | 'by' | 'powder'>,
  maximum: DevelopmentQuantity,
  upTo?: number,
): string | undefined {
  const words = wordsAt(point);
  const others = by === 'point' ? words.replaceAll(powder, '') : words;
  return chargeAbove(words, grainsOf(maximum)) ?? numbersAbove(others, grainsOf(maximum), upTo)[0];
}

interface Round {
  point: DevelopmentTestPoint;
  by: string;
  isOtherCount?: boolean;
  powder: string;
  charge: DevelopmentQuantity | null;
  mayHold?: DevelopmentQuantity | null;
  limits: ChargeLimits;
}

/** What the round's box and target call it beside its charge. */
function namesOf({ point, by, isOtherCount }: Pick<Round, 'point' | 'by' | 'isOtherCount'>) {
  const [value = '', label = ''] = shownAt(point, isOtherCount);
  return { value: by === 'value' ? '' : value, label };
}

/** A weight beside the charge that would read on the round's box and target as more than is published: "43.5 gr", "42,5". */
export function weightAboveMaximum({
  limits: { publishedMaxCharge: maximum },
  mayHold,
  ...round
}: Omit<Round, 'charge'>): string | undefined {
  if (!maximum) return undefined;
  const isInGrams = [maximum, mayHold].some((weighed) => weighed && isOfGrams(grainsOf(weighed)));
  return Object.values(namesOf(round))
    .map((text) => chargeAbove(text, grainsOf(maximum), { isInGrams }))
    .find(Boolean);
}

/** What reads there like another charge than the round has, be it a smaller one: rounds are taken by their name. */
export const otherChargeNamed = ({ charge, ...round }: Round, name: 'value' | 'label'): string | undefined =>
  charge ? chargeBeside(namesOf(round)[name], grainsOf(charge)) : undefined;
