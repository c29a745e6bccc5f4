/*
 * Checks what can be learned from results whose temperature and pressure nobody measured. A first
 * shooter enters hits in known air, and a second one, the notebook, goes on with the same ledger
 * and clock but with those two fields unmeasured. Both are given one conditions object, which the
 * tests change in place between shots, so a change of weather has to come before the call that it
 * is meant for.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../ballistics/angles';
import type { Environment } from '../ballistics/environment/environment';
import { calculateBallistics } from '../ballistics/firing-solution';
import { contradictedResult } from '../calibration/shots/learned/learned-miss';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import { dialledUp } from './testing/dialled';

const NOBODY_KNOWS = { examples: ['temperatureC', 'pressureHpa'], outdated: [] } as const;
const DAY_MS = 86_400_000;
const DAYS_C = [4, 12, 21, 9, 26, 17, 2, 14, 23, 8];

// The limit counts clicks. Since whole clicks are compared with an unrounded need, rounding alone
// may take up half a click, which leaves 0.1 of the 0.6.
test.each<[notebook: string, trueBcG7: number, mostOff: number, now: Partial<Environment>]>([
  ['as calculated', 0.3, 0.6, {}],
  ['as calculated, by somebody who is in the mountains now', 0.3, 0.6, { pressureHpa: 820 }],
  ['low', 0.25, 1.2, {}],
])(
  'a notebook that says nothing of the air, and whose load hits %s, asks for the right clicks in frost and in heat',
  (_, trueBcG7, mostOff, now) => {
    const conditions: Partial<Environment> = { windSpeedKmh: 0, pressureHpa: 1013, temperatureC: 15 };
    const shooter = createShooter({ trueBcG7, conditions });
    shooter.enterResult(shooter.fire(100), { shotCount: '5' });
    const notebook = createShooter({
      trueBcG7,
      conditions,
      unmeasured: NOBODY_KNOWS,
      ledger: shooter.ledger,
      now: shooter.now,
    });
    // The temperature is set before each shot. The remainder repeats 300, 500, 400 and 600 m over
    // the ten days, so that no distance is tied to one kind of weather.
    for (const [i, temperatureC] of DAYS_C.entries()) {
      Object.assign(conditions, { temperatureC });
      notebook.enterResult(notebook.fire([300, 500, 400, 600][i % 4]!), { shotCount: '5' });
    }
    const calculatedAt = new Date(Date.parse(notebook.now()) + 90 * DAY_MS).toISOString();
    for (const temperatureC of [-15, 0, 15, 33]) {
      Object.assign(conditions, { temperatureC }, now);
      const { solution } = notebook.calculate(500);
      // The reference is the load's true drag in exactly the air that the solution used, so only
      // the learned correction is judged.
      const { elevationRadSigned } = calculateBallistics(
        notebook.rifle,
        { ...notebook.load, bcG7: trueBcG7 },
        solution.inputs.environment,
      );
      const off =
        dialledUp(notebook, { ...solution, calculatedAt }) -
        elevationRadSigned / clickRadians(solution.inputs);
      expect(Math.abs(off), `at ${temperatureC} °C`).toBeLessThan(mostOff);
    }
  },
);

test('an old hit that was entered in frost is held to the air of most days, and contradicts no other', () => {
  const conditions: Partial<Environment> = { windSpeedKmh: 0, pressureHpa: 1013, temperatureC: 15 };
  const shooter = createShooter({ trueBcG7: 0.3, conditions });
  for (const distanceM of [100, 500, 700, 900, 900])
    shooter.enterResult(shooter.fire(distanceM), { shotCount: '5' });
  const { ledger, now } = shooter;
  const notebook = createShooter({ trueBcG7: 0.3, conditions, unmeasured: NOBODY_KNOWS, ledger, now });
  Object.assign(conditions, { temperatureC: -15 });
  // Fired at -15 °C, but entered after the change to 26 °C, in which the last solution is
  // calculated too. Swapping these steps would test another case.
  const shot = notebook.fire(1000);
  Object.assign(conditions, { temperatureC: 26 });
  notebook.enterResult(shot, { shotCount: '5' });
  const { rifle, load, ledger: calibration } = notebook;
  const document = { ...createDefaultData(), ...{ rifles: [rifle], loads: [load], calibration } };
  expect(contradictedResult(document, notebook.calculate(1000).solution)).toBeNull();
});
