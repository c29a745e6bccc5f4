/*
 * Turns a rifle, a load and the conditions into a firing solution. The records are first read into
 * checked numbers, then put into the solver's units as one problem, which is solved and rounded
 * for display. That same problem also serves the level-wind comparison, the density altitude and
 * the snapshot of inputs, so these speak of the air and angles that were solved. Rounding comes
 * last: clicks, directions and energies are worked out from the solver's unrounded values. Nothing
 * is kept between calls, and apart from the time stamp equal inputs give equal solutions.
 */
import type { LoadProfile, RifleProfile } from '../records/record-types';
import {
  activeCatalogScopeResearchKey,
  scopeAdjustmentBasisLabel,
  scopeAdjustmentSource,
} from '../records/rifle/scope-click';
import { stabilityOfLoad } from '../records/rounds/spin-stability';
import { classifySpeed, roundTo } from '../shared/numbers';
import { recordFingerprint } from '../shared/record-integrity';
import { nowIso } from '../shared/times';
import { KG_PER_GRAIN } from '../shared/units';
import { wholeClicks } from './angles';
import type { Environment } from './environment/environment';
import { type FiringInputs, readFiringInputs } from './firing-solution-inputs';
import type {
  BallisticSolution,
  SolutionContribution,
  SolutionInputs,
  SolutionProfile,
  ZeroAtmosphere,
} from './firing-solution-types';
import { humidAtmosphere, type StationAtmosphere } from './solver/atmosphere';
import { FEET_TO_METRES, STANDARD_DENSITY_KG_M3 } from './solver/constants';
import { standardG7DragModel } from './solver/drag';
import { solveG7PointMass } from './solver/point-mass';
import type {
  AngularCorrection,
  PointMassProblem,
  SolvedPointMass,
  SolverContribution,
} from './solver/point-mass-types';

export interface CalculationOptions {
  /** The calibration profile that the rifle and load stand on. */
  profileVersionId?: string;
  /** The air of the day of zeroing, when it was kept. */
  zeroAtmosphere?: ZeroAtmosphere;
}

const JOULES_TO_FOOT_POUNDS = 0.7375621493;
/**
 * Exactly 1500 m does not count as long range yet.
 */
const LONG_RANGE_M = 1500;

/**
 * A minute of angle is a sixtieth of a degree, and 180 × 60 = 10800 of them make π radians.
 */
const moa = (rad: number) => rad / (Math.PI / 10800);
const mil = (rad: number) => rad * 1000;

