/*
 * Turns a shot's inputs into elevation and windage corrections for the sight. The inputs are
 * checked first, then the angle between bore and line of sight is found from the zero, and the
 * shot is flown to the target plane with every effect that was asked for. Further flights without
 * the Earth's turning and without wind split the correction into parts. Helpers report bad input
 * by throwing, and the exported solver turns that into a blocked result in one place.
 */
import { errorText } from '../../shared/error-text';
import { humidAtmosphere, localHumidAtmosphere } from './atmosphere';
import { EARTH_ROTATION_RAD_S } from './constants';
import type { G7DragModel } from './drag';
import { type Arrival, type Flight, integrateToPlane, STILL_AIR } from './flight';
import { validReference } from './g7-table';
import type {
  AngularCorrection,
  IntegratorControls,
  PointMassProblem,
  PointMassResult,
  SolvedPointMass,
  SolverContribution,
  SolverContributions,
  TurretClick,
} from './point-mass-types';
import { baseReproducibility } from './reproducibility';
import {
  cross,
  direction,
  dot,
  length,
  minus,
  normalised,
  plus,
  radians,
  rightOf,
  scaled,
  type Vector,
} from './vectors';
import { zeroBoreOffset } from './zero';

/**
 * Each control can be replaced on its own, but they are checked together: whoever sets maxStepS
 * below 0.002 must lower initialStepS too.
 */
const DEFAULT_CONTROLS: IntegratorControls = {
  absoluteTolerance: 1e-7,
  relativeTolerance: 1e-7,
  initialStepS: 0.002,
  maxStepS: 0.02,
};

/** The corrections that bring a shot onto its target. Never throws: a refusal is a result with its reason. */
export function solveG7PointMass(problem: PointMassProblem, drag: G7DragModel): PointMassResult {
  // Made before any check, because a refusal carries it as well.
  const reproducibility = baseReproducibility(problem, drag);
  try {
    if (!validReference(drag.reference)) {
      throw new Error(
        'G7 reference data is not ADR-004 approved, licensed and checksummed. No ballistic solution was calculated.',
      );
    }
    return { status: 'ok', ...solve(problem, drag), reproducibility };
  } catch (error) {
    // Every figure is null, so a failure halfway leaves no partial solution to be mistaken for a
    // whole one.
    return {
      status: 'blocked',
      warnings: [errorText(error, 'Unknown solver failure.')],
      elevation: null,
      windage: null,
      timeOfFlightS: null,
      impactVelocityMps: null,
      impactMach: null,
      impactEnergyJ: null,
      impactPositionEnuM: null,
      impactError: null,
      zeroBoreOffsetRad: null,
      diagnostics: null,
      contributions: null,
      reproducibility,
    };
  }
}

/**
 * Does the work and throws on the first problem it meets, so the order of the checks decides which
 * reason is reported when several inputs are wrong.
 */
