import { logoDefinition } from './logo';
import { decimal, element, escapeHtml } from './markup';

export interface PageSize {
  widthMm: number;
  heightMm: number;
}

/** Facts about a part of a page, for those who read the document by machine. */
type Marks = Record<string, string | number>;

export const marked = (marks: Marks): Marks =>
  Object.fromEntries(Object.entries(marks).map(([name, value]) => [`data-${name}`, value]));

/** One page; what reaches beyond its edges is cut off. */
export const fixedPage = (marks: Marks, ...content: string[]): string =>
  element('section', { class: 'page', ...marked(marks) }, ...content);

/** A drawing that fills its page, with one unit a millimetre from the top left corner. */
export const pageDrawing = ({ widthMm, heightMm }: PageSize, label: string, ...content: string[]): string =>
  element(
    'svg',
    {
      class: 'drawing',
      viewBox: `0 0 ${decimal(widthMm)} ${decimal(heightMm)}`,
      width: `${decimal(widthMm)}mm`,
      height: `${decimal(heightMm)}mm`,
      role: 'img',
      'aria-label': label,
    },
    ...content,
  );

interface FixedDocument extends PageSize {
  title: string;
  /** The rules for what stands on the pages. */
  style: string;
  /** Made with `fixedPage`. */
  pages: readonly string[];
  /** Needed by pages that show the `logo`. */
  logoDataUri?: string;
}

const pageStyle = ({ widthMm, heightMm }: PageSize) => `
  @page { size: ${decimal(widthMm)}mm ${decimal(heightMm)}mm; margin: 0 }
  * { box-sizing: border-box }
  html, body { margin: 0; background: #fff }
  body { font-family: Arial, Helvetica, sans-serif; -webkit-print-color-adjust: exact; print-color-adjust: exact }
  .page { position: relative; width: ${decimal(widthMm)}mm; height: ${decimal(heightMm)}mm; overflow: hidden; break-after: page }
  .page:last-child { break-after: auto }
  .drawing { display: block }`;

const FIXED_VIEWPORT =
  'width=device-width, initial-scale=1, minimum-scale=1, maximum-scale=1, user-scalable=no';

/** A whole document whose pages are printed at exactly their size. */
export function fixedDocument({ title, style, pages, logoDataUri, ...size }: FixedDocument): string {
  return `<!DOCTYPE html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="${FIXED_VIEWPORT}">
<title>${escapeHtml(title)}</title>
<style>${pageStyle(size)}
${style}</style>
</head>
<body>${logoDataUri ? logoDefinition(logoDataUri) : ''}${pages.join('')}</body>
</html>`;
}
