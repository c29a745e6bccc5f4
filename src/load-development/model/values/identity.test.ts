/*
 * Holds ids and fingerprints to one exact form, since what one phone writes must match on another.
 * Random ids are made with a fixed source or clock in place of chance, while name-based ids and
 * canonical texts are compared with literals. The fingerprint cases rest on those texts, and the
 * last case covers the freezing of nested lists.
 */
import { expect, test, vi } from 'vitest';
import { atOnce } from '../../../shared/in-turns';
import {
  canonicalDevelopmentJson,
  developmentFingerprint,
  fingerprintSteps,
  immutableDevelopmentSnapshot,
} from './fingerprint';
import { createDevelopmentId, isDevelopmentUuid, stableDevelopmentUuid } from './ids';

test('a random id is a version-4 UUID whatever the numbers', () => {
  expect(createDevelopmentId('plan', () => 0)).toBe('00000000-0000-4000-8000-000000000000');
  // 0.9999 * 256 is 255.97, so each byte becomes ff; only the version digit is set to 4 and the
  // variant digit to b.
  expect(createDevelopmentId('plan', () => 0.9999)).toBe('ffffffff-ffff-4fff-bfff-ffffffffffff');
  expect(isDevelopmentUuid(createDevelopmentId('plan'))).toBe(true);
  for (const fraction of [1, -0.1, Number.NaN]) {
    expect(() => createDevelopmentId('plan', () => fraction)).toThrow(/random source must return a number/);
  }
  expect(() => createDevelopmentId('  ')).toThrow('A load-development ID call-site label is required.');
});

// An id takes 16 draws of 8 digits, which uses up two digests of 64. No digits are left over, so
// the second id has to read the clock again.
test('two phones whose engines draw the same numbers give different ids', () => {
  vi.useFakeTimers();
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  const [one, other] = [1000, 2000].map((now) => {
    vi.setSystemTime(now);
    return createDevelopmentId('run');
  });
  // Put back before the expectation, so that a failure can't leave the fixed clock to later tests.
  vi.useRealTimers();
  vi.restoreAllMocks();
  expect(one).not.toBe(other);
});

test('an id made from a name is the same everywhere', () => {
  expect(stableDevelopmentUuid('accepted-load|decision-1')).toBe('6189b43b-91b0-4577-96f7-34d11166bab8');
});

test.each([
  [' 0F8FAD5B-D9CB-469F-A165-70867728950E ', true],
  ['0f8fad5b-d9cb-169f-a165-70867728950e', false],
  ['0f8fad5b-d9cb-469f-c165-70867728950e', false],
  ['00000000-0000-0000-0000-000000000000', false],
  [7, false],
])('knows %j as an id: %s', (value, isId) => {
  expect(isDevelopmentUuid(value)).toBe(isId);
});

test('a record digested a little at a time has the same fingerprint', () => {
  const rows = [['Été 🎯', -0.5], null, { b: [1], a: undefined }];
  for (const record of [{}, { rows, none: [], absent: undefined, id: 'a', '10': 1, '9': { rows } }]) {
    expect(atOnce(fingerprintSteps(record))).toBe(developmentFingerprint(record));
  }
});

// List positions come first by value, 9 before 10. "01" and 4294967295, which is 2^32 - 1, don't
// count as positions and are sorted among the other names.
test.each([
  [{ b: 1, a: undefined, c: null }, '{"b":1,"c":null}'],
  [[1, undefined], '[1,null]'],
  [{ '10': 1, '9': 2 }, '{"9":2,"10":1}'],
  [{ B: 1, a: 2 }, '{"a":2,"B":1}'],
  [{ loadId: 1, loadedAt: 2, coalMm: 3, coal: 4 }, '{"coal":4,"coalMm":3,"loadedAt":2,"loadId":1}'],
  [{ a1: 1, a_b: 2, A: 3, a: 4, ab: 5 }, '{"a":4,"A":3,"a_b":2,"a1":1,"ab":5}'],
  [
    { b: 0, '10': 1, '9': 2, a: 3, '4294967295': 4, '01': 5 },
    '{"9":2,"10":1,"01":5,"4294967295":4,"a":3,"b":0}',
  ],
  [{ text: '"/é\n\u0001', size: -0, big: 1e21 }, '{"big":1e+21,"size":0,"text":"\\"/é\\n\\u0001"}'],
])('writes %j in one form', (value, text) => {
  expect(canonicalDevelopmentJson(value)).toBe(text);
});

test('equal content has one fingerprint, whatever the language of the phone and the order of members', () => {
  // Both spellings of "ä" read the same, so the order of their code units has to settle which
  // comes first.
  const fingerprint = developmentFingerprint({ ä: 1, z: 2, 'a\u0308': 3 });
  expect(developmentFingerprint({ 'a\u0308': 3, z: 2, ä: 1 })).toBe(fingerprint);
  expect(() => developmentFingerprint({ a: [{ b: Number.NaN }] })).toThrow(
    'Integrity payloads cannot contain non-finite numbers.',
  );
});

test('a finished record cannot change, and what was finished earlier is left as it was', () => {
  // The list is frozen but its row isn't: the walk stops at the list and never reaches the row.
  const earlier = Object.freeze([{ id: 'a' }]);
  const record = immutableDevelopmentSnapshot({ earlier, later: [{ id: 'b' }] });
  expect(() => {
    record.later[0]!.id = 'c';
  }).toThrow(TypeError);
  expect(Object.isFrozen(earlier[0])).toBe(false);
  expect(immutableDevelopmentSnapshot(record)).toBe(record);
});
