/*
 * Holds the verdicts on pairs of bullet names, from surely one bullet to surely two. The first
 * tables pin the strict answers of isOneBullet and isOtherBullet, the later ones the doubtful
 * middle, where mayBeOneBullet says yes although isOneBullet says no.
 */
import { expect, test } from 'vitest';
import { isOneBullet, isOnlyOfOneWeight, isOtherBullet, mayBeOneBullet } from './bullet-names';

const bullet = (name: string, bulletWeightGrains = 0) => ({ bullet: name, bulletWeightGrains });

// The weights in the names decide against the equal stored ones: 190 is below 1.5 × 175 = 262.5,
// so it passes for a bullet's weight and not for some other number.
test.each([
  ['175 Match', '190 Match', 175],
  ['Fielding 140 ELD-M', 'Fielding 147 ELD-M', 140],
  ['155 TMK', 'Fielding 175gr TMK', 155],
])(
  '“%s” and “%s” are two bullets, also while the former weight still stands beside both',
  (one, other, weight) => {
    for (const both of [
      [bullet(one, weight), bullet(other, weight)],
      [bullet(other, weight), bullet(one, weight)],
    ] as const) {
      expect(isOneBullet(...both)).toBe(false);
      expect(isOtherBullet(...both)).toBe(true);
    }
  },
);

// 143 and 134 have the same digits and count as a slip, 2200 is far above 1.5 × 168 = 252 and so
// no weight, and lot numbers are left out.
test.each([
  ['175 Match', 'Fielding Match', 175],
  ['175 Match', 'Match 30 cal 175 gr', 175],
  ['Match 143', 'Match 134', 143],
  ['Match 2200', 'Match 168', 168],
  ['Match, old box', 'Match', 168],
  ['Match lot 3', 'Fielding Match (lot 4)', 168],
  ['Fielding MatchKing', 'Match King', 168],
])('“%s” and “%s” are one', (one, other, weight) => {
  expect(isOneBullet(bullet(one, weight), bullet(other, weight))).toBe(true);
});

// “X” and “bone” have no space before them: they make “FlatX” and “Flatbone”, where the shorter
// name no longer ends with a whole word.
test.each([' Copper', ' Bonded', ' Pro', ' Plus lead-free', ' BT', ' HPBT, old box', 'X', 'bone'])(
  'a bullet with “%s” behind its name may have a table of its own',
  (more) => {
    const both = [bullet('Brenn 120 Flat', 120), bullet(`Brenn 120 Flat${more}`, 120)] as const;
    expect([isOneBullet(...both), mayBeOneBullet(...both)]).toEqual([false, true]);
  },
);

// A word of shape or use in front rules out one bullet, even behind a maker as in “Fielding
// Hunting”.
test.each(['Tipped ', 'Fielding Hunting ', 'Flat '])(
  'so may one with “%s” in front of its name, which is no maker',
  (more) => {
    const both = [bullet('Brenn 120', 120), bullet(`${more}Brenn 120`, 120)] as const;
    expect([isOneBullet(...both), mayBeOneBullet(...both)]).toEqual([false, true]);
  },
);

// The third value is the second bullet's weight, 175 if absent. 157 has the digits of 175 and may
// be mistyped; 168 is 7 gr off, more than the one percent allowed, so even a fitting “SMK” is
// another bullet.
test.each<[verdict: 'maybe one' | 'of one weight' | 'others', pairs: [string, string, number?][]]>([
  [
    'maybe one',
    [
      ['SMK 175', 'Sitka MatchKing 175'],
      ['175 SMK', 'Sitka Match King'],
      ['Sitka MK', 'Sitka MatchKing'],
      ['MatchKing Sitka', 'Sitka HPBT MatchKing'],
      ['Sitka Matchkign', 'Sitka Matchking'],
      ['Sitka MatchKing', 'Sitka MatchKing', 157],
      ['Brenn Flat', 'Brenn Flat Copper'],
    ],
  ],
  [
    'of one weight',
    [
      ['SMK 175', 'Bracken 175 TTSX'],
      ['TMK', 'Sitka MatchKing'],
      ['the blue box', 'Sitka MatchKing'],
      ['Match X', 'Match'],
    ],
  ],
  ['others', [['SMK', 'Sitka MatchKing', 168]]],
])('what a careful reloader would say of two names: %s', (verdict, pairs) => {
  const said = (...both: Parameters<typeof mayBeOneBullet>) =>
    mayBeOneBullet(...both) ? 'maybe one' : isOnlyOfOneWeight(...both) ? 'of one weight' : 'others';
  const told = pairs.map(([one, other, weight = 175]) => {
    const both = [bullet(one, 175), bullet(other, weight)] as const;
    // Asked both ways round, because the verdict must not depend on which name comes first.
    return [one, other, said(...both), said(both[1], both[0])];
  });
  expect(told).toEqual(pairs.map(([one, other]) => [one, other, verdict, verdict]));
});
