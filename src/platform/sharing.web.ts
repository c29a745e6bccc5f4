import { download } from './download';
import { files } from './files';
import type { Sharing } from './sharing';
import { toast } from './toast';

/** False when the browser has no share sheet for this, or refuses it so long after the user's press. */
async function shareByBrowser(content: ShareData): Promise<boolean> {
  if (!navigator.canShare?.(content)) return false;
  try {
    await navigator.share(content);
  } catch (error) {
    const { name } = error as DOMException;
    if (name === 'NotAllowedError') return false;
    if (name !== 'AbortError') throw error;
  }
  return true;
}

export const sharing: Sharing = {
  available: async () => true,
  async file(address, { mediaType, dialogTitle }) {
    const name = decodeURIComponent(address.slice(address.lastIndexOf('/') + 1));
    const bytes = await files.readBytes(address);
    const file = new File([bytes as Uint8Array<ArrayBuffer>], name, { type: mediaType });
    if (!(await shareByBrowser({ files: [file], title: dialogTitle }))) download(name, file);
  },
  async text(message, { dialogTitle }) {
    if (await shareByBrowser({ text: message, title: dialogTitle })) return;
    await navigator.clipboard.writeText(message);
    toast.show('Copied. Paste it where you want to share it.');
  },
};
