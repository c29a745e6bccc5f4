/*
 * Carries what was typed in a quick form over to another load. The typed texts are split into
 * charge, powder and the rest, wrapped as a stored batch for settleMove, and put together again in
 * its callback. Nothing reaches goOn except through that callback.
 */
import type { LoadProfile } from '../../records/record-types';
import { readNumber } from '../../shared/numbers';
import { storedBatchFromRecord } from '../batch/batch-row';
import { recipeOf } from '../batch/seen-recipe';
import { settleMove } from '../editor/move-to-load';
import { QUICK_BATCH_TEMPLATE } from '../worksheet/own-templates';
import type { BegunQuickForm } from './kept-quick-forms';
import { newWorksheetBatch } from './new-batch';
import { saidOfRounds } from './quick-batch';

/** Hands over what a form that was begun under the wrong load says for this one, as the sheet of a batch would. */
export function settleQuickMove(
  load: LoadProfile,
  { loadId, typed, held }: BegunQuickForm,
  ports: Parameters<typeof settleMove>[2],
  goOn: (form: Pick<BegunQuickForm, 'typed' | 'held' | 'moved'>) => void,
): void {
  const { charge = '', powder, ...others } = saidOfRounds(typed, held?.recipe);
  // The number serves only the batch that is handed to settleMove; the form goes on with the text
  // as it was typed.
  const grains = { powderChargeGrains: readNumber(charge) ?? null };
  const batch = newWorksheetBatch({ id: loadId }, grains, QUICK_BATCH_TEMPLATE);
  const rounds = {
    row: undefined,
    typed: storedBatchFromRecord(batch),
    begunWith: { ...held?.recipe, powder },
  };
  // A powder of the rounds' own is taken out of the parts and goes on as typed text, so the held
  // recipe keeps the new load's powder.
  settleMove(load, rounds, ports, ({ powder: own, ...parts }) => {
    const now = recipeOf(load);
    const moved = { charge, ...(own && { powder: own }) };
    goOn({
      typed: { ...others, ...moved },
      held: { recipe: { ...now, ...parts }, compared: now },
      moved,
    });
  });
}
