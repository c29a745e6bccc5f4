/*
 * Enters simulated results and checks which clicks they ask for later, and in what words. A
 * shooter holds rifle, load and ledger; firing and entering results change the ledger, documentOf
 * turns the present state into a document, and learnedMisses or quietMiss reads that beside a
 * fresh solution. The first tells misses that ask for clicks, the second those that don't yet,
 * with a reason. Order matters throughout, since later shots, a new zero or a changed load decide
 * what the earlier results still say. Many expected values follow from clicks of a quarter MOA,
 * others from clicks in mil set on the rifle.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../../../ballistics/angles';
import type { Environment } from '../../../ballistics/environment/environment';
import type { Unmeasured } from '../../../ballistics/environment/provenance';
import { calculateBallistics } from '../../../ballistics/firing-solution';
import { levelWindClicks } from '../../../ballistics/slope-wind';
import { exampleLoad } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import type { LocalData } from '../../../document/local-data';
import { isReadLater, listReadLater } from '../../../shared/read-later';
import { sidedTextOf } from '../../../ui/form/sides';
import { effectiveObservationForShot } from '../../ledger/shot-results';
import { createShooter } from '../../testing/outing';
import { fireSolution } from '../entry/fire';
import { nextClicksText, nextSteps } from '../entry/next-steps';
import type { ResultEntries } from '../entry/result-entries';
import { learnedText, missText, neededText, toDialText } from '../result-texts';
import { withWordOnZero } from '../zero/word-on-zero';
import { zeroOfLoad } from '../zero/zero-of-load';
import { countFromText } from '../zero/zero-texts';
import { learnedMisses, quietMiss } from './learned-miss';
import { quietMissOf } from './quiet-miss';
import { leastToDial } from './told-miss';
import { velocityDoubt } from './velocity-doubt';

/**
 * Takes the shooter's state at the moment of the call. After another shot or a changed rifle, it
 * has to be called again.
 */
const documentOf = ({ rifle, load, ledger }: ReturnType<typeof createShooter>) => ({
  ...createDefaultData(),
  ...{ rifles: [rifle], loads: [load], calibration: ledger },
});

/** A load that goes this much low at the zero, and so at every distance. */
function withMissAtZero(lowMoa: number, given: Parameters<typeof createShooter>[0]) {
  // The shot at 100 m comes first, so whatever a test shoots later is judged beside a zero that is
  // already known to miss.
  const shooter = createShooter(given);
  shooter.enterResult(shooter.fire(100), {}, lowMoa);
  return {
    shooter,
    // The word that the rifle was zeroed goes only into the copy that learnedMisses reads. The
    // returned document is without it.
    missesAt(distanceM: number, isZeroedSince = false) {
      const { solution } = shooter.calculate(distanceM);
      const document = documentOf(shooter);
      const now = isZeroedSince ? withWordOnZero(document, solution, true) : document;
      return { document, solution, misses: learnedMisses(now, solution) };
    },
  };
}

test.each([-4, 4])(
  'of a load that goes %i MOA low at the zero and slows down more than it should, only its flight is worse farther away',
  (lowMoa) => {
    const conditions = { windSpeedKmh: 0 };
    const { shooter, missesAt } = withMissAtZero(lowMoa, { trueBcG7: 0.26, conditions });
    shooter.enterResult(shooter.fire(600), {}, lowMoa);
    // At 300 m the flight has added too little yet, and the miss at the zero is not told a second
    // time as one of this distance.
    expect(missesAt(300).misses).toEqual([]);

    const { solution, misses } = missesAt(800);
    // A second shooter whose load has the lower G7 from the start: its solution gives the clicks
    // that the real flight needs, without any results.
    const slower = createShooter({ load: { ...shooter.load, bcG7: 0.26 }, conditions }).calculate(800);
    // Pi / 10800 turns MOA into radians. 4 MOA make 16 clicks of a quarter, and -4 MOA make -16.
    const lowClicks = (lowMoa * Math.PI) / 10800 / clickRadians(solution.inputs);
    const needed = slower.solution.elevationClicks + lowClicks;
    // Index 1 is the shot at 600 m. Index 0 is the one at the zero, which must not be named as the
    // source.
    expect(misses[0]).toMatchObject({ shot: shooter.ledger.shotEvents[1], side: 'low' });
    expect(misses[0]!.observation).toBe(shooter.ledger.dopeObservations[1]);
    for (const clicks of misses[0]!.neededClicks!) expect(Math.abs(clicks - needed)).toBeLessThanOrEqual(2);
  },
);

test('whoever adds what the load misses at the zero to the clicks for a level wind, and hits, has missed nothing', () => {
  const conditions = { windSpeedKmh: 60, windFromClock: 12, shotAngleDeg: -40 };
  const level = createShooter({ conditions }).calculate(700).solution;
  // As much the other way as the wind: together they look like the clicks for a wind that follows the slope.
  const lowClicks = Math.round(-level.levelWindRad! / clickRadians(level.inputs));
  // Divided by 4, since four clicks of a quarter make one MOA.
  const { shooter, missesAt } = withMissAtZero(lowClicks / 4, { conditions: { windSpeedKmh: 0 } });
  const { solution: _, ...pair } = shooter.calculate(700);
  // Worked out anew from this shooter's own rifle and load, in the windy air of the other shooter,
  // so that the shot belongs to the load with the miss at its zero.
  const solution = calculateBallistics(pair.rifle, pair.load, level.inputs.environment);
  // Both parts are dialled together. Either of them taken alone for the whole would make this hit
  // look like a miss.
  const elevationDial = `${levelWindClicks(solution)! + lowClicks}`;
  const fired = { ...pair, solution, staleReasons: [], currentTargetId: 'QNT-000000000000' };
  shooter.take(
    fireSolution(shooter.ledger, { ...fired, elevationDial, windDial: '0', usedAt: shooter.now() }),
  );
  shooter.enterResult(shooter.ledger.shotEvents.at(-1)!, { impactVertical: '0' });
  const { document, misses } = missesAt(700);
  expect(misses).toEqual([]);
  // It needs these clicks as much as before.
  expect(zeroOfLoad(document, shooter.calculate(100).solution)?.state).toBe('misses');
});

