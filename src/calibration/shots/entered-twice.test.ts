/*
 * Checks when two entered results are taken to be of the same shots, and what an open question
 * does to the dial. The tests enter groups of five through `atTheRange` and hand `openTwice` a
 * document built anew from the shooter’s ledger. Answers stand in `confirmedChanges`, mistakes and
 * notes in the ledger, so a test can change one without the other.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import { withConfirmed } from '../../records/called-right';
import { sidedTextOf } from '../../ui/form/sides';
import { createShooter } from '../testing/outing';
import { areOtherShots } from './entered-twice';
import { saveMistake } from './entry/mistake';
import { noteWithResult } from './entry/noted-anew';
import { openTwice } from './flight-ledger';
import { learnedMisses } from './learned/learned-miss';
import { leastToDial } from './learned/told-miss';

const NOON = Date.parse('2026-05-01T12:00:00Z');

// `enter` mocks the date with `vi.setSystemTime`, which would otherwise outlast its test.
afterEach(() => void vi.useRealTimers());

/** Somebody with results from all distances, who enters groups of five at these times. */
function atTheRange() {
  let atMs = NOON;
  const now = () => new Date(atMs++).toISOString();
  const shooter = createShooter({ trueBcG7: 0.3, conditions: { windSpeedKmh: 0 }, now });
  return {
    shooter,
    enter(distanceM: number, highCm: string, seconds: number, daysLater = 0) {
      atMs = NOON + 1000 * seconds;
      // `daysLater` moves the system clock only; the times that `now` gives out still count from
      // `atMs`.
      vi.setSystemTime(atMs + daysLater * 86_400_000);
      const impactVertical = sidedTextOf(highCm);
      shooter.enterResult(shooter.fire(distanceM), { impactVertical, shotCount: '5' });
    },
    document: () => ({
      ...createDefaultData(),
      ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
    }),
  };
}

// Five shots take at least 50 seconds, so 30 are too few, and a centimetre between two
// measurements is forgiven. After an hour, only a rare miss that is exactly repeated counts: 40 cm
// twice at 600 m is asked about, 40 and 43 cm are not.
test.each([
  ['half a minute later', [400, '0', '0', 30], true],
  ['half a minute later by a friend who measures anew', [600, '40', '41', 30], true],
  ['after lunch', [600, '40', '40', 3600], true],
  ['after lunch, as many hits are', [600, '0', '0', 3600], false],
  ['after lunch, as many are near by', [100, '4', '4', 3600], false],
  ['with another miss', [600, '40', '43', 3600], false],
] as const)('a result that stands there once more %s may be of the same shots', (_, entered, isAsked) => {
  const { enter, document } = atTheRange();
  const [distanceM, first, again, seconds] = entered;
  enter(distanceM, first, 0);
  enter(distanceM, again, seconds);
  expect(openTwice(document())).toHaveLength(isAsked ? 1 : 0);
});

test('what may be the same shots changes no clicks until somebody says that they are others', () => {
  const { shooter, enter, document } = atTheRange();
  const dialledAt400 = (held = document()) => {
    const { solution } = shooter.calculate(400);
    const miss = learnedMisses(held, solution).find(({ isUnconfirmed }) => !isUnconfirmed);
    return miss?.neededClicks ? leastToDial(miss.neededClicks, miss.side) : solution.elevationClicks;
  };
  // None of these is at 600 m, so none is compared with the two groups that follow.
  for (const [index, distanceM] of [100, 300, 400, 500, 700, 800].entries())
    enter(distanceM, '0', 600 * index);
  const before = dialledAt400();
  enter(600, '40', 4000);
  // After 1000 seconds, it is not too soon for five more shots: the equal 40 cm alone raises the
  // question.
  enter(600, '40', 5000, 1);
  expect(dialledAt400()).toBe(before);

  const [{ again }] = openTwice(document()) as [ReturnType<typeof openTwice>[number]];
  const others = withConfirmed([areOtherShots(again.shot)])(document());
  expect(openTwice(others)).toEqual([]);
  expect(dialledAt400(others)).toBeLessThan(before - 3);

  // The answer went into `others` only, so the question is still open here, and it is the mistake
  // that ends it.
  shooter.take(saveMistake(shooter.ledger, again.shot.id, shooter.now()));
  expect(openTwice(document())).toEqual([]);
  expect(dialledAt400()).toBe(before);
});

test('shots that somebody has called others stay so once they are noted with the sheet that they were fired at', () => {
  const { shooter, enter, document } = atTheRange();
  enter(600, '40', 0);
  enter(600, '40', 3600);
  const [{ again }] = openTwice(document()) as [ReturnType<typeof openTwice>[number]];
  const { confirmedChanges } = withConfirmed([areOtherShots(again.shot)])(document());
  const sheet = { targetId: 'QNT-000000000001' };
  // The shot stands under another id from here on, while the answer names the old one:
  // `answersByNow` has to carry it over.
  shooter.take(noteWithResult(shooter.ledger, again.shot.id, sheet, shooter.now()));
  expect(openTwice(document())).toHaveLength(1);
  expect(openTwice({ ...document(), confirmedChanges })).toEqual([]);
});

test('of the same shots, those of a Range Day stay, also where they were entered without it before', () => {
  const { shooter, enter, document } = atTheRange();
  enter(600, '40', 0);
  shooter.startDay({ 600: 'calibration_fit', 500: 'calibration_fit', 700: 'blind_holdout' });
  enter(600, '40', 3600);
  const [{ first, again }] = openTwice(document()) as [ReturnType<typeof openTwice>[number]];
  // The later entry comes first, because a shot with a Range Day row is ranked before one without,
  // whatever their times.
  expect([first, again].map(({ shot }) => shot.rangeDayRowId)).toEqual([expect.any(String), null]);
  // Earlier releases asked about the later one.
  expect(openTwice(withConfirmed([areOtherShots(first.shot)])(document()))).toEqual([]);
});
