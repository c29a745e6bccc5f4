/*
 * Offers the open batch as a PDF, a spreadsheet or a shared report, and its saved PDF where one
 * exists. The actions get only the batch's id, not what the form shows, so all buttons are
 * disabled while the batch is locked, has unsaved changes or was never saved. It must stand inside
 * a batch form, whose context supplies the editor.
 */
import { useDocument, useSubject } from '../../../core/core-context';
import { OutputButtons } from '../../../ui/OutputButtons';
import { savedReportOf } from '../../batch/artifact';
import { findRecordBatch } from '../../batch/stored-batches';
import { createReloading } from '../../reloading';
import { useEditedBatch, useIsLocked, useIsUnsaved } from './BatchForm';

interface BatchExportsProps {
  labels: Readonly<Record<'pdf' | 'workbook' | 'share', string>>;
}

/** How a batch leaves the app: as it is stored, so nothing may be unsaved. */
export function BatchExports({ labels }: BatchExportsProps) {
  const { editor } = useEditedBatch();
  const { exportBatchReport, exportBatchSpreadsheet, openSavedReport } = useSubject(createReloading);
  const isUnsaved = useIsUnsaved();
  const { id } = editor.getState().batch;
  // Follows the stored document, so the extra button appears once a report is there. A batch
  // without a record gives false.
  const hasSavedReport = useDocument((document) => {
    const batch = findRecordBatch(document, id);
    return batch !== null && savedReportOf(batch) !== undefined;
  });
  return (
    <OutputButtons
      buttons={[
        { label: labels.pdf, isPrimary: true, send: () => exportBatchReport(id, false) },
        { label: labels.workbook, send: () => exportBatchSpreadsheet(id) },
        { label: labels.share, send: () => exportBatchReport(id, true) },
        ...(hasSavedReport ? [{ label: 'OPEN SAVED PDF', send: () => openSavedReport(id) }] : []),
      ]}
      disabled={useIsLocked() || isUnsaved}
      onPress={({ send }) => void send()}
    />
  );
}
