import { type FitPhotoPorts, fitPhoto } from '../../../../core/fit-photo';
import type { PickedDocument } from '../../../../platform/document-picker';
import { fileEnding } from '../../../../shared/file-name';
import { SUPPORTING_ATTACHMENT_MAX_BYTES, supportingAttachmentMime } from '../../../capture/attachments';

/** What is added of a file that was kept, but is too large to travel. */
export const ONLY_HERE =
  ' This file is larger than the 8 MiB that the server takes: it stays on this phone and in the archives that you share.';

/** A picked file as it is to be kept: a photo that is too large for the server is a smaller one now. */
export async function fitDocument(ports: FitPhotoPorts, picked: PickedDocument): Promise<PickedDocument> {
  const { uri, name, mediaType } = picked;
  const isPhoto = (supportingAttachmentMime(mediaType, name) ?? mediaType ?? '').startsWith('image/');
  if (!isPhoto || !(await fitPhoto(ports, uri, SUPPORTING_ATTACHMENT_MAX_BYTES))) return picked;
  const isNamedSo = fileEnding(name, '') === 'jpg';
  return { uri, name: isNamedSo ? name : `${name}.jpg`, mediaType: 'image/jpeg', size: null };
}
