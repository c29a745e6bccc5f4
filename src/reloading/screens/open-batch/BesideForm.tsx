/*
 * Shows a line with what is recorded of the batch besides the form, or nothing if there is nothing
 * to tell. The batch comes live from the editor and its stored row from the document.
 */
import { Text } from 'react-native';
import { useStore } from 'zustand';
import { useDocument } from '../../../core/core-context';
import { textStyles } from '../../../ui/styles/text';
import { findBatchRow } from '../../batch/stored-batches';
import { toldBesideForm } from '../../batch/whole-batch';
import type { BatchEditor } from '../../editor/batch-editor';

/** Whoever reads the form must not take it for all that is recorded. */
export function BesideForm({ editor }: { editor: BatchEditor }) {
  const batch = useStore(editor, (state) => state.batch);
  const told = useDocument((document) => {
    const row = findBatchRow(document, batch.id);
    // A batch without a stored row gives the empty text, and so no line.
    return row ? toldBesideForm(row, batch).join(', ') : '';
  });
  if (told === '') return null;
  return (
    <Text style={[textStyles.cardBody, { marginBottom: 8 }]}>
      {`Of the whole batch: ${told}. To change this, press EDIT at the batch in MY WORKSPACE.`}
    </Text>
  );
}
