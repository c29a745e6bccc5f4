import type { Files } from '../platform/files';
import type { AskServer, Printing } from '../platform/printing';
import type { Sharing } from '../platform/sharing';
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

/** How a printed document goes out: made once as a PDF file, which is then printed, shared or exported. */
export function createRetainedPdfs({ files, printing, sharing, askServer }: RetainedPdfPorts) {
  async function requireReadable(uri: string, action: string): Promise<void> {
    if (isLocalFile(uri) && (await holdsContent(files, uri))) return;
    throw new Error(`${action} did not produce a readable local PDF.`);
  }

  return {
    async createRetainedFixedTargetPdf(pages: FixedTargetPages): Promise<RetainedTargetPdf> {
      const { html, widthPoints, heightPoints, fileName } = pages;
      const rendered = await printing.toPdf(
        { html, widthPt: widthPoints, heightPt: heightPoints },
        askServer,
      );
      await requireReadable(rendered.uri, 'TallowVane target output');
      const uri = files.documents + fileName;
      const beside = `${uri}.new`;
      // The last one stays until the new one is known to be whole.
      try {
        await files.copy(rendered.uri, beside);
        await requireReadable(beside, 'TallowVane target output');
        await files.move(beside, uri);
      } catch (error) {
        await files.delete(beside).catch(() => {});
        throw error;
      }
      return Object.freeze({ uri, fileName, numberOfPages: rendered.pageCount });
    },

    async openRetainedTargetPrintDialog({ uri }: Pick<RetainedTargetPdf, 'uri'>): Promise<void> {
      await requireReadable(uri, 'TallowVane target print');
      await printing.openDialog(uri);
    },

    async shareRetainedTargetPdf(
      { uri }: Pick<RetainedTargetPdf, 'uri'>,
      dialogTitle: string,
    ): Promise<void> {
      await requireReadable(uri, 'TallowVane target share');
      if (!(await sharing.available())) throw new Error('Sharing is not available on this device.');
      await sharing.file(uri, { mediaType: PDF, dialogTitle });
    },

    async exportRetainedTargetPdfToFiles({
      uri,
      fileName,
    }: Pick<RetainedTargetPdf, 'uri' | 'fileName'>): Promise<RetainedTargetPdfExport> {
      await requireReadable(uri, 'TallowVane target export');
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
