/*
 * Replaces a solution's elevation and wind with angles that the current calibration profile holds
 * for that distance. The angles are looked up under a key made of the distance, turned into signed
 * MOA, mil and whole clicks for the rifle's turret, and then split into sizes and directions as
 * the solution keeps them. The solver's figures are kept in the adjustment record. Where no
 * override applies, the same solution object is returned, so callers can compare by identity.
 */
import { RADIANS_PER_MOA, wholeClicks } from '../ballistics/angles';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { CalibrationLedger } from '../calibration/ledger/ledger-types';
import { currentCalibrationProfileHead } from '../calibration/ledger/profile-versions';
import type { LoadProfile, RifleProfile } from '../records/record-types';

/** Puts the clicks observed at exactly this distance, where the calibration holds some, before the solver's. */
export function applyExactDistanceCalibration(
  solution: BallisticSolution,
  ledger: CalibrationLedger,
  rifle: RifleProfile,
  load: LoadProfile,
): BallisticSolution {
  const head = currentCalibrationProfileHead(ledger, rifle.id, load.id);
  // Three decimals are part of the key: 600 becomes "600.000", and an entry for 600.100 doesn't
  // match it.
  const distance = solution.distanceM.toFixed(3);
  const elevationMoa = head?.values[`distanceOverrideElevationMoa:${distance}`];
  const windMoa = head?.values[`distanceOverrideWindMoa:${distance}`];
  // Elevation decides: a wind override without one is ignored.
  if (!head || !isFiniteNumber(elevationMoa)) return solution;
  // The rifle or load has changed since: what was observed then says nothing of them now.
  const calculatedWith = solution.inputs?.profile?.versionId;
  // A solution that names no profile version passes this check and is still adjusted.
  if (calculatedWith && calculatedWith !== head.id) return solution;
  const elevation = dialled(elevationMoa, rifle);
  // Without an observed wind, the solver's own is given its sign back and rounded to clicks in the
  // same way as the elevation.
  const wind = dialled(isFiniteNumber(windMoa) ? windMoa : signedWindMoa(solution), rifle);
  // Sizes lose their sign here, so the directions have to carry it. They follow the rounded
  // clicks, not the angle: -0.1 MOA of wind on a 0.25 MOA turret is 0 clicks and reads CENTER. The
  // signed angles stay in "applied".
  return {
    ...solution,
    elevationMoa: Math.abs(elevation.moa),
    elevationMil: Math.abs(elevation.mil),
    windMoa: Math.abs(wind.moa),
    windMil: Math.abs(wind.mil),
    elevationClicks: Math.abs(elevation.clicks),
    windClicks: Math.abs(wind.clicks),
    elevationDirection: elevation.clicks >= 0 ? 'UP' : 'DOWN',
    windDirection: wind.clicks === 0 ? 'CENTER' : wind.clicks > 0 ? 'RIGHT' : 'LEFT',
    calibrationAdjustment: {
      method: 'exact_distance_observed_dope',
      profileVersionId: head.id,
      sourceProposalId: head.sourceProposalId ?? null,
      distanceM: solution.distanceM,
      theoretical: {
        elevationMoa: solution.elevationMoa,
        windMoa: solution.windMoa,
        elevationClicks: solution.elevationClicks,
        windClicks: solution.windClicks,
        elevationDirection: solution.elevationDirection,
        windDirection: solution.windDirection,
      },
      applied: { elevationMoaSigned: elevation.moa, windMoaSigned: wind.moa },
    },
  };
}

/**
 * Refuses NaN and infinities as well as other types, since any of them would end up as clicks on
 * the turret.
 */
function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}

/**
 * The solution holds the wind as a size with a direction; left is negative here, as in the
 * overrides.
 */
function signedWindMoa({ windDirection, windMoa }: BallisticSolution): number {
  if (windDirection === 'CENTER') return 0;
  return windDirection === 'LEFT' ? -windMoa : windMoa;
}

/** A signed angle in both units and in whole clicks of the turret; halves round toward positive infinity. */
function dialled(moa: number, rifle: RifleProfile) {
  // One mil is a thousandth of a radian, so 10.8 MOA comes to about 3.142 mil.
  const mil = moa * RADIANS_PER_MOA * 1000;
  return { moa, mil, clicks: wholeClicks(moa * RADIANS_PER_MOA, rifle) };
}
