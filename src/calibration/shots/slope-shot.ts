import { clickRadians } from '../../ballistics/angles';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { levelWindRad } from '../../ballistics/slope-wind';
import type { UsedSolutionShotEvent } from '../ledger/ledger-types';

/** Whoever dialled the clicks for a wind that follows the slope has seen that it did. */
function followsSlope({ snapshot: { calculation }, actualInitialDial }: UsedSolutionShotEvent): boolean {
  const { elevationRadSigned, inputs } = calculation;
  const dialledRad = actualInitialDial.elevationClicks * clickRadians(inputs);
  const missedRad = (askedRad: number) => Math.abs(dialledRad - askedRad);
  return missedRad(elevationRadSigned - levelWindRad(calculation)) < missedRad(elevationRadSigned);
}

/** What a solution asks for in the wind that a shot was fired in; positive is up. */
export const elevationInWindOf = (shot: UsedSolutionShotEvent, solution: BallisticSolution): number =>
  solution.elevationRadSigned - (followsSlope(shot) ? levelWindRad(solution) : 0);
