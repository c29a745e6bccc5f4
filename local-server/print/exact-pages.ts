export interface PrintedPages {
  pdf: Uint8Array<ArrayBuffer>;
  pageCount: number;
}

const PAGE_START = /\/Type \/Page\b/g;
const PAGE =
  /(\/Type \/Page\b(?:(?!endobj).)*?)\/ProcSet \[[^\]]*\]((?:(?!endobj).)*?)\/MediaBox \[0 0 \S+ (\S+)\]/gs;

/**
 * Chromium rounds a page to its own grid, up to 0.7 points beside the size asked for. Here every page gets the
 * exact size, measured from its top left corner. The file's index counts bytes, so no length may change: the
 * room comes from the list of procedure sets, which means nothing to today's readers.
 */
export function exactPages(chromiumPdf: Uint8Array, widthPt: number, heightPt: number): PrintedPages {
  const text = Buffer.from(chromiumPdf).toString('latin1');
  const exact = text.replace(PAGE, (page, before: string, between: string, top: string) => {
    const bottom = Number((Number(top) - heightPt).toFixed(3));
    return `${before}${between}/MediaBox [0 ${bottom} ${widthPt} ${top}]`.padEnd(page.length);
  });
  return { pdf: Buffer.from(exact, 'latin1'), pageCount: text.match(PAGE_START)?.length ?? 0 };
}
