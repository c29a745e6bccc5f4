import { expect, test } from 'vitest';
import { startServerWithOwner } from './testing';

test('a key for an AI that this server never calls is refused, not thrown away in silence', async () => {
  const { ask, owner } = await startServerWithOwner();
  const refusal = { status: 501, body: { detail: expect.stringContaining('without an AI') } };
  expect(await ask('POST /beta/settings/ai', { apiKey: 'key' }, owner)).toMatchObject(refusal);
  expect((await ask('GET /beta/status', undefined, owner)).body).toEqual({ aiConfigured: false });
});
