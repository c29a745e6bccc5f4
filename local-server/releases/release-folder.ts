import { createHash } from 'node:crypto';
import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { type AndroidAppFacts, readAndroidApp } from '../../src/shared/android-app';
import { errorText } from '../../src/shared/error-text';
import { listOf, membersOf } from '../../src/shared/stored-values';

export interface Release extends AndroidAppFacts {
  path: string;
  sizeBytes: number;
  sha256: string;
  publishedAt: string;
}

/** The Android apps that the owner has put into a folder. A file is looked into once, and again when it changes. */
export function createReleaseFolder(folder: string | undefined) {
  const known = new Map<string, Promise<Release | null>>();

  async function read(path: string, modified: Date): Promise<Release | null> {
    try {
      const file = await readFile(path);
      const sha256 = createHash('sha256').update(file).digest('hex');
      const publishedAt = modified.toISOString();
      return { ...readAndroidApp(file), path, sizeBytes: file.length, sha256, publishedAt };
    } catch (error) {
      console.warn(`${path} is not offered. ${errorText(error, '')}`);
      return null;
    }
  }

  async function releases(): Promise<Release[]> {
    const names = folder ? await readdir(folder).catch(() => []) : [];
    const found = names
      .filter((name) => name.endsWith('.apk'))
      .map(async (name) => {
        const path = join(folder!, name);
        const { size, mtime } = await stat(path);
        const key = `${path} ${size} ${mtime.getTime()}`;
        const release = known.get(key) ?? read(path, mtime);
        known.set(key, release);
        return release;
      });
    return (await Promise.all(found)).filter((release) => release !== null);
  }

  return {
    latest: async (): Promise<Release | undefined> =>
      (await releases()).sort((a, b) => b.versionCode - a.versionCode)[0],

    withVersion: async (versionCode: number): Promise<Release | undefined> =>
      (await releases()).find((release) => release.versionCode === versionCode),
  };
}

/** A JSON file of the same name beside the app may mark it as `required` and bring its `releaseNotes`. */
export async function readReleaseNotes({ path }: Release) {
  const text = await readFile(path.replace(/\.apk$/, '.json'), 'utf8').catch(() => '{}');
  const told: unknown = JSON.parse(text);
  const { required, releaseNotes } = membersOf(told);
  return { required: required === true, releaseNotes: listOf(releaseNotes) };
}
