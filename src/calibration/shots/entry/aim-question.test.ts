/*
 * Checks that `aimQuestion` asks only where a far dialled turret and a hit near the aim contradict
 * each other. Each case fires at the zero distance with the turret set by hand, then passes the
 * entries without saving them.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import { MEASURED } from '../../testing/measured-entries';
import { createShooter } from '../../testing/outing';
import { aimQuestion } from './aim-question';
import { fireSolution } from './fire';

const TURRET = { elevationDial: '80', windDial: '0' };

// 80 clicks of a quarter are 58 cm at 100 m.
test.each([
  ['a hit at the aim', '0', [], true],
  ['a hit where the dial takes it', '56 HIGH', [], false],
  ['a hit at the aim, once the load was seen to need that', '0', ['58 LOW'], false],
])('at the zero with 80 clicks, %s', (_, impactVertical, before, isAsked) => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  // Only the third case has such a hit: with it, the load is known to miss at its zero, and the
  // same entries as in the first case raise no question.
  for (const low of before) shooter.enterResult(shooter.fire(100), { impactVertical: low });
  const fired = { ...shooter.calculate(100), ...TURRET, currentTargetId: 'QNT-000000000000' };
  shooter.take(fireSolution(shooter.ledger, { ...fired, staleReasons: [], usedAt: shooter.now() }));
  const document = {
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  };
  const question = aimQuestion(document, shooter.ledger.shotEvents.at(-1)!, { ...MEASURED, impactVertical });
  expect(question !== null).toBe(isAsked);
});
