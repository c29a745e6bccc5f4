import { expect, test } from 'vitest';
import { startServerWithOwner } from './testing';

test('a record is written only over the revision it is based on, and belongs to one account', async () => {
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
    state: { rifles: [{ id: 'rifle-1', name: 'Ümlaut "308"' }], loads: [] },
  });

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
  expect(await read(owner)).toEqual(receipt.body);
  expect((await read(friend)).state).toEqual(state);
});

test('tells the phone when its record has grown too large', async () => {
  const { ask, owner } = await startServerWithOwner();
  const state = { rifles: [], loads: [], notes: 'o'.repeat(50e6) };
  const reply = await ask('PUT /beta/state', { state }, { ...owner, 'If-Match': 'W/"1"' });
  expect(reply).toMatchObject({ status: 413, body: { detail: expect.stringContaining('50 MB') } });
});

test.each([
  ['no base revision', {}, { state: { rifles: [], loads: [] } }, 428],
  ['no list of loads', { 'If-Match': 'W/"1"' }, { state: { rifles: [] } }, 422],
  ['no record', { 'If-Match': 'W/"1"' }, [], 400],
])('refuses a write with %s', async (_, headers, body, status) => {
  const { ask, owner } = await startServerWithOwner();
  expect((await ask('PUT /beta/state', body, { ...owner, ...headers })).status).toBe(status);
});
