import { ask } from '../../core/asking';
import type { Core } from '../../core/core';
import { listed } from '../../shared/words';
import { withRoundsSpent } from '../batch/spent-rounds';
import { findBatchRow } from '../batch/stored-batches';
import { batchName } from '../book/card-texts';

type Around = Pick<Core, 'documents' | 'platform'>;

/** The button by which the owner of such boxes says that nobody can fire them any more. */
export const roundsSpent = ({ documents, platform }: Around, batchIds: readonly string[]) => ({
  label: 'NO ROUNDS LEFT',
  onPress() {
    const document = documents.latest();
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
    };
    ask(platform.dialogs, question, () => documents.update((current) => withRoundsSpent(current, batchIds)));
  },
});

/** The same taken back. */
export const roundsLeft = ({ documents }: Pick<Core, 'documents'>, batchIds: readonly string[]) => ({
  label: 'SOME ARE LEFT',
  onPress: () => documents.update((current) => withRoundsSpent(current, batchIds, { areSpent: false })),
});
