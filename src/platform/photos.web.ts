/*
 * Gets photos through the browser's file chooser and shows stored ones by object addresses. What
 * is picked is a copy in the cache folder already; it is then loaded once, unseen, to learn its
 * size.
 */
import { files } from './files';
import type { Photos, ShownPhoto } from './photos';
import { pickFiles } from './picked-files';

/**
 * The caller has to close what it gets: until then the browser keeps the photo's bytes for the
 * address.
 */
async function show(uri: string): Promise<ShownPhoto | null> {
  try {
    const photo = new Blob([(await files.readBytes(uri)) as Uint8Array<ArrayBuffer>]);
    const address = URL.createObjectURL(photo);
    return { address, close: () => URL.revokeObjectURL(address) };
  } catch {
    return null;
  }
}

/** The browser measures a photo as it displays it; one that it can't display has no size. */
async function sizeOf(uri: string): Promise<{ width: number; height: number }> {
  const shown = await show(uri);
  const image = new Image();
  image.src = shown?.address ?? '';
  // A photo that fails to decode is still picked, with size 0. The address must last until
  // decoding has ended.
  await image.decode().catch(() => {});
  shown?.close();
  return { width: image.naturalWidth, height: image.naturalHeight };
}

export const photos: Photos = {
  async pick(source) {
    const camera = source === 'camera' ? { capture: 'environment' as const } : {};
    const [photo] = (await pickFiles({ accept: 'image/*', ...camera })) ?? [];
    if (!photo) return null;
    const { uri, name, mediaType } = photo;
    return { uri, ...(await sizeOf(uri)), fileName: name, mediaType };
  },
  // No photo is kept for a later pick here.
  recover: async () => false,
  show,
};
