/*
 * Checks which API address an account server may hand out: each row pairs the server's own address
 * with the one in its reply, and a server reached over https may not lead the app to plain http,
 * while one on http may stay there.
 */
import { expect, test } from 'vitest';
import { exchangeCanonicalLegalAccessSession } from './exchange';
import { deriveLoadDevelopmentOwnerId } from './owner-id';

test.each([
  ['https://range.example', 'http://range.example', false],
  ['https://range.example', 'https://range.example', true],
  ['http://192.168.1.5:8080', 'http://192.168.1.5:8080', true],
])('a server at %s may lead the app to %s: %s', async (address, apiBaseUrl, isAllowed) => {
  const ownerUserId = deriveLoadDevelopmentOwnerId('account-1');
  const expiresAt = new Date(Date.now() + 3_600_000).toISOString();
  const session = { accessToken: 'token', expiresAt, apiBaseUrl, ownerUserId, displayName: '', locale: '' };
  const exchange = exchangeCanonicalLegalAccessSession({
    legacyApiBaseUrl: `${address}/api/v1`,
    legacyAccessToken: 'token',
    expectedOwnerUserId: ownerUserId,
    // Answers the same whatever URL is asked, so only the two addresses decide a row's outcome.
    fetcher: async () => Response.json(session),
  });
  if (isAllowed) expect((await exchange).apiBaseUrl).toBe(apiBaseUrl);
  else await expect(exchange).rejects.toThrow('an address without https');
});