test('what a load missed far away is known at another zero distance, too, once it hits there', () => {
  // Hits at the zero, so what is low at 800 m comes from the flight alone.
  const { shooter, missesAt } = withMissAtZero(0, { trueBcG7: 0.26, conditions: { windSpeedKmh: 0 } });
  shooter.enterResult(shooter.fire(800));
  shooter.rifle = { ...shooter.rifle, zeroDistanceM: 200 };
  // Passing true says that the new 200 m zero is confirmed. No shot has been entered there.
  const { solution, misses } = missesAt(800, true);
  const { load, rifle } = shooter;
  const slower = calculateBallistics(rifle, { ...load, bcG7: 0.26 }, solution.inputs.environment);
  const [least, most] = misses[0]!.neededClicks!;
  expect(least - 1).toBeLessThanOrEqual(slower.elevationClicks);
  expect(most + 1).toBeGreaterThanOrEqual(slower.elevationClicks);
  // Guards the test itself: if both calculations were nearly alike, the range above would be met
  // without anything having been learned.
  expect(slower.elevationClicks - solution.elevationClicks).toBeGreaterThan(4);
});

test('once a scope that was knocked is zeroed again, what it missed by at the zero asks for no clicks there', () => {
  const { shooter, missesAt } = withMissAtZero(0, { conditions: { windSpeedKmh: 0 } });
  // The same load has just hit at 100 m, so 4 MOA low there means that the scope has moved.
  // Zeroing it again makes up for that.
  shooter.enterResult(shooter.fire(100), {}, 4);
  expect(missesAt(100, true).misses).toEqual([]);
});

test.each([
  ['was never shot there', []],
  ['misses there', [100]],
])('a miss far away outlives another zero distance, also of a load that %s', (_, atZeroM) => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  // Where 100 m is in the list it is shot first, so the miss at 600 m is then read beside a miss
  // at the zero.
  for (const distanceM of [...atZeroM, 600]) shooter.enterResult(shooter.fire(distanceM), {}, 2);
  const told = (distanceM: number) => {
    const { solution } = shooter.calculate(distanceM);
    return learnedMisses(documentOf(shooter), solution).map((miss) => learnedText(miss));
  };
  // Another way to measure it is no other zero.
  shooter.rifle = { ...shooter.rifle, zeroDistanceM: 101 };
  // 101 m still passes for the 100 m zero, so the clicks are told as ones to dial now.
  expect(told(600)).toEqual([expect.stringMatching(/71 UP would centre such a group now\.$/)]);
  shooter.rifle = { ...shooter.rifle, zeroDistanceM: 200 };
  // From 200 m the old clicks count from another place. They are kept as a report of that day and
  // no longer given as clicks to dial.
  expect(told(600)).toEqual([
    'On 1 May, 60 UP missed, 71 UP would have hit at 600 m. That counted from the 100 m zero of then: shoot a group here to see what hits now.',
  ]);
  expect(told(100)).toEqual([]);
  // One group that hits from the new zero replaces the old report.
  shooter.enterResult(shooter.fire(600), { impactVertical: '0' });
  expect(told(600)).toEqual([]);
});

// At 300 m, 17 cm are about 7.8 clicks and 10 cm about 4.6. Taken from the 11 that were dialled,
// either leaves a single digit, which the pattern asks for. The 11 count from the 200 m zero,
// though the rifle is set to 100 m when the text is read.
test.each([17, 10])('a group that went %d cm high from another zero is told as it was', (cm) => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  shooter.rifle = { ...shooter.rifle, zeroDistanceM: 200 };
  shooter.enterResult(shooter.fire(300), { impactVertical: `+${cm}` });
  shooter.rifle = { ...shooter.rifle, zeroDistanceM: 100 };
  const misses = learnedMisses(documentOf(shooter), shooter.calculate(300).solution);
  expect(misses.map((miss) => learnedText(miss))).toEqual([
    expect.stringMatching(
      /^On 1 May, 11 UP missed, \d UP would have hit at 300 m\. That counted from the 200 m zero of then: shoot a group here/,
    ),
  ]);
});

test('what a load misses at a new zero is no part of what it missed from the former one', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  shooter.enterResult(shooter.fire(100));
  shooter.enterResult(shooter.fire(800));
  // Taken before the zero changes. The difference between these two values is what the flight
  // alone lacked at 800 m.
  const neededThen = learnedMisses(documentOf(shooter), shooter.calculate(800).solution)[0]!.neededClicks![0];
  const dialledThen = shooter.calculate(800).solution.elevationClicks;
  shooter.rifle = { ...shooter.rifle, zeroDistanceM: 200 };
  shooter.enterResult(shooter.fire(200), {}, 2);
  const { solution } = shooter.calculate(800);
  const [miss] = learnedMisses(documentOf(shooter), solution);
  // 2 MOA are 8 clicks.
  const needed = solution.elevationClicks + 8 + neededThen - dialledThen;
  const [least, most] = miss!.neededClicks!;
  expect(needed).toBeGreaterThanOrEqual(least - 1);
  expect(needed).toBeLessThanOrEqual(most + 1);
});

