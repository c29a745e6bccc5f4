import { keepPickedFile, type PickedFilePorts } from '../../core/picked-file';
import type { PhotoSource, Photos } from '../../platform/photos';
import { fileEnding } from '../../shared/file-name';
import { makeId } from '../../shared/ids';
import { nowIso } from '../../shared/times';
import type { PhotographedShot } from './photographed-shot';

/** A photo that is kept already, but whose sheet isn't known yet. */
export interface PendingPhotoCapture {
  id: string;
  uri: string;
  sha256: string;
  width: number;
  height: number;
  capturedAt: string;
  /** The shot that was chosen when the photo was taken. */
  shotEventId: string;
  shotTargetId: string;
}

export interface CapturePorts extends PickedFilePorts {
  photos: Pick<Photos, 'pick'>;
}

/** Takes or chooses a photo and keeps it as it is; null when the user changes their mind. */
export async function capturePhoto(
  { photos, ...ports }: CapturePorts,
  source: PhotoSource,
  shot: Pick<PhotographedShot, 'id' | 'targetId'>,
): Promise<PendingPhotoCapture | null> {
  const photo = await photos.pick(source);
  if (!photo) return null;
  const { width, height, fileName, mediaType } = photo;
  if (!width || !height) throw new Error('The selected photo has no usable pixel dimensions.');
  const id = makeId('target-photo');
  const name = `${id}.${fileEnding(fileName || mediaType?.replace('/', '.') || '', 'jpg')}`;
  const { uri, sha256 } = await keepPickedFile(ports, photo.uri, { folder: 'target-photos', name });
  return {
    id,
    uri,
    sha256,
    width,
    height,
    capturedAt: nowIso(),
    shotEventId: shot.id,
    shotTargetId: shot.targetId,
  };
}
