import { isOnePart, type PartNames } from '../../../records/parts/part-names';
import type { LoadProfile } from '../../../records/record-types';
import { type Driven, drivenOf, isOtherCharge } from '../../../records/rounds/former-recipes';
import { textOf } from '../../../shared/stored-values';
import { isSameValue } from '../../profiles/calibrated-values';

const PARTS = [
  'bullet',
  'bulletWeightGrains',
  'powder',
  'primer',
] as const satisfies readonly (keyof LoadProfile)[];

/** What tells a load's ammunition from what it was before a change of the load. */
export type Round = Driven;
export const roundOf = drivenOf;

/** Whether a load is still the ammunition that it was then. A corrected tenth of a grain mustn't take along what was shot. */
export const isSameRound = (then: Partial<Round>, load: Round & PartNames): boolean =>
  !isOtherCharge(then, load) &&
  !PARTS.some(
    (member) =>
      isReplaced(then[member], load[member]) && !isOnePart(load, textOf(then[member]), textOf(load[member])),
  );

/** What was only filled in later is the same ammunition. */
const isReplaced = (then: unknown, now: unknown): boolean => !!then && !!now && !isSameValue(then, now);
