import { expect, test } from 'vitest';
import { isOneBullet, isOtherBullet } from './bullet-names';

const bullet = (name: string, bulletWeightGrains = 0) => ({ bullet: name, bulletWeightGrains });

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

test.each([
  ['175 Match', 'Fielding Match', 175],
  ['175 Match', 'Match 30 cal 175 gr', 175],
  ['Match 143', 'Match 134', 143],
  ['Match 2200', 'Match 168', 168],
])('“%s” and “%s” are one', (one, other, weight) => {
  expect(isOneBullet(bullet(one, weight), bullet(other, weight))).toBe(true);
});
