/*
 * Holds the measures and the stylesheet of the printed reports. Several measures are exported as
 * well as written into REPORT_STYLE, so that whoever computes with them and the CSS that draws the
 * page go by the same numbers. Colors come from REPORT_COLORS, and the rules for tables are
 * appended last through printedTableStyle. A size that is changed in the stylesheet alone no
 * longer agrees with its constant.
 */
import { printedTableStyle } from '../../../paper/printed-table';
import { REPORT_COLORS } from '../../../paper/report-pages';

const { ink, muted, line, pale, teal, amber } = REPORT_COLORS;

/**
 * Height of .body, with the padding above its content counted in: BODY_MM takes 3 and 1 off these
 * 165 and leaves 161 mm. As .body hides its overflow, content that is higher is cut off on paper
 * without a sign.
 */
const BODY_HEIGHT_MM = 165;
/**
 * Goes into the padding of .body and is subtracted in BODY_MM, so raising it pushes the content
 * down and shrinks its room by as much.
 */
const BODY_TOP_MM = 3;

/** What a page has for its content, with a hair to spare. */
export const BODY_MM = { width: 281, height: BODY_HEIGHT_MM - BODY_TOP_MM - 1 };

/** Two of them stand on one page. */
export const GRAPH_MM = 72;

/**
 * A line of plain text is 7 × 1.25 = 8.75 pt high, about 3.1 mm. Rules with a smaller font inherit
 * the factor, not the height, so a 6 pt line takes 7.5 pt.
 */
export const TEXT_PT = 7;
export const LINE_HEIGHT = 1.25;
/** Of a drawn order. */
export const ROUNDS_IN_ROW = 7;
/**
 * In millimetres. Gap, padding and least height are written into the .grid rules below; a cell
 * grows beyond 14 mm when its text wraps into more lines.
 */
export const GRID_CELL_MM = { gap: 2, padding: 1.5, least: 14, label: 3.5 };

/** Nothing is smaller than 6 pt: phones enlarge it, and then it takes more room than it was given. */
export const REPORT_STYLE = `
  .page { font-size: ${TEXT_PT}pt; line-height: ${LINE_HEIGHT} }
  li, p, .grid div { overflow-wrap: anywhere; white-space: pre-line }
  header { height: 20mm; border-width: .6mm }
  .kicker { font-size: 6pt }
  h1 { font-size: 17pt }
  .names { font-size: 8pt }
  p.warning { font-size: 10pt; font-weight: bold }
  .corner { flex: 0 1 auto; max-width: 105mm }
  .corner b { display: -webkit-box; max-height: 10.6mm; font-size: 8pt; overflow: clip; -webkit-box-orient: vertical; -webkit-line-clamp: 3 }
  .body { height: ${BODY_HEIGHT_MM}mm; padding-top: ${BODY_TOP_MM}mm; overflow: hidden }
  footer { bottom: 5mm }
  h2 { height: 6mm; padding-top: 1.5mm; font-size: 9pt; line-height: 1; white-space: nowrap }
  .grid { display: grid; grid-template-columns: repeat(4, minmax(0, 1fr)); gap: ${GRID_CELL_MM.gap}mm; margin-bottom: 3mm }
  .grid div { min-height: ${GRID_CELL_MM.least}mm; padding: ${GRID_CELL_MM.padding}mm; border: .25mm solid ${line}; background: ${pale} }
  .grid b { display: block; font-size: 6pt; color: ${muted} }
  .responsibility { margin: 2.5mm 0; padding: 1.5mm 2.5mm; border: .5mm solid ${amber}; border-left-width: 2.5mm; background: #fff7ed; font-size: 6pt }
  .responsibility b { font-size: 7pt }
  ul { list-style: none }
  li { margin-bottom: 1mm }
  li small { display: block; font-size: 6pt; color: ${muted} }
  .columns-2 ul { display: grid; grid-template-columns: repeat(2, minmax(0, 1fr)); gap: 0 3mm }
  .box { margin-bottom: 2mm; padding: 0 2.5mm 1.5mm; border: .25mm solid ${line} }
  table + .box { margin-top: 2mm }
  .cards li { padding: .8mm 2mm; border-left: 1mm solid ${teal}; background: ${pale} }
  .list li { padding-left: 3mm; text-indent: -3mm }
  .list li::before { content: "•"; display: inline-block; width: 3mm; text-indent: 0 }
  .list li small { text-indent: 0 }
  .note { margin-top: 2mm; padding-left: 2mm; border-left: 1mm solid #087df0; font-size: 6pt }
  .step { display: flex; justify-content: space-between; gap: 4mm; height: 8mm; padding-top: 1.5mm; font-size: 12pt; line-height: 1.1 }
  .step b { overflow: hidden; white-space: nowrap; text-overflow: ellipsis }
  .step span { flex: none; font-size: 7pt; font-weight: 900 }
  .range-form th { font-size: 6pt }
  .range-form td { height: 8mm }
  .drawn { display: grid; grid-template-columns: repeat(${ROUNDS_IN_ROW}, minmax(0, 1fr)); margin-bottom: 2mm }
  .drawn span { height: 8mm; padding: 1mm 1.5mm; border: .25mm solid ${line}; overflow: hidden }
  .drawn b { margin-right: 1.5mm; color: ${muted} }
  .instructions { margin-bottom: 1.5mm }
  .writing { padding-top: 3mm }
  .writing div { display: flex; align-items: flex-end; height: 8mm; border-bottom: .25mm solid ${ink} }
  .writing span { flex: 1 }
  .graph { display: block; width: 100%; height: ${GRAPH_MM}mm }
  .audit-title { font-size: 10pt; font-weight: bold }
  .badge { font-size: 6pt; font-weight: 900; letter-spacing: 1pt; color: ${teal} }
  ${printedTableStyle(line, muted)}`;
