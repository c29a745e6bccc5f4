/*
 * Exercises sidewaysMiss by shooting groups in a simulated outing and reading back what it says at
 * one distance on a calm day. The groups of a case pile up in a single ledger while conditions,
 * clock and distance change between them, so their order matters. The answers come in three kinds:
 * clicks to dial, clicks told beside the calculated ones while they are unconfirmed, and null
 * where a wind, spin drift or a later hit may account for the results. Two tests keep one shooter
 * throughout, as they set a shot count or a dial of their own.
 */
import { expect, test } from 'vitest';
import type { Environment } from '../../../ballistics/environment/environment';
import type { Unmeasured } from '../../../ballistics/environment/provenance';
import { createShooter } from '../../testing/outing';
import { learnedText } from '../result-texts';
import { sidewaysMiss } from './sideways-miss';

const CALM = { windSpeedKmh: 0 };
/**
 * Declares the wind speed to be a value that nobody entered. The same +60 cm that asks for clicks
 * after an entered calm then yields null, since an unknown wind may have done it.
 */
const OPEN: Unmeasured = { examples: ['windSpeedKmh'], outdated: [] };

/**
 * Clock 3 is a wind from the right and 9 one from the left, so groups that go to the same side in
 * both cannot owe it to the wind.
 */
const from = (windFromClock: number) => ({ windSpeedKmh: 3, windFromClock });

/**
 * Impacts are signed text in centimetres, with plus to the right. What is left out means 500 m,
 * calm and the first day.
 */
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
  // Kept from the first shooter, so that `day` counts from the start: two groups with `day: 1` lie
  // on the same day, not one after the other.
  const clock = shooter.now;
  for (const { rightCm, distanceM = 500, conditions = CALM, unmeasured, day = 0 } of groups) {
    const { ledger } = shooter;
    const now = () => new Date(Date.parse(clock()) + day * 86_400_000).toISOString();
    // A new shooter takes over the old ledger, which changes wind and clock but keeps the earlier
    // results.
    shooter = createShooter({ ledger, now, conditions, unmeasured });
    const { windClicks, windDirection } = shooter.calculate(distanceM).solution;
    // The calculated wind clicks are dialled, left as negative, so `rightCm` is what remains after
    // the known wind was allowed for.
    const windDial = `${windDirection === 'LEFT' ? -windClicks : windClicks}`;
    const shot = shooter.fire(distanceM, undefined, windDial);
    shooter.enterResult(shot, { impactVertical: '0', impactHorizontal: rightCm });
  }
  const { ledger, load } = shooter;
  // Solved in calm whatever wind the groups were shot in, and by a shooter with a ledger of its
  // own; the results come in through `ledger` alone.
  const miss = sidewaysMiss(ledger, createShooter({ conditions: CALM }).calculate(solvedM).solution, load);
  return miss && `${miss.isUnconfirmed ? 'Beside the clicks: ' : ''}${learnedText(miss)}`;
}

const toldAfter = (...groups: readonly Group[]) => toldAt(500, groups);

test('a group that went farther beside than any wind that nobody notices is told with the clicks that centre it', () => {
  expect(toldAfter({ rightCm: '+60' })).toMatch(
    /45 UP hit 60 cm right at 500 m\. 1[2-5] LEFT would centre such a group now\.$/,
  );
});

// With both far groups on day 0, backToOtherDay finds no other day: findIndex gives -1, slice(0,
// 0) is empty, and the miss stays unconfirmed. A second group on day 1 gives it two days to
// compare. At 100 and 300 m the far group asks for nothing.
test('a group that only a strong wind explains asks for clicks beside the calculated ones there, and in their place once one of another day agrees', () => {
  const atZero = { rightCm: '0', distanceM: 100 };
  const faraway = { rightCm: '+110', distanceM: 800 };
  const told = [[], [faraway], [{ ...faraway, day: 1 }]].map((more) =>
    toldAt(800, [atZero, faraway, ...more]),
  );
  expect(told).toEqual([
    expect.stringMatching(/^Beside the clicks: .* 1[89] LEFT would centre/),
    expect.stringMatching(/^Beside the clicks: .* 1[89] LEFT would centre/),
    expect.stringMatching(/^On .* 1[89] LEFT would centre/),
  ]);
  expect([100, 300].map((distanceM) => toldAt(distanceM, [atZero, faraway]))).toEqual([null, null]);
});

