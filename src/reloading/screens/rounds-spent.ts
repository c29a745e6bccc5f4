/*
 * Makes the two opposite buttons that mark batches as having no rounds left and take the mark
 * back. The first asks one question about the whole list. Its answer marks all the ids at once or,
 * where several batches were named, leads to a dialog for each of them.
 */
import { ask } from '../../core/asking';
import type { Core } from '../../core/core';
import { listed } from '../../shared/words';
import { withRoundsSpent } from '../batch/spent-rounds';
import { findBatchRow } from '../batch/stored-batches';
import { batchCardTexts, batchName } from '../book/card-texts';

type Around = Pick<Core, 'documents' | 'platform'>;

/** The button by which the owner of such boxes says that nobody can fire them any more. */
export function roundsSpent({ documents, platform: { dialogs } }: Around, batchIds: readonly string[]) {
  const endWarning = (ids: readonly string[]) => documents.update((current) => withRoundsSpent(current, ids));

  /** Of some that were fired years ago and others that are full, no answer is true of all. */
  function askOfEach([id, ...others]: readonly string[]): void {
    if (id === undefined) return;
    // The document is read anew for each question, because the answer before may have changed it.
    // A batch that is no longer found is passed over.
    const document = documents.latest();
    const row = findBatchRow(document, id);
    const goOn = () => askOfEach(others);
    if (!row) {
      goOn();
      return;
    }
    // The chain goes on only through `goOn`. STOP has no handler, so it ends the questions there,
    // and the answers already given stay.
    dialogs.show({
      title: `Are rounds of “${batchName(row, document)}” left?`,
      message: batchCardTexts(row).lines.join('\n'),
      dismissable: true,
      buttons: [
        { label: 'SOME ARE LEFT', onPress: goOn },
        { label: 'STOP', look: 'cancel' },
        {
          label: 'NONE ARE LEFT',
          onPress() {
            // This is written before the next question is shown, so a later STOP loses nothing.
            endWarning([id]);
            goOn();
          },
        },
      ],
    });
  }

  return {
    label: 'NO ROUNDS LEFT',
    onPress() {
      const document = documents.latest();
      // A batch that isn't found gives no name. The number of names, not of ids, decides about ONE
      // BY ONE: two ids of which one is found leave it out.
      const names = batchIds.flatMap((id) => {
        const row = findBatchRow(document, id);
        return row ? `“${batchName(row, document)}”` : [];
      });
      const question = {
        title: 'Are all of these rounds fired or taken apart?',
        message: `You aren’t warned of ${listed(names)} any more where you fire. The record still says what was in there.`,
        confirm: 'NONE ARE LEFT',
        cancel: 'SOME ARE LEFT',
        isCancelFirst: true,
        another: names.length > 1 ? { label: 'ONE BY ONE', onPress: () => askOfEach(batchIds) } : undefined,
      };
      ask(dialogs, question, () => endWarning(batchIds));
    },
  };
}

/** The same taken back. */
export const roundsLeft = ({ documents }: Pick<Core, 'documents'>, batchIds: readonly string[]) => ({
  label: 'SOME ARE LEFT',
  onPress: () => documents.update((current) => withRoundsSpent(current, batchIds, { areSpent: false })),
});