function solve(
  problem: PointMassProblem,
  drag: G7DragModel,
): Omit<SolvedPointMass, 'status' | 'reproducibility'> {
  requirePlausible(problem);
  const { atmosphere, bcG7, muzzleVelocityMps, target, zero } = problem;
  const zeroAtmosphere = zero.atmosphere ?? atmosphere;
  // The returned air is not used; what matters is that a throw here ends the solution before any
  // flight.
  humidAtmosphere(atmosphere);
  humidAtmosphere(zeroAtmosphere);
  const wind = windVelocity(problem);
  const earthRotation = coriolisOmega(problem.latitudeDeg);
  const controls = integratorControls(problem.integrator);
  // The zero knows neither target nor wind nor the Earth's turning, so the offset stays the same
  // whatever is shot at.
  const zeroBoreOffsetRad = zeroBoreOffset(
    {
      muzzleVelocityMps,
      bcG7,
      rangeM: zero.rangeM,
      sightHeightM: zero.sightHeightM,
      atmosphere: zeroAtmosphere,
      controls,
    },
    drag,
  );

  const inclinationRad = radians(target.inclinationDeg);
  // The bore points above the line of sight by the zero's offset, while distance is measured along
  // the line of sight itself. For a target 12 degrees uphill and an offset of 0.0013 rad, the line
  // rises at 0.2094 rad and the launch at 0.2107 rad.
  const firing: Flight = {
    launchVelocity: scaled(
      direction(target.azimuthDeg, inclinationRad + zeroBoreOffsetRad),
      muzzleVelocityMps,
    ),
    line: direction(target.azimuthDeg, inclinationRad),
    distanceM: target.slantRangeM,
    atmosphere,
    wind,
    earthRotation,
    drag,
    bcG7,
    controls,
  };
  const arrival = integrateToPlane(firing);
  const impact = impactAxes(arrival, problem);
  const impactVelocityMps = length(arrival.velocity);
  const impactEnergyJ = impactEnergy(problem.projectileMassKg, impactVelocityMps);
  // The Mach number needs the speed of sound at the height of impact, not at the muzzle.
  const impactAir = localHumidAtmosphere(atmosphere, arrival.position[2]);

  // What is switched off changes no flight, so the flight before it serves again.
  const isWindy = (problem.wind?.speedMps ?? 0) > 0;
  // Effects are taken away in the reverse of the order in which they are added up: first the
  // Earth, then the wind. With both present three flights are made, with neither just one.
  const windOnly = earthRotation ? integrateToPlane({ ...firing, earthRotation: null }) : arrival;
  const stillAir = isWindy ? integrateToPlane({ ...firing, wind: STILL_AIR, earthRotation: null }) : windOnly;

  return {
    warnings: solverWarnings(problem),
    elevation: correction(impact.elevationRad, problem.click),
    windage: correction(impact.windageRad, problem.click),
    timeOfFlightS: arrival.timeS,
    impactVelocityMps,
    impactMach: length(minus(arrival.velocity, wind)) / impactAir.speedOfSoundMps,
    impactEnergyJ,
    impactPositionEnuM: arrival.position,
    impactError: { rightM: impact.rightM, upM: impact.upM },
    zeroBoreOffsetRad,
    diagnostics: arrival.diagnostics,
    contributions: contributions(
      impactAxes(stillAir, problem),
      impactAxes(windOnly, problem),
      impact,
      isWindy,
      earthRotation !== null,
    ),
  };
}

function requirePlausible({ muzzleVelocityMps, bcG7, zero, target }: PointMassProblem): void {
  const positives = [muzzleVelocityMps, bcG7, zero.rangeM, target.slantRangeM];
  // Stated as what must hold, so that NaN fails: Math.abs(NaN) < 89 is false. The sight height may
  // be zero or negative, but an inclination of exactly 89 degrees either way is refused.
  const isPlausible =
    positives.every((value) => Number.isFinite(value) && value > 0) &&
    Number.isFinite(zero.sightHeightM) &&
    Number.isFinite(target.azimuthDeg) &&
    Math.abs(target.inclinationDeg) < 89;
  if (!isPlausible) {
    throw new Error(
      'Muzzle velocity, G7 BC, zero and target inputs must be finite and physically plausible.',
    );
  }
}

/** Where the air moves to, which is opposite to where the wind comes from. */
function windVelocity({ wind, target }: PointMassProblem): Vector {
  if (!wind) return STILL_AIR;
  const { fromAzimuthDeg, speedMps, followsSlope } = wind;
  if (!Number.isFinite(speedMps) || speedMps < 0 || !Number.isFinite(fromAzimuthDeg)) {
    throw new Error('Wind speed and bearing are invalid.');
  }
  const towards = radians(fromAzimuthDeg + 180);
  // The parts are east, north and up. Wind from 90 degrees heads for 270, which gives a negative
  // east part and practically no north part.
  const level: Vector = [Math.sin(towards) * speedMps, Math.cos(towards) * speedMps, 0];
  if (!followsSlope) return level;
  // Only the part along the line of fire is tilted, and it keeps its full speed; the crosswind
  // stays level. A headwind of 5 m/s on a 30 degree climb to the north becomes [0, -4.33, -2.5],
  // blowing down the slope.
  const alongMps = dot(level, direction(target.azimuthDeg, 0));
  const across = scaled(rightOf(target.azimuthDeg), dot(level, rightOf(target.azimuthDeg)));
  return plus(across, scaled(direction(target.azimuthDeg, radians(target.inclinationDeg)), alongMps));
}

