export interface PrintedPages {
  pdf: Uint8Array<ArrayBuffer>;
  pageCount: number;
}

/** "0000000015 00000 n", and two characters that end the line. */
const INDEX_LINE_BYTES = 20;
const PAGE_START = /^\d+ 0 obj\s*<<\/Type \/Page\s/;
const LONGEST_PAGE_START = 50;

/**
 * Where the file's objects begin, by the index at its end. Photos lie in the file as they were given, and may hold
 * whatever looks like a page.
 */
function objectStarts(pdf: Buffer): number[] {
  const indexAt = Number.parseInt(
    pdf.toString('latin1', pdf.lastIndexOf('startxref') + 'startxref'.length),
    10,
  );
  const [head, count] = /^xref\s+0 (\d+)\s+/.exec(pdf.toString('latin1', indexAt, indexAt + 50)) ?? [];
  if (!head) throw new Error('Chromium has written a PDF file with an index that this server can’t read.');
  const linesAt = indexAt + head.length;
  const lines = pdf.toString('latin1', linesAt, linesAt + Number(count) * INDEX_LINE_BYTES);
  return [...lines.matchAll(/(\d{10}) \d{5} n/g)].map(([, start]) => Number(start));
}

/**
 * Chromium rounds a page to its own grid, up to 0.7 points beside the size asked for. Here every page gets the
 * exact size, measured from its top left corner. The file's index counts bytes, so no length may change: the
 * room comes from the list of procedure sets, which means nothing to today's readers.
 */
export function exactPages(chromiumPdf: Uint8Array, widthPt: number, heightPt: number): PrintedPages {
  const pdf = Buffer.from(chromiumPdf);
  const pages = objectStarts(pdf).filter((start) =>
    PAGE_START.test(pdf.toString('latin1', start, start + LONGEST_PAGE_START)),
  );
  for (const start of pages) {
    const page = pdf.toString('latin1', start, pdf.indexOf('endobj', start));
    const exact = page
      .replace(/\/ProcSet \[[^\]]*\]/, '')
      .replace(/\/MediaBox \[0 0 \S+ (\S+)\]/, (_, top: string) => {
        const bottom = Number((Number(top) - heightPt).toFixed(3));
        return `/MediaBox [0 ${bottom} ${widthPt} ${top}]`;
      });
    pdf.write(exact.padEnd(page.length), start, 'latin1');
  }
  return { pdf, pageCount: pages.length };
}
