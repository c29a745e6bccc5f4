/*
 * Three buttons that hand a batch to the book by its id, as a report, a workbook or a shared
 * report. They are disabled together while the editor has unsaved edits or the batch is locked. It
 * must be drawn inside a BatchForm, because the hooks for the edited batch throw without one.
 */
import { View } from 'react-native';
import { useStore } from 'zustand';
import { useSubject } from '../../core/core-context';
import { Button, buttonStyles } from '../../ui/Button';
import { createReloading } from '../reloading';
import { useEditedBatch, useIsLocked } from './BatchForm';

interface BatchExportsProps {
  labels: Readonly<Record<'pdf' | 'workbook' | 'share', string>>;
}

/** How a batch leaves the app: as it is stored, so nothing may be unsaved. */
export function BatchExports({ labels }: BatchExportsProps) {
  const { editor } = useEditedBatch();
  const book = useSubject(createReloading);
  const isDirty = useStore(editor, ({ save }) => save.dirty);
  // The hook has to stand on the left: behind isDirty it would be skipped whenever that is true,
  // and React needs the same hooks in each render.
  const disabled = useIsLocked() || isDirty;
  const { id } = editor.getState().batch;
  // The first and last buttons call the same export, and only the flag differs: true for the share
  // button.
  return (
    <View style={buttonStyles.buttonRow}>
      <Button
        disabled={disabled}
        label={labels.pdf}
        onPress={() => void book.exportBatchReport(id, false)}
        style={buttonStyles.buttonGrow}
      />
      <Button
        disabled={disabled}
        label={labels.workbook}
        onPress={() => void book.exportBatchSpreadsheet(id)}
        style={buttonStyles.buttonGrow}
        variant="secondary"
      />
      <Button
        disabled={disabled}
        label={labels.share}
        onPress={() => void book.exportBatchReport(id, true)}
        style={buttonStyles.buttonGrow}
        variant="secondary"
      />
    </View>
  );
}
