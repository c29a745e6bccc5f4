/*
 * Tests how the server shares its memory and its attention among accounts, and how it takes bodies
 * that arrive slowly or in pieces. Two accounts appear wherever sharing matters: the friend uses
 * up a limit, and the owner shows that nobody else is affected. One test speaks HTTP over a bare
 * socket, because `fetch` can't stop in the middle of a request.
 */
import { EventEmitter, once } from 'node:events';
import type { ServerResponse } from 'node:http';
import { connect } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { startServer, startServerWithOwner } from './testing';

test('one account sends only so much at once, in however many requests', async () => {
  const { ask, server, owner, addMember } = await startServerWithOwner();
  const friend = await addMember('friend@example.com');
  // The announced length is what gets booked, however little is really sent.
  const long = { 'Content-Length': '50000000' };
  const print = (who: object) => ask('POST /local/print', {}, { ...who, ...long });

  // Each function closes one held body; until then its request stays unanswered and its room
  // taken.
  const ends: (() => void)[] = [];
  const hold = (bytes: number) => {
    const body = new ReadableStream({ start: (stream) => void ends.push(() => stream.close()) });
    const headers = { ...friend, 'Content-Length': String(bytes) };
    const request = { method: 'POST', headers, body, duplex: 'half' };
    return server.request('/api/v1/local/print', request);
  };
  // These book 20 x 200,000 + 5 x 50,000,000 = 254,000,000 bytes. Another 50,000,000 would pass
  // the limit of 300,000,000. Without the small ones it would fit exactly, so they prove that
  // small requests count too.
  const held = [...Array(20).fill(200_000), ...Array(5).fill(50_000_000)].map(hold);
  expect((await print(friend)).status).toBe(503);
  // 422 means that the request got past the memory limit and was refused only for its empty
  // content.
  expect((await print(owner)).status).toBe(422);
  for (const end of ends) end();
  await Promise.all(held);
  expect((await print(friend)).status).toBe(422);
});

test('replies that nobody reads count until the connection ends', async () => {
  const { ask, server, owner, addMember } = await startServerWithOwner();
  const friend = await addMember('friend@example.com');
  const state = { rifles: [], loads: [], notes: 'o'.repeat(40e6) };
  // The short receipt books no room for a reply, so the count below starts at nothing.
  await ask('PUT /beta/state', { state }, { ...friend, 'If-Match': 'W/"1"', Prefer: 'return=minimal' });

  // Stands in for the connection. `makeRoom` keeps the room until this emits `close`, provided
  // that it isn't destroyed.
  const outgoing = Object.assign(new EventEmitter(), { destroyed: false }) as unknown as ServerResponse;
  const read = async (headers: Record<string, string>) =>
    (await server.app.request('/api/v1/beta/state', { headers }, { outgoing })).status;
  const statuses: number[] = [];
  for (let i = 0; i < 8; i += 1) statuses.push(await read(friend));
  // Each reply books a little over 40,000,000 bytes: seven make about 280 million, and an eighth
  // would pass 300 million.
  expect(statuses).toEqual([200, 200, 200, 200, 200, 200, 200, 503]);
  expect(await read(owner)).toBe(200);
  outgoing.emit('close');
  expect(await read(friend)).toBe(200);
});

test('who is refused while still sending keeps the connection', async () => {
  const { server } = startServer();
  const { port } = new URL(await server.listen(0));
  const line = connect(Number(port), '127.0.0.1').setEncoding('utf8');
  // Two bytes are announced and one is sent, so the body is still open when the refusal comes.
  line.write('PUT /api/v1/beta/state HTTP/1.1\r\nHost: localhost\r\nContent-Length: 2\r\n\r\n{');
  expect(String(await once(line, 'data'))).toContain('401 Unauthorized');
  // Longer than the half second after which the adaptor would cut the connection by default.
  await wait(700);
  // The brace completes the old body; what follows must be understood as a new request.
  line.write('}GET /api/v1/auth/status HTTP/1.1\r\nHost: localhost\r\n\r\n');
  expect(String(await once(line, 'data'))).toContain('200 OK');
  line.destroy();
});

test('a request may arrive byte by byte', async () => {
  const { server, owner } = await startServerWithOwner();
  const body = new ReadableStream({
    start(stream) {
      for (const byte of Buffer.from('{"email":"friend@example.com"}')) stream.enqueue(Uint8Array.of(byte));
      stream.close();
    },
  });
  const request = { method: 'POST', headers: owner, body, duplex: 'half' };
  expect((await server.request('/api/v1/invites', request)).status).toBe(201);
});

test('whoever asks a hundred things at once keeps only himself waiting', async () => {
  const { ask, owner, addMember } = await startServerWithOwner();
  const friend = await addMember('friend@example.com');
  let left = 100;
  // `Array.from` starts all hundred before the owner asks, as each runs up to its first await.
  const flood = Array.from({ length: left }, async () => {
    await ask('GET /beta/state', undefined, friend);
    left -= 1;
  });
  expect((await ask('GET /beta/state', undefined, owner)).status).toBe(200);
  // More than half of the flood is still unanswered, so the owner didn't have to wait for it to
  // end.
  expect(left).toBeGreaterThan(50);
  // Waits for the rest, so that no request outlives the test.
  await Promise.all(flood);
});
