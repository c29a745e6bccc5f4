import { weightsIn } from '../../../records/weights-in-words';
import { bareName } from '../../../shared/words';
import type { DevelopmentStep, DevelopmentTestPoint } from '../records/plan-types';
import { ownWords } from './point-words';

// A plan belongs to one bullet, and a step of it may compare others all the same. A heavier one takes less powder.

/** What a bullet's weight isn't followed by: "200 m", "150 °F". */
const OTHER_UNIT = /\s*(?:[°%]|(?:mm?|cm|yds?|yards?|thou|fps|rounds|shots)(?!\p{L}))/u.source;

/** In a name such as "N 150", a number belongs to its letter. */
const NUMBER = new RegExp(
  `(?<![\\p{L}\\d.,]|(?<!\\p{L})\\p{L}[\\s-])\\d+(?:[.,]\\d+)?(?![.,]?\\d|${OTHER_UNIT})`,
  'gu',
);

/** Primers for rifles are called by numbers that bullets weigh as well: "CCI 250", "Fed 210M". */
const PRIMER = /(?<!\p{L})(?:cci|fed(?:eral)?|primers?)[\s#-]*2\d\d(?![\d.,])/giu;

/** Some bullets are sold in grams. */
const numbersIn = (text: string): number[] => [
  ...weightsIn(text).map(({ grains }) => Math.round(grains)),
  ...(text.replace(PRIMER, ' ').match(NUMBER) ?? []).map((number) => Number(number.replace(',', '.'))),
];

/** Steps that compare what has names: whoever tries primers may try a bullet there, too. */
const COMPARED: readonly DevelopmentStep['variable'][] = ['custom', 'primer', 'brass'];

/** What may be a bullet's weight in the owner's words at a point: "Hornady 147". No rifle shoots one of half or twice its other's. */
function weightsAt({ variable }: DevelopmentStep, point: DevelopmentTestPoint, ownGrains: number): number[] {
  const numbers = COMPARED.includes(variable) ? ownWords([point]).flatMap(numbersIn) : [];
  return numbers.filter((grains) => grains > ownGrains / 2 && grains < ownGrains * 2);
}

/** The heaviest bullet that a point may name, where it is heavier than the plan's own; else 0. */
export const heavierAt = (step: DevelopmentStep, point: DevelopmentTestPoint, ownGrains: number): number =>
  Math.max(0, ...weightsAt(step, point, ownGrains).filter((grains) => grains > ownGrains));

const comparesBullets = ({ variable, name, customVariable }: DevelopmentStep): boolean =>
  variable === 'custom' && /bullet|projectile/i.test(`${name} ${customVariable}`);

/** Whether the rounds of a point may hold another bullet than the plan's own. */
export const mayBeOtherBullet = (
  step: DevelopmentStep,
  point: DevelopmentTestPoint,
  ownGrains: number,
): boolean =>
  comparesBullets(step) || weightsAt(step, point, ownGrains).some((grains) => grains !== ownGrains);

/** Whether it may be a heavier one: it says so, or is a bullet whose name doesn't tell its weight. */
export const mayBeHeavier = (
  step: DevelopmentStep,
  point: DevelopmentTestPoint,
  ownGrains: number,
): boolean =>
  heavierAt(step, point, ownGrains) > 0 ||
  (comparesBullets(step) && ownWords([point]).length > 0 && weightsAt(step, point, ownGrains).length === 0);

/** Shorter names stand in other words, too. */
const FEWEST_LETTERS = 4;

/** Whether the owner's words at a point name this bullet. */
export function namesBullet(point: DevelopmentTestPoint, bullet: string): boolean {
  const name = bareName(bullet);
  return name.length >= FEWEST_LETTERS && ownWords([point]).some((words) => bareName(words).includes(name));
}
