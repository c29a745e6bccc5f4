/*
 * Checks which paths and short texts the owner gets to see for two differing versions, and how
 * many of them.
 */
import { expect, test } from 'vitest';
import { describeLoadDevelopmentConflictDifferences } from './conflict-differences';

/**
 * Five levels, one more than the comparison opens. It stops at a.b.c.d, where both sides are still
 * objects, so the numbers never show.
 */
const deep = (value: number) => ({ a: { b: { c: { d: { e: value } } } } });

test.each<[local: unknown, remote: unknown, differences: [path: string, local: string, remote: string][]]>([
  [{ title: 'Winter', order: 1 }, { order: 1, title: 'Summer' }, [['title', 'Winter', 'Summer']]],
  [{ hiddenAt: null }, {}, [['hiddenAt', 'None', 'Not present']]],
  [{ shots: [1, 2] }, { shots: [3] }, [['shots', '2 items', '1 item']]],
  [{ notes: 'x'.repeat(100) }, { notes: true }, [['notes', `${'x'.repeat(77)}…`, 'true']]],
  [deep(1), deep(2), [['a.b.c.d', 'Changed details', 'Changed details']]],
  ['one', 2, [['record', 'one', '2']]],
])('%j and %j differ', (local, remote, differences) => {
  expect(describeLoadDevelopmentConflictDifferences(local, remote)).toEqual(
    differences.map(([path, ours, theirs]) => ({ path, local: ours, remote: theirs })),
  );
});

test('lists the first twelve, and never none', () => {
  // Padding makes the sorted names follow the numbers: m02 comes before m10.
  const many = Object.fromEntries(
    Array.from({ length: 20 }, (_, i) => [`m${String(i).padStart(2, '0')}`, i]),
  );
  const paths = (limit?: number) =>
    describeLoadDevelopmentConflictDifferences(many, {}, limit).map(({ path }) => path);
  expect(paths()).toEqual(Object.keys(many).slice(0, 12));
  // A limit of 0 is raised to 1.
  expect(paths(0)).toEqual(['m00']);
});
