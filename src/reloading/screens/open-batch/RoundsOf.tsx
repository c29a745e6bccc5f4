import { Text } from 'react-native';
import { useStore } from 'zustand';
import { useDocument } from '../../../core/core-context';
import { textStyles } from '../../../ui/styles/text';
import { partsText } from '../../batch/seen-recipe';
import { findBatchRow } from '../../batch/stored-batches';
import type { BatchEditor } from '../../editor/batch-editor';

/** A charge is true only beside what it was loaded with, and the load may say something else by now. */
export function RoundsOf({ editor }: { editor: BatchEditor }) {
  const held = useStore(editor, (state) => state.held);
  const told = useDocument((document) => {
    const rounds = held?.recipe ?? findBatchRow(document, editor.getState().batch.id);
    return rounds ? partsText(rounds) : '';
  });
  if (told === '') return null;
  return <Text style={[textStyles.cardBody, { marginBottom: 8 }]}>Loaded with {told}.</Text>;
}
