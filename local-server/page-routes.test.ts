/*
 * Serves a tiny built page from a temporary folder and checks status, media type and caching of
 * what comes back. The tests share the folder, which is filled before they run and removed after
 * the last, while each starts its own server.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { startServer } from './testing';

const folder = mkdtempSync(join(tmpdir(), 'page-'));
const pageFolder = join(folder, 'dist');
/**
 * Sixteen times "0a" makes the 32 hexadecimal digits that mark a name with a digest, so this
 * script may be cached for a year and engine.wasm may not.
 */
const script = `index-${'0a'.repeat(16)}.js`;
mkdirSync(pageFolder);
// Lies one level above the served folder, where the two paths with encoded dots or slashes would
// lead.
writeFileSync(join(folder, 'secret.txt'), 'secret');
writeFileSync(join(pageFolder, 'index.html'), `<html><head></head><script src="/${script}"></script></html>`);
writeFileSync(join(pageFolder, script), '1');
writeFileSync(join(pageFolder, 'engine.wasm'), '1');
afterAll(() => rmSync(folder, { recursive: true }));

const PAGE = 'text/html; charset=UTF-8';

test.each([
  ['/', 'text/html', 200, PAGE, 'no-cache'],
  ['/rifles/1', 'text/html,*/*', 200, PAGE, 'no-cache'],
  ['/missing.js', '*/*', 404, 'text/plain; charset=UTF-8', 'no-cache'],
  [`/${script}`, '*/*', 200, 'text/javascript; charset=utf-8', 'public, max-age=31536000, immutable'],
  ['/engine.wasm', '*/*', 200, 'application/wasm', 'no-cache'],
  ['/..%2fsecret.txt', '*/*', 404, 'text/plain; charset=UTF-8', 'no-cache'],
  ['/%2e%2e%2fsecret.txt', '*/*', 404, 'text/plain; charset=UTF-8', 'no-cache'],
])('%s for %s', async (path, accept, status, mediaType, caching) => {
  const { server } = startServer({ pageFolder });
  const reply = await server.request(path, { headers: { Accept: accept } });
  expect(reply.status).toBe(status);
  expect(reply.headers.get('Content-Type')).toBe(mediaType);
  expect(reply.headers.get('Cache-Control')).toBe(caching);
});

test('the page learns its server before its own script runs', async () => {
  const { server } = startServer({ pageFolder });
  const page = await (await server.request('/')).text();
  expect(page.indexOf('/local-settings.js')).toBeGreaterThan(0);
  expect(page.indexOf('/local-settings.js')).toBeLessThan(page.indexOf(script));
  const settings = await (await server.request('/local-settings.js')).text();
  const scope = { __TALLOWVANE_API_URL__: '' };
  // The parameters hide the real globals, so the script writes into the scope object and not into
  // the test process.
  new Function('globalThis', 'location', settings)(scope, { origin: 'http://127.0.0.1:8080' });
  expect(scope.__TALLOWVANE_API_URL__).toBe('http://127.0.0.1:8080/api/v1');
});
