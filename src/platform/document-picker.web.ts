import type { DocumentPicker, PickedDocument } from './document-picker';
import { files } from './files';

function chooseFiles(mediaTypes: string[], multiple: boolean): Promise<File[] | null> {
  const input = Object.assign(document.createElement('input'), {
    type: 'file',
    accept: mediaTypes.filter((type) => type !== '*/*').join(','),
    multiple,
  });
  return new Promise((resolve) => {
    input.addEventListener('change', () => resolve([...(input.files ?? [])]));
    input.addEventListener('cancel', () => resolve(null));
    input.click();
  });
}

async function copyToCache(file: File): Promise<PickedDocument> {
  const folder = `${files.cache}picked/${crypto.randomUUID()}/`;
  await files.makeFolder(folder);
  const uri = folder + encodeURIComponent(file.name);
  await files.writeBytes(uri, new Uint8Array(await file.arrayBuffer()));
  return { uri, name: file.name, mediaType: file.type || null, size: file.size };
}

export const documentPicker: DocumentPicker = {
  async pick({ mediaTypes, multiple = false }) {
    const chosen = await chooseFiles(mediaTypes, multiple);
    return chosen && Promise.all(chosen.map(copyToCache));
  },
};
