import { roundTo } from '../../shared/numbers';
import { membersOf, textOf } from '../../shared/stored-values';
import type { Doubt } from '../../ui/form/fields';
import { type Lengths, MM_PER, mmOf, ownJumpMm, type RoundLength, seatedMm } from './round-lengths';

// Which lengths of rounds raise the pressure, or look like a slip.

/** 20 thousandths: competition shooters press their bullets so far into the rifling on purpose. Farther in, the pressure rises dangerously. */
const DEEPEST_JAM_MM = 0.51;

/** Within what a caliper tells. Whoever sets a COAL sees no jump there, and means none below zero. */
const UNSEEN_JAM_MM = 0.05;

/** Few chambers let a bullet fly farther before the rifling. More is mostly a whole round's length, or thousandths taken for mm. */
const FARTHEST_JUMP_MM = 10;

/** How much longer or shorter rounds are than they may be unasked, in millimetres; 0 where they aren't, or nobody knows. */
export interface Excess {
  beyondMagazine: number;
  intoRifling: number;
  /** Not what is too much of it, but all of the jump. */
  farJump: number;
  /** In thousandths of an inch. */
  fineJump: number;
  /** How much farther out their bullets sit than any others of their test, or deeper, below zero. */
  besideOthers?: number;
}

/**
 * By how little jumps differ from one another, or from none, where that is less than a thousandth of an inch: nobody seats bullets so
 * finely, and millimetres were meant.
 */
export function fineJumpOf(jumps: readonly unknown[]): number {
  const inThou = jumps.filter((jump) => textOf(membersOf(jump).unit).trim().toLowerCase() === 'thou');
  const thou = [0, ...inThou.map((jump) => mmOf(jump) / MM_PER.thou!)].sort((a, b) => a - b);
  const steps = thou.slice(1).map((each, i) => roundTo(each - thou[i]!, 2));
  return steps.filter((step) => step > 0 && step < 1).sort((a, b) => a - b)[0] ?? 0;
}

/** Of the recipe's own round, or of one whose bullet was seated to another length. */
export function excessOf(recipe: Lengths, set?: RoundLength, length?: unknown): Excess {
  const { coal, jump } = set
    ? seatedMm(recipe, set, length)
    : { coal: mmOf(recipe.coal), jump: ownJumpMm(recipe) };
  const above = (mm: number, least: number) => (roundTo(mm, 2) > least ? roundTo(mm, 2) : 0);
  return {
    beyondMagazine: above(coal - mmOf(recipe.magazineMaxCoal), 0),
    intoRifling: above(-jump, set === 'coal' ? UNSEEN_JAM_MM : DEEPEST_JAM_MM),
    farJump: above(jump, FARTHEST_JUMP_MM),
    fineJump: fineJumpOf([set ? length : recipe.jump]),
  };
}

/** "1 mm longer than the magazine" */
export const beyondMagazineText = ({ beyondMagazine: mm }: Excess): string =>
  mm ? `${mm} mm longer than the magazine` : '';

/** "2 mm into the rifling" */
export const intoRiflingText = ({ intoRifling: mm }: Excess): string =>
  mm ? `${mm} mm into the rifling` : '';

/** "5 mm deeper than the others of this test" */
export const besideOthersText = ({ besideOthers: mm = 0 }: Excess): string =>
  mm ? `${Math.abs(mm)} mm ${mm > 0 ? 'farther out' : 'deeper'} than the others of this test` : '';

/** What of it is a slip, or meant by few. */
export function excessDoubt(excess: Excess): Doubt | undefined {
  const [magazine, rifling] = [beyondMagazineText(excess), intoRiflingText(excess)];
  const told = [
    rifling && `These bullets are pressed ${rifling}, which raises the pressure dangerously. Is it right?`,
    excess.besideOthers &&
      `These bullets are seated ${besideOthersText(excess)}. ${riskOfDepth(excess.besideOthers)} Is it right?`,
    magazine && `These rounds are ${magazine}. Are they loaded singly?`,
    excess.farJump &&
      `These bullets would jump ${excess.farJump} mm to the rifling, and most jump less than 3. Is the length that of the round, or in thousandths of an inch?`,
    excess.fineJump &&
      `Nobody seats bullets by ${excess.fineJump} thou: that is less than a thousandth of an inch. Is the jump in mm?`,
  ].filter(Boolean);
  return told.length > 0 ? { message: told.join(' ') } : undefined;
}

/** Rounds of one load differ by tenths, and the steps of a test by 40 thousandths of an inch at most. */
const FAR_MM = 1.1;

const isNear = (mm: number, other: number | undefined): boolean =>
  Math.abs(mm - (other ?? Number.NaN)) <= FAR_MM;

/** Those that were made more than once, where there are any: what only one batch has may have been mistyped. */
export function repeatedLengths(made: readonly number[]): readonly number[] {
  const sorted = made.filter(Number.isFinite).sort((one, other) => one - other);
  const repeated = sorted.filter((mm, i) => isNear(mm, sorted[i - 1]) || isNear(mm, sorted[i + 1]));
  return repeated.length > 0 ? repeated : sorted;
}

/** By how much a length is more than the nearest usual one, or less; 0 where it is like that, or nobody knows any. */
export function farFromUsual(mm: number, usual: readonly number[]): number {
  const [more = 0] = usual
    .filter(Number.isFinite)
    .map((each) => roundTo(mm - each, 2))
    .sort((one, other) => Math.abs(one) - Math.abs(other));
  return Math.abs(more) > FAR_MM ? more : 0;
}

/** Both ends are dangerous. `more`: by how much the bullet sits farther out than usual, or deeper. */
const riskOfDepth = (more: number): string =>
  more > 0
    ? 'Pressed into the rifling, a bullet raises the pressure dangerously.'
    : 'Too deep in its case, a bullet leaves the powder less room, which raises the pressure dangerously.';

/** The same of a test's bullets, beside those of its `others` and the recipe's own. */
export function farFromOthers(
  recipe: Lengths,
  set: RoundLength,
  length: unknown,
  others: readonly unknown[],
): number {
  const known = [recipe[set], ...others].map(mmOf).filter(Number.isFinite);
  // Of two, nobody knows which one slipped.
  const more = known.length > 1 ? farFromUsual(mmOf(length), known) : 0;
  const out = set === 'jump' ? -more : more;
  // Where the rifling begins, that tells what is too far out.
  return out > 0 && Number.isFinite(seatedMm(recipe, set, length).jump) ? 0 : out;
}

/** Why a COAL or CBTO looks like a slip beside the usual ones. `others` says which rounds have those. */
export function unusualLengthDoubt(mm: number, usual: readonly number[], others: string): Doubt | undefined {
  const more = farFromUsual(mm, usual);
  return more
    ? {
        message: `${mm} mm is ${Math.abs(more)} mm ${more > 0 ? 'longer' : 'shorter'} than ${others}, ${roundTo(mm - more, 2)} mm. ${riskOfDepth(more)} Is it right?`,
      }
    : undefined;
}

/** Why a COAL or CBTO looks like a slip that presses the bullet into the rifling, where its load's own don't reach so far. */
export function jammedDoubt(mm: number, touching: number, jammed: number): Doubt | undefined {
  const intoRifling = roundTo(mm - touching, 2);
  return intoRifling > jammed + UNSEEN_JAM_MM
    ? excessDoubt({ beyondMagazine: 0, intoRifling, farJump: 0, fineJump: 0 })
    : undefined;
}