// Both questions go to the same three groups; just the solved distance differs. At 800 m the group
// there went 15 cm right, against the 24 cm left at 200 m, while at 400 m nothing was shot that
// could object.
test('where the last group hit, a scope that is off by results from elsewhere asks for nothing', () => {
  const groups = [
    { rightCm: '0', distanceM: 700 },
    { rightCm: '-24', distanceM: 200, day: 1 },
    { rightCm: '+15', distanceM: 800, day: 1 },
  ];
  expect([400, 800].map((distanceM) => toldAt(distanceM, groups) !== null)).toEqual([true, false]);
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
    // In order: there are clicks, nothing marks them as unconfirmed, and they do not rest on too
    // few shots. `isUnconfirmed` is undefined rather than false, because sidewaysMiss adds it just
    // for clicks told beside.
    const isToDial = [true, undefined, false];
    expect([told(500), told(700)]).toEqual([isToDial, isToDial]);
    shoot('1');
    expect([told(500), told(700)]).toEqual([isToDial, isToDial]);
  },
);

// Neighbouring cases pin the limits. In a 3 km/h wind from the right, 20 cm left yields null, 35
// cm 'beside' and 60 cm 'to dial'. Four groups of 30 cm on one day yield null, but spread over
// four days they count.
test.each<[what: string, groups: readonly Group[], told: 'to dial' | 'beside' | null]>([
  ['went where spin drift takes it', [{ rightCm: '+5.5' }], null],
  ['went against its spin drift, as in a gust', [{ rightCm: '-7' }], null],
  ['wind may have moved', [{ rightCm: '-20', conditions: { windSpeedKmh: 15, windFromClock: 3 } }], null],
  ['went left in a light wind', [{ rightCm: '-20', conditions: from(3) }], null],
  ['went left again and again in that', Array(3).fill({ rightCm: '-20', conditions: from(3) }), null],
  ['went left by more than such a wind does', [{ rightCm: '-35', conditions: from(3) }], 'beside'],
  [
    'went left in wind from either side',
    [3, 9].map((clock) => ({ rightCm: '-40', conditions: from(clock) })),
    'to dial',
  ],
  ['went right again and again in such a calm as now', Array(4).fill({ rightCm: '+30' }), null],
  ['did so on other days', [0, 1, 2, 3].map((day) => ({ rightCm: '+30', day })), 'to dial'],
  ['went right as far on another day', [0, 1].map((day) => ({ rightCm: '+40', day })), 'to dial'],
  ['went far beyond any light wind', [{ rightCm: '-60', conditions: from(3) }], 'to dial'],
  [
    'went left where the same scope hits near by',
    [{ rightCm: '0', distanceM: 100 }, { rightCm: '-7' }],
    null,
  ],
  [
    'went left with a scope that was knocked',
    [{ rightCm: '0', distanceM: 100 }, { rightCm: '-50' }],
    'to dial',
  ],
  [
    'went beside in a wind that was stronger than it was judged, after a hit without one',
    [{ rightCm: '0' }, { rightCm: '-45', conditions: { windSpeedKmh: 11, windFromClock: 3 } }],
    'beside',
  ],
  [
    'went left in such winds from either side, after a hit without one',
    [
      { rightCm: '0' },
      ...[3, 9].map((clock) => ({ rightCm: '-60', conditions: { windSpeedKmh: 11, windFromClock: clock } })),
    ],
    'to dial',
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
    'beside',
  ],
  ['nobody had entered the wind of', [{ rightCm: '+60', unmeasured: OPEN }], null],
  ['no wind sends so far, though nobody had entered any', [{ rightCm: '+150', unmeasured: OPEN }], 'beside'],
  [
    'came before one in an unknown wind',
    [{ rightCm: '+60' }, { rightCm: '+60', unmeasured: OPEN }],
    'to dial',
  ],
  ['came before a hit', [{ rightCm: '+60' }, { rightCm: '+4' }], null],
  [
    'came twice before a hit elsewhere, in a wind that may have hidden it',
    [
      ...Array(2).fill({ rightCm: '+60' }),
      { rightCm: '+10', distanceM: 700, conditions: { windSpeedKmh: 15, windFromClock: 3 } },
    ],
    'to dial',
  ],
])('a group that %s: %#', (_, groups, told) => {
  const text = toldAfter(...groups);
  // A null text passes through `&&` unchanged, so silence is compared as null and not as one of
  // the two words.
  expect(text && (text.startsWith('Beside') ? 'beside' : 'to dial')).toBe(told);
});

test('a dial to the side that hit the centre is contradicted by no sentence on it, though a wind may have done some of that', () => {
  const shooter = createShooter({ conditions: CALM });
  // The miss lies wholly in the dial here: the impact is central, but 24 clicks right were needed
  // for it.
  shooter.enterResult(shooter.fire(300, undefined, '24'), {
    impactVertical: '0',
    impactHorizontal: '0',
    shotCount: '5',
  });
  const { solution, load } = shooter.calculate(300);
  expect(learnedText(sidewaysMiss(shooter.ledger, solution, load)!)).toMatch(
    /24 RIGHT hit the centre at 300 m\. The wind may have done some of that: for now, that makes 2\d RIGHT\.$/,
  );
});