/**
 * The Earth's rotation as seen at the firing point, in east, north and up. It lies wholly north on
 * the equator and wholly upright at the poles, downwards in the south. Latitude 0 is a real
 * latitude and gives a vector; only a missing one gives null, which switches the effect off.
 */
function coriolisOmega(latitudeDeg: number | undefined): Vector | null {
  if (latitudeDeg === undefined) return null;
  if (!(latitudeDeg >= -90 && latitudeDeg <= 90)) throw new Error('Latitude is invalid.');
  const latitude = radians(latitudeDeg);
  return [0, EARTH_ROTATION_RAD_S * Math.cos(latitude), EARTH_ROTATION_RAD_S * Math.sin(latitude)];
}

function integratorControls(given: Partial<IntegratorControls> | undefined): IntegratorControls {
  // A control given explicitly as undefined replaces its default and then fails the comparison
  // below, as NaN does.
  const controls = { ...DEFAULT_CONTROLS, ...given };
  const { absoluteTolerance, relativeTolerance, initialStepS, maxStepS } = controls;
  if (!(absoluteTolerance > 0 && relativeTolerance > 0 && initialStepS > 0 && maxStepS >= initialStepS)) {
    throw new Error('Integrator tolerance/step controls are invalid.');
  }
  return controls;
}

function impactEnergy(massKg: number | undefined, speedMps: number): number | null {
  if (massKg === undefined) return null;
  // Testing the energy instead of the mass catches zero, negative, NaN and infinite values at
  // once. A mass of 0.01 kg at 800 m/s gives 3200 J.
  const energyJ = 0.5 * massKg * speedMps * speedMps;
  if (!(energyJ > 0 && energyJ < Number.POSITIVE_INFINITY)) {
    throw new Error('Projectile mass must be positive when impact energy is requested.');
  }
  return energyJ;
}

/**
 * The metres tell where the shot went and the radians what to dial, so the two have opposite
 * signs.
 */
interface ImpactAxes {
  rightM: number;
  upM: number;
  elevationRad: number;
  windageRad: number;
}

/** The miss as the shooter sees it through the sight, and the correction that takes it away. */
function impactAxes({ position }: Arrival, { target, zero }: PointMassProblem): ImpactAxes {
  const right = rightOf(target.azimuthDeg);
  // Upright to the line of sight, not to the ground. The order of the cross product matters:
  // swapped, it would point down.
  const up = normalised(cross(right, direction(target.azimuthDeg, radians(target.inclinationDeg))));
  // Positions count from the muzzle, and the sight sits above it by its height. The distance flown
  // need not be taken off, since both axes are at right angles to the line of sight. A shot 3 m
  // low at 600 m gives atan2(3, 600), about 0.005 rad up.
  const miss = minus(position, scaled(up, zero.sightHeightM));
  const rightM = dot(miss, right);
  const upM = dot(miss, up);
  return {
    rightM,
    upM,
    elevationRad: Math.atan2(-upM, target.slantRangeM),
    windageRad: Math.atan2(-rightM, target.slantRangeM),
  };
}

/**
 * The warnings keep this order, and the last belongs to every solution.
 */
