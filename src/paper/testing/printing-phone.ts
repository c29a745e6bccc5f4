import type { PagesToPrint } from '../../platform/printing';
import { memoryFiles } from '../../testing/memory-files';

const RENDERED = 'file:///cache/printed.pdf';

/** A phone that prints and shares. Its printer writes the HTML into the file, in place of a PDF. */
export function printingPhone() {
  const files = memoryFiles();
  const printed: PagesToPrint[] = [];
  const sent: string[] = [];
  const phone = { canShare: true };
  return {
    files,
    phone,
    /** What was made into a PDF file. */
    printed,
    /** The addresses that went to the printer or to another app. */
    sent,
    printing: {
      async toPdf(pages: PagesToPrint) {
        printed.push(pages);
        await files.writeText(RENDERED, pages.html);
        return { uri: RENDERED, pageCount: pages.html.split('class="page"').length - 1 };
      },
      openDialog: async (uri: string) => void sent.push(`printer ${uri}`),
    },
    sharing: {
      available: async () => phone.canShare,
      file: async (uri: string) => void sent.push(uri),
      text: async () => 'shared' as const,
    },
    askServer: async () => new Response(),
  };
}
