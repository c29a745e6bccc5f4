import type { DocumentSettings } from '../../document/local-data';
import { A4_LANDSCAPE_POINTS } from '../../paper/a4-landscape';
import { escapeHtml } from '../../paper/markup';
import type { WaysOut } from '../../paper/ways-out';
import { XLSX_MIME } from '../../paper/workbook/workbook';
import { fileNamePart } from '../../shared/file-name';
import { nowIso } from '../../shared/times';
import { withChosenUnits } from '../../shared/units-in-text';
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

/** What the owner has named: "Match 600 m" stays so in yards. */
const namesIn = ({ sourceFileName, rifleName, loadName, cartridgeName }: LabradarReportModel): string[] =>
  [sourceFileName, rifleName, loadName, cartridgeName].map((name) => escapeHtml(name ?? ''));

/** How a report leaves the app. What was written stays among the app's documents, also when it can't be shared. */
export function createReportFiles(waysOut: WaysOut, settings: () => DocumentSettings) {
  const createLabradarReportPdf = (model: LabradarReportModel) =>
    waysOut.keepPages({
      ...A4_LANDSCAPE_POINTS,
      html: withChosenUnits(createLabradarReportHtml(model, settings()), settings(), namesIn(model)),
      fileName: labradarReportFilename(model, 'pdf'),
    });

  async function createLabradarReportXlsx(model: LabradarReportModel) {
    const bytes = createLabradarReportXlsxBytes(model, nowIso(), settings());
    const filename = labradarReportFilename(model, 'xlsx');
    const kept = await waysOut.keepFile({ fileName: filename, mediaType: XLSX_MIME, bytes });
    return { ...kept, filename, byteLength: bytes.length };
  }

  const pdf = waysOut.outputOf(createLabradarReportPdf, 'Share complete TallowVane LabRadar PDF');
  const workbook = waysOut.outputOf(createLabradarReportXlsx, 'Share complete TallowVane LabRadar XLSX');
  return {
    createLabradarReportPdf,
    createLabradarReportXlsx,
    printLabradarReport: pdf.print,
    shareLabradarReportPdf: pdf.share,
    shareLabradarReportXlsx: workbook.share,
  };
}
