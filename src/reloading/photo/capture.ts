import { keepPickedFile, type PickedFilePorts } from '../../core/picked-file';
import { type PickPhotoPorts, pickPhoto } from '../../core/picked-photo';
import type { DocumentStore } from '../../document/document-store';
import type { PhotoSource } from '../../platform/photos';
import { activeLoad } from '../../records/active-pair';
import { makeId } from '../../shared/ids';
import { recipeOf } from '../batch/seen-recipe';
import { createReloadPhotoDraft, type ReloadPhotoDraft } from './draft';
import { imageExtension } from './image-type';

export interface CapturePorts extends PickedFilePorts, PickPhotoPorts {
  documents: Pick<DocumentStore, 'latest'>;
}

/** Handwriting stays readable, and the photo gets through on a weak signal. */
const READABLE_QUALITY = 0.75;

const NO_LOAD = 'Select an active load before capturing a reloading batch.';

/** Takes or chooses the photo of a form and keeps its file; gives the draft that it begins, null when cancelled. */
export async function captureFormPhoto(
  { documents, ...ports }: CapturePorts,
  source: PhotoSource,
  { targetBatchId, worksheetTemplate }: Pick<ReloadPhotoDraft, 'targetBatchId' | 'worksheetTemplate'>,
): Promise<ReloadPhotoDraft | null> {
  // Before the camera opens: a photo that is for no load couldn't be kept.
  const load = activeLoad(documents.latest());
  if (!load) throw new Error(NO_LOAD);
  const photo = await pickPhoto(ports, source, { quality: READABLE_QUALITY });
  // Another account's record may be open by now.
  const isSameRecord = documents.latest().loads.some(({ id }) => id === load.id);
  if (!photo || !isSameRecord) return null;

  const id = makeId('reload-photo');
  const name = `${id}.${imageExtension(photo.fileName || photo.uri)}`;
  const { uri: localImageUri } = await keepPickedFile(ports, photo.uri, { folder: 'reload-photos', name });
  const { ownerUserId = 'local-owner' } = documents.latest().settings;
  return createReloadPhotoDraft({
    id,
    ownerUserId,
    loadId: load.id,
    localImageUri,
    targetBatchId,
    worksheetTemplate,
    recipe: recipeOf(load),
  });
}
