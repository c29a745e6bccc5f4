import { expect, test } from 'vitest';
import { startServerWithOwner } from '../testing';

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
  const DIAGNOSTICS = '/load-development/diagnostics';

  const session = await begin();
  expect(session).toMatchObject({
    apiBaseUrl: 'http://localhost/api',
    expiresAt: '2026-05-01T07:00:00.000Z',
  });
  expect(await statusOf(DIAGNOSTICS, session.headers)).toBe(200);
  expect(await statusOf('/load-development/anything', session.headers)).toBe(404);
  expect(await statusOf('/me', session.headers)).toBe(401);
  expect(await statusOf(DIAGNOSTICS, owner)).toBe(401);

  nowMs += HOUR_MS;
  expect(await statusOf(DIAGNOSTICS, session.headers)).toBe(401);
  const next = await begin();
  await ask('POST /auth/logout', undefined, owner);
  expect(await statusOf(DIAGNOSTICS, next.headers)).toBe(401);
});

test('names the address that a proxy was asked for', async () => {
  const { ask, owner } = await startServerWithOwner();
  const headers = { ...owner, 'X-Forwarded-Proto': 'https', 'X-Forwarded-Host': 'range.example.com' };
  const { body } = await ask('GET /auth/load-development-session', undefined, headers);
  expect(body.apiBaseUrl).toBe('https://range.example.com/api');
});