function solverWarnings({ zero, latitudeDeg }: PointMassProblem): string[] {
  const warnings: [applies: boolean, warning: string][] = [
    [!zero.atmosphere, 'Zero used current atmosphere because a preserved zero atmosphere was not supplied.'],
    [latitudeDeg === undefined, 'Coriolis was not applied because latitude was not supplied.'],
    [true, 'Aerodynamic jump is not applied: no ADR-reviewed empirical model is enabled.'],
  ];
  return warnings.filter(([applies]) => applies).map(([, warning]) => warning);
}

/**
 * Looked up by any string: a rounding that is not listed finds nothing, and the correction then
 * stays without clicks. Up and down go by sign, so up turns -2.5 into -2.
 */
const ROUNDINGS: Partial<Record<string, (clicks: number) => number>> = {
  nearest: Math.round,
  up: Math.ceil,
  down: Math.floor,
};

/** The whole clicks nearest to an angle, and what they leave of it. */
export function correction(rawRad: number, click: TurretClick | undefined): AngularCorrection {
  const unrounded = { rawRad, roundedClicks: null, roundedRad: null, residualRad: null };
  if (!click) return unrounded;
  if (!(click.angularSizeRad > 0 && click.angularSizeRad < Number.POSITIVE_INFINITY)) {
    throw new Error('Scope click angular size must be positive.');
  }
  const round = ROUNDINGS[click.rounding];
  if (!round) return unrounded;
  const roundedClicks = round(rawRad / click.angularSizeRad);
  // The angle the whole clicks really give. With clicks of 0.0001 rad, 0.00512 rad is 51.2 clicks;
  // nearest makes 51, or 0.0051 rad, and leaves 0.00002. A positive residual means the clicks fall
  // short of the angle.
  const roundedRad = roundedClicks * click.angularSizeRad;
  return { rawRad, roundedClicks, roundedRad, residualRad: rawRad - roundedRad };
}

/** What each effect adds when it joins the ones before it; together they make the whole correction. */
function contributions(
  stillAir: ImpactAxes,
  windOnly: ImpactAxes,
  firing: ImpactAxes,
  isWindy: boolean,
  isTurning: boolean,
): SolverContributions {
  const coriolisModel = 'Earth-rotation Coriolis counterfactual increment';
  // Each part is the difference between two neighbouring flights, so the middle terms cancel in
  // the sum. Elevations of 5.0, 5.1 and 5.3 mrad give parts of 5.0, 0.1 and 0.2, which make 5.3
  // again. Whatever wind and Earth do jointly falls to the Earth's part, being the later one.
  return {
    decomposition: 'ordered-counterfactual-v1',
    gravity: {
      applied: true,
      elevationRad: stillAir.elevationRad,
      windageRad: stillAir.windageRad,
      model: 'still-air gravity+G7-drag+zero+inclination baseline',
      reason: null,
    },
    wind: {
      applied: isWindy,
      elevationRad: windOnly.elevationRad - stillAir.elevationRad,
      windageRad: windOnly.windageRad - stillAir.windageRad,
      model: '3-D air-relative wind counterfactual increment',
      reason: isWindy ? null : 'Configured wind speed is zero.',
    },
    coriolis: isTurning
      ? {
          applied: true,
          elevationRad: firing.elevationRad - windOnly.elevationRad,
          windageRad: firing.windageRad - windOnly.windageRad,
          model: coriolisModel,
          reason: null,
        }
      : inactiveContribution(coriolisModel, 'Coriolis is disabled because latitude was not supplied.'),
    spinDrift: inactiveContribution(
      'none',
      'Spin drift is not enabled: no reviewed versioned model is active.',
    ),
    aerodynamicJump: inactiveContribution(
      'none',
      'Aerodynamic jump is not enabled: no reviewed versioned model is active.',
    ),
  };
}

/**
 * Null says that no value was worked out, unlike the wind's part, which is a true zero in still
 * air. Whoever adds the parts up must count null as nothing.
 */
function inactiveContribution(model: string, reason: string): SolverContribution {
  return { applied: false, elevationRad: null, windageRad: null, model, reason };
}
