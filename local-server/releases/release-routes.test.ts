/*
 * Follows one release folder from unusable files to a complete release, through the real routes.
 * The steps build on each other: files stay in the folder, and the count of warnings includes
 * those of earlier steps.
 */
import { copyFileSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startServerWithOwner } from '../testing';

const APP = fileURLToPath(new URL('../../src/testing/empty-app-41.apk', import.meta.url));

test('offers the app that the owner puts into the folder, and nothing else', async () => {
  const releaseFolder = mkdtempSync(join(tmpdir(), 'tallowvane-releases-'));
  onTestFinished(() => rmSync(releaseFolder, { recursive: true }));
  const { ask, server, owner } = await startServerWithOwner({ releaseFolder });
  const latest = () => ask('GET /releases/android/latest', undefined, owner);

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  // Cut off after 5000 bytes, as when the copying is still going on.
  writeFileSync(join(releaseFolder, 'half-copied.apk'), readFileSync(APP).subarray(0, 5000));
  // The link's target doesn't exist, so it is listed by name but `stat` fails.
  symlinkSync('nowhere', join(releaseFolder, 'lost.apk'));
  expect((await latest()).status).toBe(204);
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('half-copied.apk is passed over.'));

  copyFileSync(APP, join(releaseFolder, 'new.apk'));
  // The JSON is never closed. The app must still be offered, with the default notes.
  writeFileSync(join(releaseFolder, 'new.json'), '{"releaseNotes": ["Better."');
  expect((await latest()).body).toMatchObject({ versionCode: 41, required: false, releaseNotes: [] });
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('new.json is passed over.'));
  await latest();
  // Two bad apps and one bad notes file make three; asking again without a change adds none.
  expect(warn).toHaveBeenCalledTimes(3);
  // Valid JSON of the wrong shape. It is 27 bytes long like the text before it, so the
  // modification time alone makes the reader look again.
  writeFileSync(join(releaseFolder, 'new.json'), '{"releaseNotes": "Better."}');
  expect((await latest()).body).toMatchObject({ releaseNotes: [] });
  expect(warn).toHaveBeenLastCalledWith(expect.stringContaining('may be a list'));
  writeFileSync(join(releaseFolder, 'new.json'), '{"required": true, "releaseNotes": ["Better."]}');
  const { body } = await latest();
  expect(body).toMatchObject({ versionCode: 41, required: true, releaseNotes: ['Better.'] });
  // The path is taken from the reply, which proves that it leads to the very file.
  const download = await server.request(body.downloadPath, { headers: owner });
  expect(Buffer.from(await download.arrayBuffer())).toEqual(readFileSync(APP));
  expect((await server.request(body.downloadPath)).status).toBe(401);
});
