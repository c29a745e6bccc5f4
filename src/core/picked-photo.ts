import type { PhotoSource, Photos, PickedPhoto } from '../platform/photos';
import { dropPickedCopy, type PickedFilePorts } from './picked-file';

export interface PickPhotoPorts extends Pick<PickedFilePorts, 'files'> {
  photos: Pick<Photos, 'pick'>;
}

const UNREADABLE = 'This photo can’t be opened. Choose a JPEG or PNG picture.';

/** Has the user take or choose a photo; null when they change their mind. What nobody could look at later is refused. */
export async function pickPhoto(
  { photos, files }: PickPhotoPorts,
  source: PhotoSource,
  { quality, refusal = UNREADABLE }: { quality?: number; refusal?: string } = {},
): Promise<PickedPhoto | null> {
  const photo = await photos.pick(source, quality);
  if (!photo || (photo.width > 0 && photo.height > 0)) return photo;
  await dropPickedCopy({ files }, photo.uri);
  throw new Error(refusal);
}
