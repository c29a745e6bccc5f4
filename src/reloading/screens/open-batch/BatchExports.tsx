import { useSubject } from '../../../core/core-context';
import { OutputButtons } from '../../../ui/OutputButtons';
import { createReloading } from '../../reloading';
import { useEditedBatch, useIsLocked, useIsUnsaved } from './BatchForm';

interface BatchExportsProps {
  labels: Readonly<Record<'pdf' | 'workbook' | 'share', string>>;
}

/** How a batch leaves the app: as it is stored, so nothing may be unsaved. */
export function BatchExports({ labels }: BatchExportsProps) {
  const { editor } = useEditedBatch();
  const { exportBatchReport, exportBatchSpreadsheet } = useSubject(createReloading);
  const isUnsaved = useIsUnsaved();
  const { id } = editor.getState().batch;
  return (
    <OutputButtons
      buttons={[
        { label: labels.pdf, isPrimary: true, send: () => exportBatchReport(id, false) },
        { label: labels.workbook, send: () => exportBatchSpreadsheet(id) },
        { label: labels.share, send: () => exportBatchReport(id, true) },
      ]}
      disabled={useIsLocked() || isUnsaved}
      onPress={({ send }) => void send()}
    />
  );
}
