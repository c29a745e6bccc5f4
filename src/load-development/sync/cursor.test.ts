/*
 * Fills an in-memory secure store with one text under the account's key and drives the cursor
 * store against it. Texts that don't count must read as 0 and be overwritten; a valid 7 must stand
 * against lower and unusable numbers.
 */
import { expect, test } from 'vitest';
import { memorySecureStore } from '../../testing/test-platform';
import { createOwnerDeviceCursorStore } from './cursor';

const [OWNER, PHONE] = ['owner-1', 'phone-1'];
const position = { ownerUserId: OWNER, deviceId: PHONE, cursor: 7 };

const cursorsWith = (stored: string) =>
  createOwnerDeviceCursorStore(memorySecureStore(new Map([[`tallowvane.sync.cursor.v1.${OWNER}`, stored]])));

test.each([
  ['a text that was cut off', '{"ownerUserId":'],
  ['a list', '[7]'],
  ['another phone’s cursor', JSON.stringify({ ...position, deviceId: 'phone-2' })],
  ['another account’s cursor', JSON.stringify({ ...position, ownerUserId: 'owner-2' })],
  ['a cursor below 0', JSON.stringify({ ...position, cursor: -1 })],
  ['half a change', JSON.stringify({ ...position, cursor: 7.5 })],
])('a phone that finds %s reads everything again, and goes on from there', async (_, stored) => {
  const cursors = cursorsWith(stored);
  expect(await cursors.load(OWNER, PHONE)).toEqual({ ...position, cursor: 0 });
  await cursors.advance(OWNER, PHONE, 3);
  expect(await cursors.load(OWNER, PHONE)).toEqual({ ...position, cursor: 3 });
});

test('the cursor never goes backwards', async () => {
  const cursors = cursorsWith(JSON.stringify(position));
  expect(await cursors.advance(OWNER, PHONE, 5)).toEqual(position);
  await expect(cursors.save(OWNER, PHONE, 5)).rejects.toThrow(
    'The sync cursor cannot move backwards from 7 to 5.',
  );
  // NaN > 7 is false, so without its own check advance would quietly return the stored 7 instead
  // of failing.
  await expect(cursors.advance(OWNER, PHONE, Number.NaN)).rejects.toThrow('non-negative safe integer');
  // Identifiers are trimmed and put in lower case before the key is built, so this spelling finds
  // the same entry.
  expect(await cursors.load(` ${OWNER.toUpperCase()}`, PHONE)).toEqual(position);
});
