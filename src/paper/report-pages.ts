import { A4_LANDSCAPE_MM } from './a4-landscape';
import { fixedDocument, fixedPage } from './fixed-pages';
import { element, escapeHtml } from './markup';
import { heightOf, type Part } from './page-flow';

/** What all reports are drawn in. */
export const REPORT_COLORS = {
  ink: '#122b42',
  muted: '#52697b',
  line: '#8ba1b2',
  pale: '#f5f8fa',
  teal: '#00a89e',
  amber: '#b45309',
} as const;

export interface ReportPage {
  title: string;
  body: string;
  /** Of a body that may leave room for another one. */
  heightMm?: number;
}

/** Bodies that fit on one page stand there, one below the other; the later ones have their titles in front. */
export function sharingPages(
  pages: readonly ReportPage[],
  { roomMm, headingMm }: Record<'roomMm' | 'headingMm', number>,
): ReportPage[] {
  const shared: ReportPage[] = [];
  for (const page of pages) {
    const above = shared.at(-1);
    const heightMm = (above?.heightMm ?? roomMm) + headingMm + (page.heightMm ?? roomMm);
    if (!above || heightMm > roomMm) shared.push(page);
    else {
      const body = above.body + element('h2', {}, escapeHtml(page.title)) + page.body;
      shared[shared.length - 1] = { ...above, body, heightMm };
    }
  }
  return shared;
}

/** A single page tells how much of it these parts take. */
export const measured = (pages: readonly ReportPage[], parts: readonly Part[]): readonly ReportPage[] =>
  pages.length > 1 ? pages : pages.map((page) => ({ ...page, heightMm: heightOf(parts) }));

/** A title for each page; they are numbered when there are several. */
export const titled = (title: string, bodies: readonly string[]): ReportPage[] =>
  bodies.map((body, i) => ({
    title: bodies.length > 1 ? `${title} (${i + 1} / ${bodies.length})` : title,
    body,
  }));

/** The same for pages that count themselves also when there is one. */
export const numbered = (title: string, bodies: readonly string[]): ReportPage[] =>
  bodies.map((body, i) => ({ title: `${title} ${i + 1} / ${bodies.length}`, body }));

/** What stands on every page of a report, around its body. */
export interface ReportFrame {
  /** Whose report it is, above the page's title. */
  kicker: string;
  /** What nobody may load or fire without knowing; on every page, because each may be taken to the bench alone. */
  warnings?: readonly string[];
  /** What the report is about, below the title. */
  names: string;
  /** At the right of the header, as markup. */
  corner: string;
  /** At the left of the footer; the page's number stands at its right. */
  footer: string;
}

const page = (
  { kicker, warnings = [], names, corner, footer }: ReportFrame,
  { title, body }: ReportPage,
  number: number,
  count: number,
): string =>
  fixedPage(
    {},
    element(
      'header',
      {},
      element(
        'div',
        { class: 'identity' },
        element('div', { class: 'kicker' }, escapeHtml(kicker)),
        element('h1', {}, escapeHtml(title)),
        element(
          'div',
          { class: 'names' },
          ...warnings.map((warning) => element('b', { class: 'warning' }, escapeHtml(warning))),
          escapeHtml(names),
        ),
      ),
      element('div', { class: 'corner' }, corner),
    ),
    element('div', { class: 'body' }, body),
    element('footer', {}, `<span>${escapeHtml(footer)}</span>`, `<span>Page ${number} of ${count}</span>`),
  );

const { ink, muted, line, amber } = REPORT_COLORS;

/** How high header and body are, and how large their texts, each report says itself. */
const FRAME_STYLE = `
  .page { padding: 8mm; color: ${ink} }
  h1, h2, p, dl, dd, ul { margin: 0; padding: 0 }
  header { display: flex; justify-content: space-between; gap: 4mm; border-bottom: .55mm solid; overflow: hidden }
  .identity { min-width: 0 }
  .kicker { font-size: 6.5pt; font-weight: bold; letter-spacing: 1.2pt; color: ${muted} }
  h1 { margin: 1mm 0; font-size: 15pt; line-height: 1; white-space: nowrap }
  .warning { margin-right: 3mm; color: ${amber} }
  .names { white-space: nowrap; overflow: hidden; text-overflow: ellipsis }
  .corner { text-align: right; font-size: 6pt; overflow-wrap: anywhere }
  footer { position: absolute; left: 8mm; right: 8mm; bottom: 6mm; display: flex; justify-content: space-between; padding-top: .8mm; border-top: .2mm solid ${line}; font-size: 6pt; color: ${muted} }`;

interface ReportDocument extends ReportFrame {
  title: string;
  /** The rules for the bodies, and the sizes of the frame. */
  style: string;
  pages: readonly ReportPage[];
}

export const reportDocument = ({ title, style, pages, ...frame }: ReportDocument): string =>
  fixedDocument({
    ...A4_LANDSCAPE_MM,
    title,
    style: FRAME_STYLE + style,
    pages: pages.map((content, i) => page(frame, content, i + 1, pages.length)),
  });
