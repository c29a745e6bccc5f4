import { keepPickedFile, type PickedFilePorts } from '../../core/picked-file';
import { type PickPhotoPorts, pickPhoto } from '../../core/picked-photo';
import type { CodeScanner } from '../../platform/code-scanner';
import type { PhotoSource } from '../../platform/photos';
import { fileEnding } from '../../shared/file-name';
import { makeId } from '../../shared/ids';
import { nowIso } from '../../shared/times';
import type { PixelPoint } from './homography';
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
  /** Empty where none of our sheets was noted for it. */
  shotTargetId: string;
  /** What the code on the photo says; empty when none can be read. */
  code: string;
  /** Where the middle of that code is, as far as this phone can tell. None where two copies of the sheet are on the photo. */
  codePlace?: PixelPoint;
}

export interface CapturePorts extends PickedFilePorts, PickPhotoPorts {
  codeScanner: Pick<CodeScanner, 'findCodes'>;
}

const UNREADABLE = 'The selected photo has no usable pixel dimensions. Choose a JPEG or PNG picture.';

/** Takes or chooses a photo and keeps it as it is; null when the user changes their mind. */
export async function capturePhoto(
  ports: CapturePorts,
  source: PhotoSource,
  shot: Pick<PhotographedShot, 'id' | 'targetId'>,
  /** What the code of the shot's sheet says, where that is known. */
  ownCode: string | undefined,
): Promise<PendingPhotoCapture | null> {
  const photo = await pickPhoto(ports, source, { refusal: UNREADABLE });
  if (!photo) return null;
  const { width, height, fileName, mediaType } = photo;
  // Before the photo is kept: one that is kept must never wait without its code.
  const codes = await ports.codeScanner.findCodes(photo.uri).catch(() => []);
  // Another sheet may hang beside the one that was photographed.
  const code = (codes.find(({ text }) => text === ownCode) ?? codes[0])?.text ?? '';
  const [found, second] = codes.filter(({ text }) => text === code);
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
    code: code.trim().toUpperCase(),
    ...(found?.middle && !second && { codePlace: found.middle }),
  };
}
