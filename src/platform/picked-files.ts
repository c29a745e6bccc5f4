/*
 * Lets the user choose files in the browser and copies them to the cache folder, so that the rest
 * of the app can go by addresses as on the phone.
 */
import type { PickedDocument } from './document-picker';
import { files } from './files';

interface Wanted {
  accept: string;
  multiple?: boolean;
  /** Phones then open their camera. */
  capture?: 'environment';
}

/**
 * Without the cancel event, the promise would stay open forever when the user closes the chooser.
 */
function choose(wanted: Wanted): Promise<File[] | null> {
  const input = Object.assign(document.createElement('input'), { type: 'file', ...wanted });
  return new Promise((resolve) => {
    input.addEventListener('change', () => resolve([...(input.files ?? [])]));
    input.addEventListener('cancel', () => resolve(null));
    input.click();
  });
}

async function copyToCache(file: File): Promise<PickedDocument> {
  // A folder for each file keeps two of the same name apart.
  const folder = `${files.cache}picked/${crypto.randomUUID()}/`;
  await files.makeFolder(folder);
  // Encoded, a name can't break the address: "50% #1.jpg" becomes "50%25%20%231.jpg".
  const uri = folder + encodeURIComponent(file.name);
  await files.writeBytes(uri, new Uint8Array(await file.arrayBuffer()));
  return { uri, name: file.name, mediaType: file.type || null, size: file.size };
}

/** Files that the user picks in the browser, as copies; null when none was picked. */
export async function pickFiles(wanted: Wanted): Promise<PickedDocument[] | null> {
  const chosen = await choose(wanted);
  // One copy that fails makes the whole pick fail.
  return chosen && Promise.all(chosen.map(copyToCache));
}