// 2 MOA low at 600 m simply gives the next clicks. 6 MOA at 400 m are 24 clicks, so many that a
// typing error is asked about first. At 100 m the miss belongs to the zero, and a target that
// nobody inspected asks for nothing.
test.each([
  [600, {}, 2, 'Next at 600 m: 71 UP.'],
  [
    400,
    {},
    6,
    '3 shots ask for 56 UP at 400 m. Correct it if it was mistyped, or shoot another group there.',
  ],
  [100, {}, 2, 'Until the zero is settled, the SOLUTION tab tells this miss beside all clicks.'],
  [600, { inspectionState: 'not_inspected' }, 0, ''],
] as const)(
  'what a result at %d m with %j, %d MOA low, asks for is told: %s',
  (distanceM, entries, lowMoa, told) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    const shot = shooter.fire(distanceM);
    shooter.enterResult(shot, entries, lowMoa);
    const document = documentOf(shooter);
    expect(nextClicksText(document, shot.id)).toBe(told);
    const { solution } = shooter.calculate(distanceM);
    const isAtZero = zeroOfLoad(document, solution)?.state === 'misses';
    // A miss is kept in one of two places, the zero or the learned misses. Whichever it is, a text
    // must be shown, and without either there must be none.
    expect(isAtZero || learnedMisses(document, solution).length > 0).toBe(told !== '');
    // Clicks that make up for a miss at the zero don't count from there.
    expect(countFromText(document, solution)).toMatch(
      isAtZero ? /^Count from 0 / : /^Count from your 100\sm zero/,
    );
  },
);

test('the clicks that a result asked for in its own air are none for a later day', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  const shot = shooter.fire(600);
  // The same clock, one day on. The shot was fired on the first day, but its result is entered and
  // read on the second.
  const now = () => shooter.now().replace('05-01', '05-02');
  // Shares the ledger of the first shooter, so that the shot is known to it.
  const later = createShooter({ ledger: shooter.ledger, now, conditions: { windSpeedKmh: 0 } });
  later.enterResult(shot, {}, 2);
  expect(nextClicksText(documentOf(later), shot.id)).toBe(
    'The SOLUTION tab tells what this asks for beside your next clicks for 600 m.',
  );
});

test.each([1.5, 2.5])(
  'what a group %d MOA low asks for stays the one to dial after a shot or two that go there, too',
  (lowMoa) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    const told = (distanceM: number) => {
      const misses = learnedMisses(documentOf(shooter), shooter.calculate(distanceM).solution);
      return misses.map((miss) => [toDialText(miss), miss.isUnconfirmed]);
    };
    const shoot = (shotCount: string) => shooter.enterResult(shooter.fire(600), { shotCount }, lowMoa);
    shoot('5');
    const [here, farther] = [told(600), told(650)];
    // The undefined is isUnconfirmed: five shots are enough for the clicks to count as settled, at
    // 600 m and also nearby at 650 m.
    expect([here, farther]).toEqual([[[expect.any(String), undefined]], [[expect.any(String), undefined]]]);
    for (const shotCount of ['1', '2']) {
      shoot(shotCount);
      // Exactly equal, text and state. One or two more shots to the same place must neither move
      // the clicks nor make them doubtful again.
      expect(told(600)).toEqual(here);
      expect(told(650)).toMatchObject([[expect.any(String), undefined]]);
    }
  },
);

// 0.3 MOA are 1.2 clicks and 0.4 MOA 1.6, too little for one group to prove. Three groups on the
// same side add up to one click more, which three shots each show at 0.4 and five each at 0.3.
// Groups on both sides, or a single one that is off, ask for nothing.
test.each<[lowMoa: readonly number[], shotCount: string, isAsked: boolean]>([
  [[0.4, 0.4, 0.4], '3', true],
  [[0.3, 0.3, 0.3], '5', true],
  [[0.3, -0.3, 0.3], '5', false],
  [[0, 0.3, 0], '5', false],
])('groups %j MOA low, each by no more than chance, are reckoned together', (lowMoa, shotCount, isAsked) => {
  const shooter = createShooter({ trueBcG7: exampleLoad.bcG7, conditions: { windSpeedKmh: 0 } });
  for (const [index, low] of lowMoa.entries()) {
    shooter.enterResult(shooter.fire([300, 400, 500][index]!), { shotCount }, low);
  }
  const { solution } = shooter.calculate(500);
  const asked = learnedMisses(documentOf(shooter), solution).map(toDialText);
  expect(asked).toEqual(isAsked ? [`${solution.elevationClicks + 1} UP`] : []);
  // Holds for an empty list as well, so it says something only in the rows where clicks are asked
  // for.
  expect(learnedMisses(documentOf(shooter), solution).every(({ isOfMany }) => isOfMany)).toBe(true);
});

