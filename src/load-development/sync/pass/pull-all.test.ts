/*
 * Gives `pullAll` a made-up server whose history changes after its first answer, and checks that
 * no change reaches `onPulledChanges`.
 */
import { expect, test } from 'vitest';
import { pullAll, ServerSetBackError } from './pull-all';

const command = (commandId: string) => ({
  entity_type: 'command',
  payload: { command: { commandId, deviceId: 'phone' } },
});

test('a server that is set back between two requests is found out before anything is taken over', async () => {
  const kept = { place: 3, command: 'c phone' };
  const taken: unknown[] = [];
  let history = ['a', 'b', 'c'].map(command);
  const api = async (path: string) => {
    const from = Number(new URLSearchParams(path.split('?')[1]).get('cursor'));
    const changes = history.slice(from);
    // Another phone has told the server again what it lost, in another order.
    history = ['c', 'a', 'b', 'd'].map(command);
    return { changes, nextCursor: from + changes.length, hasMore: false };
  };
  const landmark = { load: async () => kept, keep: async () => {}, forget: async () => {} };
  const onPulledChanges = async (changes: readonly unknown[]) => void taken.push(...changes);
  // Reading starts at 1, not at the landmark's place 3, so the landmark is asked for separately
  // once the page [b, c] is there. That request starts at 2 and finds `b phone` where `c phone`
  // stood; the new history is longer, so its length alone wouldn't tell.
  await expect(pullAll({ api, onPulledChanges, landmark }, 1)).rejects.toThrow(ServerSetBackError);
  expect(taken).toEqual([]);
});
