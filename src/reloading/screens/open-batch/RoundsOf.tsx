import { Text } from 'react-native';
import { useStore } from 'zustand';
import { useDocument } from '../../../core/core-context';
import { textStyles } from '../../../ui/styles/text';
import { partsText } from '../../batch/seen-recipe';
import { findBatchRow } from '../../batch/stored-batches';
import { toldBesideForm } from '../../batch/whole-batch';
import type { BatchEditor } from '../../editor/batch-editor';

/** What else is recorded of the rounds: a charge is true only beside what it was loaded with, and the form isn't all that there is. */
export function RoundsOf({ editor }: { editor: BatchEditor }) {
  const { batch, held } = useStore(editor);
  const told = useDocument((document) => {
    const row = findBatchRow(document, batch.id);
    const rounds = held?.recipe ?? row;
    const parts = rounds ? partsText(rounds) : '';
    const beside = row ? toldBesideForm(row, batch).join(', ') : '';
    const lines = [
      parts && `Loaded with ${parts}.`,
      beside && `Of the whole batch: ${beside}.`,
      ((parts && !held) || beside) && 'To change this, press EDIT at the batch in MY WORKSPACE.',
    ];
    return lines.filter(Boolean).join(' ');
  });
  return told ? <Text style={[textStyles.cardBody, { marginBottom: 8 }]}>{told}</Text> : null;
}