test.each([1, 1.5, 2.5])(
  'two later shots that hit weigh less than the five of a group %d MOA low, and those of another group as much',
  (lowMoa) => {
    // Two shots as one result or as two results must have the same weight.
    for (const later of [['2'], ['1', '1']]) {
      const shooter = createShooter({ trueBcG7: exampleLoad.bcG7, conditions: { windSpeedKmh: 0 } });
      const { solution } = shooter.calculate(500);
      // Clicks of a quarter MOA, hence the 4. Without a learned miss nothing is added.
      const addedMoa = () => {
        const [miss] = learnedMisses(documentOf(shooter), solution);
        return miss ? (miss.neededClicks![0] - solution.elevationClicks) / 4 : 0;
      };
      shooter.enterResult(shooter.fire(500), { shotCount: '5' }, lowMoa);
      expect(Math.abs(addedMoa() - lowMoa)).toBeLessThanOrEqual(0.25);
      for (const shotCount of later) shooter.enterResult(shooter.fire(500), { shotCount });
      // The mean of five shots at lowMoa and two at 0 is 5/7 of it. For 2.5 MOA that is about
      // 1.79, and with one click of tolerance more than 1.54 must be left.
      expect(addedMoa()).toBeGreaterThan((5 / 7) * lowMoa - 0.25);
      expect(quietMiss(documentOf(shooter), solution)?.why).toMatch(/nothing of your next clicks yet/);
      shooter.enterResult(shooter.fire(500), { shotCount: '5' });
      // Now seven shots that hit stand against five that missed, so at most half may be left: 1.25
      // for 2.5 MOA.
      expect(addedMoa()).toBeLessThanOrEqual(lowMoa / 2);
    }
  },
);

test('a group that went high asks for fewer clicks than those that stand there, also where half a click decides', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  // 1.2 MOA high are 4.8 clicks, more than the 3 that the solution has at 150 m. The text must
  // still name clicks up, 1 instead of 3, and both ways of telling must round alike.
  shooter.enterResult(shooter.fire(300), { shotCount: '5' }, -1.2);
  const { solution } = shooter.calculate(150);
  const [miss] = learnedMisses(documentOf(shooter), solution);
  expect([solution.elevationClicks, neededText(miss!), toDialText(miss!)]).toEqual([3, '1 UP', '1 UP']);
});

test('a shot that may be chance says so, and takes nothing from what a group has shown there', () => {
  const shooter = createShooter({ trueBcG7: 0.3, conditions: { windSpeedKmh: 0 } });
  const shoot = (shotCount: string, lowMoa = 0.7) => {
    const shot = shooter.fire(300);
    shooter.enterResult(shot, { shotCount }, lowMoa);
    const document = documentOf(shooter);
    const misses = learnedMisses(document, shooter.calculate(300).solution);
    return [misses.map(neededText), nextClicksText(document, shot.id)];
  };
  const ofFew = '1 shot says nothing of your next clicks yet: a group of 3 does.';
  expect(shoot('1')).toEqual([[], ofFew]);
  // Three shots with the same miss are a group, and that is enough for the next clicks.
  const [needed, told] = shoot('3');
  expect([needed!.length, told]).toEqual([1, expect.stringMatching(/^Next at 300 m: /)]);
  const [neededSince, toldSince] = shoot('1', 0.8);
  // The lists become text and parseInt reads the number at its start, so '21 UP' counts as 21.
  // Another low shot must not make the number smaller.
  expect(Number.parseInt(`${neededSince}`, 10)).toBeGreaterThanOrEqual(Number.parseInt(`${needed}`, 10));
  expect(toldSince).toBe(ofFew);
});

// Each row gives the wind that was entered, the impact, the hit as it is told and a part of the
// reason. The last member marks values that nobody had measured, and it changes the reason to one
// about the missing entry.
test.each<
  [
    by: string,
    given: Partial<Environment>,
    entries: Partial<ResultEntries>,
    hit: string,
    why: string,
    unmeasured?: Unmeasured,
  ]
>([
  [
    'little',
    {},
    { impactVertical: '-7' },
    '7 cm low',
    'That asks for no other clicks: so little may be chance.',
  ],
  [
    'a wind judged too low',
    { windSpeedKmh: 3 },
    { impactHorizontal: '-24' },
    '24 cm left',
    'a stronger wind than you entered, of about 8 km/h, does that',
  ],
  [
    'a wind that hardly blew',
    { windSpeedKmh: 3 },
    { impactHorizontal: '+14' },
    '14 cm right',
    'it went about as in calm air: it asks for no other wind clicks',
  ],
  [
    'a gust that nobody noticed',
    { windSpeedKmh: 0 },
    { impactHorizontal: '+24' },
    '24 cm right',
    'a wind of about 4.5 km/h from the left does that',
  ],
  [
    'what no wind from its side does',
    { windSpeedKmh: 3 },
    { impactHorizontal: '+25' },
    '25 cm right',
    'no wind from the side that you entered does that',
  ],
  [
    'a wind from the side, and one from ahead up a slope',
    { windSpeedKmh: 5, windFromClock: 12, shotAngleDeg: 20 },
    { impactHorizontal: '+20' },
    '20 cm right',
    'a wind of about 3.4 km/h from the left does that',
  ],
  ['a wind that nobody felt', {}, { impactHorizontal: '+20' }, '20 cm right', ' km/h from the left'],
  [
    'a wind that nobody entered',
    {},
    { impactHorizontal: '+60' },
    '60 cm right',
    'nobody had entered it',
    { examples: ['windSpeedKmh'], outdated: [] },
  ],
])(
  'a group that went beside by %s asks for nothing, and is told where it was shot',
  (_, wind, entries, hit, why, unmeasured) => {
    // A calm with a direction of 3 o'clock, unless the row says otherwise.
    const conditions = { windSpeedKmh: 0, windFromClock: 3, ...wind };
    const shooter = createShooter({ conditions, unmeasured });
    const shot = shooter.fire(600);
    // The row may replace the height, as the first one does with -7, but not the number of shots,
    // which is set last.
    shooter.enterResult(shot, { impactVertical: '0', ...entries, shotCount: '3' });
    const document = documentOf(shooter);
    const { solution } = shooter.calculate(600);
    expect(learnedMisses(document, solution)).toEqual([]);
    const quiet = quietMiss(document, solution)!;
    expect(missText(quiet, true)).toMatch(new RegExp(`hit ${hit} at 600 m( 20° up)?\\.`));
    expect(quiet.why).toContain(why);
    // The advice right after the entry and the note beside later clicks must give the same reason.
    expect(nextClicksText(document, shot.id)).toBe(quiet.why);
    // Such a miss is told only where it was shot. With another velocity, as below, it is no longer
    // told even there.
    expect(quietMiss(document, shooter.calculate(800).solution)).toBeNull();
    shooter.load = { ...shooter.load, muzzleVelocityFps: 2600 };
    expect(quietMiss(documentOf(shooter), shooter.calculate(600).solution)).toBeNull();
  },
);

