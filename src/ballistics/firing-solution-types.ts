import type { ClickUnit } from '../records/record-types';
import type { SpeedClass } from '../shared/numbers';
import type { Environment } from './environment/environment';
import type {
  FlightDiagnostics,
  SolverContribution,
  SolverContributions,
  SolverReproducibility,
} from './solver/point-mass-types';

export type ElevationDirection = 'UP' | 'DOWN';
export type WindDirection = 'LEFT' | 'RIGHT' | 'CENTER';

/** The air measured on the day the rifle was zeroed. */
export interface ZeroAtmosphere {
  capturedAt: string;
  temperatureC: number;
  stationPressureHpa: number;
  relativeHumidityPercent: number;
}

export interface SolutionScopeAdjustment {
  source: 'manual' | 'catalog';
  label: string;
  scopeName: string | null;
  catalogResearchKey: string | null;
}

export interface SolutionProfile {
  versionId: string;
  versionSource: 'calibration_ledger' | 'rifle_load_snapshot';
  rifleUpdatedAt: string;
  loadUpdatedAt: string;
  rifleFingerprint: string;
  loadFingerprint: string;
}

/** Everything the solution was calculated from. */
export interface SolutionInputs {
  muzzleVelocityFps: number;
  bcG7: number;
  sightHeightMm: number;
  zeroDistanceM: number;
  clickUnit: ClickUnit;
  clickValue: number;
  scopeAdjustment: SolutionScopeAdjustment;
  projectileMassKg: number;
  environment: Environment;
  zeroAtmosphere:
    | ({ source: 'preserved_zero' } & ZeroAtmosphere)
    | ({ source: 'current_conditions_fallback'; capturedAt: null } & Omit<ZeroAtmosphere, 'capturedAt'>);
  profile: SolutionProfile;
}

export interface SolutionSolver extends SolverReproducibility, FlightDiagnostics {
  roundingMode: 'nearest';
  elevationResidualClicks: number | null;
  windResidualClicks: number | null;
}

export interface SolutionContribution extends SolverContribution {
  elevationMoa: number | null;
  windageMoa: number | null;
  elevationMil: number | null;
  windageMil: number | null;
}

/** Observed clicks of exactly this distance stand in place of the calculated ones, which are kept here. */
export interface CalibrationAdjustment {
  method: 'exact_distance_observed_dope';
  profileVersionId: string;
  sourceProposalId: string | null;
  distanceM: number;
  theoretical: Pick<
    BallisticSolution,
    'elevationMoa' | 'windMoa' | 'elevationClicks' | 'windClicks' | 'elevationDirection' | 'windDirection'
  >;
  applied: { elevationMoaSigned: number; windMoaSigned: number };
}

/** What to dial, and all it takes to calculate it again. Angles and clicks are magnitudes beside a direction. */
export interface BallisticSolution {
  outputSchemaVersion: 2;
  calculatedAt: string;
  rifleId: string;
  loadId: string;
  distanceM: number;
  elevationMoa: number;
  elevationMil: number;
  windMoa: number;
  windMil: number;
  elevationClicks: number;
  windClicks: number;
  elevationDirection: ElevationDirection;
  windDirection: WindDirection;
  /** Positive is up. On a slope, the wind follows the ground. */
  elevationRadSigned: number;
  /** What a level wind would add to that. Earlier releases solved for one, and lack this. */
  levelWindRad?: number;
  /** How stable the twist keeps the bullet in the air at sea level; null where rifle and load don’t tell. Earlier releases lack this. */
  spinStability?: number | null;
  /** Positive is right. */
  windageRadSigned: number;
  impactVelocityFps: number;
  impactVelocityMps: number;
  impactEnergyJ: number;
  impactEnergyFtLb: number;
  mach: number;
  speedClass: SpeedClass;
  flightTimeMs: number;
  dropCm: number;
  driftCm: number;
  densityAltitudeM: number;
  warnings: string[];
  inputs: SolutionInputs;
  solver: SolutionSolver;
  contributions: SolverContributions<SolutionContribution>;
  calibrationAdjustment?: CalibrationAdjustment;
}
