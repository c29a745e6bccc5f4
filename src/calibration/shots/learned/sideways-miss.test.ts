import { expect, test } from 'vitest';
import type { Environment } from '../../../ballistics/environment/environment';
import type { Unmeasured } from '../../../ballistics/environment/provenance';
import { createShooter } from '../../testing/outing';
import { learnedText } from '../result-texts';
import { sidewaysMiss } from './sideways-miss';

const CALM = { windSpeedKmh: 0 };
const OPEN: Unmeasured = { examples: ['windSpeedKmh'], outdated: [] };

const from = (windFromClock: number) => ({ windSpeedKmh: 3, windFromClock });

interface Group {
  rightCm: string;
  distanceM?: number;
  conditions?: Partial<Environment>;
  unmeasured?: Unmeasured;
  /** Days after the first one. */
  day?: number;
}

/** What a calm day's solution is told of these groups. */
function toldAt(solvedM: number, groups: readonly Group[]) {
  let shooter = createShooter({ conditions: CALM });
  const clock = shooter.now;
  for (const { rightCm, distanceM = 500, conditions = CALM, unmeasured, day = 0 } of groups) {
    const { ledger } = shooter;
    const now = () => new Date(Date.parse(clock()) + day * 86_400_000).toISOString();
    shooter = createShooter({ ledger, now, conditions, unmeasured });
    const { windClicks, windDirection } = shooter.calculate(distanceM).solution;
    const windDial = `${windDirection === 'LEFT' ? -windClicks : windClicks}`;
    const shot = shooter.fire(distanceM, undefined, windDial);
    shooter.enterResult(shot, { impactVertical: '0', impactHorizontal: rightCm });
  }
  const { ledger, load } = shooter;
  const miss = sidewaysMiss(ledger, createShooter({ conditions: CALM }).calculate(solvedM).solution, load);
  return miss && learnedText(miss);
}

const toldAfter = (...groups: readonly Group[]) => toldAt(500, groups);

test('a group that went farther beside than any wind that nobody notices is told with the clicks that centre it', () => {
  expect(toldAfter({ rightCm: '+60' })).toMatch(
    /45 UP hit 60 cm right at 500 m\. 1[2-5] LEFT would centre such a group now\.$/,
  );
});

test('one group that a gust may have sent sideways changes the clicks at no distance, and least where others hit', () => {
  const groups = [
    { rightCm: '0', distanceM: 100 },
    { rightCm: '+15', distanceM: 300 },
  ];
  expect([100, 300, 600].map((distanceM) => toldAt(distanceM, groups))).toEqual([null, null, null]);
});

test.each(['-60', '+70'])(
  'a later shot that went as far beside as a group, %s cm, leaves its clicks the ones to dial',
  (rightCm) => {
    const shooter = createShooter({ conditions: CALM });
    const told = (distanceM: number) => {
      const miss = sidewaysMiss(shooter.ledger, shooter.calculate(distanceM).solution, shooter.load);
      return miss && [miss.neededClicks !== null, miss.isUnconfirmed, miss.isOfFew];
    };
    const shoot = (shotCount: string) =>
      shooter.enterResult(shooter.fire(500), { impactHorizontal: rightCm, shotCount });
    shoot('5');
    const isToDial = [true, undefined, false];
    expect([told(500), told(700)]).toEqual([isToDial, isToDial]);
    shoot('1');
    expect([told(500), told(700)]).toEqual([isToDial, isToDial]);
  },
);

test.each<[what: string, groups: readonly Group[], isTold: boolean]>([
  ['went where spin drift takes it', [{ rightCm: '+5.5' }], false],
  ['went against its spin drift, as in a gust', [{ rightCm: '-7' }], false],
  ['wind may have moved', [{ rightCm: '-20', conditions: { windSpeedKmh: 15, windFromClock: 3 } }], false],
  ['went left in a light wind', [{ rightCm: '-20', conditions: from(3) }], false],
  ['went left again and again in that', Array(3).fill({ rightCm: '-20', conditions: from(3) }), false],
  [
    'went left in wind from either side',
    [3, 9].map((clock) => ({ rightCm: '-40', conditions: from(clock) })),
    true,
  ],
  ['went right in a calm that may have been none', Array(2).fill({ rightCm: '+25' }), false],
  ['went right as far on another day', [0, 1].map((day) => ({ rightCm: '+40', day })), true],
  ['went far beyond any light wind', [{ rightCm: '-60', conditions: from(3) }], true],
  [
    'went left where the same scope hits near by',
    [{ rightCm: '0', distanceM: 100 }, { rightCm: '-7' }],
    false,
  ],
  ['went left with a scope that was knocked', [{ rightCm: '0', distanceM: 100 }, { rightCm: '-50' }], true],
  [
    'went beside in a wind that was stronger than it was judged, after a hit without one',
    [{ rightCm: '0' }, { rightCm: '-45', conditions: { windSpeedKmh: 11, windFromClock: 3 } }],
    false,
  ],
  [
    'went left in such winds from either side, after a hit without one',
    [
      { rightCm: '0' },
      ...[3, 9].map((clock) => ({ rightCm: '-60', conditions: { windSpeedKmh: 11, windFromClock: clock } })),
    ],
    true,
  ],
  [
    'went left by more and more with the distance in such a wind, after a hit without one',
    [
      { rightCm: '-12', distanceM: 800 },
      ...[
        [500, '-69'],
        [700, '-158'],
        [300, '-23'],
        [400, '-41'],
      ].map(([distanceM, rightCm]) => ({
        ...{ rightCm: `${rightCm}`, distanceM: Number(distanceM) },
        conditions: { windSpeedKmh: 13, windFromClock: 3 },
      })),
    ],
    false,
  ],
  ['nobody had entered the wind of', [{ rightCm: '+60', unmeasured: OPEN }], false],
  ['came before one in an unknown wind', [{ rightCm: '+60' }, { rightCm: '+60', unmeasured: OPEN }], true],
  ['came before a hit', [{ rightCm: '+60' }, { rightCm: '+4' }], false],
  [
    'came before a hit elsewhere, in a wind that may have hidden it',
    [
      { rightCm: '+60' },
      { rightCm: '+10', distanceM: 700, conditions: { windSpeedKmh: 15, windFromClock: 3 } },
    ],
    true,
  ],
])('a group that %s: %#', (_, groups, isTold) => {
  expect(toldAfter(...groups) !== null).toBe(isTold);
});
