/*
 * Calculates a recorded shot again with some inputs exchanged and builds a new event from the
 * outcome. Whatever isn't changed comes from the old snapshot, and the air of the zero from its
 * calculation.
 */
import { calculateBallistics } from '../../../ballistics/firing-solution';
import type { ZeroAtmosphere } from '../../../ballistics/firing-solution-types';
import { wasWindLevel } from '../../../ballistics/slope-wind';
import { zeroedInAir } from '../../../ballistics/zero-air';
import { recordFingerprint } from '../../../shared/record-integrity';
import type { UsedSolutionShotEvent, UsedSolutionSnapshot } from '../../ledger/ledger-types';
import { createUsedSolutionShot } from './used-solution';

interface Fired
  extends Pick<
    UsedSolutionSnapshot,
    'rifle' | 'load' | 'ballisticProfileVersion' | 'fromBox' | 'environment' | 'unmeasured'
  > {
  /** Of its zero. */
  zeroAir?: ZeroAtmosphere;
}

/** A shot as it would have been recorded with another rifle, other rounds or in other air: at the same time, and with the same clicks. */
export function solvedAnew(shot: UsedSolutionShotEvent, changed: Partial<Fired>): UsedSolutionShotEvent {
  const { calculation, writtenDay } = shot.snapshot;
  // `changed` has to come last to win over the snapshot. A key given as undefined wins too, and so
  // clears the old value.
  const { environment, zeroAir, ...fired }: Fired = {
    ...shot.snapshot,
    zeroAir: zeroedInAir(calculation),
    ...changed,
  };
  const { rifle, load, ballisticProfileVersion, fromBox, unmeasured } = fired;
  const solved = calculateBallistics(rifle, load, environment, {
    profileVersionId: ballisticProfileVersion.id,
    zeroAtmosphere: zeroAir,
  });
  // The old time replaces the new one before the fingerprint is taken, so the id below depends on
  // the solution and not on when it was solved again.
  const solution = { ...solved, calculatedAt: calculation.calculatedAt };
  return createUsedSolutionShot({
    ...shot,
    ...{ rifle, load, ballisticProfileVersion, fromBox, solution, unmeasured, writtenDay },
    calculationId: `calculation-${recordFingerprint(solution).slice(-8)}`,
    isWindLevel: wasWindLevel(shot),
  });
}
