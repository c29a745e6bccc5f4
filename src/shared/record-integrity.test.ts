/*
 * Checks that a record's fingerprint depends on what it says and not on how it is held, that
 * snapshots are frozen all the way down, and that the `require` functions either return a usable
 * value or throw an error naming the field.
 */
import { expect, test } from 'vitest';
import {
  immutableSnapshot,
  recordFingerprint,
  requireFinite,
  requireIso,
  requireText,
} from './record-integrity';

test('gives equal content one fingerprint', () => {
  // Differs from `same` in the order of its names, in -0 for 0 and in a member that is undefined.
  // JSON drops the last two differences as well, so a record must keep its fingerprint after being
  // stored and read back.
  const record = { clicks: -0, tags: ['a', 'b'], rifle: { id: 'r', name: 'É' }, note: undefined, size: null };
  const same = { size: null, rifle: { name: 'É', id: 'r' }, tags: ['a', 'b'], clicks: 0 };
  const fingerprint = recordFingerprint(record);
  expect(fingerprint).toMatch(/^[0-9a-f]{64}$/);
  expect(recordFingerprint(same)).toBe(fingerprint);
  expect(recordFingerprint(JSON.parse(JSON.stringify(record)))).toBe(fingerprint);
  expect(recordFingerprint(immutableSnapshot(record))).toBe(fingerprint);
  // What `toJSON` returns is what counts, not the members beside it.
  const shortened = { shots: { many: 'numbers', toJSON: () => 'mentioned' } };
  expect(recordFingerprint(shortened)).toBe(recordFingerprint({ shots: 'mentioned' }));
});

test('tells different content apart', () => {
  // Near misses that a careless encoding would mix up: a number and its text, an empty record and
  // the text "{}", the same entries in another order or nesting.
  const contents = [
    {},
    [],
    null,
    '',
    '{}',
    0,
    '0',
    [1, 2],
    [2, 1],
    [[1], 2],
    { a: 1 },
    { a: '1' },
    { a: { b: 1 } },
  ];
  expect(new Set(contents.map(recordFingerprint)).size).toBe(contents.length);
});

test('a snapshot cannot change at any depth', () => {
  const ledger = immutableSnapshot({ shots: [{ id: 'a', wind: { kmh: 3 } }] });
  expect(() => {
    ledger.shots[0]!.wind.kmh = 4;
  }).toThrow(TypeError);
  expect(() => ledger.shots.push({ id: 'b', wind: { kmh: 1 } })).toThrow(TypeError);
  // Only the outer object is frozen here. The snapshot must not take that as a sign that the
  // inside is frozen too, and it freezes the given objects themselves.
  const outside = Object.freeze({ shots: [{ id: 'a' }] });
  immutableSnapshot(outside);
  expect(Object.isFrozen(outside.shots[0])).toBe(true);
  expect(() => immutableSnapshot({ at: new Date() }, 'DOPE observation')).toThrow(/^DOPE observation holds/);
});

// `Object.freeze` reaches one level only, so the list inside can still grow. A fingerprint
// remembered for the frozen outer object would be out of date after the push.
test('never remembers the fingerprint of what can still change', () => {
  const draft = Object.freeze({ shots: [1] });
  const before = recordFingerprint(draft);
  draft.shots.push(2);
  expect(recordFingerprint(draft)).not.toBe(before);
});

// The result is in UTC with three decimals: 01:07 at +02:00 becomes 23:07 of the day before, and
// .123456 is cut to .123.
test.each([
  ['2026-05-01T06:07:08.000Z', '2026-05-01T06:07:08.000Z'],
  ['2026-05-01T06:07Z', '2026-05-01T06:07:00.000Z'],
  ['2026-05-01T01:07:08.123456+02:00', '2026-04-30T23:07:08.123Z'],
  ['2024-02-29T00:00:00Z', '2024-02-29T00:00:00.000Z'],
])('keeps the time %s as %s', (time, canonical) => {
  expect(requireIso(time, 'Observed at')).toBe(canonical);
});

// 2026 has no 29 February, and a time without a zone is refused because it would mean another
// moment in another place.
test.each([
  '2026-02-29T00:00:00Z',
  '2026-13-01T00:00:00Z',
  '2026-05-01T06:07:08',
  '2026-05-01',
  'yesterday',
  '',
  null,
  0,
])('refuses %j as a time', (time) => {
  expect(() => requireIso(time, 'Observed at')).toThrow('Observed at must be an ISO date/time.');
});

test('refuses blank texts and what is no finite number', () => {
  for (const value of [undefined, null, '', ' \n']) {
    expect(() => requireText(value, 'Reason')).toThrow('Reason is required.');
  }
  for (const value of [undefined, null, Number.NaN, Number.POSITIVE_INFINITY]) {
    expect(() => requireFinite(value, 'Target distance')).toThrow('Target distance must be a number.');
  }
  // Zero is a value and must not be taken for a missing one.
  expect(requireFinite(0, 'Target distance')).toBe(0);
});
