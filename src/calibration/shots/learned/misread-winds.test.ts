/*
 * Fires five groups in wind for each row, with impacts made up so that the wind needed is a chosen
 * share of the wind calculated, and checks what the shooter is told about their reading. A steady
 * error over several days gives a text; the same error within one day, or one group read rightly,
 * gives none.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../../../ballistics/angles';
import { createDefaultData } from '../../../document/defaults';
import { sidedTextOf } from '../../../ui/form/sides';
import { createShooter } from '../../testing/outing';
import { misreadWindsText } from './misread-winds';
import { askedRad } from './read-sideways';

const DAY_MS = 86_400_000;

test.each<[told: string, shares: readonly number[], daysApart: number, text: RegExp, speedKmh?: number]>([
  ['each too weak', [1.4, 1.5, 1.4, 1.3, 1.4], 1, /^In your last 5 groups in wind, it was about 1\.4 times/],
  [
    'each too strong',
    [0.6, 0.7, 0.7, 0.6, 0.7],
    1,
    /^In your last 5 groups in wind, it was about 0\.7 times/,
  ],
  ['too weak all day', [1.4, 1.5, 1.4, 1.3, 1.4], 0, /^$/],
  ['once rightly', [1.4, 1.5, 1, 1.3, 1.4], 1, /^$/],
  [
    'from the wrong side',
    [-1, -1, -1.1, -0.9, -1],
    1,
    /in wind, it hardly blew, or came from the other side, if/,
    5,
  ],
])('who reads the wind %s is told so', (_, shares, daysApart, text, windSpeedKmh = 14) => {
  let ms = Date.parse('2026-05-01T08:00:00.000Z');
  const shooter = createShooter({
    conditions: { windSpeedKmh, windFromClock: 3 },
    unmeasured: { examples: [], outdated: [] },
    now() {
      ms += 60_000;
      return new Date(ms).toISOString();
    },
  });
  for (const [index, share] of shares.entries()) {
    const distanceM = 600 + 100 * (index % 3);
    const { solution } = shooter.calculate(distanceM);
    const shot = shooter.fire(distanceM, undefined, `${solution.windClicks}`);
    const neededRad =
      askedRad(solution, shooter.rifle.twistDirection) + (share - 1) * solution.windageRadSigned;
    // What was dialled minus what was needed, as centimetres on the target. With a share of 1.4, a
    // windage of 1 mrad and clicks that match what was asked, 0.4 mrad is lacking, so at 600 m the
    // group lands 24 cm off.
    const cm = (solution.windClicks * clickRadians(solution.inputs) - neededRad) * distanceM * 100;
    const impactHorizontal = sidedTextOf(cm.toFixed(1));
    shooter.enterResult(shot, { impactHorizontal, impactVertical: '0', shotCount: '5' });
    ms += daysApart * DAY_MS;
  }
  const { rifle, load, ledger: calibration } = shooter;
  const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
  expect(misreadWindsText(document, calibration.shotEvents.at(-1)!.id)).toMatch(text);
});
