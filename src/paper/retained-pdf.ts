import type { Files } from '../platform/files';
import type { AskServer, Printing } from '../platform/printing';
import type { Sharing } from '../platform/sharing';
import { placeWhole } from './place-whole';
import { holdsContent, isLocalFile } from './readable-file';

const PDF = 'application/pdf';

/** A document whose pages have one exact size, and the name that its PDF file is kept under. */
export interface FixedTargetPages {
  html: string;
  widthPoints: number;
  heightPoints: number;
  fileName: string;
}

/** A PDF file that stays among the app's documents until the same one is made again. */
export interface RetainedTargetPdf {
  readonly uri: string;
  readonly fileName: string;
  readonly numberOfPages: number;
}

export type RetainedTargetPdfExport =
  | { readonly status: 'exported'; readonly uri: string }
  | { readonly status: 'cancelled'; readonly uri: null };

export interface RetainedPdfPorts {
  files: Files;
  printing: Printing;
  sharing: Sharing;
  askServer: AskServer;
}

/**
 * How a printed document goes out: made once as a PDF file, which is then printed, shared or exported. When that fails,
 * the user is told by the `name` of the document.
 */
export function createRetainedPdfs(
  { files, printing, sharing, askServer }: RetainedPdfPorts,
  name = 'target',
) {
  async function requireReadable(uri: string, action: string): Promise<void> {
    if (isLocalFile(uri) && (await holdsContent(files, uri))) return;
    throw new Error(`TallowVane ${name} ${action} did not produce a readable local PDF.`);
  }

  return {
    async createRetainedFixedTargetPdf(pages: FixedTargetPages): Promise<RetainedTargetPdf> {
      const { html, widthPoints, heightPoints, fileName } = pages;
      const rendered = await printing.toPdf(
        { html, widthPt: widthPoints, heightPt: heightPoints },
        askServer,
      );
      await requireReadable(rendered.uri, 'output');
      const uri = files.documents + fileName;
      await placeWhole(files, uri, async (beside) => {
        await files.copy(rendered.uri, beside);
        await requireReadable(beside, 'output');
      });
      return Object.freeze({ uri, fileName, numberOfPages: rendered.pageCount });
    },

    async openRetainedTargetPrintDialog({ uri }: Pick<RetainedTargetPdf, 'uri'>): Promise<void> {
      await requireReadable(uri, 'print');
      await printing.openDialog(uri);
    },

    async shareRetainedTargetPdf(
      { uri }: Pick<RetainedTargetPdf, 'uri'>,
      dialogTitle: string,
    ): Promise<void> {
      await requireReadable(uri, 'share');
      if (!(await sharing.available())) throw new Error('Sharing is not available on this device.');
      await sharing.file(uri, { mediaType: PDF, dialogTitle });
    },

    async exportRetainedTargetPdfToFiles({
      uri,
      fileName,
    }: Pick<RetainedTargetPdf, 'uri' | 'fileName'>): Promise<RetainedTargetPdfExport> {
      await requireReadable(uri, 'export');
      const base64 = await files.readBase64(uri);
      if (!base64) throw new Error('TallowVane could not prepare the PDF for export.');
      const saved = await files.saveToPickedFolder(fileName, PDF, base64);
      if (!saved) return Object.freeze({ status: 'cancelled', uri: null });
      if (!(saved.size > 0)) {
        throw new Error('TallowVane could not verify the exported PDF in the selected folder.');
      }
      return Object.freeze({ status: 'exported', uri: saved.uri });
    },
  };
}
