import type { Files } from '../platform/files';
import { placeWhole } from '../platform/place-whole';
import type { AskServer, Printing } from '../platform/printing';
import type { Sharing } from '../platform/sharing';
import { holdsContent, isLocalFile } from './readable-file';

const PDF = 'application/pdf';

interface DocumentPlace {
  fileName: string;
  /** Among the app's documents, unless another folder is named: there, what was made earlier stays. */
  folder?: string;
}

/** A document whose pages have one exact size: it becomes a PDF file. */
export interface FixedPages extends DocumentPlace {
  html: string;
  widthPoints: number;
  heightPoints: number;
}

/** Any other document: a workbook, a table or an archive. */
export interface DocumentFile extends DocumentPlace {
  mediaType: string;
  bytes: Uint8Array;
}

/** A document as it stays on the phone until the same one is made again; a PDF file unless it says otherwise. */
export interface KeptDocument {
  readonly uri: string;
  readonly fileName: string;
  readonly mediaType?: string;
}

export interface KeptPdf extends KeptDocument {
  readonly numberOfPages: number;
}

type SentDocument = Pick<KeptDocument, 'uri' | 'mediaType'>;

const kindOf = ({ mediaType }: SentDocument): string => (mediaType ? 'file' : 'PDF');

export type DocumentExport =
  | { readonly status: 'exported'; readonly uri: string }
  | { readonly status: 'cancelled'; readonly uri: null };

export interface WaysOutPorts {
  files: Files;
  printing: Printing;
  sharing: Sharing;
  askServer: AskServer;
}

/**
 * How documents leave the app: each is first kept as a file, which is then printed, shared or exported. When that fails,
 * the user is told by the `name` of the documents.
 */
export function createWaysOut({ files, printing, sharing, askServer }: WaysOutPorts, name: string) {
  async function requireReadable(kept: SentDocument, action: string): Promise<void> {
    if (isLocalFile(kept.uri) && (await holdsContent(files, kept.uri))) return;
    throw new Error(`TallowVane ${name} ${action} did not produce a readable local ${kindOf(kept)}.`);
  }

  async function keep(
    { fileName, folder = files.documents }: DocumentPlace,
    write: (uri: string) => Promise<void>,
  ): Promise<KeptDocument> {
    const uri = folder + fileName;
    await files.makeFolder(folder);
    await placeWhole(files, uri, write);
    return { uri, fileName };
  }

  const waysOut = {
    async keepPages(pages: FixedPages): Promise<KeptPdf> {
      const { html, widthPoints: widthPt, heightPoints: heightPt } = pages;
      const rendered = await printing.toPdf({ html, widthPt, heightPt }, askServer);
      await requireReadable(rendered, 'output');
      const kept = await keep(pages, async (uri) => {
        await files.copy(rendered.uri, uri);
        await requireReadable({ uri }, 'output');
      });
      return Object.freeze({ ...kept, numberOfPages: rendered.pageCount });
    },

    async keepFile(file: DocumentFile): Promise<KeptDocument> {
      const kept = await keep(file, (uri) => files.writeBytes(uri, file.bytes));
      return Object.freeze({ ...kept, mediaType: file.mediaType });
    },

    /** Opens the print dialog for a PDF file. */
    async print(kept: Pick<KeptDocument, 'uri'>): Promise<void> {
      await requireReadable(kept, 'print');
      await printing.openDialog(kept.uri);
    },

    canShare: () => sharing.available(),

    async share(kept: SentDocument, dialogTitle: string): Promise<void> {
      await requireReadable(kept, 'share');
      if (!(await sharing.available())) throw new Error('Sharing is not available on this device.');
      await sharing.file(kept.uri, { mediaType: kept.mediaType ?? PDF, dialogTitle });
    },

    async exportToFiles(kept: KeptDocument): Promise<DocumentExport> {
      await requireReadable(kept, 'export');
      const { uri, fileName, mediaType = PDF } = kept;
      const base64 = await files.readBase64(uri);
      if (!base64) throw new Error(`TallowVane could not prepare the ${kindOf(kept)} for export.`);
      const saved = await files.saveToPickedFolder(fileName, mediaType, base64);
      if (!saved) return Object.freeze({ status: 'cancelled', uri: null });
      if (!(saved.size > 0)) {
        throw new Error(`TallowVane could not verify the exported ${kindOf(kept)} in the selected folder.`);
      }
      return Object.freeze({ status: 'exported', uri: saved.uri });
    },
  };

  return {
    ...waysOut,

    /** The ways out of one kind of document. Each makes it anew and keeps it with `keep`, then sends that very file. */
    outputOf: <Input extends unknown[], Kept extends KeptDocument>(
      keep: (...input: Input) => Promise<Kept>,
      shareTitle: string,
    ) => ({
      print: async (...input: Input): Promise<void> => waysOut.print(await keep(...input)),
      exportToFiles: async (...input: Input): Promise<DocumentExport> =>
        waysOut.exportToFiles(await keep(...input)),
      async share(...input: Input): Promise<Kept> {
        const kept = await keep(...input);
        await waysOut.share(kept, shareTitle);
        return kept;
      },
    }),
  };
}

export type WaysOut = ReturnType<typeof createWaysOut>;
