/*
 * Fires groups with clicks solved for one pressure and places their hits by another, then checks
 * which pressure the question offers, if it asks at all. Earlier groups go into the ledger as
 * results and form what is expected of the load; the last one is only handed to the question. A
 * separate test covers a changed turret reading in unchanged air.
 */
import { expect, test } from 'vitest';
import type { Environment } from '../../../ballistics/environment/environment';
import { createDefaultData } from '../../../document/defaults';
import { sidedTextOf } from '../../../ui/form/sides';
import { MEASURED } from '../../testing/measured-entries';
import { createShooter, impactCm } from '../../testing/outing';
import { enteredHit } from './entered-hit';
import { withAirThere } from './other-air';
import { pressureQuestion } from './pressure-question';

/** A load that flies as calculated, with clicks of 1 cm at 100 m. */
function createTraveller() {
  const conditions: Partial<Environment> = { windSpeedKmh: 0 };
  const shooter = createShooter({ conditions, unmeasured: { examples: [], outdated: [] } });
  shooter.rifle = { ...shooter.rifle, clickUnit: 'mil', clickValue: 0.1 };
  shooter.load = { ...shooter.load, muzzleVelocityTemperatureC: 15 };
  /** Fires with the clicks for the entered air, where another one may be. */
  const shoot = (distanceM: number, enteredHpa: number, trueHpa: number, shotCount = '5') => {
    // The shooter shares this object, so the pressure has to be set before the shot is fired for
    // its clicks to be solved with it.
    conditions.pressureHpa = enteredHpa;
    const shot = shooter.fire(distanceM);
    const { actualInitialDial: dial, snapshot } = shot;
    const there = { ...snapshot.environment, pressureHpa: trueHpa };
    // A click of 0.1 mil is 1/10,000 of a radian: 50 clicks make 0.005.
    const high = impactCm(dial.elevationClicks / 10_000, shooter.load, there, shooter.rifle);
    return { shot, entries: { ...MEASURED, impactVertical: sidedTextOf(high.toFixed(1)), shotCount } };
  };
  return {
    enter(distanceM: number, pressureHpa: number) {
      // The same pressure twice lets the group land where its clicks send it.
      const { shot, entries } = shoot(distanceM, pressureHpa, pressureHpa);
      shooter.enterResult(shot, entries);
    },
    askedAfter(...shots: Parameters<typeof shoot>) {
      const { shot, entries } = shoot(...shots);
      const { rifle, load, ledger: calibration } = shooter;
      const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
      return pressureQuestion(document, shot, enteredHit(shot, entries));
    },
  };
}

const AT_SEA = [
  [600, 1013],
  [800, 1010],
] as const;

// A row without a pattern expects no question. With no earlier shot near the fitted pressure, the
// answer is rounded to tens and says ABOUT; otherwise it takes that shot's recorded value. So 1013
// is answered with 1010, the last entry close to it, since 818 is too far off.
test.each<
  [
    told: string,
    before: readonly (readonly [distanceM: number, pressureHpa: number])[],
    last: [distanceM: number, enteredHpa: number, trueHpa: number, shotCount?: string],
    asked?: RegExp,
  ]
>([
  ['the pressure for sea level, entered on a mountain', AT_SEA, [800, 1016, 820], /^IT WAS ABOUT 820\shPa$/],
  ['what another velocity may do as well', [[100, 1013]], [800, 1016, 820]],
  [
    'the same where its shooter knows the place',
    [...AT_SEA, [800, 818]],
    [800, 1016, 820],
    /^IT WAS 818\shPa$/,
  ],
  [
    'the pressure of a mountain, left there at sea',
    [...AT_SEA, [800, 818]],
    [800, 819, 1013],
    /^IT WAS 1010\shPa$/,
  ],
  ['a shot or two', AT_SEA, [800, 1016, 820, '2']],
  ['the pressure with which another group of that day has hit', [...AT_SEA, [700, 1016]], [800, 1016, 820]],
  ['other weather', AT_SEA, [800, 1016, 990]],
  ['a load of which nobody knows anything', [], [800, 1016, 820]],
])('%s', (_, before, last, asked) => {
  const { enter, askedAfter } = createTraveller();
  for (const each of before) enter(...each);
  // No question becomes empty text, which is all that the fallback pattern matches.
  expect(askedAfter(...last)?.confirm ?? '').toMatch(asked ?? /^$/);
});

test('whoever says only where the turret stood has called no pressure right', () => {
  const shot = createShooter({}).fire(800);
  // Only the dial differs; the snapshot, and so its air, is the same in both.
  const fired = { ...shot, actualInitialDial: { ...shot.actualInitialDial, elevationClicks: 0 } };
  const { environmentProvenance: provenance, ...blank } = createDefaultData();
  const entered = { ...provenance.fields.pressureHpa, updatedAt: shot.usedAt };
  const document = {
    ...blank,
    environment: { ...blank.environment, pressureHpa: shot.snapshot.environment.pressureHpa },
    environmentProvenance: { ...provenance, fields: { ...provenance.fields, pressureHpa: entered } },
  };
  // Compares identity: even an equal copy of the document would fail.
  expect(withAirThere(shot, fired)(document)).toBe(document);
});
