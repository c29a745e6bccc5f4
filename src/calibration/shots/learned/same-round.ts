import { isOnePart, type PartNames } from '../../../records/parts/part-names';
import type { LoadProfile } from '../../../records/record-types';
import { textOf } from '../../../shared/stored-values';
import { isSameValue } from '../../profiles/calibrated-values';

const RECIPE = [
  'bullet',
  'bulletWeightGrains',
  'powder',
  'powderChargeGrains',
  'primer',
] as const satisfies readonly (keyof LoadProfile)[];

/** What tells a load's ammunition from what it was before a change of the load. */
export type Round = Pick<LoadProfile, (typeof RECIPE)[number]>;

export const roundOf = (load: Round): Round =>
  Object.fromEntries(RECIPE.map((member) => [member, load[member]])) as unknown as Round;

/** Whether a load is still the ammunition that it was then. */
export const isSameRound = (then: Partial<Round>, load: Round & PartNames): boolean =>
  !RECIPE.some(
    (member) =>
      isReplaced(then[member], load[member]) &&
      !isOnePart(load, textOf(then[member]), textOf(load[member])) &&
      !(member === 'powderChargeGrains' && isHardlyMore(then[member], load[member])),
  );

/** So little no group can tell: a corrected tenth of a grain mustn't take along what was shot. */
const SAME_SHARE = 0.01;

const isHardlyMore = (then: unknown, now: number): boolean =>
  typeof then === 'number' && Math.abs(then - now) <= SAME_SHARE * now;

/** What was only filled in later is the same ammunition. */
const isReplaced = (then: unknown, now: unknown): boolean => !!then && !!now && !isSameValue(then, now);
