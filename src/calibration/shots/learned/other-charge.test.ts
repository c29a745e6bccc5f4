import { expect, test } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import { createShooter } from '../../testing/outing';
import { learnedText } from '../result-texts';
import { learnedMisses } from './learned-miss';
import { leastToDial } from './told-miss';

test.each([
  ['a little more powder, and faster for that', 41.3, 20, 1, / 40 cm low at 800 m with 41 gr\. /],
  ['clearly more, of which the group tells less', 42, 60, 0.5, /^With the load and in the air of now, /],
  ['quite another charge', 43, 120, 0, /^$/],
])(
  'a group that hit low asks for its miss beside the clicks of %s',
  (_, powderChargeGrains, fasterFps, held, text) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    const missedBy = () => {
      const { rifle, load, ledger } = shooter;
      const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration: ledger };
      const { solution } = shooter.calculate(800);
      const [miss] = learnedMisses(document, solution);
      const asked = miss?.neededClicks ? leastToDial(miss.neededClicks, miss.side) : solution.elevationClicks;
      return { clicks: asked - solution.elevationClicks, told: miss && learnedText(miss) };
    };
    shooter.enterResult(shooter.fire(800), { impactVertical: '-40', shotCount: '5' });
    const before = missedBy();
    expect(before.told).not.toContain(' gr ');
    const { load } = shooter;
    const muzzleVelocityFps = load.muzzleVelocityFps + fasterFps;
    shooter.load = { ...load, powderChargeGrains, muzzleVelocityFps };
    const { clicks, told = '' } = missedBy();
    expect(Math.abs(clicks - held * before.clicks)).toBeLessThanOrEqual(1);
    expect(told).toMatch(text);
  },
);
