import { expect, test } from 'vitest';
import { ServerRequestError } from '../../shared/server-request';
import { isStateConflict, parseBetaStateEnvelope } from './envelope';

const empty = { rifles: [], loads: [] };

test.each([
  ['the envelope says', { revision: '7', updatedAt: 'b', state: { ...empty, revision: 3 } }, 7, 'b'],
  ['only the record says', { revision: -1, data: { ...empty, revision: 3, updatedAt: 'a' } }, 3, 'a'],
  ['nobody says', { revision: 1.5, state: empty }, 0, null],
])('revision and time of a record are what %s', (_, body, revision, updatedAt) => {
  expect(parseBetaStateEnvelope(body)).toMatchObject({ revision, updatedAt });
});

test('a reply without a record is none, and one without its lists is refused', () => {
  for (const body of [null, [], 'text', { state: [] }]) expect(parseBetaStateEnvelope(body)).toBeNull();
  expect(() => parseBetaStateEnvelope({ state: { rifles: [] } })).toThrow('snapshot is incomplete');
});

test.each<[members: object, isOwn: boolean]>([
  [{}, true],
  [{ settings: { ownerUserId: 'Me@Example.com ' } }, true],
  [{ settings: { ownerUserId: 'other@example.com' } }, false],
  [{ settings: { ownerUserId: 'new@example.com', formerOwnerUserIds: ['me@example.com'] } }, true],
  [{ settings: { ownerUserId: 'new@example.com' }, ownerAccountId: 'account-1' }, true],
  [{ settings: { ownerUserId: 'me@example.com' }, ownerAccountId: 'account-2' }, false],
])('a record with %j passes as the own: %s', (members, isOwn) => {
  const context = { accountId: 'Account-1', accountAliases: ['me@example.com'] };
  const parse = () => parseBetaStateEnvelope({ state: { ...empty, ...members } }, context);
  if (isOwn) expect(parse()).not.toBeNull();
  else expect(parse).toThrow('crossed the verified account boundary');
});

test.each([
  [new ServerRequestError(409, { code: 'state_conflict', currentRevision: 4 }), true],
  [{ code: 'state_conflict', currentRevision: '4' }, true],
  [{ code: 'state_conflict' }, false],
  [{ code: 'state_conflict', currentRevision: -1 }, false],
  [new Error('offline'), false],
])('%o is a refused write: %s', (error, expected) => {
  expect(isStateConflict(error)).toBe(expected);
});
