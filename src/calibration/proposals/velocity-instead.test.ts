/*
 * Tests that an unmeasured muzzle velocity is questioned before a new G7 is believed. The hits are
 * computed for a slower bullet with the same G7, so the fit finds another G7 although only the
 * velocity is wrong.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../../ballistics/angles';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { sidedTextOf } from '../../ui/form/sides';
import { createShooter, impactCm } from '../testing/outing';
import { velocityFirstQuestion } from './velocity-instead';

test('a velocity that nobody has measured is asked about where the hits fit a slower bullet as well as another G7', () => {
  const shooter = createShooter();
  shooter.startDay({ 300: 'calibration_fit', 400: 'calibration_fit', 500: 'blind_holdout' });
  // 3 % slower: 2700 fps × 0.97 = 2619 fps, which the pattern 26[12]\d below allows for.
  const slower = { ...shooter.load, muzzleVelocityFps: shooter.load.muzzleVelocityFps * 0.97 };
  for (const distanceM of [300, 400]) {
    const shot = shooter.fire(distanceM);
    const dial = shot.actualInitialDial;
    // Where the slower bullet lands with the clicks that were really dialled for the faster one.
    // Six decimals keep rounding from blurring the pattern.
    const cm = impactCm(dial.elevationClicks * clickRadians(dial), slower, shot.snapshot.environment);
    shooter.enterResult(shot, { impactVertical: sidedTextOf(cm.toFixed(6)) });
  }
  const fit = shooter.fit();
  const asked = (sessions: object[] = []) =>
    velocityFirstQuestion(
      {
        ...createDefaultData(),
        ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
        chronographSessions: sessions,
      } as LocalData,
      fit,
      new Map(),
    );
  expect(asked()?.title).toBe('Is 2700 fps right?');
  expect(asked()?.message).toMatch(
    /^No chronograph session gave .* With 26[12]\d fps, .* the new one is \d+ clicks off twice as far out\./,
  );
  // The same hits and the same fit; a session that measured this load is enough to end the
  // question.
  const session = { id: 's', loadId: shooter.load.id, source: 'manual', meanFps: 2700 };
  expect(asked([session])).toBeNull();
});
