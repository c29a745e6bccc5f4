/*
 * Checks which pairs of Origin and Host the server answers, and which replies a page from another
 * origin may read. The table sends one plain request per row to a server that allows a single
 * origin; the second test looks at a failure and a preflight.
 */
import { expect, test } from 'vitest';
import { startServer } from './testing';

const DEVELOPMENT = 'http://localhost:8081';

// In the last row origin and host agree, so only the rule that the name must be a local one leads
// to 403.
test.each([
  ['a program that is no browser', undefined, '192.168.1.5:8080', 200],
  ['the page served from here', 'http://127.0.0.1:8080', '127.0.0.1:8080', 200],
  ['the development server, allowed by name', DEVELOPMENT, 'localhost:8080', 200],
  ['another local page', 'http://localhost:3000', 'localhost:8080', 403],
  ['another website', 'https://strange.example', 'localhost:8080', 403],
  ['a sandboxed frame', 'null', 'localhost:8080', 403],
  ['a website whose name was pointed here', 'http://strange.example:8080', 'strange.example:8080', 403],
])('%s', async (_, origin, host, status) => {
  const { ask } = startServer({ allowedOrigins: [DEVELOPMENT] });
  const reply = await ask('GET /auth/status', undefined, { Host: host, ...(origin && { Origin: origin }) });
  expect(reply.status).toBe(status);
  // A page served from here gets 200 without this header, since a browser needs it only across
  // origins.
  expect(reply.headers.get('Access-Control-Allow-Origin')).toBe(origin === DEVELOPMENT ? origin : null);
});

test('an allowed page can read failures too, and send everything the app sends', async () => {
  const { ask } = startServer({ allowedOrigins: [DEVELOPMENT] });
  const failure = await ask('GET /me', undefined, { Origin: DEVELOPMENT });
  expect(failure.status).toBe(401);
  expect(failure.headers.get('Access-Control-Allow-Origin')).toBe(DEVELOPMENT);

  const preflight = await ask('OPTIONS /beta/state', undefined, {
    Origin: DEVELOPMENT,
    'Access-Control-Request-Method': 'PUT',
    'Access-Control-Request-Headers': 'authorization,if-match',
  });
  expect(preflight.headers.get('Access-Control-Allow-Methods')).toContain('PUT');
  expect(preflight.headers.get('Access-Control-Allow-Headers')).toBe('authorization,if-match');
});