// At 410 m, 14 cm are about 4.7 clicks. With none dialled, 4 of them are the clicks that the
// calculation asked for, and the rest of 0.7 is small enough for chance.
test.each([
  // Spin drift takes one of the five that the wind alone asks for.
  [4, '-6', 'That asks for no other clicks: so little may be chance.'],
  [
    0,
    '-14',
    'That agrees with the clicks calculated for that shot, 4\u00a0RIGHT: what is left may be chance.',
  ],
])(
  'of %i clicks to the right, a group %s cm beside is judged by those that were asked for',
  (dial, cm, why) => {
    const air = { temperatureC: -7, pressureHpa: 815, windSpeedKmh: 10.8, windFromClock: 2 };
    const shooter = createShooter({ conditions: air });
    // Rifle and load are set before the shot, which is calculated with them.
    shooter.rifle = { ...shooter.rifle, zeroDistanceM: 150, twistDirection: 'right' };
    shooter.load = { ...shooter.load, muzzleVelocityFps: 2690, bcG7: 0.315 };
    const shot = shooter.fire(410, undefined, `${dial}`);
    shooter.enterResult(shot, { impactVertical: '0', impactHorizontal: cm, shotCount: '5' });
    expect(quietMiss(documentOf(shooter), shooter.calculate(410).solution)?.why).toBe(why);
  },
);

test('groups from farther away ask for no clicks at a zero that its owner has confirmed, unless the scope was surely moved', () => {
  const toldAtZero = (movedMoa: number) => {
    const shooter = createShooter({ trueBcG7: 0.3, conditions: { windSpeedKmh: 0 } });
    const { solution } = shooter.calculate(100);
    // The word on the zero is given before any shot from farther away, so those groups have to
    // speak against it.
    const said = withWordOnZero(documentOf(shooter), solution, false);
    for (const [distanceM, lowMoa] of [
      [300, -0.8],
      [250, -0.5],
      [500, -0.6],
    ] as const) {
      // Without a move the groups go 0.5 to 0.8 MOA high, and with 3 MOA added, 3.5 to 3.8. Only
      // so much outweighs the owner's word.
      shooter.enterResult(shooter.fire(distanceM), { shotCount: '5' }, lowMoa - movedMoa);
    }
    // The ledger has grown since the word was given, so it is put in anew beside it.
    return learnedMisses({ ...said, calibration: shooter.ledger }, solution).map(neededText);
  };
  expect(toldAtZero(0)).toEqual([]);
  expect(toldAtZero(3)).toEqual([expect.stringMatching(/DOWN$/)]);
});

// As angles the two groups differ: 20.8 cm at 400 m are about 1.8 MOA, and 24.1 cm at 800 m about
// 1.0. What is worked out between them must not turn to the other side or vanish.
test('between two groups that went high from a scope that was moved without a word, the clicks are told as high, too', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  for (const [distanceM, impactVertical] of [
    [400, '+20.8'],
    [800, '+24.1'],
  ] as const) {
    shooter.enterResult(shooter.fire(distanceM), { impactVertical, shotCount: '5' });
  }
  for (const distanceM of [450, 500, 600, 700]) {
    const misses = learnedMisses(documentOf(shooter), shooter.calculate(distanceM).solution);
    expect(misses).toMatchObject([{ turret: 'elevation', side: 'high' }]);
  }
});

test('a group that a crosswind has lifted asks for nothing in a calm, and is told with that reason', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 30, windFromClock: 3 } });
  const { windClicks } = shooter.calculate(600).solution;
  // The wind clicks are dialled as calculated, so only the height is left to be explained. 12 cm
  // at 600 m are almost 3 clicks.
  const shot = shooter.fire(600, undefined, `${windClicks}`);
  shooter.enterResult(shot, { impactVertical: '+12', shotCount: '5' });
  const document = documentOf(shooter);
  // Another shooter gives the same distance in calm air. The document still holds only the group
  // from the wind.
  const { solution } = createShooter({ conditions: { windSpeedKmh: 0 } }).calculate(600);
  expect(learnedMisses(document, solution)).toEqual([]);
  expect(quietMiss(document, solution)?.why).toBe('The wind of that day may have done it.');
});

