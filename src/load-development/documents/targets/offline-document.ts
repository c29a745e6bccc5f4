import { line, rectangle } from '../../../paper/shapes';
import { fittedText } from './fitted-text';
import { PAGE } from './geometry';
import { cellLabel } from './labels';
import type { OfflinePlanTargetCell, OfflinePlanTargetSet } from './offline-set';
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

const PAGE_HEADER_MM = 16;
const RECIPE_MM = 7;
/** As much as there is between the cells and the footer. */
const ABOVE_CELLS_MM = 1.8;
const LANE_MM = 5;
const HEADER_MM = 12;
const REVISION_MM = 12;
const FINGERPRINT_LETTERS = 16;

/** What the loads of all cells have in common. */
function recipeLine({ recipeSummary }: OfflinePlanTargetSet): string {
  const { marginMm: left, widthMm } = PAGE;
  const top = left + PAGE_HEADER_MM;
  const right = widthMm - left;
  const recipe = recipeSummary.length > 0 ? recipeSummary.join('  |  ') : 'RECIPE SUMMARY NOT RECORDED';
  return (
    fittedText(recipe, [left, top + 4.4], { sizePt: 5.5, widthMm: right - left, look: 'strong' }) +
    line([left, top + RECIPE_MM], [right, top + RECIPE_MM], 'rule')
  );
}

function cellHeader(
  set: OfflinePlanTargetSet,
  cell: OfflinePlanTargetCell,
  { left, right, top, area }: CellPlace,
): string {
  const { pointNumber, pointLabel, plannedShots } = cell;
  const widthMm = right - left - REVISION_MM;
  const headerTop = top + LANE_MM;
  return [
    rectangle([left, top], right - left, LANE_MM - 0.8, 'lane'),
    fittedText(
      'OFFLINE PLAN TARGET · NO RUN / NO QR / MANUAL IDENTIFICATION',
      [(left + right) / 2, top + 2.8],
      { sizePt: 5.2, widthMm: right - left - 2, look: 'lane-text', anchor: 'middle' },
    ),
    purposeText(set, cell, [left, headerTop + 6.9], widthMm),
    fittedText(
      `POINT ${pointNumber} · ${cellLabel(pointLabel, plannedShots, cell)}`,
      [left, headerTop + 11.2],
      {
        sizePt: 6.3,
        widthMm: right - left,
        look: 'strong',
      },
    ),
    fittedText(`REV ${set.revisionNumber}`, [right, headerTop + 2.5], {
      sizePt: 5,
      widthMm: REVISION_MM - 1,
      look: 'code strong',
      anchor: 'end',
      isCode: true,
    }),
    line([left, area.top - 0.15], [right, area.top - 0.15], 'rule'),
  ].join('');
}

/** Pages whose cells the shooter tells apart by hand. */
export function createOfflinePlanTargetHtml(
  set: OfflinePlanTargetSet,
  { tallowVaneLogoDataUri }: { tallowVaneLogoDataUri: string },
): string {
  assertPrintLogo(tallowVaneLogoDataUri, 'Offline plan targets');
  const place = cellPlace(set, LANE_MM + HEADER_MM);
  const blank = '_'.repeat(set.density === 6 ? 20 : 44);
  return targetDocument(set, {
    title: 'OFFLINE PLAN TARGET SET',
    logoDataUri: tallowVaneLogoDataUri,
    items: set.cells,
    unusedLook: 'plain',
    gridTopMm: PAGE.marginMm + PAGE_HEADER_MM + RECIPE_MM + ABOVE_CELLS_MM,
    cell: (cell) =>
      targetCell(set, {
        marks: { point: cell.pointNumber },
        place,
        texts: cell,
        header: cellHeader(set, cell, place),
        notes: `NOTES / MANUAL IDENTIFICATION: ${cell.notes || blank}`,
      }),
    header: () =>
      pageHeader(set, {
        title: 'OFFLINE PLAN TARGET SET',
        heightMm: PAGE_HEADER_MM,
        right: [
          set.planLabel,
          `REV ${set.revisionNumber} · ${set.revisionFingerprint.slice(0, FINGERPRINT_LETTERS)}`,
          `STEP ${set.stepOrder + 1} · ${set.stepLabel}`,
          MEASURED_AT,
        ],
      }) + recipeLine(set),
    footer: (page, pageCount) => `OFFLINE PLAN TARGET SET · PAGE ${page + 1}/${pageCount}`,
  });
}
