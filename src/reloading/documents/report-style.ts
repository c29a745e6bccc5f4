/*
 * Holds the measures of a landscape batch report and the style sheet that is built from them. The
 * code that plans pages has to know heights before anything is drawn, so it reckons in millimetres
 * with these constants, and the style sheet takes the same ones for its gaps, headings and body. A
 * measure that is changed here moves plan and print together. Sizes that stand as plain numbers in
 * the style, such as the 14 mm of the round column, have to be kept in step by hand with the code
 * that reckons with them.
 */
import { element, escapeHtml } from '../../paper/markup';
import { headed, type Part } from '../../paper/page-flow';
import { printedTableStyle } from '../../paper/printed-table';
import { lineCount, linesHeightMm } from '../../paper/text-lines';
import { INK, MUTED } from './inks';

/**
 * Goes into the page's font size and into textMm, so that the reckoned height and the printed one
 * belong to the same letters.
 */
export const TEXT_PT = 7;
export const LINE_HEIGHT = 1.2;

/** What a page has for its content. */
export const BODY_MM = { widthMm: 281, heightMm: 168 };
export const TABLE_LOOK = { widthMm: BODY_MM.widthMm, none: '' };

export const GAP_MM = 3;
/** Around what stands in a frame, and above that. */
export const FRAME_MM = GAP_MM + 4.5;
/**
 * Heights of h2 are fixed to this, whatever the title says, so a title has to fit one line.
 */
export const HEADING_MM = 5;
/** What a line of a card's texts may take. */
export const CARD_MM = 84;
/**
 * The row gap of the dl grid; code that adds up the height of a list of facts has to count it
 * between rows.
 */
export const FACT_GAP_MM = 1.4;
export const PARAGRAPH_GAP_MM = 2;

/** How high a text becomes in a column of that width. */
export const textMm = (text: string, widthMm: number): number =>
  linesHeightMm(lineCount(text, widthMm, { sizePt: TEXT_PT }), TEXT_PT, LINE_HEIGHT);

/**
 * The title is escaped here, so callers hand over plain text. The part is told to keep 3 + 5 = 8
 * mm for the heading: the top margin of .section and the height of h2.
 */
export const titledPart = <Item>(title: string, part: Part<Item>): Part<Item> =>
  headed(element('h2', { class: 'section' }, escapeHtml(title)), GAP_MM + HEADING_MM, part);

/**
 * The body is made 169 mm high, 1 mm more than BODY_MM plans with, so that content which turns out
 * slightly higher than reckoned isn't cut at once by overflow: hidden.
 */
export const REPORT_STYLE = `
  .page { padding-bottom: 0; color: ${INK}; font-size: ${TEXT_PT}pt; line-height: ${LINE_HEIGHT} }
  header { height: 19mm }
  .kicker { letter-spacing: .8pt; color: ${MUTED} }
  .names { font-size: 8pt }
  .corner { width: 24mm; flex: none; font-size: inherit }
  .caret { font-size: 12pt; font-weight: bold; line-height: .8 }
  .body { height: ${BODY_MM.heightMm + 1}mm; overflow: hidden }
  h2 { height: ${HEADING_MM}mm; font-size: 8pt }
  .section { margin-top: ${GAP_MM}mm }
  .cards { margin-top: ${GAP_MM}mm; display: grid; grid-template-columns: repeat(3, 1fr); gap: ${GAP_MM}mm }
  .card, .notes { padding: 2mm 2.5mm; border: .25mm solid ${MUTED} }
  .card p { margin-bottom: ${PARAGRAPH_GAP_MM}mm }
  dl { display: grid; grid-template-columns: 34mm 1fr; row-gap: ${FACT_GAP_MM}mm }
  dt { color: ${MUTED} }
  dd { font-weight: bold; overflow-wrap: anywhere }
  .notes { margin-top: ${GAP_MM}mm }
  .text, .continued { white-space: pre-wrap; overflow-wrap: anywhere }
  .continued { margin-top: ${GAP_MM}mm }
  ${printedTableStyle(MUTED, MUTED)}
  .rounds td { white-space: pre-line }
  .rounds .round { width: 14mm; text-align: center }
  .none { color: #8a9aa8 }
  .provenance { margin-top: ${GAP_MM}mm; padding-top: 1.5mm; border-top: .2mm solid ${MUTED}; font-size: 6pt }
  ul { padding-left: 3mm; columns: 2; column-gap: 8mm; margin-bottom: 1mm }
  li { white-space: nowrap; overflow: hidden; text-overflow: ellipsis }
  .legend { padding-top: ${GAP_MM}mm }
  .unreviewed { color: #7c4100 }
  .doubtful { background: #fff5db }
  .rejected { color: #8a2034; text-decoration: line-through }
  sup { font-size: 6pt; font-weight: bold; line-height: 0 }
  footer { bottom: 7mm; border-color: ${MUTED}; color: ${MUTED} }`;
