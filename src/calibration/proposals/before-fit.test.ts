/*
 * Checks what a shooter is told when a load's velocity was never measured, or has changed since a
 * day was planned. The tests follow a day from its planning through the fit to the last planned
 * shot. Each one lays a fresh shooter's records over the default document and varies the load's
 * velocity, the chronograph sessions or the shots fired.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { pairWarning } from '../range-day/pair-warning';
import { createShooter } from '../testing/outing';
import { openBeforeFit, velocityQuestion } from './before-fit';

test('whoever plans a day hears that nobody has measured the velocity, and nothing once somebody has', () => {
  const { rifle, load } = createShooter();
  const text = (sessions: object[]) => {
    const document = {
      ...createDefaultData(),
      rifles: [rifle],
      loads: [load],
      chronographSessions: sessions,
    };
    return openBeforeFit(document as LocalData, { rifle, load }, undefined).join('\n');
  };
  const session = { id: 's', loadId: load.id, source: 'manual', meanFps: load.muzzleVelocityFps };
  // The texts are joined by line breaks and one about the zero may come first, so the pattern
  // needs its m flag to match at any line start.
  expect(text([])).toMatch(/^No chronograph session gave this load its 2700 fps\. Measure it before/m);
  expect(text([session])).not.toMatch(/chronograph|Measure/);
  expect(text([{ ...session, meanFps: 2767 }])).toMatch(
    /measured 2767 fps where this load says 2700 fps\. Settle which one is right before/,
  );
});

// The second case expects undefined: a measured 2700 fps makes the question null, and its optional
// message is then undefined.
test.each([
  ['a guess', [], /^These shots were calculated with 2700 fps, and their load has 2600 fps by now\./],
  ['measured', [2700], undefined],
])(
  'a day whose shots had another velocity than their load has now, %s, is fitted after this question: %s',
  (_, measuredFps, asked) => {
    const shooter = createShooter();
    const day = shooter.startDay();
    const documentNow = (muzzleVelocityFps = 2600) =>
      ({
        ...createDefaultData(),
        ...{ rifles: [shooter.rifle], loads: [{ ...shooter.load, muzzleVelocityFps }] },
        ...{ activeRifleId: shooter.rifle.id, activeLoadId: shooter.load.id, calibration: shooter.ledger },
        chronographSessions: measuredFps.map((meanFps) => ({
          ...{ id: 's', loadId: shooter.load.id, meanFps, createdAt: day.createdAt },
        })),
      }) as unknown as LocalData;
    // With 2700 fps, the load still has what the day was planned with, so neither case asks.
    expect(velocityQuestion(documentNow(2700), day)).toBeNull();
    expect(velocityQuestion(documentNow(), day)?.message).toEqual(asked && expect.stringMatching(asked));
  },
);

test('once the velocity was corrected, each shot that is still planned says why it doesn’t count', () => {
  const shooter = createShooter();
  shooter.startDay();
  // Builds the document on each call, so that every check sees the ledger as the latest shot or
  // proposal left it.
  const warning = () => {
    const document = {
      ...createDefaultData(),
      ...{ rifles: [shooter.rifle], loads: [{ ...shooter.load, muzzleVelocityFps: 2600 }] },
      ...{ activeRifleId: shooter.rifle.id, activeLoadId: shooter.load.id, calibration: shooter.ledger },
    };
    return pairWarning(document, shooter.ledger.rangeDays[0]!);
  };
  for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
  expect(warning()).toMatch(
    /^Changed since this plan was frozen: muzzle velocity\..* together with the earlier/,
  );
  shooter.propose();
  expect(warning()).toMatch(
    /^Changed since this plan was frozen: muzzle velocity\..* can’t judge the candidate/,
  );
  shooter.enterResult(shooter.fire(500));
  expect(warning()).toBeNull();
});
