/*
 * Turns the shot results of an active Range Day into weighted points for a G7 fit, or throws with
 * the first reason why they can't be used. The day's state and its blind rows are checked before
 * any evidence is selected. Each selected link then becomes a point, and the points are checked
 * together: distinct distances, one shared baseline profile, a plausible coefficient, and
 * solutions that were really calculated from that baseline.
 */
import { requireFinite } from '../../shared/record-integrity';
import { numberOrNull } from '../../shared/stored-values';
import { countDistances } from '../ledger/distances';
import { check, type Rule } from '../ledger/integrity-rule';
import type {
  CalibrationEvidenceLink,
  CalibrationLedger,
  CalibrationProfileVersion,
  CalibrationRangeDay,
  UsedSolutionShotEvent,
} from '../ledger/ledger-types';
import { isSameProfileVersion } from '../ledger/profile-versions';
import { effectiveResult } from '../ledger/shot-results';
import { calibrationRangeDayStatus, isBlindSetRevealed } from '../range-day/lifecycle';
import { isInspected, selectCalibrationFitterEvidence } from '../range-day/results';
import { observationSigmaMoa } from './observation-sigma';

/**
 * Both limits are themselves allowed: a baseline is refused only below the lower or above the
 * upper one.
 */
export const LOWEST_G7 = 0.05;
export const HIGHEST_G7 = 0.9;

/** One result that the fit has to explain. */
export interface FitPoint {
  link: CalibrationEvidenceLink;
  shot: UsedSolutionShotEvent;
  /** The elevation that would have centred the shot; positive is up. */
  observedMoa: number;
  /**
   * The inverse square of the result's uncertainty in MOA, so precise results pull harder: a sigma
   * of 0.5 gives 4, and a sigma of 0.25 gives 16.
   */
  weight: number;
}

export interface FitData {
  points: readonly FitPoint[];
  baseProfile: CalibrationProfileVersion;
  baseBcG7: number;
}

/** The results of a Range Day's fit rows, once every rule about them holds. */
export function buildFitData(day: CalibrationRangeDay, ledger: CalibrationLedger): FitData {
  if (calibrationRangeDayStatus(day) !== 'active') {
    throw new Error('G7 fitting is only allowed before a Range Day candidate is frozen.');
  }
  requireIntactBlindRows(day, ledger);
  const links = selectCalibrationFitterEvidence(day, ledger);
  // Counts results, not distances. Two results at 300 m pass here and are refused below, once
  // their shots are known.
  if (links.length < 2) {
    throw new Error('G7 fitting needs inspected CALIBRATION FIT evidence at two or more distinct distances.');
  }
  const points = links.map((link) => fitPoint(link, day, ledger));
  if (countDistances(points.map(({ shot }) => shot.target.distanceM)) < 2) {
    throw new Error('A one-distance result is underdetermined for a defensible G7 calibration proposal.');
  }
  // The count above guarantees a first point. Which one is taken doesn't matter, since the others
  // must have the same profile version.
  const baseProfile = points[0]!.shot.snapshot.ballisticProfileVersion;
  const isOfBase = ({ shot }: FitPoint) =>
    isSameProfileVersion(shot.snapshot.ballisticProfileVersion, baseProfile);
  if (!points.every(isOfBase)) {
    throw new Error('All calibration-fit shots must share the exact immutable baseline profile.');
  }
  const baseBcG7 = numberOrNull(baseProfile.values.bcG7);
  if (baseBcG7 === null || baseBcG7 < LOWEST_G7 || baseBcG7 > HIGHEST_G7) {
    throw new Error('The locked baseline profile has no physically plausible G7 BC.');
  }
  for (const { shot } of points) requireCalculatedFrom(baseProfile, baseBcG7, shot);
  return { points, baseProfile, baseBcG7 };
}

