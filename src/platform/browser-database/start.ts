import { DatabasesInUseError, type NativeConnection } from '../database-connection';
import { KeptFiles } from './kept-files';

/** After a reload, the page before may have the databases for a moment. */
const MOST_LOOKS = 40;
const LOOK_EVERY_MS = 50;

/** Makes this page the only one to use the databases, and gives the function that ends that; null while another one does. */
const claim = () =>
  new Promise<(() => void) | null>((resolve, reject) => {
    const keep = (lock: unknown) => (lock ? new Promise<void>((release) => resolve(release)) : resolve(null));
    navigator.locks.request('databases', { ifAvailable: true }, keep).catch(reject);
  });

/** Resolves once no other page has the databases, and claims nothing: several pages may wait for that. */
const untilFree = (): Promise<void> => navigator.locks.request('databases', () => {});

/** A busy browser takes seconds to answer, which says nothing of another page. */
async function claimDatabases(): Promise<() => void> {
  for (let looks = 0; looks < MOST_LOOKS; looks += 1) {
    const release = await claim();
    if (release) return release;
    await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS));
  }
  throw new DatabasesInUseError(
    'TallowVane is open in another tab. Once it is closed there, it opens here.',
    untilFree(),
  );
}

/** Gives the function that opens connections, once this page has the databases for itself. */
export async function startDatabases(): Promise<(fileName: string) => NativeConnection> {
  if (!navigator.locks || !navigator.storage?.getDirectory) {
    throw new Error(
      'This browser window keeps no files, so your records would be lost. Open TallowVane in a normal window of a current browser, at a secure address.',
    );
  }
  const release = await claimDatabases();
  const writer = new Worker(new URL('./writer', import.meta.url));
  try {
    const files = new KeptFiles(writer);
    // It is fetched and started while the worker reads the files, which takes long after years.
    const engine = import('./engine').then(({ loadEngine }) => loadEngine());
    const [openOn] = await Promise.all([engine, files.open()]);
    return openOn(files);
  } catch (error) {
    writer.terminate();
    release();
    throw error;
  }
}
