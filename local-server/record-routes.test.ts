/*
 * Checks how an account's record is read and written: revisions guard against overwriting, tags
 * spare a phone what it already holds, and long bodies travel packed in both directions. Each test
 * starts its own server, whose record begins at revision 1, so a first write names that in
 * If-Match and a successful one leads to revision 2. Some tests bypass the ask helper and use the
 * server directly, where the exact bytes matter.
 */
import { gunzipSync, gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { recordTag } from '../src/account/record-sync/envelope';
import { startServerWithOwner } from './testing';

test('a record is written only over the revision it is based on, and belongs to one account', async () => {
  // A clock that stands at 0 makes the times in the replies predictable.
  const { ask, owner, addMember } = await startServerWithOwner({ now: () => 0 });
  const friend = await addMember('friend@example.com');
  const read = async (session: Record<string, string>) =>
    (await ask('GET /beta/state', undefined, session)).body;
  const write = (revision: number, rifles: unknown[]) => {
    const headers = { ...owner, 'If-Match': `W/"${revision}"` };
    return ask('PUT /beta/state', { revision, state: { rifles, loads: [] } }, headers);
  };

  const { revision, state } = await read(owner);
  expect(state).toEqual({ rifles: [], loads: [] });

  const receipt = await write(revision, [{ id: 'rifle-1', name: 'Ümlaut "308"' }]);
  expect(receipt.body).toEqual({
    revision: revision + 1,
    updatedAt: '1970-01-01T00:00:00.000Z',
    ownerAccountId: expect.any(String),
    state: { rifles: [{ id: 'rifle-1', name: 'Ümlaut "308"' }], loads: [] },
  });

  // Names the revision from before the first write, as a second device would that has not read
  // since. The refusal carries the current revision and time.
  const late = await write(revision, []);
  expect(late).toMatchObject({
    status: 409,
    body: {
      code: 'state_conflict',
      currentRevision: revision + 1,
      currentUpdatedAt: '1970-01-01T00:00:00.000Z',
      message: expect.any(String),
    },
  });
  // The refused write must leave the record as the receipt showed it, and the friend's record must
  // still be the empty one.
  expect(await read(owner)).toEqual(receipt.body);
  expect((await read(friend)).state).toEqual(state);
});

test('a phone that holds the record already is not sent it again', async () => {
  let time = 0;
  const { ask, owner } = await startServerWithOwner({ now: () => time });
  const state = { rifles: [], loads: [] };
  const write = (updatedAt?: string) =>
    ask('PUT /beta/state', { state, updatedAt }, { ...owner, 'If-Match': 'W/"1"', Prefer: 'return=minimal' });
  const look = (tag: string) => ask('GET /beta/state', undefined, { ...owner, 'If-None-Match': tag });

  time = 1000;
  // A backup that was put back may have reached the same revision on another way.
  expect((await write('1970-01-01T00:00:09.000Z')).status).toBe(409);
  const { body: receipt } = await write('1970-01-01T00:00:01.000Z');
  expect(receipt).toEqual({ revision: 2, updatedAt: '1970-01-01T00:00:01.000Z' });
  // The short receipt leaves out the state, so the tag is worked out from the receipt and the
  // state that was sent, as a phone can do without reading again.
  const tag = recordTag({ ...receipt, state });
  expect(await look(tag)).toMatchObject({ status: 304, body: null });
  // With another revision in the tag the phone holds something else, and the full record must
  // come.
  expect((await look(tag.replace('2 ', '1 '))).body.state).toEqual(state);
});

test('a long record is packed for whoever can unpack it', async () => {
  const { ask, owner, server } = await startServerWithOwner();
  const state = { rifles: [], loads: [], notes: 'Steady wind from the left. '.repeat(10_000) };
  await ask('PUT /beta/state', { state }, { ...owner, 'If-Match': 'W/"1"' });
  const headers = { ...owner, 'Accept-Encoding': 'gzip' };
  // The raw bytes are needed to measure the packing: 27 * 10000 = 270000 characters must arrive in
  // fewer than 10000 bytes.
  const packed = await (await server.request('/api/v1/beta/state', { headers })).arrayBuffer();
  expect(packed.byteLength).toBeLessThan(10_000);
  expect(JSON.parse(gunzipSync(packed).toString()).state).toEqual(state);
});

test('takes a packed record from whoever has read that it does', async () => {
  const { ask, owner, server } = await startServerWithOwner();
  expect((await ask('GET /beta/state', undefined, owner)).headers.get('Accept-Encoding')).toBe('gzip');
  const write = (body: Uint8Array<ArrayBuffer>, packing = 'gzip') => {
    const headers = { ...owner, 'If-Match': 'W/"1"', 'Content-Encoding': packing };
    return server.request('/api/v1/beta/state', { method: 'PUT', headers, body });
  };
  const state = { rifles: [], loads: [], notes: 'Ümlaut '.repeat(10_000) };
  const packed = gzipSync(JSON.stringify({ state }));
  // The three refused writes come first and name the same base revision as the last. That one can
  // succeed with revision 2 only if none of them was stored.
  expect((await write(packed, 'br')).status).toBe(415);
  // A gzip stream ends with eight bytes of checksum and length, so cutting off nine also takes a
  // byte of the data.
  expect((await write(packed.subarray(0, -9))).status).toBe(400);
  // Spaces pack to a small fraction of their size, so this shows that the limit counts the
  // unpacked bytes.
  expect((await write(gzipSync(Buffer.alloc(51e6, ' ')))).status).toBe(413);
  expect((await write(packed)).status).toBe(200);
  expect((await ask('GET /beta/state', undefined, owner)).body).toMatchObject({ revision: 2, state });
});

test('tells the phone when its record has grown too large', async () => {
  const { ask, owner } = await startServerWithOwner();
  // The notes alone take 50 million bytes, and the JSON around them comes on top.
  const state = { rifles: [], loads: [], notes: 'o'.repeat(50e6) };
  const reply = await ask('PUT /beta/state', { state }, { ...owner, 'If-Match': 'W/"1"' });
  expect(reply).toMatchObject({ status: 413, body: { detail: expect.stringContaining('50 MB') } });
});

test('keeps a record as it was sent', async () => {
  const { ask, server, owner } = await startServerWithOwner();
  await ask('GET /beta/state', undefined, owner);
  // Written anew, these numbers would take four times the room.
  const state = `{"rifles":[],"loads":[],"numbers":[${'1e20,'.repeat(1e5)}0]}`;
  // The body is put together as text, because JSON.stringify would already write the numbers out.
  // For the same reason the reply is compared as text below.
  const request = { method: 'PUT', headers: { ...owner, 'If-Match': 'W/"1"' }, body: `{"state":${state}}` };
  expect((await server.request('/api/v1/beta/state', request)).status).toBe(200);
  const stored = await (await server.request('/api/v1/beta/state', { headers: owner })).text();
  expect(stored.endsWith(`"state":${state}}`)).toBe(true);
});

// Each row has one fault, so its status belongs to that fault alone: the first has a valid record
// and lacks only the header. An array is valid JSON but no object with members, hence 400 and not
// 422.
test.each([
  ['no base revision', {}, { state: { rifles: [], loads: [] } }, 428],
  ['no list of loads', { 'If-Match': 'W/"1"' }, { state: { rifles: [] } }, 422],
  [
    "another account's record",
    { 'If-Match': 'W/"1"' },
    { state: { rifles: [], loads: [], ownerAccountId: 'other' } },
    422,
  ],
  ['no record', { 'If-Match': 'W/"1"' }, [], 400],
])('refuses a write with %s', async (_, headers, body, status) => {
  const { ask, owner } = await startServerWithOwner();
  expect((await ask('PUT /beta/state', body, { ...owner, ...headers })).status).toBe(status);
});
