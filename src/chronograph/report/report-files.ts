import { A4_LANDSCAPE_POINTS } from '../../paper/a4-landscape';
import { fileNamePart } from '../../paper/file-name';
import type { Paper } from '../../paper/paper';
import { placeWhole } from '../../paper/place-whole';
import { XLSX_MIME } from '../../paper/workbook/workbook';
import type { Files } from '../../platform/files';
import type { Sharing } from '../../platform/sharing';
import { createLabradarReportHtml } from './report-html';
import type { LabradarReportModel } from './report-model';
import { createLabradarReportXlsxBytes } from './report-workbook';

const LONGEST_NAME = 85;

/** The same report has the same name, so that a later export takes the place of an earlier one. */
export function labradarReportFilename(
  { sessionId, capturedAt }: Pick<LabradarReportModel, 'sessionId' | 'capturedAt'>,
  extension: string,
): string {
  const name = fileNamePart(`${sessionId}-${capturedAt}`, LONGEST_NAME);
  return `tallowvane-labradar-${name || 'labradar-session'}.${extension}`;
}

interface ReportPorts {
  paper: Pick<
    Paper,
    'createRetainedFixedTargetPdf' | 'openRetainedTargetPrintDialog' | 'shareRetainedTargetPdf'
  >;
  files: Files;
  sharing: Sharing;
}

export interface SavedWorkbook {
  uri: string;
  filename: string;
  byteLength: number;
}

/** How a report leaves the app. What was written stays among the app's documents, also when it can't be shared. */
export function createReportFiles({ paper, files, sharing }: ReportPorts) {
  const createLabradarReportPdf = (model: LabradarReportModel) =>
    paper.createRetainedFixedTargetPdf({
      ...A4_LANDSCAPE_POINTS,
      html: createLabradarReportHtml(model),
      fileName: labradarReportFilename(model, 'pdf'),
    });

  async function createLabradarReportXlsx(model: LabradarReportModel): Promise<SavedWorkbook> {
    const bytes = createLabradarReportXlsxBytes(model);
    const filename = labradarReportFilename(model, 'xlsx');
    const uri = files.documents + filename;
    await placeWhole(files, uri, (beside) => files.writeBytes(beside, bytes));
    return { uri, filename, byteLength: bytes.length };
  }

  return {
    createLabradarReportPdf,
    createLabradarReportXlsx,

    async printLabradarReport(model: LabradarReportModel): Promise<void> {
      await paper.openRetainedTargetPrintDialog(await createLabradarReportPdf(model));
    },

    async shareLabradarReportPdf(model: LabradarReportModel) {
      const pdf = await createLabradarReportPdf(model);
      await paper.shareRetainedTargetPdf(pdf, 'Share complete TallowVane LabRadar PDF');
      return pdf;
    },

    async shareLabradarReportXlsx(model: LabradarReportModel): Promise<SavedWorkbook> {
      const workbook = await createLabradarReportXlsx(model);
      if (!(await sharing.available())) throw new Error('Sharing is not available on this device.');
      await sharing.file(workbook.uri, {
        mediaType: XLSX_MIME,
        dialogTitle: 'Share complete TallowVane LabRadar XLSX',
      });
      return workbook;
    },
  };
}