/** What to dial for a rifle, a load and the conditions. Throws one sentence for whatever stands in the way. */
export function calculateBallistics(
  rifle: RifleProfile,
  load: LoadProfile,
  environment: Environment,
  options: CalculationOptions = {},
): BallisticSolution {
  // This has to come first: it throws for a missing or out-of-range value. From here on the
  // numbers are taken from inputs, since a record may hold them as text.
  const inputs = readFiringInputs(rifle, load, environment);
  const isCoriolisOn = Boolean(environment.coriolisEnabled);
  // A click of 0.1 mil is 0.0001 rad, one of 0.25 MOA about 0.0000727 rad. Whatever unit is not
  // 'mil' is taken as MOA.
  const clickRad =
    rifle.clickUnit === 'mil' ? inputs.clickValue / 1000 : (inputs.clickValue * Math.PI) / 10800;
  const problem = pointMassProblem(inputs, clickRad, isCoriolisOn, options.zeroAtmosphere);
  const solved = solveG7PointMass(problem, standardG7DragModel);
  // A failed solve ends here with the solver's own warnings as the message, and the fixed sentence
  // steps in when it gave none. The energy is checked too because its type allows null and the
  // figures below need a number.
  if (solved.status !== 'ok' || solved.impactEnergyJ === null) {
    throw new Error(solved.warnings.join(' ') || 'The G7 solver could not calculate a safe solution.');
  }

  const { elevation, windage, impactVelocityMps, impactEnergyJ, impactMach, impactError } = solved;
  // The solver takes 63.497 for 63, where the reticle's hold and all that is added to the clicks start from 64.
  const turret = { clickUnit: rifle.clickUnit, clickValue: inputs.clickValue };
  // The sign stays on the clicks until the directions have been chosen from it.
  const elevationClicks = wholeClicks(elevation.rawRad, turret);
  const windClicks = wholeClicks(windage.rawRad, turret);
  // Amounts are given without a sign; the directions and the two signed angles carry it. An
  // elevation of -0.0005 rad with 0.1 mil clicks reads 0.5 mil, 1.72 MOA, 5 clicks, DOWN.
  // Directions follow whole clicks and not the angle, so a wind correction that rounds to no click
  // is CENTER although windMil may be above 0, and a tiny elevation below zero is still UP.
  return {
    outputSchemaVersion: 2,
    calculatedAt: nowIso(),
    rifleId: rifle.id,
    loadId: load.id,
    distanceM: inputs.targetDistanceM,
    elevationMoa: roundTo(moa(Math.abs(elevation.rawRad)), 2),
    elevationMil: roundTo(mil(Math.abs(elevation.rawRad)), 2),
    windMoa: roundTo(moa(Math.abs(windage.rawRad)), 2),
    windMil: roundTo(mil(Math.abs(windage.rawRad)), 2),
    elevationClicks: Math.abs(elevationClicks),
    windClicks: Math.abs(windClicks),
    elevationDirection: elevationClicks >= 0 ? 'UP' : 'DOWN',
    windDirection: Math.abs(windClicks) < 1 ? 'CENTER' : windClicks > 0 ? 'RIGHT' : 'LEFT',
    elevationRadSigned: roundTo(elevation.rawRad, 10),
    levelWindRad: roundTo(levelWindRad(problem, solved), 10),
    spinStability: stabilityOfLoad(rifle, load),
    windageRadSigned: roundTo(windage.rawRad, 10),
    impactVelocityFps: roundTo(impactVelocityMps / FEET_TO_METRES, 0),
    impactVelocityMps: roundTo(impactVelocityMps, 0),
    impactEnergyJ: roundTo(impactEnergyJ, 0),
    impactEnergyFtLb: roundTo(impactEnergyJ * JOULES_TO_FOOT_POUNDS, 0),
    mach: roundTo(impactMach, 2),
    speedClass: classifySpeed(impactMach),
    flightTimeMs: roundTo(solved.timeOfFlightS * 1000, 0),
    dropCm: roundTo(Math.abs(impactError.upM) * 100, 1),
    driftCm: roundTo(Math.abs(impactError.rightM) * 100, 1),
    densityAltitudeM: densityAltitudeM(problem.atmosphere),
    warnings: solutionWarnings(solved, inputs, isCoriolisOn, load),
    inputs: inputSnapshot(rifle, load, inputs, isCoriolisOn, problem, options),
    solver: {
      ...solved.reproducibility,
      roundingMode: 'nearest',
      ...solved.diagnostics,
      elevationResidualClicks: residualClicks(elevation, clickRad),
      windResidualClicks: residualClicks(windage, clickRad),
    },
    contributions: {
      decomposition: solved.contributions.decomposition,
      gravity: inTurretUnits(solved.contributions.gravity),
      wind: inTurretUnits(solved.contributions.wind),
      coriolis: inTurretUnits(solved.contributions.coriolis),
      spinDrift: inTurretUnits(solved.contributions.spinDrift),
      aerodynamicJump: inTurretUnits(solved.contributions.aerodynamicJump),
    },
  };
}

/** What the same wind would add to the elevation if it blew level, across a valley. */
function levelWindRad(problem: PointMassProblem, { elevation }: SolvedPointMass): number {
  // On a level shot or without wind the flag was never set, so there is nothing to compare and no
  // second solve.
  if (!problem.wind?.followsSlope) return 0;
  // A copy, because the caller still reads the density altitude and the snapshot from the same
  // problem.
  const wind = { ...problem.wind, followsSlope: false };
  // All else stays equal, zero and click included, so the difference is the wind's slope alone.
  const inLevelWind = solveG7PointMass({ ...problem, wind }, standardG7DragModel);
  // Positive means that the level wind asks for more elevation. Should this extra solve fail, the
  // main solution stands and the difference is given as 0.
  return inLevelWind.status === 'ok' ? inLevelWind.elevation.rawRad - elevation.rawRad : 0;
}

