import type { StationAtmosphere } from './atmosphere';
import type { Vector } from './vectors';

export interface PointMassWind {
  /** The bearing the wind blows from. */
  fromAzimuthDeg: number;
  speedMps: number;
  /** Whether it rises and falls with the line of fire, as along the ground of a slope; otherwise it is level. */
  followsSlope?: boolean;
}

export interface PointMassZero {
  rangeM: number;
  sightHeightM: number;
  /** The air of the day of zeroing, when it was kept. */
  atmosphere?: StationAtmosphere;
}

export interface PointMassTarget {
  /** Along the line of sight. */
  slantRangeM: number;
  azimuthDeg: number;
  /** Positive uphill. */
  inclinationDeg: number;
}

export interface TurretClick {
  angularSizeRad: number;
  rounding: 'nearest' | 'up' | 'down';
}

export interface IntegratorControls {
  absoluteTolerance: number;
  relativeTolerance: number;
  initialStepS: number;
  maxStepS: number;
}

export interface PointMassProblem {
  muzzleVelocityMps: number;
  projectileMassKg?: number;
  bcG7: number;
  atmosphere: StationAtmosphere;
  wind?: PointMassWind;
  zero: PointMassZero;
  target: PointMassTarget;
  /** Without a latitude the turning of the Earth is left out. */
  latitudeDeg?: number;
  click?: TurretClick;
  integrator?: Partial<IntegratorControls>;
}

/** Positive elevation is up, positive windage is right: the correction, not the miss. */
export interface AngularCorrection {
  rawRad: number;
  roundedClicks: number | null;
  roundedRad: number | null;
  residualRad: number | null;
}

export interface SolverContribution {
  applied: boolean;
  elevationRad: number | null;
  windageRad: number | null;
  model: string;
  reason: string | null;
}

export interface SolverContributions<Contribution = SolverContribution> {
  decomposition: 'ordered-counterfactual-v1';
  gravity: Contribution;
  wind: Contribution;
  coriolis: Contribution;
  spinDrift: Contribution;
  aerodynamicJump: Contribution;
}

export interface FlightDiagnostics {
  acceptedSteps: number;
  rejectedSteps: number;
  finalStepS: number;
  terminalRangeErrorM: number;
  maxEstimatedError: number;
}

/** What it takes to tell that two solutions came from the same inputs, constants and drag data. */
export interface SolverReproducibility {
  semanticVersion: string;
  constantsChecksum: string;
  dragDataChecksum: string;
  optionsFingerprint: string;
  canonicalInputFingerprint: string;
}

export interface SolvedPointMass {
  status: 'ok';
  warnings: string[];
  elevation: AngularCorrection;
  windage: AngularCorrection;
  timeOfFlightS: number;
  impactVelocityMps: number;
  impactMach: number;
  impactEnergyJ: number | null;
  impactPositionEnuM: Vector;
  /** The impact seen from the sight's aim point. */
  impactError: { rightM: number; upM: number };
  zeroBoreOffsetRad: number;
  diagnostics: FlightDiagnostics;
  contributions: SolverContributions;
  reproducibility: SolverReproducibility;
}

type Withheld = Exclude<keyof SolvedPointMass, 'status' | 'warnings' | 'reproducibility'>;

/** A refusal: its one warning is the reason. */
export type BlockedPointMass = {
  status: 'blocked';
  warnings: [string];
  reproducibility: SolverReproducibility;
} & {
  [Member in Withheld]: null;
};

export type PointMassResult = SolvedPointMass | BlockedPointMass;
