import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { serveStatic } from '@hono/node-server/serve-static';
import { type Context, Hono } from 'hono';

const SETTINGS_PATH = '/local-settings.js';

/** Scripts come from here alone; requests may go to any server the user names in the settings. */
const CONTENT_POLICY = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: https:",
  "font-src 'self' data:",
  "media-src 'self' data: blob:",
  "connect-src 'self' data: blob: http: https:",
  "worker-src 'self' blob:",
  "frame-src 'self' blob:",
  "object-src 'none'",
  "base-uri 'none'",
  "frame-ancestors 'self'",
].join('; ');

const HEADERS = {
  'Content-Security-Policy': CONTENT_POLICY,
  // A page of its own process: the browser then allows shared memory and exact timers.
  'Cross-Origin-Opener-Policy': 'same-origin',
  'Cross-Origin-Embedder-Policy': 'credentialless',
  'Cross-Origin-Resource-Policy': 'same-origin',
  'Referrer-Policy': 'same-origin',
  'X-Content-Type-Options': 'nosniff',
};

/** The bundler writes a digest of the content into such names. */
const NAME_WITH_DIGEST = /[.-][0-9a-f]{32}\./;
const FOR_EVER = 'public, max-age=31536000, immutable';
const ASK_EVERY_TIME = 'no-cache';

/** The built browser form of the app. */
export function pageRoutes(folder: string, apiPath: string) {
  /** Read every time: the page may be built anew while the server runs. */
  async function sendPage(context: Context) {
    const page = await readFile(join(folder, 'index.html'), 'utf8').catch(() => null);
    if (page === null) return context.text('The page has not been built yet.', 404);
    const settings = `<script src="${SETTINGS_PATH}"></script>`;
    return context.html(page.replace('<head>', `<head>\n    ${settings}`));
  }

  return new Hono()
    .use(async (context, next) => {
      await next();
      for (const [name, value] of Object.entries(HEADERS)) context.header(name, value);
      const isForEver = context.res.ok && NAME_WITH_DIGEST.test(context.req.path);
      context.header('Cache-Control', isForEver ? FOR_EVER : ASK_EVERY_TIME);
    })
    .get('/', sendPage)
    .get('/index.html', sendPage)
    .get(SETTINGS_PATH, (context) => {
      const script = `globalThis.__TALLOWVANE_API_URL__ = location.origin + '${apiPath}';\n`;
      return context.body(script, 200, { 'Content-Type': 'text/javascript' });
    })
    .get('*', serveStatic({ root: folder }))
    .get('*', (context) => {
      // Only a person opening an address gets the app: a missing script or picture must say that it is missing.
      if (context.req.header('Accept')?.includes('text/html')) return sendPage(context);
      return context.text('Not found.', 404);
    });
}
