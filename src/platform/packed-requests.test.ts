import { expect, test } from 'vitest';
import type { Http } from './http';
import { packingLongTexts } from './packed-requests';

const TEXT = 'x'.repeat(20_000);

test('only who has said that it unpacks them gets long texts packed, until it refuses one', async () => {
  const sent: string[] = [];
  let status = 200;
  const sender =
    (how: string): Http =>
    async (address) => {
      sent.push(`${how} ${address}`);
      const headers = { 'Accept-Encoding': 'br, gzip' };
      return new Response(null, address === 'old' ? { status } : { status, headers });
    };
  const http = packingLongTexts(sender('plain'), sender('packed'));
  for (const address of ['new', 'old']) {
    await http(address);
    await http(address, { method: 'PUT', body: TEXT });
  }
  await http('new', { method: 'PUT', body: 'short' });
  status = 415;
  await http('new', { method: 'PUT', body: TEXT });
  await http('new', { method: 'PUT', body: TEXT });
  expect(sent).toEqual([
    'plain new',
    'packed new',
    'plain old',
    'plain old',
    'plain new',
    'packed new',
    'plain new',
  ]);
});
