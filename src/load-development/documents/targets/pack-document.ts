/*
 * Turns a pack into the HTML of a run's printed targets, with one cell for each assignment, in the
 * order that the pack lists them. What a cell says comes from its assignment, while its id and
 * codes come from the print instance that names this assignment. The measures of a cell are worked
 * out once and shared by its header, its code and the drawing of the target, so the three fit
 * together. targetDocument divides the cells into pages and calls back for the cells, headers and
 * footers.
 */
import { marked } from '../../../paper/fixed-pages';
import { logo } from '../../../paper/logo';
import { decimal, element } from '../../../paper/markup';
import { compactTemplateQrSvg } from '../../../paper/qr/qr-svg';
import { line, type Point, rectangle } from '../../../paper/shapes';
import { fittedText } from './fitted-text';
import { CODE_MM, PAGE } from './geometry';
import { cellLabel } from './labels';
import type { DevelopmentTargetAssignment, DevelopmentTargetPack } from './pack';
import {
  assertPrintLogo,
  type CellPlace,
  cellPlace,
  MEASURED_AT,
  pageHeader,
  purposeText,
  targetCell,
  targetDocument,
} from './target-page';

/**
 * Room for the header within a cell: the logo takes 8, a gap 0.8 and the box of the backup code 4,
 * which ends at 12.8. The instance line stands at 13.1 and the rule at 13.85, so a higher logo
 * needs more room here, too.
 */
const HEADER_MM = 14;
const PAGE_HEADER_MM = 14;
const ABOVE_CELLS_MM = 3;
const LOGO = { width: 22.5, height: 8 };
const LOGO_COLUMN_MM = 23;

/**
 * Both replacements look for exact words and change the first match alone. If the QR drawing no
 * longer had them, nothing would fail: the code would lose its place and size, or keep its general
 * label.
 */
const qrCode = (payload: string, [x, y]: Point): string =>
  element(
    'g',
    marked({ 'quiet-zone-modules': 4 }),
    compactTemplateQrSvg(payload)
      .replace('<svg ', `<svg x="${decimal(x)}" y="${decimal(y)}" width="${CODE_MM}" height="${CODE_MM}" `)
      .replace('Template QR code', 'Load development target assignment'),
  );

function cellHeader(
  pack: DevelopmentTargetPack,
  assignment: DevelopmentTargetAssignment,
  { id, backupCode }: { id: string; backupCode: string },
  { left, right, top, area }: CellPlace,
): string {
  const { testPointLabel, plannedShots } = assignment;
  const columnX = right - LOGO_COLUMN_MM;
  // Texts end 1 mm before the logo's column; fittedText gets this width as its limit.
  const widthMm = columnX - left - 1;
  const codeY = top + LOGO.height + 0.8;
  return [
    purposeText(pack, assignment, [left, top + 6.8], widthMm),
    fittedText(cellLabel(testPointLabel, plannedShots, assignment), [left, top + 11.35], {
      sizePt: 7,
      widthMm,
      look: 'strong',
    }),
    fittedText(`INSTANCE ${id}`, [left, top + 13.1], { sizePt: 4.5, widthMm, look: 'code', isCode: true }),
    logo({ x: right - LOGO.width, y: top, ...LOGO, role: 'tallowvane-target-logo' }),
    rectangle([columnX, codeY], LOGO_COLUMN_MM, 4, 'box'),
    fittedText(backupCode, [columnX + LOGO_COLUMN_MM / 2, codeY + 2.9], {
      sizePt: 7,
      widthMm: LOGO_COLUMN_MM,
      look: 'code strong',
      anchor: 'middle',
      isCode: true,
    }),
    line([left, area.top - 0.15], [right, area.top - 0.15], 'rule'),
  ].join('');
}

/** Pages whose every cell knows its run and its test point. */
export function createDevelopmentTargetHtml(
  pack: DevelopmentTargetPack,
  { tallowVaneLogoDataUri }: { tallowVaneLogoDataUri: string },
): string {
  const { assignments, printInstances, density, printBatchId, reprintOfBatchId } = pack;
  assertPrintLogo(tallowVaneLogoDataUri, 'Load-development targets');
  const place = cellPlace(pack, HEADER_MM);
  // Left out for packs without a revision number.
  const revision = pack.revisionNumber ? `REV ${pack.revisionNumber} · ` : '';
  const notes = `NOTES / CALLED SHOT: ${'_'.repeat(density === 6 ? 24 : 48)}`;
  return targetDocument(pack, {
    title: 'LOAD DEVELOPMENT TARGETS',
    logoDataUri: tallowVaneLogoDataUri,
    items: assignments,
    gridTopMm: PAGE.marginMm + PAGE_HEADER_MM + ABOVE_CELLS_MM,
    cell(assignment) {
      // Without its instance a cell would have no code to scan, so the whole document fails rather
      // than printing a sheet with a gap.
      const instance = printInstances.find(({ assignmentId }) => assignmentId === assignment.id);
      if (!instance) throw new Error('Development target print mapping is incomplete.');
      const { id, qrPayload } = instance;
      const { boxCode, warning, noted } = assignment;
      return targetCell(pack, {
        marks: { 'assignment-id': assignment.id, 'print-instance-id': id, 'qr-payload': qrPayload },
        place,
        texts: assignment,
        header: cellHeader(pack, assignment, instance, place),
        code: qrCode(qrPayload, [place.right - CODE_MM, place.area.bottom - CODE_MM]),
        notes,
        rounds: [boxCode && `BOX ${boxCode}`, warning && noted].filter(Boolean).join(' · '),
      });
    },
    header(page, pageCount) {
      // Pages count from 0 here as in pageIndex. An empty pack still gets one page, and its run is
      // then a dash.
      const runId = printInstances.find(({ pageIndex }) => pageIndex === page)?.runId ?? '-';
      return pageHeader(pack, {
        title: 'LOAD DEVELOPMENT TARGETS',
        heightMm: PAGE_HEADER_MM,
        right: [
          pack.planLabel,
          // Nobody tells the papers of a repeat from the first ones by an id.
          ...(pack.runLabel ? [pack.runLabel] : []),
          `${revision}RUN ${runId} · PAGE ${page + 1}/${pageCount}`,
        ],
      });
    },
    belowCells: MEASURED_AT,
    footer: () => `PRINT BATCH ${printBatchId}${reprintOfBatchId ? ` · REPRINT OF ${reprintOfBatchId}` : ''}`,
  });
}
