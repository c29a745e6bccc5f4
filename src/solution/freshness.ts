/*
 * Compares what a saved solution was calculated from with the rifle, load and environment of now,
 * and tells the kinds of difference as reasons. Rifle and load are first matched by id, and the
 * checks of their values are skipped for one that doesn’t match: another rifle isn’t told as a
 * changed setup, too. Without saved inputs nothing beyond the ids can be compared. The solution is
 * current when no reason is left.
 */
import { type Environment, fullCircle } from '../ballistics/environment/environment';
import { heldDistanceM, workingBcG7 } from '../ballistics/firing-solution-inputs';
import type { BallisticSolution, SolutionInputs, ZeroAtmosphere } from '../ballistics/firing-solution-types';
import { isZeroAirOther } from '../ballistics/zero-air';
import type { LoadProfile, RifleProfile } from '../records/record-types';
import { scopeAdjustmentBasisLabel } from '../records/rifle/scope-click';
import { stabilityOfLoad } from '../records/rounds/spin-stability';
import { numberOr, numberOrNull } from '../shared/stored-values';

export interface SolutionFreshness {
  isCurrent: boolean;
  reasons: string[];
}

/** Solutions of older releases were saved without their inputs. */
export type SavedSolution = Pick<BallisticSolution, 'rifleId' | 'loadId' | 'spinStability'> & {
  inputs?: SolutionInputs;
};

/**
 * These are compared number by number. Distance, azimuth and the Coriolis switch are left out
 * because each is compared in its own way.
 */
const CONDITIONS = [
  'temperatureC',
  'pressureHpa',
  'humidityPct',
  'windSpeedKmh',
  'windFromClock',
  'shotAngleDeg',
  'latitudeDeg',
] as const satisfies readonly (keyof Environment)[];

/** Whether a saved solution still holds for the calibrated rifle and load and the conditions, and why not. */
export function assessSolutionFreshness(
  solution: SavedSolution,
  rifle: RifleProfile | null | undefined,
  load: LoadProfile | null | undefined,
  environment: Environment,
  profileVersionId?: string,
  zeroAir?: ZeroAtmosphere,
): SolutionFreshness {
  const { inputs } = solution;
  const sameRifle = rifle?.id === solution.rifleId ? rifle : null;
  const sameLoad = load?.id === solution.loadId ? load : null;
  // Reasons are told in the order of this list.
  const changes: [reason: string, isChanged: boolean][] = [
    ['active rifle changed', !sameRifle],
    ['active load changed', !sameLoad],
    ['saved input snapshot is unavailable', !inputs],
  ];
  if (inputs) {
    // Versions count only where both are known: a solution saved without one, or a caller that
    // passes none, gives no reason.
    const savedVersionId = inputs.profile?.versionId;
    changes.push(
      [
        'calibration profile version changed',
        !!profileVersionId && !!savedVersionId && savedVersionId !== profileVersionId,
      ],
      ['rifle setup changed', !!sameRifle && isSetupChanged(sameRifle, inputs)],
      [
        'scope adjustment basis changed',
        !!sameRifle &&
          !!inputs.scopeAdjustment &&
          inputs.scopeAdjustment.label !== scopeAdjustmentBasisLabel(sameRifle),
      ],
      ['air of the zero changed', !!sameRifle && !!sameLoad && isZeroAirOther({ inputs }, zeroAir)],
      ['load ballistics changed', !!sameLoad && isLoadChanged(sameLoad, inputs)],
      [
        'twist or bullet changed',
        !!sameRifle && !!sameLoad && isSpinChanged(sameRifle, sameLoad, solution.spinStability, inputs),
      ],
      [
        'target distance changed',
        heldDistanceM(numberOr(environment.targetDistanceM, Number.NaN)) !==
          inputs.environment.targetDistanceM,
      ],
      ['environment inputs changed', areConditionsChanged(environment, inputs.environment)],
    );
  }
  const reasons = changes.filter(([, isChanged]) => isChanged).map(([reason]) => reason);
  return { isCurrent: reasons.length === 0, reasons };
}

function isSetupChanged(rifle: RifleProfile, inputs: SolutionInputs): boolean {
  return (
    numberOrNull(rifle.sightHeightMm) !== inputs.sightHeightMm ||
    numberOrNull(rifle.zeroDistanceM) !== inputs.zeroDistanceM ||
    numberOrNull(rifle.clickValue) !== inputs.clickValue ||
    rifle.clickUnit !== inputs.clickUnit
  );
}

/**
 * The coefficient is compared as the calculation takes it, so a load with bcG7 0 and a published
 * 0.3 still fits saved inputs of 0.3.
 */
function isLoadChanged(load: LoadProfile, inputs: SolutionInputs): boolean {
  return (
    numberOrNull(load.muzzleVelocityFps) !== inputs.muzzleVelocityFps || workingBcG7(load) !== inputs.bcG7
  );
}

function isSpinChanged(
  rifle: RifleProfile,
  load: LoadProfile,
  saved: SavedSolution['spinStability'],
  { muzzleVelocityFps }: SolutionInputs,
): boolean {
  // Stability is worked out anew with the saved velocity, not the load’s of now: a load that went
  // from 2700 to 2600 fps is told as changed ballistics, and not as another twist or bullet as
  // well.
  return saved !== undefined && stabilityOfLoad(rifle, { ...load, muzzleVelocityFps }) !== saved;
}

/**
 * Azimuths go through fullCircle on both sides, so that 360 isn’t taken for a turn away from the
 * same direction. A Coriolis switch that was never stored counts as off.
 */
function areConditionsChanged(current: Environment, saved: Environment): boolean {
  return (
    CONDITIONS.some((condition) => numberOrNull(current[condition]) !== saved[condition]) ||
    fullCircle(numberOrNull(current.azimuthDeg) ?? Number.NaN) !== fullCircle(saved.azimuthDeg) ||
    !!current.coriolisEnabled !== !!saved.coriolisEnabled
  );
}
