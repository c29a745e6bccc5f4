/*
 * Compares the stepwise JSON reader and writer with `JSON.parse` and `JSON.stringify`, then checks
 * by identity which held objects the reader gives back.
 */
import { expect, test } from 'vitest';
import { isSameLongJson, longJson, readLongJson } from './long-json';

function read(text: string, ...held: unknown[]): unknown {
  const work = readLongJson(text, held);
  for (;;) {
    const step = work.next();
    if (step.done) return step.value;
  }
}

/**
 * Texts that could mislead the search for the end of a value: brackets inside quotation marks, and
 * backslashes before one. "back\" is written with two backslashes, an even count, so the next mark
 * ends it; the note after it has three before its inner mark, which therefore doesn't.
 */
const notes = ['plain', '"quoted"', 'back\\', '\\"', '},{"id":"x"}', 'Ümlaut \u2028 🎯', ''];
const record = {
  revision: 7,
  none: null,
  empty: { list: [], record: {} },
  loads: notes.map((text, i) => ({ id: `load-${i}`, text, rows: [{ [text]: -1.5e-7 }, [true, false]] })),
  velocities: [2700.5, 'fast', null, { id: 1 }],
  absent: undefined,
};

test('reads and writes the same as JSON, blanks or not', () => {
  const expected = JSON.parse(JSON.stringify(record));
  expect(longJson(record)).toBe(JSON.stringify(record));
  expect(read(JSON.stringify(record))).toEqual(expected);
  expect(read(` ${JSON.stringify(record, null, 2)}\n`, record)).toEqual(expected);
});

// Entries of lists go through `JSON.stringify`, so `toJSON` counts there. A null is written and an
// undefined member isn't, which is why only the latter equals an absent one.
test.each([
  [{ a: 1, b: [{ c: 2 }], d: undefined }, { b: [{ c: 2 }], a: 1 }, true],
  [{ a: [{ text: 'long', toJSON: () => 'short' }] }, { a: ['short'] }, true],
  [{ a: { b: 1 } }, { a: { b: 2 } }, false],
  [{ a: null }, {}, false],
  [[1, 2], [1], false],
])('%j and %j are written as the same: %s', (a, b, isSame) => {
  expect([isSameLongJson(a, b), isSameLongJson(b, a)]).toEqual([isSame, isSame]);
});

test('what says the same as something held is that very object, whatever its place and form', () => {
  const [first, second, ...rest] = record.loads;
  const changed = { ...second, text: 'changed' };
  // The new entry matches nothing and the changed one is found by its id but not reused; from
  // there the held order fits again until `first`, which is found by its id. The indented text
  // never matches as text, so there each entry goes by its id.
  const reordered = { ...record, loads: [{ id: 'new' }, changed, ...rest, first] };
  for (const text of [JSON.stringify(reordered), JSON.stringify(reordered, null, 1)]) {
    const result = read(text, null, record) as typeof record;
    expect(result.velocities).toBe(record.velocities);
    expect(result.loads.at(-1)).toBe(first);
    expect(result.loads[2]).toBe(rest[0]);
    expect(result.loads[1]).toEqual(changed);
  }
  // `absent` isn't in the text, yet the held record itself must come back.
  expect(read(JSON.stringify(record), record)).toBe(record);
});

// Brackets are only counted, not paired, so `{"id":1]` is cut out as one value and `JSON.parse`
// refuses it. The surplus brace is noticed by the final check for the end of the text.
test.each(['', '{', '[1', '[1 2]', '{"a" 1}', '{"a":1}}', '["open', '[{"id":1]', 'nothing', '[,]'])(
  'refuses %j',
  (text) => {
    expect(() => read(text)).toThrow(SyntaxError);
  },
);
