/*
 * Walks a load-development session through the server's routes: it is begun with a sign-in, shown
 * as a bearer token, and refused once it has ended. The first test moves a clock of its own
 * instead of waiting, and the second looks only at the address that the session reply names when a
 * proxy stands in front.
 */
import { expect, test } from 'vitest';
import { OWNER, startServer, startServerWithOwner } from '../testing';

const HOUR_MS = 60 * 60_000;

test('its sessions open load development alone, for an hour and until the sign-out', async () => {
  let nowMs = Date.parse('2026-05-01T06:00:00.000Z');
  const { ask, owner } = await startServerWithOwner({ now: () => nowMs });
  const begin = async () => {
    const { body } = await ask('GET /auth/load-development-session', undefined, owner);
    return { ...body, headers: { Authorization: `Bearer ${body.accessToken}` } };
  };
  const statusOf = async (path: string, headers: Record<string, string>) =>
    (await ask(`GET ${path}`, undefined, headers)).status;
  // Diagnostics answers any valid session, so its status shows whether a token is accepted.
  const DIAGNOSTICS = '/load-development/diagnostics';

  const session = await begin();
  expect(session).toMatchObject({
    apiBaseUrl: 'http://localhost/api',
    expiresAt: '2026-05-01T07:00:00.000Z',
  });
  expect(await statusOf(DIAGNOSTICS, session.headers)).toBe(200);
  // A 404 here means that the token was let in and only the path is unknown; a refused token would
  // give 401.
  expect(await statusOf('/load-development/anything', session.headers)).toBe(404);
  expect(await statusOf('/me', session.headers)).toBe(401);
  expect(await statusOf(DIAGNOSTICS, owner)).toBe(401);

  // Exactly one hour later is already too late: the expiry must lie after the present moment, and
  // 07:00 isn't after 07:00.
  nowMs += HOUR_MS;
  expect(await statusOf(DIAGNOSTICS, session.headers)).toBe(401);
  // The second session still has its full hour, so only the sign-out can be what ends it.
  const next = await begin();
  await ask('POST /auth/logout', undefined, owner);
  expect(await statusOf(DIAGNOSTICS, next.headers)).toBe(401);
});

test.each([
  ['says how', { 'X-Forwarded-Proto': 'https', 'X-Forwarded-Host': 'range.example.com' }, []],
  ['says only by which name', { 'X-Forwarded-Host': 'range.example.com' }, ['https://range.example.com']],
])('names the address that a proxy was asked for when it %s', async (_, marks, allowedOrigins) => {
  // Without a forwarded scheme, the https in the expected address can only come from the allowed
  // origin.
  const { ask, signIn, server } = startServer({ allowedOrigins });
  const owner = await signIn('POST /auth/register', { ...OWNER, inviteCode: server.ownerCode() });
  const { body } = await ask('GET /auth/load-development-session', undefined, { ...owner, ...marks });
  expect(body.apiBaseUrl).toBe('https://range.example.com/api');
});
