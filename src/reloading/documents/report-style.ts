import { INK, MUTED } from './inks';

/** Bands of fixed heights, so that one report page is always one printed page. */
export const REPORT_STYLE = `
  .page { padding-bottom: 0; color: ${INK}; font-size: 7pt; line-height: 1.15 }
  header { height: 19mm }
  .kicker { letter-spacing: .8pt; color: ${MUTED} }
  .names { font-size: 8pt }
  .corner { width: 24mm; flex: none; font-size: inherit }
  .caret { font-size: 12pt; font-weight: bold; line-height: .8 }
  h2 { margin-bottom: 1mm; font-size: 8pt }
  .cards { height: 51mm; margin-top: 3mm; display: grid; grid-template-columns: repeat(3, 1fr); gap: 3mm }
  .card { padding: 2mm 2.5mm; border: .25mm solid ${MUTED}; overflow: hidden }
  .card p { margin-bottom: 2mm }
  dl { display: grid; grid-template-columns: 34mm 1fr; row-gap: 1.4mm }
  dt { color: ${MUTED} }
  dd { font-weight: bold; overflow-wrap: anywhere }
  .notes { height: 18mm; margin-top: 3mm; padding: 1.5mm 2.5mm; border: .25mm solid ${MUTED}; overflow: hidden }
  .text, .continued { white-space: pre-wrap; overflow-wrap: anywhere }
  .continued { margin-top: 4mm }
  .tables { height: 66mm; margin-top: 3mm; display: grid; grid-template-columns: 34fr 66fr; gap: 3mm }
  .table { min-width: 0; overflow: hidden }
  .table .table + .table { margin-top: 3mm }
  table { width: 100%; border-collapse: collapse; table-layout: fixed }
  th, td { padding: .4mm 1mm; border: .2mm solid ${MUTED}; text-align: left; overflow: hidden; overflow-wrap: anywhere }
  th { background: #e6edf2; font-size: 6.5pt }
  small { display: block; font-size: 6pt; font-weight: normal; line-height: 1.05; color: ${MUTED} }
  .none { color: #8a9aa8 }
  .provenance { height: 29mm; margin-top: 3mm; padding-top: 1.5mm; border-top: .2mm solid ${MUTED}; overflow: hidden; font-size: 6pt }
  ul { padding-left: 3mm; columns: 2; column-gap: 8mm; margin-bottom: 1mm }
  li { white-space: nowrap; overflow: hidden; text-overflow: ellipsis }
  .order { height: 9mm; padding-top: 3mm }
  .rounds td { height: 10.65mm; white-space: pre-line }
  .rounds tr:first-child th { height: 10mm }
  .round { width: 14mm; text-align: center }
  .legend { height: 15mm; padding-top: 3mm }
  .unreviewed { color: #7c4100 }
  .doubtful { background: #fff5db }
  .rejected { color: #8a2034; text-decoration: line-through }
  sup { font-size: 6pt; font-weight: bold; line-height: 0 }
  footer { bottom: 7mm; border-color: ${MUTED}; color: ${MUTED} }`;
