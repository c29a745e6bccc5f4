/*
 * Holds the same two names against both questions: lots count in `isOtherPart`, while `areOneLine`
 * can compare them without.
 */
import { expect, test } from 'vitest';
import { areOneLine, isOtherPart } from './surely-called';

test.each([
  ['powder', 'Harrier lot 3', 'Harrier lot 4'],
  ['bullet', 'Fielding Match lot 3', 'Fielding Match lot 4'],
] as const)(
  'the next lot of a %s is in other rounds, and in the same line of the book',
  (part, before, now) => {
    // The same on both sides, so that only the name decides: a bullet's other weight would already
    // make it another part.
    const weight = { bulletWeightGrains: 140 };
    expect(isOtherPart(part, { [part]: before, ...weight }, { [part]: now, ...weight })).toBe(true);
    expect(areOneLine(part, before, now, 140)).toBe(true);
  },
);