// One click more is within chance and changes nothing. Six more than the 60 calculated did hit, so
// 66 are given as the next clicks.
test.each([
  [1, ''],
  [6, 'Next at 600 m: 66 UP.'],
])('whoever dialled %d clicks more than the solution’s and hit has missed nothing', (more, next) => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  const { solution, ...pair } = shooter.calculate(600);
  // The dial differs from the solution on purpose: the result has to be judged by what was
  // dialled, not by what was calculated.
  const elevationDial = `${solution.elevationClicks + more}`;
  const fired = { ...pair, solution, staleReasons: [], currentTargetId: 'QNT-000000000000' };
  shooter.take(
    fireSolution(shooter.ledger, { ...fired, elevationDial, windDial: '0', usedAt: shooter.now() }),
  );
  const shot = shooter.ledger.shotEvents[0]!;
  const { saved } = shooter.enterResult(shot, { impactVertical: '0' });
  // Though nobody has measured the velocity.
  expect(velocityDoubt(documentOf(shooter), shot.id) !== null).toBe(next !== '');
  expect(nextSteps(documentOf(shooter), saved, undefined)).toEqual([next]);
});

// 110 cm to the right at 800 m are about 18.9 clicks, told as 19 LEFT. That part appears in both
// rows. A height of 0 adds no sentence on elevation, while -50 cm puts one in front of it.
test.each([
  ['0', ''],
  ['-50', 'Next at 800 m: 102 UP. By itself, this group asks for 103 UP: 5 shots tell that only partly. '],
])(
  'a group that went as far beside as in a strong wind, and %s cm high, is told with its clicks, and what to do before they are dialled',
  (impactVertical, next) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    const shotCount = '5';
    // The hit at the zero comes first, so the group at 800 m is not blamed on a known miss there.
    shooter.enterResult(shooter.fire(100), { impactVertical: '0', shotCount });
    const shot = shooter.fire(800);
    shooter.enterResult(shot, { impactVertical, impactHorizontal: '+110', shotCount });
    expect(nextClicksText(documentOf(shooter), shot.id)).toBe(
      `${next}5 shots ask for 19 LEFT at 800 m. Sideways, a strong wind does that, or a scope that is off. Before you dial for it, shoot a group at 100 m in calm air.`,
    );
  },
);

test('whoever has centred a group with other clicks than the next ones reads why', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  const fine = {
    clickUnit: 'mil',
    clickValue: 0.05,
    manualClickUnit: 'mil',
    manualClickValue: 0.05,
  } as const;
  shooter.rifle = { ...shooter.rifle, ...fine };
  shooter.enterResult(shooter.fire(100), { shotCount: '10', impactVertical: '0' });
  const shot = shooter.fire(450);
  shooter.enterResult(shot, { shotCount: '3', impactVertical: '-6.8' });
  // One click of 0.05 mil covers 2.25 cm at 450 m, so 6.8 cm low are 3 clicks. All results
  // together ask for one fewer, and the text has to name both numbers.
  const alone = shot.actualInitialDial.elevationClicks + 3;
  expect(nextClicksText(documentOf(shooter), shot.id)).toBe(
    `Next at 450 m: ${alone - 1} UP. By itself, this group asks for ${alone} UP: 3 shots tell that only partly.`,
  );
});

test('a load that hits at the zero and low farther away is told to do so until a group there hits, and never at the zero', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  const neededAt = (distanceM: number) =>
    learnedMisses(documentOf(shooter), shooter.calculate(distanceM).solution)[0]?.neededClicks;
  shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
  shooter.enterResult(shooter.fire(300), { impactVertical: '-12' });
  // Two rounds, with another hit at the zero between them: that hit must not wipe out what was
  // learned at 300 m.
  for (const _ of ['that evening', 'the next morning']) {
    expect(neededAt(100)).toBeUndefined();
    // 12 cm at 300 m are 5.5 clicks of a quarter, of which a little may be chance.
    for (const clicks of neededAt(300)!) expect(Math.abs(clicks - 24.5)).toBeLessThan(2);
    // The miss is carried on to 400 m, where nothing has been shot.
    expect(neededAt(400)![1]).toBeGreaterThanOrEqual(39);
    shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
  }
});

test('a group that went well by an error that its zero hid is told once the zero is made up for', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0, pressureHpa: 1000 } });
  const click = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
  shooter.rifle = { ...shooter.rifle, ...click };
  shooter.load = { ...shooter.load, bcG7: 0.31, muzzleVelocityFps: 2710 };
  // The group at 400 m comes before anybody knows of the miss at the zero, and so looks like a
  // hit. The second result changes how the first is read.
  shooter.enterResult(shooter.fire(400), { impactVertical: '+2.8' });
  shooter.enterResult(shooter.fire(100), { impactVertical: '+2.5' });
  const { solution } = shooter.calculate(400);
  // 23 clicks went 0.7 high, and 3 of them are taken back for the zero.
  expect(solution.elevationClicks).toBe(23);
  // 23 less 0.7 are 22.3, so 22 would have centred that group. Taking back only the 3 clicks of
  // the zero would leave 20, which is why this group now has something to tell.
  expect(learnedMisses(documentOf(shooter), solution)[0]?.neededClicks).toEqual([22, 22]);
});

test('clicks that hit are told where others stand by now', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  const shot = shooter.fire(500);
  shooter.enterResult(shot, { impactVertical: '0', impactHorizontal: '0', shotCount: '5' });
  const observation = effectiveObservationForShot(shooter.ledger, shot.id)!;
  const { solution } = shooter.calculate(500);
  // Replaces only the clicks of the solution, as if the calculation had changed since the shot.
  const told = (elevationClicks: number) =>
    quietMissOf({ shot, observation }, { ...solution, elevationClicks });
  // With the same clicks there is nothing to add. Two fewer make the old hit worth telling.
  expect(told(solution.elevationClicks)).toBeNull();
  expect(missText(told(solution.elevationClicks - 2)!)).toContain(
    `${solution.elevationClicks} UP hit dead centre at 500 m.`,
  );
});

