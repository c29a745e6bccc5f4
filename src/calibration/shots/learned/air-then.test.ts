/*
 * Checks that a result shot in other conditions is told together with the slope or wind that made
 * its clicks others. `shotIn` fires and enters one shot at 700 m, and `toldIn` then changes the
 * conditions that the shooter shares and asks for the miss again, so the shot has to be entered
 * first.
 */
import { expect, test } from 'vitest';
import type { Environment } from '../../../ballistics/environment/environment';
import { exampleLoad } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import { createShooter } from '../../testing/outing';
import { nextClicksText } from '../entry/next-steps';
import { missText } from '../result-texts';
import { quietMiss } from './learned-miss';

const CALM = { windSpeedKmh: 0, windFromClock: 3, shotAngleDeg: 0 } satisfies Partial<Environment>;

function shotIn(then: Partial<Environment>, trueBcG7: number, windDial?: string) {
  const conditions: Partial<Environment> = { ...CALM, ...then };
  const shooter = createShooter({ conditions, trueBcG7 });
  const shot = shooter.fire(700, undefined, windDial);
  shooter.enterResult(shot);
  const document = {
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  };
  // `next` is worked out at once, before `toldIn` can change the conditions.
  return {
    next: nextClicksText(document, shot.id),
    toldIn(now: Partial<Environment>) {
      // `CALM` goes in first to clear the slope and wind of the shot: after one at 25°, an empty
      // `now` means level and calm. A field that `CALM` lacks would stay as it was.
      Object.assign(conditions, CALM, now);
      const quiet = quietMiss(document, shooter.calculate(700).solution);
      return quiet && `${missText(quiet, true)} ${quiet.why}`;
    },
  };
}

const WIND = { windSpeedKmh: 18 };

// The first three patterns end with `$`, so a further word about wind would fail them. In the last
// three rows slope and wind both change, and the text has to name both as the shot had them.
test.each<[Partial<Environment>, now: Partial<Environment>, told: RegExp, windDial?: string]>([
  [{ shotAngleDeg: 25 }, {}, / UP hit .* at 700 m 25° up\. A level shot asks for other clicks\.$/],
  [{}, { shotAngleDeg: -30 }, / at 700 m on the level\. This slope asks for other clicks\.$/],
  [{ shotAngleDeg: -20 }, { shotAngleDeg: -35 }, / at 700 m 20° down\. This slope asks for other clicks\.$/],
  [{ ...WIND, shotAngleDeg: 20 }, { shotAngleDeg: 35 }, / 20° up in wind 18 km\/h from 3 o'clock\. /, '13'],
  [{ windSpeedKmh: 6 }, { shotAngleDeg: 20 }, / on the level in wind 6 km\/h from 3 o'clock\. /, '4'],
  [{}, { windSpeedKmh: 6, shotAngleDeg: 20 }, / on the level without a crosswind\. /],
])(
  'clicks of a shot in %j are told beside those for %j with what made them others',
  (then, now, told, windDial) => {
    expect(shotIn(then, exampleLoad.bcG7, windDial).toldIn(now)).toMatch(told);
  },
);

test('the next clicks for a target on a slope name that', () => {
  expect(shotIn({ shotAngleDeg: -28 }, 0.25).next).toMatch(/^Next at 700 m 28° down: \d+ UP\./);
});
