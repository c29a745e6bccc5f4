import { clickRadians } from '../../../ballistics/angles';
import { crosswindLiftRad, liftOfShotRad } from '../../../ballistics/crosswind-lift';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { POWDER_PER_C } from './causes-of-miss';

/** What the air does to a bullet's height that no solution knows. */
export interface UnsolvedAir {
  /** How far up its crosswind usually sends a bullet. */
  liftRad: number;
  /** How much warmer the powder is than that of now. */
  warmerC: number;
}

type Shot = Pick<UsedSolutionShotEvent, 'snapshot'>;

/** That of now, for the rifle of a shot. */
export const unsolvedNow = ({ inputs }: BallisticSolution, { snapshot }: Shot): UnsolvedAir => ({
  liftRad: crosswindLiftRad(inputs, snapshot.rifle),
  warmerC: 0,
});

/** That of a shot. What nobody had measured was as it is now. */
export function unsolvedThen(solution: BallisticSolution, shot: Shot): UnsolvedAir {
  const now = unsolvedNow(solution, shot);
  const { environment, unmeasured } = shot.snapshot;
  return {
    liftRad: liftOfShotRad(shot) ?? now.liftRad,
    warmerC: unmeasured?.examples.includes('temperatureC')
      ? 0
      : environment.temperatureC - solution.inputs.environment.temperatureC,
  };
}

/** Whether one crosswind moves a bullet up or down otherwise than another one, by what makes a click. */
export const isOtherWind = ({ inputs }: BallisticSolution, one: UnsolvedAir, other: UnsolvedAir): boolean =>
  Math.abs(one.liftRad - other.liftRad) > clickRadians(inputs) / 2;

/** The same of powder that is warmer or colder. */
export const isOtherWarmth = (
  { inputs, elevationRadSigned }: BallisticSolution,
  one: UnsolvedAir,
  other: UnsolvedAir,
): boolean =>
  Math.abs(POWDER_PER_C * elevationRadSigned * (one.warmerC - other.warmerC)) > clickRadians(inputs) / 2;

/** Whether powder that is so much warmer explains such a miss, in radians low: it sends bullets higher. */
export const isOfWarmerPowder = (solution: BallisticSolution, warmerC: number, missedRad: number): boolean =>
  warmerC * missedRad < 0 && isOtherWarmth(solution, { liftRad: 0, warmerC }, { liftRad: 0, warmerC: 0 });

export const isOtherAir = (...compared: Parameters<typeof isOtherWind>): boolean =>
  isOtherWind(...compared) || isOtherWarmth(...compared);
