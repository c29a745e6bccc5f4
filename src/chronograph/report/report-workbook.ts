import type { WorkbookLook } from '../../paper/workbook/look';
import { workbookBytes } from '../../paper/workbook/workbook';
import { toBase64 } from '../../shared/base64';
import type { AllUnits } from '../../shared/units';
import type { LabradarReportModel } from './report-model';
import { workbookSheets } from './workbook-sheets';

const BODY = { name: 'Aptos', sizePt: 10 };
const LINE = 'D5E0E8';
const DARK_BLUE = '15364F';

const LOOK: WorkbookLook = {
  font: BODY,
  cells: {
    title: {
      font: { name: 'Aptos Display', sizePt: 15, isBold: true, colour: 'FFFFFF' },
      fill: '008F86',
      align: { vertical: 'center' },
    },
    header: {
      font: { ...BODY, isBold: true, colour: 'FFFFFF' },
      fill: DARK_BLUE,
      align: { vertical: 'center', wraps: true },
    },
    body: { line: LINE, align: { vertical: 'top', wraps: true } },
    number: { line: LINE, numberFormat: '0.00000' },
    label: {
      font: { ...BODY, isBold: true, colour: DARK_BLUE },
      line: LINE,
      align: { vertical: 'top', wraps: true },
    },
  },
  columnWidth: 15,
  rowHeightPt: 18,
  titleHeightPt: 27,
  hidesGridlines: true,
};

/** The report as a spreadsheet, for the user to keep or send; the app never reads it back. */
export const createLabradarReportXlsxBytes = (
  model: LabradarReportModel,
  exportedAt?: string,
  units?: AllUnits,
): Uint8Array =>
  workbookBytes({
    title: `TallowVane LabRadar ${model.sessionId}`,
    description: 'Immutable physical-round, raw-trace, fit-residual, manifest and calibration audit report',
    createdAt: model.generatedAt,
    sheets: workbookSheets(model, exportedAt, units),
    look: LOOK,
  });

export const createLabradarReportXlsxBase64 = async (model: LabradarReportModel): Promise<string> =>
  toBase64(createLabradarReportXlsxBytes(model));
