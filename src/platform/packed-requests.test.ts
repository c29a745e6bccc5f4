/*
 * Runs the packing sender over two recording fakes and compares the exact order of what was sent.
 * Each address is first asked without a body, which lets its reply announce gzip, and then gets a
 * long text.
 */
import { expect, test } from 'vitest';
import type { Http } from './http';
import { packingLongTexts } from './packed-requests';

/**
 * Twice the length from which texts are packed.
 */
const TEXT = 'x'.repeat(20_000);

test('long texts go packed where a reply has said that they are unpacked, and plain to whoever refuses them', async () => {
  const sent: string[] = [];
  const sender =
    (how: string): Http =>
    async (address) => {
      sent.push(`${how} ${address}`);
      // This address announces gzip but refuses packed texts, so its text is sent twice: packed,
      // then plain.
      const status = how === 'packed' && address.endsWith('/photos') ? 415 : 200;
      const headers = { 'Accept-Encoding': 'br, gzip' };
      return new Response(null, address.startsWith('old/') ? { status } : { status, headers });
    };
  const http = packingLongTexts(sender('plain'), sender('packed'));
  for (const address of ['new/commit', 'old/commit', 'new/photos']) {
    await http(address);
    expect((await http(address, { method: 'POST', body: TEXT })).status).toBe(200);
  }
  await http('new/commit', { method: 'POST', body: 'short' });
  // The length of a Blob counts too: this one goes packed, the five letters before it plain.
  await http('new/commit', { method: 'POST', body: new Blob([TEXT]) });
  expect(sent).toEqual([
    'plain new/commit',
    'packed new/commit',
    'plain old/commit',
    'plain old/commit',
    'plain new/photos',
    'packed new/photos',
    'plain new/photos',
    'plain new/commit',
    'packed new/commit',
  ]);
});
