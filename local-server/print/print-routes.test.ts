/*
 * Prints real documents through the HTTP route and inspects the PDF files that come back: page
 * size, page count, isolation, time limit and refusals. The helper starts a server with a
 * signed-in owner for each order and passes options on, while the tests that need several requests
 * or no account start their own.
 */
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import type { LocalServerOptions } from '../server';
import { startServer, startServerWithOwner } from '../testing';

// Whether Chromium has a sandbox depends on who runs the tests.
const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
afterAll(() => warn.mockRestore());

/**
 * Points are millimetres / 25.4 * 72: 210 mm gives 595.276 and 297 mm gives 841.89.
 */
const A4 = { widthPt: 595.276, heightPt: 841.89, widthMm: 210, heightMm: 297 };
const CARD = { widthPt: 283.465, heightPt: 425.197, widthMm: 100, heightMm: 150 };

async function print(
  order: { html: string; widthPt: number; heightPt: number },
  options: Partial<LocalServerOptions> = {},
) {
  const { server, owner } = await startServerWithOwner(options);
  return server.request('/api/v1/local/print', {
    method: 'POST',
    headers: owner,
    body: JSON.stringify(order),
  });
}

test.each([
  ['A4', A4],
  ['a card', CARD],
])('prints pages of exactly the size of %s', async (_, size) => {
  const sheet = `<section>Target</section>`;
  const style = `@page { size: ${size.widthMm}mm ${size.heightMm}mm; margin: 0 } body { margin: 0 }
    section { height: ${size.heightMm}mm; overflow: hidden }`;
  const reply = await print({ html: `<style>${style}</style>${sheet}${sheet}${sheet}`, ...size });
  expect(reply.headers.get('Content-Type')).toBe('application/pdf');
  expect(reply.headers.get('Page-Count')).toBe('3');

  const pdf = Buffer.from(await reply.arrayBuffer()).toString('latin1');
  // The groups are bottom, width and top. The bottom edge is seldom 0, because the exact height is
  // measured down from the top edge, so the height has to be worked out as top minus bottom.
  const pages = [...pdf.matchAll(/\/MediaBox \[0 (\S+) (\S+) (\S+)\]/g)];
  expect(pages).toHaveLength(3);
  for (const [, bottom, width, top] of pages) {
    expect(Number(width)).toBe(size.widthPt);
    expect(Number(top) - Number(bottom)).toBeCloseTo(size.heightPt, 3);
  }
});

test('a photo that is full of pages to look at is no page', async () => {
  const photo = readFileSync(new URL('../../samples/reloading-form.jpg', import.meta.url));
  // A JPEG comment segment: its marker, then a length that counts its own two bytes. The text has
  // 12 * 5000 = 60000 bytes, so the length is 60002, or ea62 in hexadecimal. A wrong length would
  // break the photo.
  const comment = Buffer.from(`\xff\xfe\xea\x62${'/Type /Page '.repeat(5000)}`, 'latin1');
  // The segment goes behind the two bytes that start every JPEG file.
  const image = Buffer.concat([photo.subarray(0, 2), comment, photo.subarray(2)]).toString('base64');
  const reply = await print({ html: `<img width="50" src="data:image/jpeg;base64,${image}">`, ...A4 });
  expect(reply.headers.get('Page-Count')).toBe('1');
  // Shows that the misleading bytes did reach the PDF file unchanged; without this, a count of 1
  // would prove little.
  expect(Buffer.from(await reply.arrayBuffer()).includes(comment)).toBe(true);
});

test('a printed document runs no script and reaches no server', async () => {
  const asked = vi.fn((_request, reply) => reply.end());
  const neighbour = createServer(asked).listen(0, '127.0.0.1');
  onTestFinished(() => void neighbour.close());
  await new Promise((resolve) => neighbour.once('listening', resolve));
  const address = `http://127.0.0.1:${(neighbour.address() as AddressInfo).port}`;

  // Each element tries another way to the neighbour. Were the script to run, its paragraphs would
  // add pages, so a count of 1 shows that it did not.
  const reply = await print({
    html: `<meta http-equiv="refresh" content="0; url=${address}"><link rel="preconnect" href="${address}">
      <img src="${address}/image"><iframe src="${address}/frame"></iframe>
      <script>for (let page = 0; page < 5; page += 1) document.write('<p style="break-before: page">Page')</script>`,
    ...A4,
  });
  expect(reply.headers.get('Page-Count')).toBe('1');
  expect(asked).not.toHaveBeenCalled();
});

test('ends a document that would take for ever, and prints on', async () => {
  const { ask, owner } = await startServerWithOwner({ longestPrintMs: 100 });
  const endless = { html: '<p style="height: 30000000px">', ...A4 };
  // The printer given back last is taken first, so the second order meets the one whose browser
  // was just closed and shows that it starts a new one.
  for (const _ of ['first', 'next']) {
    const reply = await ask('POST /local/print', endless, owner);
    expect(reply).toMatchObject({
      status: 422,
      body: { detail: expect.stringContaining('too long to print') },
    });
  }
});

test('prints for signed-in accounts only', async () => {
  const { ask } = startServer();
  expect((await ask('POST /local/print', { html: 'Target', ...A4 })).status).toBe(401);
});

test('says what to install when there is no Chromium', async () => {
  // The browser is looked up at the first print, so the variable must be set before that and stay
  // until the test ends.
  vi.stubEnv('TALLOWVANE_CHROMIUM', '/missing');
  onTestFinished(() => void vi.unstubAllEnvs());
  const reply = await print({ html: 'Target', ...A4 });
  expect(reply.status).toBe(503);
  expect((await reply.json()).detail).toContain('Install it');
});
