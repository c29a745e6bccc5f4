import { isOnePart, type PartNames } from '../../../records/parts/part-names';
import type { LoadProfile } from '../../../records/record-types';
import {
  asPutRight,
  type Driven,
  drivenOf,
  isOtherCharge,
  otherRoundText,
  type Remade,
} from '../../../records/rounds/former-recipes';
import { textOf } from '../../../shared/stored-values';
import type { ShotResult } from '../../ledger/shot-results';
import { isSameValue } from '../../profiles/calibrated-values';

const PARTS = [
  'bullet',
  'bulletWeightGrains',
  'powder',
  'primer',
] as const satisfies readonly (keyof LoadProfile)[];

/** What tells a load's ammunition from what it was before a change of the load. */
export type Round = Driven & Pick<LoadProfile, 'wrongRecipes'>;

/** With what was known by then to be recorded wrongly: its load may really have that by now. */
export const roundOf = (load: Round): Round => ({
  ...drivenOf(load),
  ...(load.wrongRecipes && { wrongRecipes: load.wrongRecipes }),
});

/** Whether a load is still the ammunition that it was then. A corrected tenth of a grain mustn't take along what was shot. */
export function isSameRound(before: Partial<Round>, load: Remade): boolean {
  const then = asPutRight(before, load);
  return !isOtherCharge(then, load) && hasSameParts(then, load);
}

/** Whether two shots were fired with the same ammunition of one load. The later one knows what was corrected in between. */
export function isSameLoad(...shots: [ShotResult['shot'], ShotResult['shot']]): boolean {
  const [one, other] = shots.map(({ snapshot }) => snapshot.load) as [LoadProfile, LoadProfile];
  return one.id === other.id && (isSameRound(one, other) || isSameRound(other, one));
}

const hasSameParts = (then: Partial<Round>, load: Round & PartNames): boolean =>
  !PARTS.some(
    (member) =>
      isReplaced(then[member], load[member]) && !isOnePart(load, textOf(then[member]), textOf(load[member])),
  );

/** How much more powder a shot had than its load has by now; 0 where nobody has said so of both. */
export function percentMorePowder(before: Partial<Round>, load: Remade): number {
  const { powderChargeGrains: then } = asPutRight(before, load);
  const { powderChargeGrains: now } = load;
  return then && now ? 100 * (then / now - 1) : 0;
}

/** With so much more or less powder, a load is quite another one. */
const OTHER_LOAD_PERCENT = 4;

/** How much of what a round did its load still does by now, from 0 to 1: with another charge, less and less. */
export function heldOf(before: Partial<Round>, load: Remade): number {
  if (isSameRound(before, load)) return 1;
  const then = asPutRight(before, load);
  // Of rounds that differ among each other, nobody knows which of them hit there.
  if (then.upToGrains || !hasSameParts(then, load)) return 0;
  const beyond = (Math.abs(percentMorePowder(then, load)) - 1) / (OTHER_LOAD_PERCENT - 1);
  return Math.max(0, 1 - Math.max(0, beyond));
}

/** What was only filled in later is the same ammunition. */
const isReplaced = (then: unknown, now: unknown): boolean => !!then && !!now && !isSameValue(then, now);

/** What a shot was loaded with, where that is something else by now: whoever reads its clicks has to know. */
export interface RoundThen {
  formerRound?: string;
}

export function withRoundThen<Result extends ShotResult>(
  result: Result,
  load: LoadProfile | undefined,
): Result & RoundThen {
  const formerRound = load && otherRoundText(result.shot.snapshot.load, load);
  return { ...result, ...(formerRound && { formerRound }) };
}
