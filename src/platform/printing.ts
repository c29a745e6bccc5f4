import { printAsync, printToFileAsync } from 'expo-print';

export interface PagesToPrint {
  html: string;
  widthPt: number;
  heightPt: number;
}

export interface PrintedPdf {
  /** Its address in the cache folder. */
  uri: string;
  pageCount: number;
}

/** One request to the signed-in account's server: the browser has its PDF files made there. */
export type AskServer = (path: string, request: RequestInit) => Promise<Response>;

export interface Printing {
  /** Makes a PDF file of the pages at exactly their size. */
  toPdf(pages: PagesToPrint, askServer: AskServer): Promise<PrintedPdf>;
  /** Opens the system's print dialog for a PDF file. */
  openDialog(uri: string): Promise<void>;
}

/**
 * The phone's printer takes whole points. They are rounded up, because a sheet on a page that is a hair too short
 * continues on a second one.
 */
const wholePoints = (points: number) => Math.ceil(points - 0.01);

export const printing: Printing = {
  async toPdf({ html, widthPt, heightPt }) {
    const { uri, numberOfPages } = await printToFileAsync({
      html,
      width: wholePoints(widthPt),
      height: wholePoints(heightPt),
      textZoom: 100,
    });
    return { uri, pageCount: numberOfPages };
  },
  openDialog: (uri) => printAsync({ uri }),
};
