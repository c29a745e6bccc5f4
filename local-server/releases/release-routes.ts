/*
 * Describes the newest release to a phone and streams the file of a chosen one. The first reply
 * carries the path of the second request, with the version in it, so a phone gets the version it
 * was told of even if a newer one arrives in between.
 */
import { createReadStream } from 'node:fs';
import { Readable } from 'node:stream';
import { Hono } from 'hono';
import type { ApiEnv, ApiRoutes } from '../api';
import { Refusal } from '../requests';
import { createReleaseFolder } from './release-folder';

/** Offers the newest app of the release folder to the phones that are signed in. */
export const releaseRoutes: ApiRoutes = ({ releaseFolder }) => {
  // Made once per server, so that the readings it keeps serve all requests.
  const folder = createReleaseFolder(releaseFolder);
  return new Hono<ApiEnv>()
    .get('/releases/android/latest', async (context) => {
      const release = await folder.latest();
      if (!release) return context.body(null, 204);
      // The path on the server's disk is taken out, so that it doesn't go to the phone.
      const { path: _, ...facts } = release;
      return context.json({
        schemaVersion: 1,
        platform: 'android',
        channel: 'beta',
        ...facts,
        ...(await folder.notesOf(release)),
        downloadPath: context.req.path.replace(/latest$/, `${release.versionCode}/apk`),
      });
    })

    .get('/releases/android/:version/apk', async (context) => {
      // A version that is no number becomes NaN, equals no release and ends in the 404.
      const release = await folder.withVersion(Number(context.req.param('version')));
      if (!release) throw new Refusal(404, 'This server no longer offers this release.');
      return context.body(Readable.toWeb(createReadStream(release.path)) as ReadableStream, 200, {
        'Content-Type': 'application/vnd.android.package-archive',
        'Content-Length': String(release.sizeBytes),
      });
    });
};
