import { expect, test } from 'vitest';
import { isSameContent } from './same-content';

test.each([
  [{ a: 1, b: undefined }, { a: 1 }, true],
  [{ clicks: -0 }, { clicks: 0 }, true],
  [[{ a: [1] }], [{ a: [1] }], true],
  [[1, 2], [1], false],
  [[], {}, false],
  [{}, null, false],
  [{}, { toString: 1 }, false],
])('%j and %j say the same: %s', (a, b, isSame) => {
  expect([isSameContent(a, b), isSameContent(b, a)]).toEqual([isSame, isSame]);
});
