import { RADIANS_PER_MOA } from '../ballistics/angles';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { LEAST_MISS_MOA } from '../ballistics/group-centre';
import { zeroMovedMoa } from '../ballistics/zero-air';

/** A warning of the calculation, and what it means for this shot. */
interface BasisNotice {
  warning: string;
  /** Empty where it tells by itself. */
  meaning: string;
  /** A Range Day settles it. */
  isForRangeDay: boolean;
}

interface SolutionNotices {
  due: readonly BasisNotice[];
  /** They are true of nearly every solution, and change no click of this one. */
  basis: readonly string[];
}

interface Assumption {
  /** Solutions keep their warnings as texts. */
  begins: string;
  /** How far it may put the hit off; what can't be told counts as far. */
  offMoa(solution: BallisticSolution): number;
  meaning: string;
  /** What it says, to whoever knows no solver. */
  plainly: string;
  isForRangeDay?: boolean;
}

/** Such air as 1500 m of height or another season bring. */
const OTHER_AIR = 0.2;

/** Of a usual bullet in a wind straight from the side. */
const JUMP_MOA_PER_KMH = 0.024;

/** How far a bullet falls beyond its zero, seen from the muzzle: the scope sits higher. */
function fallenMoa({ elevationRadSigned, distanceM, inputs }: BallisticSolution): number {
  const { sightHeightMm, zeroDistanceM } = inputs;
  const ofSightRad = (sightHeightMm / 1000) * (1 / zeroDistanceM - 1 / distanceM);
  return Math.abs(elevationRadSigned + ofSightRad) / RADIANS_PER_MOA;
}

/** A velocity that is so much off moves that by twice as much. */
const USUAL_VELOCITY_ERROR = 0.02;

/** How far a hit is off by such an error of the velocity. */
export const offByVelocityMoa = (solution: BallisticSolution, error = USUAL_VELOCITY_ERROR): number =>
  fallenMoa(solution) * 2 * error;

/** Whether a target is so far out that such an error of the velocity shows there, or a greater one. */
export const showsVelocityError = (solution: BallisticSolution, error = 0): boolean =>
  !solution.calibrationAdjustment &&
  offByVelocityMoa(solution, Math.max(error, USUAL_VELOCITY_ERROR)) >= LEAST_MISS_MOA;

const ASSUMPTIONS: readonly Assumption[] = [
  {
    begins: 'Zero used current atmosphere',
    offMoa: ({ inputs }) => zeroMovedMoa(inputs, OTHER_AIR),
    meaning: 'So far out, a zero moves with the air: check it there today.',
    plainly: 'The zero counts as shot in today’s air. So near, other air hardly moves it.',
  },
  {
    begins: 'Aerodynamic jump is not applied',
    offMoa({ inputs }) {
      const { windSpeedKmh, windFromClock } = inputs.environment;
      const crosswindKmh = Math.abs(windSpeedKmh * Math.sin((windFromClock * Math.PI) / 6));
      return crosswindKmh * JUMP_MOA_PER_KMH;
    },
    meaning: 'A crosswind like this also moves hits a little up or down.',
    plainly: 'A crosswind also moves hits a little up or down, which is left out.',
  },
  {
    begins: 'This load profile is not yet marked as DOPE verified',
    offMoa: offByVelocityMoa,
    meaning: 'This far out, a small error in its velocity shows on the target.',
    plainly: 'No Range Day has calibrated this load yet.',
    isForRangeDay: true,
  },
];

/** Parts the warnings that make a difference to this shot from those that any solution has. */
export function solutionNotices(solution: BallisticSolution): SolutionNotices {
  const due: BasisNotice[] = [];
  const basis: string[] = [];
  for (const warning of solution.warnings) {
    const assumption = ASSUMPTIONS.find(({ begins }) => warning.startsWith(begins));
    // Observed clicks have all of it in them.
    const isBasis =
      assumption && (!!solution.calibrationAdjustment || assumption.offMoa(solution) < LEAST_MISS_MOA);
    if (isBasis) basis.push(`${warning} ${assumption.plainly}`);
    else {
      const { meaning = '', isForRangeDay = false } = assumption ?? {};
      due.push({ warning, meaning, isForRangeDay });
    }
  }
  return { due, basis };
}
