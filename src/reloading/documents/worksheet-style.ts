import { INK, MUTED } from './inks';

/** Measured from the page's top left corner, as the readers of photographed forms expect it. */
export const WORKSHEET_STYLE = `
  .page { color: ${INK} }
  .header, .identity, .body { position: absolute; left: 8mm; right: 8mm }
  .header { top: 8mm; height: 23mm; border-bottom: .55mm solid; display: flex; justify-content: space-between }
  .brand { min-width: 0; overflow: hidden }
  .kicker { font: bold 7pt Arial, Helvetica, sans-serif; letter-spacing: 1.4pt; color: ${MUTED} }
  .title { font-size: 16pt; line-height: 1; margin: 1.2mm 0 .5mm; white-space: nowrap; overflow: hidden; text-overflow: ellipsis }
  .subtitle { font-size: 7.5pt; font-weight: bold; letter-spacing: .7pt }
  .code { width: 17mm; flex: none }
  .code svg { display: block; width: 17mm; height: 17mm }
  .code-caption { width: 70mm; margin: .5mm 0 0 -53mm; font-size: 5.5pt; line-height: 1.1; text-align: right; overflow-wrap: anywhere; color: ${MUTED}; max-height: 4.9mm; overflow: hidden }
  .label { display: block; font-size: 6.2pt; line-height: 1.15; letter-spacing: .45pt }
  .identity { top: 31mm; height: 15mm; padding: 2.5mm 0 1.8mm; display: grid; grid-template-columns: 1.25fr 2fr 1fr 1fr; gap: 3mm }
  .write-on { border-bottom: .3mm solid }
  .body { top: 46mm }
  .note-box { height: 19mm }
  .frame { height: 13mm; margin-top: 1mm; border: .28mm solid }
  /* The last box reaches down to the footer, however high the table is. */
  .page[data-form=basic] .body { bottom: 18mm; display: flex; flex-direction: column }
  .summary + .note-box, .summary + .note-box .frame { flex: 1; height: auto }
  .summary + .note-box { margin-top: 2mm; display: flex; flex-direction: column }
  table { width: 100%; border-collapse: collapse; table-layout: fixed }
  th, td { padding: 1.1mm 1mm; border: .25mm solid ${MUTED}; text-align: left; vertical-align: middle; overflow: hidden }
  th { background: #e6edf2; font-size: 6.4pt; line-height: 1.1 }
  /* Whatever is measured, its unit stays to be read. */
  .clip { display: flex; align-items: flex-end }
  .name { min-width: 0; overflow: hidden }
  .unit { flex: none; white-space: pre; font-weight: normal; color: ${MUTED} }
  .summary td { height: 20mm }
  .rounds { height: 111.6mm }
  .rounds tr { height: 8.7mm }
  .rounds tr:first-child { height: 7.2mm }
  .rounds td { padding: .8mm }
  .rounds .name { max-height: 5mm; display: -webkit-box; -webkit-box-orient: vertical; -webkit-line-clamp: 2 }
  .round { width: 16mm }
  .statistics { height: 25.4mm; margin-top: 2mm }
  .statistics tr { height: 3.35mm }
  .statistics th, .statistics td { padding: .2mm 1mm; font-size: 5.7pt; line-height: 1.15 }
  .statistics .name { white-space: nowrap; text-overflow: ellipsis }
  .no-figure { background: #e6edf2 }
  .muted { color: ${MUTED} }
  .footer { position: absolute; left: 8mm; right: 8mm; bottom: 7mm; height: 9mm; display: flex; align-items: flex-end; gap: 2.5mm; font-size: 5.5pt; color: ${MUTED} }
  .footer > :nth-child(2) { margin-left: auto }
  .top { font-size: 7pt; font-weight: bold; color: ${INK} }
  .caret { font-size: 12pt; font-weight: bold; line-height: .5; color: ${INK} }
  .whole { width: 34mm; text-align: right }
  .payload { letter-spacing: .35pt }
  .markers { width: 24mm; height: 9mm; flex: none; overflow: visible; fill: none; stroke: ${INK}; stroke-width: .45 }
  .markers .filled { fill: ${INK}; stroke: none }
  .markers .cross { stroke-width: .6 }
  .print-check { display: flex; align-items: center; gap: 1.2mm }
  .small { font-size: 5pt }
  .ruler { width: 100mm; height: 3.3mm; flex: none; fill: ${INK} }`;
