import { answersInto, type HeldFields } from '../../records/charges/held-instead';
import { heldLabel } from '../../records/charges/held-rounds';
import { weighed } from '../../shared/units';
import { counted } from '../../shared/words';
import type { Doubt } from '../../ui/form/fields';

/**
 * No box has more rounds than were loaded into it: the others lay in another one, or were loaded since. `grains`: what those hold that were
 * recorded.
 */
export function addedRoundsDoubt(
  rounds: number | null,
  recorded: number | null,
  grains: number,
  { ofSome, unknown }: HeldFields,
): Doubt | undefined {
  if (!rounds || !recorded || rounds <= recorded || grains <= 0) return undefined;
  const added = rounds - recorded;
  return {
    message: `This batch had ${counted(recorded, 'round')} with ${weighed(grains)}. What ${added === 1 ? 'does the added one' : `do the ${added} added ones`} hold?`,
    kept: heldLabel(weighed(grains), 'ALL HOLD'),
    answers: answersInto({ ofSome, unknown }),
  };
}