/** Without results that nobody has seen, nothing could judge the fit. */
function requireIntactBlindRows(day: CalibrationRangeDay, ledger: CalibrationLedger): void {
  // Checked on the planned rows, so a day without a blind row is refused however good its fit
  // results are.
  if (!day.rows.some(({ evidenceRole }) => evidenceRole === 'blind_holdout')) {
    throw new Error('A calibration proposal requires a pre-locked intact BLIND VALIDATION row.');
  }
  if (isBlindSetRevealed(day, ledger)) {
    throw new Error(
      'Blind hold-out evidence was revealed before the candidate was frozen; no proposal can be fitted.',
    );
  }
}

/**
 * Each condition describes the violation: a link is refused when it returns true. The second rule
 * looks at the original role, so evidence that began as blind can't enter the fit by being given
 * another role later.
 */
const ELIGIBLE: readonly Rule<CalibrationEvidenceLink, null>[] = [
  [
    'Observation <id> is not eligible fitter evidence.',
    ({ inclusion, effectiveRole }) => inclusion !== 'fit' || effectiveRole !== 'calibration_fit',
  ],
  [
    'Observation <id> cannot enter the calibration fit.',
    ({ originalRole, blindStatusRemovedAt }) =>
      originalRole !== 'calibration_fit' || blindStatusRemovedAt !== null,
  ],
];

function fitPoint(
  link: CalibrationEvidenceLink,
  day: CalibrationRangeDay,
  ledger: CalibrationLedger,
): FitPoint {
  check(link.observationId, link, ELIGIBLE, null);
  const result = effectiveResult(ledger, link);
  if (!result) {
    throw new Error(`Calibration evidence ${link.observationId} is not the effective immutable shot result.`);
  }
  const { shot, observation } = result;
  // Being inspected isn't enough: without an observed correction there is no elevation to fit.
  if (!isInspected(observation) || !observation.observedCorrection) {
    throw new Error(`Observation ${observation.id} is NOT INSPECTED and cannot enter fitting.`);
  }
  const { ballisticProfileVersionId, ballisticProfileVersion } = shot.snapshot;
  // The shot stores the profile's ID twice, on its own and inside the embedded version. Both must
  // be the one that the day locked.
  if ([ballisticProfileVersionId, ballisticProfileVersion.id].some((id) => id !== day.profileVersionId)) {
    throw new Error(`Historical shot ${shot.id} does not use the Range Day's locked profile version.`);
  }
  const { moa } = observation.observedCorrection.elevation;
  return {
    link,
    shot,
    observedMoa: requireFinite(moa, `Observed elevation for ${observation.id}`),
    weight: 1 / observationSigmaMoa(observation, shot.target.distanceM) ** 2,
  };
}

const OTHER_VALUES = ['muzzleVelocityFps', 'zeroDistanceM', 'sightHeightMm'] as const;

/** What the solution was calculated with counts, not what the records say: a load may have only a published BC. */
function requireCalculatedFrom(
  { values }: CalibrationProfileVersion,
  baseBcG7: number,
  { id, snapshot }: UsedSolutionShotEvent,
): void {
  const { inputs } = snapshot.calculation;
  // The coefficient is compared with the number the baseline gave, within a tolerance that only
  // forgives rounding. An input that isn't a number fails the comparison and is refused.
  const isFromBase =
    Math.abs(inputs.bcG7 - baseBcG7) <= 1e-12 &&
    OTHER_VALUES.every((key) => {
      const baseValue = values[key];
      // A value that the baseline doesn't have can't contradict the shot, so it is skipped. One
      // that it has must match: 2700 fps in the baseline against 2750 in the solution refuses the
      // shot.
      return !Number.isFinite(baseValue) || Math.abs(inputs[key] - (baseValue as number)) <= 1e-9;
    });
  if (isFromBase) return;
  throw new Error(
    `Historical shot ${id} was not calculated from its locked effective profile; start a new Range Day after updating.`,
  );
}
