import { expect, test } from 'vitest';
import { startServerWithOwner } from './testing';

test('only the owner sets the AI key, and every account sees that there is one', async () => {
  const { ask, owner, addMember } = await startServerWithOwner();
  const friend = await addMember('friend@example.com');
  const isConfigured = async () => (await ask('GET /beta/status', undefined, friend)).body.aiConfigured;
  const setKey = async (apiKey: string, session: Record<string, string>) =>
    (await ask('POST /beta/settings/ai', { apiKey }, session)).status;

  expect(await setKey('key', friend)).toBe(403);
  expect(await setKey(' ', owner)).toBe(422);
  expect(await isConfigured()).toBe(false);
  expect(await setKey('key', owner)).toBe(200);
  expect(await isConfigured()).toBe(true);
});
