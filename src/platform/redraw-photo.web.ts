import { files } from './files';
import type { RedrawPhoto } from './redraw-photo';

export const redrawPhoto: RedrawPhoto = async (uri, { longestSide, quality }) => {
  const photo = await createImageBitmap(new Blob([(await files.readBytes(uri)) as Uint8Array<ArrayBuffer>]));
  const scale = Math.min(1, longestSide / Math.max(photo.width, photo.height));
  const canvas = new OffscreenCanvas(Math.round(photo.width * scale), Math.round(photo.height * scale));
  const pen = canvas.getContext('2d')!;
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(photo, 0, 0, canvas.width, canvas.height);
  photo.close();
  const drawn = await canvas.convertToBlob({ type: 'image/jpeg', quality });
  const drawnUri = `${uri}.jpg`;
  await files.writeBytes(drawnUri, new Uint8Array(await drawn.arrayBuffer()));
  return drawnUri;
};
