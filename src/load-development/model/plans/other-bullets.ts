import { isKnownCartridge } from '../../../records/cartridges/cartridge-names';
import { weightsIn } from '../../../records/charges/numbers/weights-in-words';
import {
  type Bullet,
  isCalledIn,
  isNamedIn,
  isOtherBullet,
  isPartlyNamedIn,
  mayBothWeigh,
} from '../../../records/parts/bullet-names';
import { bareName, LETTER, word } from '../../../shared/words';
import type { ChargeLimits, DevelopmentStep, DevelopmentTestPoint } from '../records/plan-types';
import { ownWords } from './point-words';

// A plan belongs to one bullet, and a step of it may compare others all the same. Each has a maximum of its own.

/** What a bullet's weight isn't followed by: "200 m", "150 °F". */
const OTHER_UNIT = /\s*(?:[°%]|(?:mm?|cm|yds?|yards?|thou|fps|rounds|shots)(?!\p{L}))/u.source;

/** In a name such as "N 150", a number belongs to its letter; in "ELD-M 140" it is the weight. */
const NUMBER = new RegExp(
  `(?<!${LETTER}|[\\d.,]|(?<!${LETTER}-?)${LETTER}[\\s-])\\d+(?:[.,]\\d+)?(?![.,]?\\d|${OTHER_UNIT})`,
  'gu',
);

/** Primers for rifles are called by numbers that bullets weigh as well: "CCI 250", "Fed 210M". */
const PRIMER = /(?<!\p{L})(?:cci|fed(?:eral)?|primers?)[\s#-]*2\d\d(?![\d.,])/giu;

/** The same where nothing but primers is asked for, whoever makes them. */
const PRIMER_ITSELF = /(?<![\d.,])2\d\d(?![\d.,])/g;

/** Some bullets are sold in grams. */
const numbersIn = (text: string, { variable }: Pick<DevelopmentStep, 'variable'>): number[] => [
  ...weightsIn(text).map(({ grains }) => Math.round(grains)),
  ...(text.replace(variable === 'primer' ? PRIMER_ITSELF : PRIMER, ' ').match(NUMBER) ?? []).map((number) =>
    Number(number.replace(',', '.')),
  ),
];

/** Steps that compare what has names: whoever tries primers may try a bullet there, too. */
const COMPARED: readonly DevelopmentStep['variable'][] = ['custom', 'primer', 'brass'];

/** What may be a bullet's weight in the owner's words at a point: "Hornady 147". No rifle shoots one of half or twice its other's. */
function weightsAt(step: DevelopmentStep, point: DevelopmentTestPoint, ownGrains: number): number[] {
  const numbers = COMPARED.includes(step.variable)
    ? ownWords([point]).flatMap((words) => numbersIn(words, step))
    : [];
  // “Elk 308” is called after its rifle.
  const isCartridge = (number: number) =>
    !mayBothWeigh(number, ownGrains) && isKnownCartridge(String(number));
  return numbers.filter((grains) => grains > ownGrains / 2 && grains < ownGrains * 2 && !isCartridge(grains));
}

/** The heaviest bullet that a point may name, where it is heavier than the plan's own; else 0. */
export const heavierAt = (step: DevelopmentStep, point: DevelopmentTestPoint, ownGrains: number): number =>
  Math.max(0, ...weightsAt(step, point, ownGrains).filter((grains) => grains > ownGrains));

const namesOwn = (step: DevelopmentStep, point: DevelopmentTestPoint, own: Bullet): boolean =>
  weightsAt(step, point, own.bulletWeightGrains).includes(own.bulletWeightGrains) ||
  ownWords([point]).some((words) => isCalledIn(words, own));

const OF_BULLETS = new RegExp(
  word(`bullets?|(?:gescho(?:ss|ß)|kugel|kogel|koe[eë]l|kul[aeo]|projecti?l)${LETTER}*|balles?|balas?`),
  'iu',
);

const isOfBullets = ({ variable, name, customVariable }: DevelopmentStep): boolean =>
  variable === 'custom' && OF_BULLETS.test(`${name} ${customVariable}`);

/** Whatever its owner calls what is compared: where one point has the plan's own bullet, the others have others. */
const comparesBullets = (step: DevelopmentStep, own: Bullet): boolean =>
  isOfBullets(step) ||
  (COMPARED.includes(step.variable) && step.testPoints.some((point) => namesOwn(step, point, own)));

/** Whether the rounds of a point may hold another bullet than the plan's own. */
export const mayBeOtherBullet = (step: DevelopmentStep, point: DevelopmentTestPoint, own: Bullet): boolean =>
  isOfBullets(step) ||
  (comparesBullets(step, own) && !namesOwn(step, point, own)) ||
  weightsAt(step, point, own.bulletWeightGrains).some((grains) => grains !== own.bulletWeightGrains);

/** Whether its values are words of the owner's own, which may name bullets in any language. */
export const mayNameBullets = ({ variable, testPoints }: DevelopmentStep): boolean =>
  COMPARED.includes(variable) && ownWords(testPoints).some((words) => /\p{L}/u.test(words));

/** Whether they surely mean another one, also of the same weight: "Lathebrook 140" beside a Match 140. */
const areOfOther = (words: string, own: Bullet): boolean =>
  !isCalledIn(words, own) && isOtherBullet({ ...own, bullet: words }, own);

/**
 * Whether what is published for the plan's own bullet may be too much for this one: it is heavier, or another one where bullets are compared.
 * A mere number may count anything.
 */
export const mayTakeLess = (step: DevelopmentStep, point: DevelopmentTestPoint, own: Bullet): boolean =>
  heavierAt(step, point, own.bulletWeightGrains) > 0 ||
  (comparesBullets(step, own) && ownWords([point]).some((words) => areOfOther(words, own)));

/**
 * Whether the owner's words at a point name this bullet and not the plan's own. Where a step compares bullets, a part of the name says
 * so; elsewhere, cases and primers of the same maker do.
 */
export function namesBullet(
  step: DevelopmentStep,
  point: DevelopmentTestPoint,
  bullet: Bullet,
  own: Bullet,
): boolean {
  if (bareName(bullet.bullet) === bareName(own.bullet)) return false;
  const weights = weightsAt(step, point, own.bulletWeightGrains);
  const mayWeigh = weights.length === 0 || weights.includes(bullet.bulletWeightGrains);
  return ownWords([point]).some((words) => {
    if (isNamedIn(words, bullet)) return mayWeigh || bareName(words).includes(bareName(bullet.bullet));
    const isPart =
      isCalledIn(words, bullet, own) || (comparesBullets(step, own) && isPartlyNamedIn(words, bullet));
    return isPart && mayWeigh && !isPartlyNamedIn(words, own);
  });
}

/** What a charge of a point's own is held to: for another bullet that it may name, less may be published from the start. */
export function limitsAt<Limits extends ChargeLimits>(
  step: DevelopmentStep,
  point: DevelopmentTestPoint,
  limits: Limits,
): Limits {
  const words = COMPARED.includes(step.variable) ? ownWords([point]) : [];
  const mayNameBullet =
    step.variable === 'custom' ? words.length > 0 : words.some((each) => numbersIn(each, step).length > 0);
  return mayNameBullet ? { ...limits, publishedStartCharge: null } : limits;
}