/** The records' units become the solver's; 12 o'clock is a wind from the target, 3 o'clock one from the right. */
function pointMassProblem(
  inputs: FiringInputs,
  clickRad: number,
  isCoriolisOn: boolean,
  zeroAtmosphere: ZeroAtmosphere | undefined,
): PointMassProblem {
  // 360° and 0° are the same heading; the snapshot reports this reduced one.
  const azimuthDeg = inputs.azimuthDeg % 360;
  // The wind's clock is turned into a compass bearing: azimuth 350° and 2 o'clock make 350 + 60 =
  // 410, which is 50°. 36 km/h become 10 m/s. Three fields are left out altogether where they do
  // not apply: the wind's slope, the zero's own atmosphere and the latitude. Without a zero
  // atmosphere the solver uses the current one and warns of it.
  return {
    muzzleVelocityMps: inputs.muzzleVelocityFps * FEET_TO_METRES,
    projectileMassKg: inputs.bulletWeightGrains * KG_PER_GRAIN,
    bcG7: inputs.bcG7,
    atmosphere: {
      temperatureC: inputs.temperatureC,
      stationPressureHpa: inputs.pressureHpa,
      relativeHumidityPercent: inputs.humidityPct,
    },
    wind: {
      fromAzimuthDeg: (azimuthDeg + (inputs.windFromClock % 12) * 30) % 360,
      speedMps: inputs.windSpeedKmh / 3.6,
      ...(inputs.shotAngleDeg !== 0 && inputs.windSpeedKmh > 0 && { followsSlope: true }),
    },
    zero: {
      rangeM: inputs.zeroDistanceM,
      sightHeightM: inputs.sightHeightMm / 1000,
      ...(zeroAtmosphere && { atmosphere: stationAtmosphere(zeroAtmosphere) }),
    },
    target: { slantRangeM: inputs.targetDistanceM, azimuthDeg, inclinationDeg: inputs.shotAngleDeg },
    ...(isCoriolisOn && { latitudeDeg: inputs.latitudeDeg }),
    click: { angularSizeRad: clickRad, rounding: 'nearest' },
  };
}

function stationAtmosphere(air: StationAtmosphere): StationAtmosphere {
  // Picking the three fields keeps the capture time out of the solver's problem.
  const { temperatureC, stationPressureHpa, relativeHumidityPercent } = air;
  return { temperatureC, stationPressureHpa, relativeHumidityPercent };
}

/** The height in the standard atmosphere that has the density of this air. */
function densityAltitudeM(air: StationAtmosphere): number {
  // Temperature, pressure and humidity all act through this one ratio. At 1 the height is 0, at
  // 0.9 about 1084 m, and air denser than standard gives a height below zero, as 1.05 does with
  // about -511 m.
  const ratio = humidAtmosphere(air).densityKgM3 / STANDARD_DENSITY_KG_M3;
  return roundTo(44330.76923076923 * (1 - ratio ** 0.23496904142169958), 0);
}

function solutionWarnings(
  solved: SolvedPointMass,
  inputs: FiringInputs,
  isCoriolisOn: boolean,
  load: LoadProfile,
): string[] {
  // The order here is the order in which they are shown. Both Mach limits are exclusive, and a
  // load without a verified mark counts as not verified.
  const own: [applies: boolean, warning: string][] = [
    [
      solved.impactMach > 0.8 && solved.impactMach < 1.2,
      'Projectile is in the transonic region at the target.',
    ],
    [
      inputs.targetDistanceM > LONG_RANGE_M,
      'Long-range solution requires confirmation against observed DOPE.',
    ],
    [!load.verified, 'This load profile is not yet marked as DOPE verified.'],
  ];
  // The solver's warnings go first. The one about Coriolis is recognised by how it begins, so this
  // text and the solver's must be changed together.
  return [
    // Who switched it off knows that it was not applied.
    ...solved.warnings.filter((text) => isCoriolisOn || !text.startsWith('Coriolis was not applied')),
    ...own.filter(([applies]) => applies).map(([, warning]) => warning),
  ];
}

