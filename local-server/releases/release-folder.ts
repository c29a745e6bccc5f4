/*
 * Finds the Android apps in a folder and tells which is newest, which has a given version and what
 * notes belong to it. Every lookup lists the folder again, so apps can be added or removed while
 * the server runs. The contents come through two caching readers, one for apps and one for notes,
 * which turn a failure into null. Callers therefore see a shorter list or the default notes
 * instead of an error.
 */
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { QUENLARK_ANDROID_PACKAGE } from '../../src/account/updates/release-policy';
import { type AndroidAppFacts, inMemory, readAndroidApp } from '../../src/shared/android-app';
import { errorText } from '../../src/shared/error-text';
import { membersOf } from '../../src/shared/stored-values';

export interface Release extends AndroidAppFacts {
  path: string;
  sizeBytes: number;
  sha256: string;
  publishedAt: string;
}

/**
 * Reads each file once, and again when it changes. One that can't be read is passed over, and the server's window
 * says so.
 */
function createReader<Content>(read: (path: string, modified: Date) => Promise<Content>) {
  // The promise is kept, not its result, so calls that overlap share one reading. A failure is
  // kept as null as well, which limits the warning to once per state of the file.
  const known = new Map<string, { state: string; content: Promise<Content | null> }>();

  return async function contentOf(path: string): Promise<Content | null> {
    const file = await stat(path).catch(() => null);
    // Size and modification time stand for the content: a change that alters neither goes
    // unnoticed. A broken link counts as `missing`.
    const state = file ? `${file.size} ${file.mtimeMs}` : 'missing';
    const before = known.get(path);
    if (before?.state === state) return before.content;
    const reading = file?.isFile() ? read(path, file.mtime) : Promise.reject(new Error('It is no file.'));
    const content = reading.catch((error) => {
      console.warn(`${path} is passed over. ${errorText(error, '')}`);
      return null;
    });
    // No await may come between the lookup above and this line, or two calls could both start
    // reading.
    known.set(path, { state, content });
    return content;
  };
}

/**
 * An error thrown here reaches the reader's catch, which passes the file over. The hash and the
 * size come from the same bytes as the facts, and the file's modification time serves as the time
 * of publication.
 */
async function readRelease(path: string, modified: Date): Promise<Release> {
  const file = await readFile(path);
  const facts = await readAndroidApp(inMemory(file));
  if (facts.packageName !== QUENLARK_ANDROID_PACKAGE) throw new Error('It is another app.');
  const sha256 = createHash('sha256').update(file).digest('hex');
  return { ...facts, path, sizeBytes: file.length, sha256, publishedAt: modified.toISOString() };
}

const NO_NOTES = { required: false, releaseNotes: [] as unknown[] };
const MOST_NOTES = 20;
const LONGEST_NOTE = 500;

/** The phones refuse a release with other notes altogether. */
const isNote = (note: unknown) =>
  typeof note === 'string' && note.trim() !== '' && note.length <= LONGEST_NOTE;

/**
 * Missing notes count as an empty list, but one bad note rejects the whole file, its `required`
 * mark included.
 */
async function readNotes(path: string): Promise<typeof NO_NOTES> {
  const { required, releaseNotes } = membersOf(JSON.parse(await readFile(path, 'utf8')));
  const notes = releaseNotes ?? [];
  if (!Array.isArray(notes) || notes.length > MOST_NOTES || !notes.every(isNote)) {
    throw new Error(
      `Its "releaseNotes" may be a list of ${MOST_NOTES} texts, each of ${LONGEST_NOTE} characters.`,
    );
  }
  // Only a literal `true` counts; the text "true" does not.
  return { required: required === true, releaseNotes: notes };
}

/** The Android apps that the owner has put into a folder. */
export function createReleaseFolder(folder: string | undefined) {
  const releaseIn = createReader(readRelease);
  const notesIn = createReader(readNotes);

  async function releases(): Promise<Release[]> {
    // Without a folder, or with one that can't be listed, there are no names, so the `folder!`
    // below is never reached undefined.
    const names = folder ? await readdir(folder).catch(() => []) : [];
    const apps = names.filter((name) => name.endsWith('.apk'));
    const found = await Promise.all(apps.map((name) => releaseIn(join(folder!, name))));
    return found.filter((release) => release !== null);
  }

  return {
    // Sorted by falling version code, whatever the files are called; an empty folder gives
    // undefined.
    latest: async (): Promise<Release | undefined> =>
      (await releases()).sort((a, b) => b.versionCode - a.versionCode)[0],

    withVersion: async (versionCode: number): Promise<Release | undefined> =>
      (await releases()).find((release) => release.versionCode === versionCode),

    /** A JSON file of the same name beside the app may mark it as `required` and bring its `releaseNotes`. */
    async notesOf({ path }: Release): Promise<typeof NO_NOTES> {
      // For `new.apk` this is `new.json`. It is looked for first because most releases need none,
      // and the reader would warn of a missing file.
      const notes = path.replace(/\.apk$/, '.json');
      return (existsSync(notes) && (await notesIn(notes))) || NO_NOTES;
    },
  };
}
