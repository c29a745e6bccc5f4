import { isOnePart } from '../../records/part-names';
import type { LoadProfile } from '../../records/record-types';
import { textOf } from '../../shared/stored-values';
import { isSameValue } from '../profiles/calibrated-values';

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
export const isSameRound = (
  then: Partial<Round>,
  load: Round & Pick<Partial<LoadProfile>, 'partNames'>,
): boolean =>
  !RECIPE.some(
    (member) =>
      isReplaced(then[member], load[member]) && !isOnePart(load, textOf(then[member]), textOf(load[member])),
  );

/** What was only filled in later is the same ammunition. */
const isReplaced = (then: unknown, now: unknown): boolean => !!then && !!now && !isSameValue(then, now);