test('what results say waits for no sessions that are still to be read', () => {
  const shooter = createShooter();
  shooter.enterResult(shooter.fire(500), { impactVertical: '-20', shotCount: '5' });
  // Differs from the velocity of the shot, so there is a question that sessions could answer.
  shooter.load = { ...shooter.load, muzzleVelocityFps: 2600 };
  const chronographSessions = listReadLater([
    { length: 1, read: () => [{}] },
  ]) as LocalData['chronographSessions'];
  learnedMisses({ ...documentOf(shooter), chronographSessions }, shooter.calculate(500).solution);
  // Still unread: learnedMisses must reach its answer without setting off the reading of the list.
  expect(isReadLater(chronographSessions)).toBe(true);
});

test('a G7 that was found with a wrong velocity is the likelier reason for a miss, which then grows more farther away, until its owner calls it right', () => {
  const shooter = createShooter({ trueBcG7: 0.33, conditions: { windSpeedKmh: 0 } });
  shooter.calibrate();
  // The G7 was found with the former velocity. Raising that by 50 fps afterwards puts the G7 in
  // doubt.
  shooter.load = { ...shooter.load, muzzleVelocityFps: shooter.load.muzzleVelocityFps + 50 };
  shooter.enterResult(shooter.fire(600), {}, 0.5);
  const { solution } = shooter.calculate(1000);
  const asked = (confirmedChanges: string[]) => {
    const [miss] = learnedMisses({ ...documentOf(shooter), confirmedChanges }, solution);
    return leastToDial(miss!.neededClicks!, miss!.side);
  };
  // The entry joins the id of the proposal and the name of the changed value. With it the owner
  // confirms the change, and the miss is no longer put down to the G7.
  const { id } = shooter.ledger.calibrationProposals[0]!;
  // Compared at 1000 m, far beyond the 600 m of the group, where the two explanations lie apart.
  expect(asked([])).toBeGreaterThan(asked([`${id} muzzleVelocityFps`]));
});

test('a scope that was knocked far up is known to be another one sideways, too, though it had been sure there', () => {
  // Kept in a variable because the wind is raised in it later, for the same shooter.
  const conditions = { windSpeedKmh: 0, windFromClock: 3 };
  const shooter = createShooter({ trueBcG7: 0.3, conditions });
  const shoot = (distanceM: number, impactVertical: string, impactHorizontal: string) => {
    const { windClicks } = shooter.calculate(distanceM).solution;
    const shot = shooter.fire(distanceM, undefined, `${windClicks}`);
    shooter.enterResult(shot, { impactVertical, impactHorizontal, shotCount: '5' });
  };
  const turretsTold = () =>
    learnedMisses(documentOf(shooter), shooter.calculate(300).solution).map(({ turret }) => turret);
  for (const distanceM of [100, 200, 300]) shoot(distanceM, '0', '0');
  conditions.windSpeedKmh = 25;
  // 12 cm at 200 m are about 8 clicks. In a wind of 25 km/h this group alone is no proof against a
  // scope that has hit three times.
  shoot(200, '0', '-12');
  expect(turretsTold()).toEqual([]);
  // 28 cm high are about 19 clicks. Two such groups show that the scope is another one now, and
  // with that the 12 cm to the left count as well.
  shoot(200, '+28', '-12');
  shoot(200, '+27', '-12');
  expect(turretsTold()).toEqual(['elevation', 'wind']);
});

test('where a group hit in a strong wind, a calm is judged by the others, too: the wind may have hidden what they show', () => {
  const conditions = { windSpeedKmh: 28, windFromClock: 9 };
  const shooter = createShooter({ trueBcG7: 0.3, conditions });
  const { windClicks } = shooter.calculate(700).solution;
  // The minus stands for clicks to the left, against a wind from 9 o'clock.
  const inWind = shooter.fire(700, undefined, `-${windClicks}`);
  shooter.enterResult(inWind, { impactVertical: '0', shotCount: '5' });
  conditions.windSpeedKmh = 0;
  // 13 cm at 300 m are about 6 clicks, shot in a calm, so no wind can be behind them.
  shooter.enterResult(shooter.fire(300), { impactVertical: '+13', shotCount: '5' });
  expect(learnedMisses(documentOf(shooter), shooter.calculate(700).solution)).toMatchObject([
    { turret: 'elevation', side: 'high' },
  ]);
});

// From a 200 m zero the groups go slightly high there, slightly low at 100 m and clearly high at
// 300 m. The clicks change at 300 m and beyond it at 400 m, but not at the two distances that hit.
test('a group that went high farther away, as by another size of click, asks for no other clicks where groups hit just before', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  shooter.rifle = { ...shooter.rifle, zeroDistanceM: 200 };
  for (const [distanceM, lowMoa] of [
    [200, -0.43],
    [100, 0.34],
    [300, -1.375],
  ] as const) {
    shooter.enterResult(shooter.fire(distanceM), {}, lowMoa);
  }
  const sidesAt = (distanceM: number) =>
    learnedMisses(documentOf(shooter), shooter.calculate(distanceM).solution).map(({ side }) => side);
  expect([100, 200, 300, 400].map(sidesAt)).toEqual([[], [], ['high'], ['high']]);
});

