import { download } from './download';
import { files } from './files';
import type { Sharing } from './sharing';
import { toast } from './toast';

/** Impossible when the browser has no share sheet for this, or refuses it so long after the user's press. */
async function shareByBrowser(content: ShareData): Promise<'shared' | 'cancelled' | 'impossible'> {
  if (!navigator.canShare?.(content)) return 'impossible';
  try {
    await navigator.share(content);
  } catch (error) {
    const { name } = error as DOMException;
    if (name === 'NotAllowedError') return 'impossible';
    if (name !== 'AbortError') throw error;
    return 'cancelled';
  }
  return 'shared';
}

export const sharing: Sharing = {
  available: async () => true,
  async file(address, { mediaType, dialogTitle }) {
    const name = decodeURIComponent(address.slice(address.lastIndexOf('/') + 1));
    const bytes = await files.readBytes(address);
    const file = new File([bytes as Uint8Array<ArrayBuffer>], name, { type: mediaType });
    const outcome = await shareByBrowser({ files: [file], title: dialogTitle });
    if (outcome === 'impossible') download(name, file);
  },
  async text(message, { dialogTitle }) {
    const outcome = await shareByBrowser({ text: message, title: dialogTitle });
    if (outcome !== 'impossible') return outcome;
    await navigator.clipboard.writeText(message);
    toast.show('Copied. Paste it where you want to share it.');
    return 'copied';
  },
};
