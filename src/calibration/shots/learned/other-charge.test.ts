/*
 * A single group 40 cm low at 800 m is entered first, then the load's recipe is changed, and the
 * clicks and text that follow are compared with those from before. A changed charge keeps all,
 * half or nothing of the miss, depending on how far it is from the old one. A correction of the
 * record, or a first name for the powder, must change nothing, while another powder ends the
 * effect. Each test therefore has to read its result once before it edits the load.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import { loads } from '../../../records/document-parts';
import type { LoadProfile } from '../../../records/record-types';
import { nowIso } from '../../../shared/times';
import { createShooter } from '../../testing/outing';
import { learnedText } from '../result-texts';
import { learnedMisses } from './learned-miss';
import { leastToDial } from './told-miss';

/**
 * Clicks are counted beside those calculated for the load as it is now, so a faster load's flatter
 * flight doesn't count as a change in what the group asks for. Without a miss the clicks are 0 and
 * the text is undefined.
 */
const missedBy = ({ rifle, load, ledger, calculate }: ReturnType<typeof createShooter>) => {
  const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration: ledger };
  const { solution } = calculate(800);
  const [miss] = learnedMisses(document, solution);
  const asked = miss?.neededClicks ? leastToDial(miss.neededClicks, miss.side) : solution.elevationClicks;
  return { clicks: asked - solution.elevationClicks, told: miss && learnedText(miss) };
};

test.each([
  ['a little more powder, and faster for that', 41.3, 20, 1, / 40 cm low at 800 m with 41 gr\. /],
  ['clearly more, of which the group tells less', 42, 60, 0.5, /^With the load and in the air of now, /],
  ['quite another charge', 43, 120, 0, /^$/],
])(
  'a group that hit low asks for its miss beside the clicks of %s',
  (_, powderChargeGrains, fasterFps, held, text) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    shooter.enterResult(shooter.fire(800), { impactVertical: '-40', shotCount: '5' });
    const before = missedBy(shooter);
    expect(before.told).not.toContain(' gr ');
    const { load } = shooter;
    const muzzleVelocityFps = load.muzzleVelocityFps + fasterFps;
    // Only the load is replaced: the group stays in the ledger with the charge it was fired with,
    // which is why the first text names 41 gr and not 41.3.
    shooter.load = { ...load, powderChargeGrains, muzzleVelocityFps };
    const { clicks, told = '' } = missedBy(shooter);
    // With a share of 0.5, a group that asked for 6 more clicks must now ask for 2 to 4.
    expect(Math.abs(clicks - held * before.clicks)).toBeLessThanOrEqual(1);
    expect(told).toMatch(text);
  },
);

test('a group asks for the same beside a charge that was only recorded wrongly', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  shooter.enterResult(shooter.fire(800), { impactVertical: '-40', shotCount: '5' });
  const before = missedBy(shooter);
  const updatedAt = nowIso();
  // The same 43 gr ends the effect of the group in the table above. Here the charge carries a
  // correction time equal to the time of the edit, and the velocity stays as it was.
  const corrected = { ...shooter.load, powderChargeGrains: 43, recipeCorrectedAt: updatedAt, updatedAt };
  [shooter.load] = loads.edited!([shooter.load], [corrected]) as [LoadProfile];
  expect(missedBy(shooter)).toEqual(before);
});

test('naming the powder of a load leaves its results as they are, and the next powder ends them', () => {
  const shooter = createShooter({ load: { ...exampleLoad, powder: '' }, conditions: { windSpeedKmh: 0 } });
  shooter.enterResult(shooter.fire(800), { impactVertical: '-40', shotCount: '5' });
  const before = missedBy(shooter);
  const fill = (powder: string) => {
    const named = { ...shooter.load, powder, updatedAt: nowIso() };
    [shooter.load] = loads.edited!([shooter.load], [named]) as [LoadProfile];
  };
  fill('Harrier Lot 1');
  expect(missedBy(shooter)).toEqual(before);
  // The second change makes sure that the old group doesn't come back once yet another powder is
  // named.
  for (const next of ['Harrier Lot 2', 'Harrier Lot 3']) {
    fill(next);
    expect(missedBy(shooter).clicks).toBe(0);
  }
});
