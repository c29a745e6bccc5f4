/*
 * Checks how many clicks `learnedMisses` asks for after earlier groups, and how `learnedText` and
 * `unseenWind` put that into words. A helper shoots groups at 200, 300 and 400 yd on one day and
 * hands back a function that asks for advice on a colder one. The groups are entered before the
 * first question and asking adds none, so questions may come in any order. The last test starts
 * from a new shooter and a single shot instead.
 */
import { expect, test } from 'vitest';
import type { Environment } from '../../../ballistics/environment/environment';
import type { Unmeasured } from '../../../ballistics/environment/provenance';
import { exampleLoad } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import { METRES_PER_YARD } from '../../../shared/units';
import { sidedTextOf } from '../../../ui/form/sides';
import { createShooter } from '../../testing/outing';
import { fireSolution } from '../entry/fire';
import { learnedText } from '../result-texts';
import { learnedMisses, unseenWind } from './learned-miss';

/** Groups of five in calm air, each a little low; the next outing is a colder one. `openAt`: where nobody had entered the wind. */
function afterFirstOuting(openAt: readonly number[] = []) {
  const conditions: Partial<Environment> = { temperatureC: 4.4, pressureHpa: 1019.3, windSpeedKmh: 0 };
  const load = { ...exampleLoad, bcG7: 0.248, muzzleVelocityFps: 2650 };
  const shooter = createShooter({ load, conditions });
  shooter.rifle = { ...shooter.rifle, zeroDistanceM: 100 * METRES_PER_YARD, sightHeightMm: 45 };
  // In clicks of ¼ MOA, about 0.073 mrad, these groups lack 0.45, 1.5 and 1.3 clicks: 0.6 cm at
  // 183 m is 0.033 mrad, which by itself rounds to no click at all.
  const shot = [
    { yards: 200, dialled: 8, lowCm: 0.6 },
    { yards: 300, dialled: 19, lowCm: 3 },
    { yards: 400, dialled: 33, lowCm: 3.55 },
  ];
  for (const { yards, dialled, lowCm } of shot) {
    // Later spreads win, so the dials are those of the table and not the calculated ones. At a
    // distance in `openAt`, the wind of 0 is marked as an example that nobody entered; elsewhere
    // `false` spreads to nothing.
    const fired = {
      ...shooter.calculate(yards * METRES_PER_YARD),
      ...{ staleReasons: [], currentTargetId: 'QNT-000000000000', usedAt: shooter.now() },
      ...{ elevationDial: `${dialled}`, windDial: '0' },
      ...(openAt.includes(yards) && {
        unmeasured: { examples: ['windSpeedKmh'], outdated: [] } as Unmeasured,
      }),
    };
    // Has to come before the result is entered, which goes to the newest shot in the ledger.
    shooter.take(fireSolution(shooter.ledger, fired));
    const group = { impactVertical: `-${lowCm}`, impactHorizontal: '0', shotCount: '5' };
    shooter.enterResult(shooter.ledger.shotEvents.at(-1)!, group);
  }
  const document = {
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  };
  return (yards: number, windSpeedKmh = 0, windFromClock = 3) => {
    // Changed in place, because the shooter was handed this very object. Each call sets all four
    // values, so nothing is left over from the call before.
    Object.assign(conditions, { temperatureC: -2.2, pressureHpa: 1015.9, windSpeedKmh, windFromClock });
    const { solution } = shooter.calculate(yards * METRES_PER_YARD);
    const [miss] = learnedMisses(document, solution);
    return {
      asked: miss?.neededClicks,
      text: miss && learnedText(miss),
      wind: unseenWind(document, solution),
    };
  };
}

test.each<[openAt: readonly number[]]>([[[]], [[300]], [[200, 300, 400]]])(
  'what groups in calm air ask for, a crosswind that none was shot in leaves as it is: wind unknown at %j yd',
  (openAt) => {
    const toldAt = afterFirstOuting(openAt);
    // One click more than was dialled at each distance: 9 for 8, 20 for 19 and 34 for 33.
    for (const [yards, clicks] of [
      [200, 9],
      [300, 20],
      [400, 34],
    ] as const) {
      // These winds blow from opposite sides, so a lift that slipped into the clicks would raise
      // them in one case and lower them in the other.
      for (const fromClock of [3, 9]) {
        for (const speedKmh of [0, 5, 8, 16, 30]) {
          const { asked } = toldAt(yards, speedKmh, fromClock);
          // Least and most are equal: an unseen wind may not even widen the range.
          expect(asked, `${yards} yd, ${speedKmh} km/h from ${fromClock}`).toEqual([clicks, clicks]);
        }
      }
    }
  },
);

test('what an unseen crosswind may do stands beside the clicks that groups ask for', () => {
  const { asked, wind } = afterFirstOuting()(400, 30);
  expect(asked).toEqual([34, 34]);
  expect(wind).toMatch(/^You have shot no group in wind like this: hits may go up to \d clicks higher\./);
});

test('clicks that all groups ask for together are told as theirs, and not as what one of them showed', () => {
  const toldAt = afterFirstOuting();
  // The 9 rests on the farther groups, so it is told as what all ask for. At 400 yd the group’s
  // own 1.3 clicks lead to the same 34, which may be told as its own.
  expect(toldAt(200).text).toMatch(/8 UP hit 0.6 cm low at .* all your results together ask for 9 UP\.$/);
  expect(toldAt(400).text).toMatch(/33 UP hit .* low at .* 34 UP would centre such a group now\.$/);
});

test.each([
  [240, 11],
  [300, -10],
  [400, 25],
])(
  'a single shot at %d m that went %d cm high asks for the clicks by which its shooter reckons',
  (distanceM, cm) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    const shot = shooter.fire(distanceM);
    shooter.enterResult(shot, { impactVertical: sidedTextOf(cm), shotCount: '1' });
    const document = {
      ...createDefaultData(),
      ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
    };
    const [miss] = learnedMisses(document, shooter.calculate(distanceM).solution);
    // Taken from what the ledger noted for this shot, and rounded because that isn’t in whole
    // clicks. Distance and wind are those of the shot, so nothing else should change the number.
    const { elevation } = shooter.ledger.dopeObservations[0]!.observedCorrection!;
    const right = Math.round(elevation.clicks);
    expect(miss?.neededClicks).toEqual([right, right]);
  },
);