function inputSnapshot(
  rifle: RifleProfile,
  load: LoadProfile,
  inputs: FiringInputs,
  isCoriolisOn: boolean,
  { projectileMassKg = 0, atmosphere, target }: PointMassProblem,
  { profileVersionId, zeroAtmosphere }: CalculationOptions,
): SolutionInputs {
  // Holds the numbers that were used, not those that were typed: a distance stored as '600.04' is
  // kept as 600. Where no zero atmosphere was given, the current one is stored under a source that
  // says so, and a reader can tell the two cases apart.
  return {
    muzzleVelocityFps: inputs.muzzleVelocityFps,
    bcG7: inputs.bcG7,
    sightHeightMm: inputs.sightHeightMm,
    zeroDistanceM: inputs.zeroDistanceM,
    clickUnit: rifle.clickUnit,
    clickValue: inputs.clickValue,
    scopeAdjustment: {
      source: scopeAdjustmentSource(rifle),
      label: scopeAdjustmentBasisLabel(rifle),
      scopeName: rifle.scope?.trim() || null,
      catalogResearchKey: activeCatalogScopeResearchKey(rifle) ?? null,
    },
    projectileMassKg,
    environment: {
      targetDistanceM: inputs.targetDistanceM,
      temperatureC: inputs.temperatureC,
      pressureHpa: inputs.pressureHpa,
      humidityPct: inputs.humidityPct,
      windSpeedKmh: inputs.windSpeedKmh,
      windFromClock: inputs.windFromClock,
      shotAngleDeg: inputs.shotAngleDeg,
      latitudeDeg: inputs.latitudeDeg,
      azimuthDeg: target.azimuthDeg,
      coriolisEnabled: isCoriolisOn,
    },
    zeroAtmosphere: zeroAtmosphere
      ? {
          source: 'preserved_zero',
          capturedAt: zeroAtmosphere.capturedAt,
          ...stationAtmosphere(zeroAtmosphere),
        }
      : { source: 'current_conditions_fallback', capturedAt: null, ...atmosphere },
    profile: solutionProfile(rifle, load, profileVersionId?.trim()),
  };
}

function solutionProfile(
  rifle: RifleProfile,
  load: LoadProfile,
  versionId: string | undefined,
): SolutionProfile {
  // Both fingerprints are stored even when the ledger names the version, so a later edit of either
  // record can be noticed.
  const rifleFingerprint = recordFingerprint(rifle);
  const loadFingerprint = recordFingerprint(load);
  // || and not ??, because an id of nothing but spaces has been trimmed to an empty text and must
  // fall back as well. The fallback is made from both fingerprints: the same two records get the
  // same id, and a change to either gives another.
  return {
    versionId: versionId || `profile-${recordFingerprint({ rifleFingerprint, loadFingerprint }).slice(-8)}`,
    versionSource: versionId ? 'calibration_ledger' : 'rifle_load_snapshot',
    rifleUpdatedAt: rifle.updatedAt,
    loadUpdatedAt: load.updatedAt,
    rifleFingerprint,
    loadFingerprint,
  };
}

function residualClicks({ residualRad }: AngularCorrection, clickRad: number): number | null {
  // The sign is kept: 0.00002 rad left over with a click of 0.0001 rad is 0.2. Null passes
  // through, so that an unknown rest is not mistaken for none.
  return residualRad === null ? null : roundTo(residualRad / clickRad, 4);
}

function inTurretUnits(contribution: SolverContribution): SolutionContribution {
  const { applied, elevationRad, windageRad, model, reason } = contribution;
  // Null stays null in both units, as for a Coriolis effect that was not applied; 0 would claim
  // that it had been worked out. 0.0001 rad becomes 0.34377 MOA and 0.1 mil.
  const inUnit = (unit: (rad: number) => number, rad: number | null) =>
    rad === null ? null : roundTo(unit(rad), 5);
  return {
    applied,
    elevationRad,
    windageRad,
    elevationMoa: inUnit(moa, elevationRad),
    windageMoa: inUnit(moa, windageRad),
    elevationMil: inUnit(mil, elevationRad),
    windageMil: inUnit(mil, windageRad),
    model,
    reason,
  };
}
