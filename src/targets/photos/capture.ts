import type { Files } from '../../platform/files';
import type { PhotoSource, Photos, PickedPhoto } from '../../platform/photos';
import type { Sha256 } from '../../platform/sha256';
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

export interface CapturePorts {
  photos: Pick<Photos, 'pick'>;
  files: Pick<Files, 'documents' | 'makeFolder' | 'move' | 'readBytes'>;
  sha256: Sha256;
}

/** Takes or chooses a photo and keeps it as it is; null when the user changes their mind. */
export async function capturePhoto(
  { photos, files, sha256 }: CapturePorts,
  source: PhotoSource,
  shot: Pick<PhotographedShot, 'id' | 'targetId'>,
): Promise<PendingPhotoCapture | null> {
  const photo = await photos.pick(source);
  if (!photo) return null;
  const { width, height } = photo;
  if (!width || !height) throw new Error('The selected photo has no usable pixel dimensions.');
  if (!files.documents) throw new Error('TallowVane app-private document storage is unavailable.');
  const id = makeId('target-photo');
  const folder = `${files.documents}target-photos/`;
  const uri = `${folder}${id}.${photoExtension(photo)}`;
  await files.makeFolder(folder);
  await files.move(photo.uri, uri);
  return {
    id,
    uri,
    sha256: await sha256(await files.readBytes(uri)),
    width,
    height,
    capturedAt: nowIso(),
    shotEventId: shot.id,
    shotTargetId: shot.targetId,
  };
}

/** From the photo's name, else from its kind. */
export function photoExtension({ fileName, mediaType }: Pick<PickedPhoto, 'fileName' | 'mediaType'>): string {
  const told = fileName?.split('.').at(-1) || mediaType?.split('/').at(-1) || 'jpg';
  const extension = told.toLowerCase().replace(/[^a-z0-9]/g, '');
  return extension === 'jpeg' ? 'jpg' : extension || 'jpg';
}
