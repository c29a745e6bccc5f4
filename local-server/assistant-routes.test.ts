/*
 * Checks what the app hears from a server without an AI: a key is refused aloud, while decisions
 * and samples get an empty reply.
 */
import { expect, test } from 'vitest';
import { startServerWithOwner } from './testing';

test('a key for an AI that this server never calls is refused, not thrown away in silence', async () => {
  const { ask, owner } = await startServerWithOwner();
  const refusal = { status: 501, body: { detail: expect.stringContaining('without an AI') } };
  expect(await ask('POST /beta/settings/ai', { apiKey: 'key' }, owner)).toMatchObject(refusal);
  expect((await ask('GET /beta/status', undefined, owner)).body).toEqual({ aiConfigured: false });
});

test.each(['/beta/proposals/load-1/approve', '/beta/devices/capture'])(
  'what also arrives with the record is taken at %s, from those who are signed in',
  async (path) => {
    const { ask, owner } = await startServerWithOwner();
    // The two requests differ only in the owner's headers, so the 401 comes from the missing
    // sign-in and not from the path or the body.
    expect((await ask(`POST ${path}`, { status: 'capturing' }, owner)).status).toBe(204);
    expect((await ask(`POST ${path}`, { status: 'capturing' })).status).toBe(401);
  },
);
