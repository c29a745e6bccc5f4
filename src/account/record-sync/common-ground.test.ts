import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { openCommonGround } from './common-ground';

const recordWith = (...changes: string[]): LocalData => ({
  ...createDefaultData(),
  dopeRecords: changes.map((updatedAt, i) => ({ id: `dope-${i}`, updatedAt })),
});
const envelope = (revision: number, state: LocalData) => ({ revision, updatedAt: null, state });

/** Each use starts the app anew: only what is stored counts. */
function storedGround() {
  const stored = new Map<string, string>();
  const values = {
    read: (key: string) => stored.get(key) ?? null,
    write: (key: string, value: string) => void stored.set(key, value),
  };
  return { stored, open: (server = 'https://a.example') => openCommonGround(values, 'account', server) };
}

test('an upload under way while the record is read can still arrive, until the server has gone on', () => {
  const { open } = storedGround();
  const old = recordWith('1');
  open().agree(envelope(5, old));
  const uploaded = open().send(recordWith('2'), envelope(5, old));

  open().agree(envelope(5, old));
  expect([...open().with(recordWith('2'))!.sent]).toEqual(['dope-0 2 ']);
  // Another phone has built on it: the mark that it carries tells that it arrived.
  const further = { ...uploaded, dopeRecords: recordWith('3').dopeRecords };
  expect([...open().with(further)!.agreed]).toEqual(['dope-0 1 ', 'dope-0 2 ']);

  open().agree(envelope(6, recordWith('9')));
  expect([...open().with(recordWith('2'))!.sent]).toEqual([]);
});

test('there is no common ground with another server, nor in a torn value', () => {
  const { stored, open } = storedGround();
  open().agree(envelope(5, recordWith('1')));
  expect(open('https://b.example').with(recordWith('1'))).toBeNull();
  for (const [key, value] of stored) stored.set(key, value.slice(0, -9));
  expect(open().with(recordWith('1'))).toBeNull();
});
