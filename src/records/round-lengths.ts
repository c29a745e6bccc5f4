import { roundTo } from '../shared/numbers';
import { membersOf, numberOr, textOf } from '../shared/stored-values';
import { MM_PER_INCH } from '../shared/units';

// COAL, CBTO and jump are one thing measured in three ways: whoever seats a bullet deeper changes them all. Where a test did that, only
// the one that was set is known; the others are worked out, or told by nobody.

export const ROUND_LENGTHS = ['coal', 'cbto', 'jump'] as const;
export type RoundLength = (typeof ROUND_LENGTHS)[number];

/** Each a stored quantity, as it was entered. */
export type Lengths = { readonly [Name in RoundLength | 'landsContactCbto']?: unknown };

const MM_PER: Readonly<Record<string, number>> = { mm: 1, in: MM_PER_INCH, thou: MM_PER_INCH / 1000 };

/** What isn't known is no number, and neither is anything that is worked out of it. */
function mmOf(length: unknown): number {
  const { canonicalDecimal, unit } = membersOf(length);
  return numberOr(canonicalDecimal, Number.NaN) * (MM_PER[textOf(unit).trim().toLowerCase()] ?? Number.NaN);
}

const firstKnown = (...sizes: number[]): number => sizes.find(Number.isFinite) ?? Number.NaN;

/** The jump of the recipe's own round in thousandths, where its CBTO and the lands contact say it. */
export const jumpToLands = ({ cbto, landsContactCbto }: Lengths): number =>
  roundTo((mmOf(landsContactCbto) - mmOf(cbto)) / MM_PER.thou!, 0);

/** All that the recipe's round says of another one, whose bullet was seated to the given length. */
function seatedMm(recipe: Lengths, set: RoundLength, length: unknown): Record<RoundLength, number> {
  const [coal, cbto, jump] = [mmOf(recipe.coal), mmOf(recipe.cbto), mmOf(recipe.jump)];
  const lands = firstKnown(mmOf(recipe.landsContactCbto), cbto + jump);
  const beyondOgive = coal - firstKnown(cbto, lands - jump);
  const mm = mmOf(length);
  const seated = { coal: mm - beyondOgive, cbto: mm, jump: lands - mm }[set];
  return { coal: seated + beyondOgive, cbto: seated, jump: lands - seated };
}

const workedOut = (name: RoundLength, mm: number): string => {
  const size = name === 'jump' ? `${roundTo(mm / MM_PER.thou!, 0)} thou` : `${roundTo(mm, 2)} mm`;
  return Number.isFinite(mm) ? `${size} (worked out)` : '';
};

const isSameLength = (a: unknown, b: unknown): boolean => Math.abs(mmOf(a) - mmOf(b)) < 1e-6;

/**
 * What may be told of a round: "40 thou", "55.09 mm (worked out)", and nothing where it can't be known. Earlier releases kept
 * the recipe's lengths beside the one that was tested in their place.
 */
export function toldLengths(round: Lengths, recipe: Lengths): Record<RoundLength, string> {
  const kept = ROUND_LENGTHS.filter((name) => membersOf(round[name]).enteredText);
  const set = kept.length === 1 ? kept[0] : kept.find((name) => !isSameLength(round[name], recipe[name]));
  const seated = set && seatedMm(recipe, set, round[set]);
  const told = (name: RoundLength): string => {
    const { enteredText, unit } = membersOf(round[name]);
    if (seated && name !== set) return workedOut(name, seated[name]);
    return [enteredText, unit].map(textOf).filter(Boolean).join(' ');
  };
  return { coal: told('coal'), cbto: told('cbto'), jump: told('jump') };
}
