import { printedTableStyle } from '../../paper/printed-table';

const INK = '#122b42';
const MUTED = '#52697b';
const LINE = '#8ba1b2';

const BODY_TOP_MM = 3;
const BODY_HEIGHT_MM = 168;

/** What a page has for its content, between header and footer, with a hair to spare. */
export const BODY_MM = { width: 281, height: BODY_HEIGHT_MM - BODY_TOP_MM - 1 };

export const REPORT_STYLE = `
  .page { padding: 8mm; color: ${INK}; font-size: 6.5pt; line-height: 1.2 }
  h1, h2, p, dl, dd, ul { margin: 0 }
  .header { height: 19mm; display: flex; justify-content: space-between; border-bottom: .55mm solid ${INK} }
  .identity { min-width: 0 }
  .kicker { font-size: 6.5pt; font-weight: bold; letter-spacing: 1.2pt; color: #5d768a }
  h1 { margin: 1mm 0; font-size: 15pt; line-height: 1 }
  .names { font-size: 7pt; color: ${MUTED}; white-space: nowrap; overflow: hidden; text-overflow: ellipsis }
  .top { flex: none; width: 65mm; text-align: right; font-size: 6pt; overflow-wrap: anywhere }
  .top b { display: block; color: #b45309; letter-spacing: .7pt }
  .body { height: ${BODY_HEIGHT_MM}mm; padding-top: ${BODY_TOP_MM}mm; overflow: hidden }
  .footer { position: absolute; left: 8mm; right: 8mm; bottom: 6mm; display: flex; justify-content: space-between; padding-top: .8mm; border-top: .2mm solid ${LINE}; font-size: 6pt; color: ${MUTED} }
  .cards { display: grid; grid-template-columns: 1fr 1fr 1fr 1.2fr; gap: 2.5mm }
  .card { min-height: 54mm; padding: 2.5mm; border: .25mm solid ${LINE}; background: #f8fafc }
  dl { display: grid; grid-template-columns: 1fr 1.25fr; gap: .8mm 1.5mm }
  dt { font-weight: bold; color: ${MUTED} }
  dd { overflow-wrap: anywhere }
  h2 { margin-bottom: 1.2mm; font-size: 7.7pt; letter-spacing: .35pt; text-transform: uppercase }
  .eligibility, .fit-summary { margin-top: 3mm; padding: 2.5mm; border: .25mm solid ${LINE} }
  .eligibility p, .fit-summary p { margin-bottom: 1mm; overflow-wrap: anywhere }
  .ok { border-left: 1.3mm solid #00a89e }
  .warn { border-left: 1.3mm solid #e0782f }
  .legend { margin-top: 2mm; font-size: 6pt; color: ${MUTED} }
  .graph { display: block; width: 100%; height: 145mm }
  .empty-graph { height: 140mm; padding-top: 60mm; text-align: center; border: .25mm solid ${LINE}; color: ${MUTED} }
  ul { padding-left: 5mm; font-size: 6.5pt; line-height: 1.4 }
  li { overflow-wrap: anywhere }
  table + h2, ul + h2 { margin-top: 3mm }
  ${printedTableStyle('#7890a3', MUTED)}`;
