/*
 * Checks that advice from results stays steady, by walking a simulated rifle through many
 * distances or shooting again with what was advised. Each check enters results, puts rifle, load
 * and ledger into a document, and asks learnedMisses about a solution. One follows the texts along
 * the way and rejects advice that returns after it went, one limits how far the clicks may jump
 * within 10 m, and one dials the advice and expects it unchanged. Random cases come from fixed
 * seeds, so a failure can be repeated by its seed.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../../../ballistics/angles';
import type { Environment } from '../../../ballistics/environment/environment';
import { createDefaultData } from '../../../document/defaults';
import type { ClickUnit } from '../../../records/record-types';
import { isNearlyAt } from '../../../shared/near';
import { seededRandom } from '../../../testing/seeded-random';
import { sidedTextOf } from '../../../ui/form/sides';
import { createShooter } from '../../testing/outing';
import { fireSolution } from '../entry/fire';
import { learnedMisses, quietMiss } from './learned-miss';
import { leastToDial } from './told-miss';

/**
 * A positive `lowMoa` is a low hit, as an angle, while `rightCm` is a length on the target and
 * weighs less the farther off it is.
 */
interface Outing {
  click: readonly [unit: ClickUnit, value: number];
  zeroDistanceM: number;
  muzzleVelocityFps: number;
  trueBcG7: number;
  conditions?: Partial<Environment>;
  shots: readonly { distanceM: number; shotCount: string; lowMoa: number; rightCm?: number }[];
}

/** What results say of the clicks, each time that this changes on the way from one distance to the next. */
function toldAlong({ click, conditions, shots, zeroDistanceM, trueBcG7, muzzleVelocityFps }: Outing) {
  const shooter = createShooter({ trueBcG7, conditions: { windSpeedKmh: 0, ...conditions } });
  const [clickUnit, clickValue] = click;
  const turret = { clickUnit, clickValue, manualClickUnit: clickUnit, manualClickValue: clickValue };
  // Rifle and load have to be in place before the loop fires, because each shot is calculated with
  // what the shooter holds by then.
  shooter.rifle = { ...shooter.rifle, ...turret, zeroDistanceM };
  shooter.load = { ...shooter.load, muzzleVelocityFps };
  for (const { distanceM, shotCount, lowMoa, rightCm = 0 } of shots) {
    const impactHorizontal = sidedTextOf(`${rightCm}`);
    shooter.enterResult(shooter.fire(distanceM), { shotCount, impactHorizontal }, lowMoa);
  }
  const document = {
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  };
  const told = { elevation: [''], wind: [''], quiet: [''] };
  // Gives one flag for each shot, such as "true,false" beside the first of two, so a change of the
  // text means that the walk came to a shot or left one.
  const isNear = (distanceM: number) => shots.map((shot) => isNearlyAt(shot.distanceM, distanceM)).join();
  let near = '';
  // Steps grow with the distance, from about 0.5 m at 60 m to about 6 m near 800 m, which makes
  // some 325 solutions.
  for (let distanceM = 60; distanceM < 800; distanceM *= 1.008) {
    const { solution } = shooter.calculate(distanceM);
    const misses = learnedMisses(document, solution);
    const sideOf = (of: string) => misses.find((miss) => miss.turret === of)?.side ?? '';
    const now = {
      elevation: sideOf('elevation'),
      wind: sideOf('wind'),
      quiet: quietMiss(document, solution)?.why ?? '',
    };
    // Beside several, each speaks for its own distance.
    const isOther = shots.length > 1 && near !== isNear(distanceM);
    // Updated after `isOther` has compared it with the previous step; done earlier, the two would
    // always be equal.
    near = isNear(distanceM);
    for (const of of ['elevation', 'wind', 'quiet'] as const) {
      // Coming to a shot or leaving it may change the advice, so the last text is replaced instead
      // of a new one added: ['', 'a'] becomes ['', 'b']. With several shots the first step lands
      // here too, as `near` is still empty.
      if (isOther) told[of] = told[of].slice(0, -1).concat(now[of]);
      else if (told[of].at(-1) !== now[of]) told[of].push(now[of]);
    }
  }
  return told;
}

/**
 * The sizes differ widely, as 0.1 mil is about 0.34 moa, so rounding to whole clicks falls
 * differently in each.
 */
const CLICKS: readonly Outing['click'][] = [
  ['moa', 0.25],
  ['moa', 0.125],
  ['moa', 0.2387],
  ['moa', 0.5],
  ['mil', 0.1],
  ['mil', 0.05],
];

/**
 * The draws happen in the order in which the properties are written. Adding or moving one changes
 * the outing of each seed. Of the lists for `shots` just the length counts: half of them give one
 * shot, a quarter two and a quarter three.
 */
function randomOuting(seed: number): Outing {
  const random = seededRandom(seed);
  const between = (least: number, most: number) => least + random() * (most - least);
  const oneOf = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)]!;
  const zeroDistanceM = oneOf([91.44, 100, 182.88, 200]);
  return {
    click: oneOf(CLICKS),
    zeroDistanceM,
    muzzleVelocityFps: Math.round(between(2500, 3100)),
    trueBcG7: between(0.29, 0.35),
    shots: oneOf([[1], [1], [1, 2], [1, 2, 3]]).map(() => ({
      distanceM: random() < 0.2 ? zeroDistanceM : Math.round(between(80, 700)),
      shotCount: oneOf(['1', '2', '3', '5', '10']),
      lowMoa: between(-1.6, 1.6),
      rightCm: oneOf([0, Math.round(between(-40, 40))]),
    })),
  };
}

