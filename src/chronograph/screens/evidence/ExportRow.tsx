/*
 * Offers the report as a print, a PDF or an XLSX file. A press hands the button's kind and the
 * model to the shared chronograph subject, whose store tells which export is running.
 */
import { useStore } from 'zustand';
import { useSubject } from '../../../core/core-context';
import { type OutputButtonLook, OutputButtons } from '../../../ui/OutputButtons';
import { createChronograph, type ReportExport } from '../../chronograph';
import type { LabradarReportModel } from '../../report/report-model';

const BUTTONS: readonly (OutputButtonLook & { kind: ReportExport })[] = [
  { kind: 'print', label: 'PRINT A4 PDF', meanwhile: 'OPENING…', isPrimary: true },
  { kind: 'pdf', label: 'SHARE PDF', meanwhile: 'CREATING…', isPrimary: true },
  { kind: 'xlsx', label: 'SHARE REAL XLSX', meanwhile: 'CREATING…', isPrimary: true },
];

/** The ways out of the app, one at a time. */
export function ExportRow({ model }: { model: LabradarReportModel }) {
  const { exportReport, exporting } = useSubject(createChronograph);
  // Null means idle. Any other value disables all the buttons, and the one of that kind is passed
  // on as the working one.
  const doing = useStore(exporting);
  return (
    <OutputButtons
      buttons={BUTTONS}
      disabled={doing !== null}
      onPress={({ kind }) => void exportReport(kind, model)}
      working={BUTTONS.find(({ kind }) => kind === doing)}
    />
  );
}