/** What a group of one load at 400 m asks for, once another one has shown that the scope was turned, though nobody says so. */
function missesBeforeTurn(...ofOther: readonly [missed: readonly string[], hit: readonly string[]]) {
  // The order is the point: the other load misses at 100 m, this load shoots at 400 m, then the
  // other one hits at 100 m. The turn therefore lies after the group in question. Finally the
  // rifle gets its own load back, for which the solution is calculated.
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  const [own, other] = [shooter.load, { ...shooter.load, id: 'load-other', name: 'Other' }];
  const shoot = (
    load: typeof own,
    distanceM: number,
    [impactVertical, impactHorizontal]: readonly string[],
  ) => {
    shooter.load = load;
    shooter.enterResult(shooter.fire(distanceM), { impactVertical, impactHorizontal, shotCount: '5' });
  };
  const [missed, hit] = ofOther;
  shoot(other, 100, missed);
  shoot(own, 400, ['+30', '+25']);
  shoot(other, 100, hit);
  shooter.load = own;
  return learnedMisses({ ...documentOf(shooter), loads: [own, other] }, shooter.calculate(400).solution);
}

test('after a turn up or down, a load still hits as far to the side as it did', () => {
  // Null means that no clicks up or down can be named, because the turn changed them. The other
  // load went 0 sideways both times, so the clicks to the left still hold: 25 cm at 400 m are
  // about 8.6.
  expect(missesBeforeTurn(['+8', '0'], ['0', '0'])).toMatchObject([
    { turret: 'elevation', neededClicks: null },
    { turret: 'wind', neededClicks: [-8, -8] },
  ]);
});

test('what a group missed before the scope was zeroed for another load is still told, up and sideways', () => {
  // Here the other load changed in both directions, so both turrets are told as a report. 30 cm at
  // 400 m are about 10 clicks, from 31 to 21.
  const [up, sideways] = missesBeforeTurn(['+8', '+6'], ['0', '0']);
  expect(learnedText(up!, sideways!)).toBe(
    'On 1 May, 31 UP missed, 21 UP / 9 LEFT would have hit at 400 m. The scope may have been turned since: shoot a group here to see what hits now.',
  );
});

test('no wind is blamed for a group that was shot in a calm', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  // There, 37.6 clicks were calculated and 38 dialled: beside the calculation, it was less high.
  const shot = shooter.fire(450);
  // 6.7 cm at 450 m are about 2 clicks, of which 0.4 come from dialling 38 for 37.6.
  const impactVertical = sidedTextOf('6.7');
  const { saved } = shooter.enterResult(shot, { impactVertical, shotCount: '5' });
  const { solution } = shooter.calculate(450);
  expect(quietMissOf({ shot, observation: saved.observation }, solution)?.why).toContain('may be chance');
});

test('results that wait for the zero after a scope was put back say which clicks they will ask for', () => {
  const shooter = createShooter({ trueBcG7: 0.26, conditions: { windSpeedKmh: 0 } });
  const hit = { shotCount: '5' };
  for (const distanceM of [100, 600, 800]) shooter.enterResult(shooter.fire(distanceM), hit);
  const { solution } = shooter.calculate(800);
  // Taken before the scope is put back, to have the clicks that must be named again while the zero
  // is open.
  const [asked] = learnedMisses(documentOf(shooter), solution);
  shooter.rifle = { ...shooter.rifle, remountedAt: shooter.now() };
  const tellNow = () => {
    const document = documentOf(shooter);
    return [learnedMisses(document, solution).length, quietMiss(document, solution)?.why];
  };
  // No miss may be given as clicks to dial now, but the note already names the same number.
  expect(tellNow()).toEqual([
    0,
    `Once the 100 m zero is confirmed, your results ask for ${toDialText(asked!)} here.`,
  ]);
  // A group that hits at 100 m confirms the zero: the miss returns, and quietMiss has nothing left
  // to say.
  shooter.enterResult(shooter.fire(100), hit);
  expect(tellNow()).toEqual([1, undefined]);
});

test('a little miss that changes what all results ask for says so, and not that no other clicks are asked for', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  shooter.enterResult(shooter.fire(400), { impactVertical: '12 low', shotCount: '5' });
  const { solution, ...pair } = shooter.calculate(500);
  const clicksNow = () => {
    const [miss] = learnedMisses(documentOf(shooter), solution);
    return leastToDial(miss!.neededClicks!, miss!.side);
  };
  // These clicks are dialled for the next group, which therefore tests what the first one has
  // taught.
  const dialled = clicksNow();
  const fired = { ...pair, solution, staleReasons: [], currentTargetId: 'QNT-000000000000', windDial: '0' };
  shooter.take(
    fireSolution(shooter.ledger, { ...fired, elevationDial: `${dialled}`, usedAt: shooter.now() }),
  );
  const shot = shooter.ledger.shotEvents.at(-1)!;
  // 6.6 cm at 500 m are less than 2 clicks, within chance for one group. Its eight shots still
  // weigh against the five that went low, and so lower the common number.
  shooter.enterResult(shot, { impactVertical: '6.6 high', shotCount: '8' });
  expect(clicksNow()).toBeLessThan(dialled);
  // Both statements are needed: the group alone proves nothing, yet the clicks to dial have
  // changed.
  expect(nextClicksText(documentOf(shooter), shot.id)).toBe(
    `By itself, so little may be chance. All your results together ask for ${clicksNow()} UP.`,
  );
});