/** 6.5 Creedmoor at 400 yd, one shot a little low. */
const CREEDMOOR: Outing = {
  click: ['moa', 0.2387],
  zeroDistanceM: 182.88,
  muzzleVelocityFps: 2710,
  trueBcG7: 0.315,
  conditions: { temperatureC: -3, pressureHpa: 856.8 },
  shots: [{ distanceM: 365.76, shotCount: '1', lowMoa: 0.955 }],
};

// The downhill case replaces `conditions` as a whole, so the temperature and pressure of CREEDMOOR
// do not apply to it. The random outings use seeds 5 to 16.
test.each<[name: string, outing: Outing]>([
  ['one shot that may be chance', CREEDMOOR],
  [
    'one downhill',
    {
      ...CREEDMOOR,
      conditions: { shotAngleDeg: -31 },
      shots: [{ distanceM: 385, shotCount: '1', lowMoa: 0.97 }],
    },
  ],
  ...Array.from({ length: 12 }, (_, index): [string, Outing] => [`outing ${index}`, randomOuting(5 + index)]),
])('what results say of the clicks comes and goes once on the way through the distances: %s', (_, outing) => {
  for (const texts of Object.values(toldAlong(outing))) {
    // Blanks are dropped, so ['a', '', 'a'] leaves 'a' twice and fails: the advice went and came
    // back. Equal neighbours count once, since replacing a text in toldAlong can produce them.
    const said = texts.filter((text, index) => text !== '' && text !== texts[index - 1]);
    expect(said).toEqual([...new Set(said)]);
  }
});

test('10 m farther, the clicks by results change by no more than the trajectory and a click', () => {
  for (let seed = 1; seed <= 30; seed++) {
    const random = seededRandom(31 * seed);
    const between = (least: number, most: number) => least + random() * (most - least);
    const shooter = createShooter({ trueBcG7: between(0.29, 0.35), conditions: { windSpeedKmh: 0 } });
    shooter.rifle = { ...shooter.rifle, clickValue: 0.125, manualClickValue: 0.125 };
    if (random() < 0.5) shooter.enterResult(shooter.fire(100), { shotCount: '5' });
    const groupM = Math.round(between(250, 800));
    shooter.enterResult(shooter.fire(groupM), { shotCount: '5' }, between(-2, 2));
    const document = {
      ...createDefaultData(),
      ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
    };
    // Starts anew with each seed, so that no rifle is compared with the one before it.
    let before: number | undefined;
    for (let distanceM = 110; distanceM <= 900; distanceM += 10) {
      const { solution } = shooter.calculate(distanceM);
      const miss = learnedMisses(document, solution).find(({ turret }) => turret === 'elevation');
      const dialled = miss?.neededClicks
        ? leastToDial(miss.neededClicks, miss.side)
        : solution.elevationClicks;
      // Subtracting the unrounded solution takes out the trajectory. If that grows from 40.4 to
      // 44.3 clicks while the dial goes from 43 to 47, `added` moves from 2.6 to 2.7.
      const added = dialled - solution.elevationRadSigned / clickRadians(solution.inputs);
      // A quarter of a minute is the least that is told, which is two of these clicks. Both numbers are rounded, too.
      const jump = Math.abs(added - (before ?? added));
      expect(jump, `seed ${seed}: a group at ${groupM} m, on the way to ${distanceM} m`).toBeLessThan(3);
      before = added;
    }
  }
});

test('whoever dials what results ask for, and hits, is told the same again', () => {
  for (let seed = 1; seed <= 40; seed++) {
    const random = seededRandom(seed);
    const between = (least: number, most: number) => least + random() * (most - least);
    const shooter = createShooter({ trueBcG7: between(0.25, 0.28), conditions: { windSpeedKmh: 0 } });
    const [clickUnit, clickValue] = random() < 0.5 ? (['mil', 0.1] as const) : (['moa', 0.25] as const);
    shooter.rifle = { ...shooter.rifle, clickUnit, clickValue, manualClickValue: clickValue };
    shooter.enterResult(shooter.fire(Math.round(between(400, 700))), { shotCount: '5' });
    const distanceM = Math.round(between(250, 600));
    const { solution, ...pair } = shooter.calculate(distanceM);
    // Reads the ledger at each call, so it sees the groups entered since, while the solution stays
    // the one from before them.
    const asked = () => {
      const document = {
        ...createDefaultData(),
        ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
      };
      const [miss] = learnedMisses(document, solution);
      return miss?.neededClicks ? leastToDial(miss.neededClicks, miss.side) : solution.elevationClicks;
    };
    // Fixed before the loop: both groups are shot with the first advice, and both answers are held
    // against it.
    const elevationDial = `${asked()}`;
    // At most 0.12 moa off, which is less than half a click in either unit; half of 0.25 moa is
    // 0.125.
    for (const besideMoa of [between(-0.12, 0.12), between(-0.12, 0.12)]) {
      const fired = { ...pair, solution, staleReasons: [], currentTargetId: 'QNT-000000000000' };
      shooter.take(
        fireSolution(shooter.ledger, { ...fired, elevationDial, windDial: '0', usedAt: shooter.now() }),
      );
      // One moa is about 0.0291 cm for each metre of distance, so 0.1 moa at 400 m is entered as
      // 1.2 cm.
      const impactVertical = sidedTextOf((besideMoa * 0.0291 * distanceM).toFixed(1));
      // The shot just taken into the ledger is its last event, so `take` has to come first.
      shooter.enterResult(shooter.ledger.shotEvents.at(-1)!, { shotCount: '5', impactVertical });
      expect(`${asked()}`, `seed ${seed} at ${distanceM} m`).toBe(elevationDial);
    }
  }
});
