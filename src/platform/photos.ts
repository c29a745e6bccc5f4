import {
  getPendingResultAsync,
  type ImagePickerAsset,
  launchCameraAsync,
  launchImageLibraryAsync,
  requestCameraPermissionsAsync,
} from 'expo-image-picker';
import { files } from './files';

export type PhotoSource = 'camera' | 'library';

export interface PickedPhoto {
  /** A copy in the cache folder, as the camera made it. */
  uri: string;
  /** In pixels as the photo is displayed, after the camera's rotation mark; 0 when it can't be displayed. */
  width: number;
  height: number;
  fileName: string | null;
  mediaType: string | null;
}

export interface ShownPhoto {
  /** What an image on the screen takes as its source. */
  address: string;
  close(): void;
}

export interface Photos {
  /**
   * Null when the user takes or chooses none; fails with a sentence when the phone doesn't allow it. A `quality` below 1
   * makes the phone draw the photo anew, for one that is to travel.
   */
  pick(source: PhotoSource, quality?: number): Promise<PickedPhoto | null>;
  /**
   * Asks for the photo of a camera behind which Android had ended the app; true: there is one, and the next `pick` gives
   * it.
   */
  recover(): Promise<boolean>;
  /** One of the app's own photos for the screen; null when this phone doesn't have it. */
  show(uri: string): Promise<ShownPhoto | null>;
}

async function launch(source: PhotoSource, quality: number) {
  const options = { mediaTypes: 'images' as const, quality };
  // The system's own chooser hands over the chosen photo only, and asks for nothing.
  if (source === 'library') return launchImageLibraryAsync(options);
  const { granted } = await requestCameraPermissionsAsync();
  if (!granted) throw new Error('Camera permission was not granted.');
  return launchCameraAsync(options);
}

function picked(photo: ImagePickerAsset): PickedPhoto {
  const { uri, width, height, fileName = null, mimeType = null } = photo;
  // Android's size of what it can't decode is -1.
  return { uri, width: Math.max(0, width), height: Math.max(0, height), fileName, mediaType: mimeType };
}

let recovered: PickedPhoto | null = null;

export const photos: Photos = {
  async pick(source, quality = 1) {
    const waiting = recovered;
    recovered = null;
    if (waiting) return waiting;
    const [photo] = (await launch(source, quality)).assets ?? [];
    return photo ? picked(photo) : null;
  },
  async recover() {
    const result = await getPendingResultAsync();
    const photo = result && 'assets' in result && result.assets?.[0];
    // One that waits since an earlier question may be another account's.
    recovered = photo ? picked(photo) : null;
    return recovered !== null;
  },
  async show(uri) {
    const { exists } = await files.info(uri);
    return exists ? { address: uri, close: () => {} } : null;
  },
};
