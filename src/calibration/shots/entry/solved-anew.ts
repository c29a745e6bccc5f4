import type { Environment } from '../../../ballistics/environment/environment';
import { calculateBallistics } from '../../../ballistics/firing-solution';
import { wasWindLevel } from '../../../ballistics/slope-wind';
import { zeroedInAir } from '../../../ballistics/zero-air';
import { recordFingerprint } from '../../../shared/record-integrity';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { createUsedSolutionShot, type UsedSolutionInput } from './used-solution';

type Fired = Pick<UsedSolutionInput, 'rifle' | 'load' | 'ballisticProfileVersion' | 'fromBox'>;

/** A shot as it would have been recorded with these rounds or in this air: at the same time, and with the same clicks. */
export function solvedAnew(
  shot: UsedSolutionShotEvent,
  fired: Fired = shot.snapshot,
  environment: Environment = shot.snapshot.environment,
): UsedSolutionShotEvent {
  const { calculation, unmeasured, writtenDay } = shot.snapshot;
  const { rifle, load, ballisticProfileVersion, fromBox } = fired;
  const solved = calculateBallistics(rifle, load, environment, {
    profileVersionId: ballisticProfileVersion.id,
    zeroAtmosphere: zeroedInAir(calculation),
  });
  const solution = { ...solved, calculatedAt: calculation.calculatedAt };
  return createUsedSolutionShot({
    ...shot,
    ...{ rifle, load, ballisticProfileVersion, fromBox, solution, unmeasured, writtenDay },
    calculationId: `calculation-${recordFingerprint(solution).slice(-8)}`,
    isWindLevel: wasWindLevel(shot),
  });
}
