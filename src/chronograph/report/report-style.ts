import { printedTableStyle } from '../../paper/printed-table';
import { REPORT_COLORS } from '../../paper/report-pages';

const { muted, line, teal, amber } = REPORT_COLORS;

const BODY_TOP_MM = 3;
const BODY_HEIGHT_MM = 168;

/** What a page has for its content, between header and footer, with a hair to spare. */
export const BODY_MM = { width: 281, height: BODY_HEIGHT_MM - BODY_TOP_MM - 1 };

export const REPORT_STYLE = `
  .page { font-size: 6.5pt; line-height: 1.2 }
  header { height: 19mm }
  .kicker { color: #5d768a }
  .names { font-size: 7pt; color: ${muted} }
  .corner { flex: none; width: 65mm }
  .corner b { display: block; color: ${amber}; letter-spacing: .7pt }
  .body { height: ${BODY_HEIGHT_MM}mm; padding-top: ${BODY_TOP_MM}mm; overflow: hidden }
  .cards { display: grid; grid-template-columns: 1fr 1fr 1fr 1.2fr; gap: 2.5mm }
  .card { min-height: 54mm; padding: 2.5mm; border: .25mm solid ${line}; background: #f8fafc }
  dl { display: grid; grid-template-columns: 1fr 1.25fr; gap: .8mm 1.5mm }
  dt { font-weight: bold; color: ${muted} }
  dd { overflow-wrap: anywhere }
  h2 { margin-bottom: 1.2mm; font-size: 7.7pt; letter-spacing: .35pt; text-transform: uppercase }
  .eligibility, .fit-summary { margin-top: 3mm; padding: 2.5mm; border: .25mm solid ${line} }
  .eligibility p, .fit-summary p { margin-bottom: 1mm; overflow-wrap: anywhere }
  .ok { border-left: 1.3mm solid ${teal} }
  .warn { border-left: 1.3mm solid #e0782f }
  .legend { margin-top: 2mm; font-size: 6pt; color: ${muted} }
  .graph { display: block; width: 100%; height: 145mm }
  ul { padding-left: 5mm; font-size: 6.5pt; line-height: 1.4 }
  li { overflow-wrap: anywhere }
  table + h2, ul + h2, .legend + h2 { margin-top: 3mm }
  ${printedTableStyle('#7890a3', muted)}`;
