import { roundTo } from '../../shared/numbers';
import { membersOf, numberOr, textOf } from '../../shared/stored-values';
import { MM_PER_INCH } from '../../shared/units';

// COAL, CBTO and jump are one thing measured in three ways: whoever seats a bullet deeper changes them all. Where a test did that, only
// the one that was set is known; the others are worked out, or told by nobody.

export const ROUND_LENGTHS = ['coal', 'cbto', 'jump'] as const;
export type RoundLength = (typeof ROUND_LENGTHS)[number];

/** Each a stored quantity, as it was entered. */
export type Lengths = { readonly [Name in RoundLength | 'landsContactCbto' | 'magazineMaxCoal']?: unknown };

export const MM_PER: Readonly<Record<string, number>> = { mm: 1, in: MM_PER_INCH, thou: MM_PER_INCH / 1000 };

/** What isn't known is no number, and neither is anything that is worked out of it. */
export function mmOf(length: unknown): number {
  const { canonicalDecimal, unit } = membersOf(length);
  return numberOr(canonicalDecimal, Number.NaN) * (MM_PER[textOf(unit).trim().toLowerCase()] ?? Number.NaN);
}

/** COAL and CBTO of the recipe's own round, as far as they are known. */
export const recipeMm = ({ coal, cbto }: Lengths) => ({ coalMm: mmOf(coal), cbtoMm: mmOf(cbto) });

const firstKnown = (...sizes: number[]): number => sizes.find(Number.isFinite) ?? Number.NaN;

/** The jump of the recipe's own round in thousandths, where its CBTO and the lands contact say it. */
export const jumpToLands = ({ cbto, landsContactCbto }: Lengths): number =>
  roundTo((mmOf(landsContactCbto) - mmOf(cbto)) / MM_PER.thou!, 0);

/** All that the recipe's round says of another one, whose bullet was seated to the given length. */
export function seatedMm(recipe: Lengths, set: RoundLength, length: unknown): Record<RoundLength, number> {
  const [coal, cbto, jump] = [mmOf(recipe.coal), mmOf(recipe.cbto), mmOf(recipe.jump)];
  const lands = firstKnown(mmOf(recipe.landsContactCbto), cbto + jump);
  const beyondOgive = coal - firstKnown(cbto, lands - jump);
  const mm = mmOf(length);
  const seated = { coal: mm - beyondOgive, cbto: mm, jump: lands - mm }[set];
  return { coal: seated + beyondOgive, cbto: seated, jump: lands - seated, [set]: mm };
}

/** How far the bullet of the recipe's own round is from the rifling, in millimetres; NaN where nobody knows. */
export const ownJumpMm = ({ landsContactCbto, cbto, jump }: Lengths): number =>
  roundTo(firstKnown(mmOf(landsContactCbto) - mmOf(cbto), mmOf(jump)), 3);

const workedOut = (name: RoundLength, mm: number): string => {
  const size = name === 'jump' ? `${roundTo(mm / MM_PER.thou!, 0)} thou` : `${roundTo(mm, 2)} mm`;
  return Number.isFinite(mm) ? `${size} (worked out)` : '';
};

const isSameLength = (a: unknown, b: unknown): boolean => Math.abs(mmOf(a) - mmOf(b)) < 1e-6;

/** The one that was tested in place of the recipe's. Earlier releases kept the recipe's lengths beside it. */
function setLength(round: Lengths, recipe: Lengths): RoundLength | undefined {
  const kept = ROUND_LENGTHS.filter((name) => membersOf(round[name]).enteredText);
  return kept.length === 1 ? kept[0] : kept.find((name) => !isSameLength(round[name], recipe[name]));
}

/**
 * What may be told of a round: "40 thou", "55.09 mm (worked out)", and nothing where it can't be known. In the next barrel, it jumps another
 * way.
 */
export function toldLengths(
  round: Lengths,
  recipe: Lengths,
  isOfFormerBarrel = false,
): Record<RoundLength, string> {
  const set = setLength(round, recipe);
  const seated = set && seatedMm(recipe, set, round[set]);
  const told = (name: RoundLength): string => {
    const { enteredText, unit } = membersOf(round[name]);
    if (seated && name !== set) return workedOut(name, seated[name]);
    return [textOf(enteredText).replace(',', '.'), textOf(unit)].filter(Boolean).join(' ');
  };
  const jump = told('jump');
  return {
    coal: told('coal'),
    cbto: told('cbto'),
    jump: jump && isOfFormerBarrel ? `${jump}, in the former barrel` : jump,
  };
}

/** How long the rounds of a load usually are, in millimetres; what isn't a number, nobody knows. */
export interface UsualLengths extends Record<'coal' | 'cbto', readonly number[]> {
  /** What these rounds are: "those that its load was tested with". */
  rounds: string;
}

/** At which COAL and CBTO a load's bullet touches the rifling, in millimetres; not a number where nobody knows. */
export interface TouchingLengths extends Record<'coal' | 'cbto', number> {
  /** Its load was tested with bullets that are so far in. */
  jammed: number;
}

/** In millimetres, how long the rounds were that were tested, and how far from the rifling; not a number where nobody knows. */
export function testedMm(round: Lengths, recipe: Lengths): Record<RoundLength, number> {
  const set = setLength(round, recipe);
  return set
    ? seatedMm(recipe, set, round[set])
    : { coal: mmOf(round.coal), cbto: mmOf(round.cbto), jump: ownJumpMm(recipe) };
}

/** The CBTO at which a bullet touches the rifling, as a plan's recipe says it. */
export const touchingCbtoMm = (recipe: Lengths): number => seatedMm(recipe, 'jump', NO_JUMP).cbto;
const NO_JUMP = { canonicalDecimal: '0', unit: 'mm' };
