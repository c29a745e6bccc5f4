/*
 * Has the server make PDF files, keeps them in the cache folder and prints them from there. Each
 * new file overwrites the one before, so an address from toPdf leads to the latest print only.
 * Where the browser can show PDF files, a hidden frame opens the dialog; elsewhere the file is
 * downloaded and a toast says so.
 */
import { parseReply, serverSentence } from '../shared/server-reply';
import { download } from './download';
import { files } from './files';
import type { Printing } from './printing';
import { toast } from './toast';

/** One name for all: the browser never clears its cache folder by itself. */
const PRINTED = `${files.cache}printed.pdf`;
const NO_PRINTER = 'This server makes no PDF files. In the browser, printing needs the app’s own server.';
const NO_CONNECTION =
  'In the browser, the server makes PDF files, and it can’t be reached now. Try again when you are connected.';

/**
 * The status decides first: a 404 gets its own sentence whatever the body says. For others the
 * server's sentence is preferred, and the general one fills in when there is none.
 */
async function refusal(reply: Response): Promise<Error> {
  if (reply.status === 404) return new Error(NO_PRINTER);
  return new Error(
    serverSentence(parseReply(await reply.text())) ?? 'The server could not make the PDF file.',
  );
}

let frame: HTMLIFrameElement | null = null;

/** The browser's own PDF viewer prints, unseen. Its frame must outlast the dialog, so the next one removes it. */
async function printInFrame(pdf: Blob): Promise<void> {
  // The earlier PDF is let go only now, so one at most stays in memory between prints.
  if (frame) URL.revokeObjectURL(frame.src);
  frame?.remove();
  const viewer = document.createElement('iframe');
  frame = viewer;
  viewer.src = URL.createObjectURL(pdf);
  viewer.style.cssText = 'position: fixed; width: 1px; height: 1px; border: 0; opacity: 0';
  await new Promise((loaded) => {
    // The handler is set before the frame joins the page, because that starts the loading;
    // printing must wait until the PDF is there.
    viewer.onload = loaded;
    document.body.append(viewer);
  });
  viewer.contentWindow?.print();
}

export const printing: Printing = {
  async toPdf(pages, askServer) {
    const reply = await askServer('/local/print', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(pages),
    }).catch((cause) => {
      // Only a request that got no reply ends here; one with an error status goes on to the check
      // below.
      throw new Error(NO_CONNECTION, { cause });
    });
    if (!reply.ok) throw await refusal(reply);
    await files.writeBytes(PRINTED, new Uint8Array(await reply.arrayBuffer()));
    // Without the header the count is 0, since Number(null) is 0.
    return { uri: PRINTED, pageCount: Number(reply.headers.get('Page-Count')) };
  },

  async openDialog(uri) {
    const content = (await files.readBytes(uri)) as Uint8Array<ArrayBuffer>;
    const pdf = new Blob([content], { type: 'application/pdf' });
    if (navigator.pdfViewerEnabled) return printInFrame(pdf);
    // The download is named by what follows the last slash: printed.pdf for a file from toPdf.
    download(uri.slice(uri.lastIndexOf('/') + 1), pdf);
    toast.show(
      'This browser can’t print a PDF file itself. It is among your downloads: print it from there.',
    );
  },
};
