import type { LoadProfile } from '../../records/record-types';
import type { UsedSolutionShotEvent } from '../ledger/ledger-types';
import { isSameValue } from '../profiles/calibrated-values';

const RECIPE = ['bullet', 'bulletWeightGrains', 'powder', 'powderChargeGrains', 'primer'] as const;

/** Whether the load is still the ammunition that was shot. */
export const isSameRound = ({ snapshot }: UsedSolutionShotEvent, load: LoadProfile): boolean =>
  snapshot.load.id === load.id && !RECIPE.some((member) => isReplaced(snapshot.load[member], load[member]));

/** What was only filled in later is the same ammunition. */
const isReplaced = (shot: unknown, now: unknown): boolean => !!shot && !!now && !isSameValue(shot, now);
