import { ImageManipulator, SaveFormat } from 'expo-image-manipulator';

export interface Drawing {
  /** In pixels. A smaller photo keeps its size. */
  longestSide: number;
  /** Above 0, and 1 at most. */
  quality: number;
}

/**
 * Draws a photo anew as a JPEG, upright without the camera's rotation mark, and gives its address in the cache folder.
 * Fails with a photo that this device can't read.
 */
export type RedrawPhoto = (uri: string, drawing: Drawing) => Promise<string>;

export const redrawPhoto: RedrawPhoto = async (uri, { longestSide, quality }) => {
  const photo = ImageManipulator.manipulate(uri);
  const whole = await photo.renderAsync();
  const { width, height } = whole;
  if (Math.max(width, height) > longestSide) {
    photo.resize(width > height ? { width: longestSide } : { height: longestSide });
  }
  const drawn = await photo.renderAsync();
  const { uri: drawnUri } = await drawn.saveAsync({ compress: quality, format: SaveFormat.JPEG });
  // Each holds four bytes a pixel, until the phone finds the time to tidy up.
  for (const held of [whole, drawn, photo]) held.release();
  return drawnUri;
};
