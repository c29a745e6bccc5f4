import type { StationAtmosphere } from './atmosphere';
import type { G7ReferenceAttestation } from './g7-table';
import type { G7VelocityPredictor } from './velocity-predictor';

/** The velocity of one fired round, measured at one distance. */
export interface ApparentG7Gate {
  distanceM: number;
  velocityFps: number;
  /** Signal to noise. */
  snr?: number | null;
}

export interface ApparentG7Shot {
  shotId: string;
  included?: boolean;
  muzzleVelocityFps: number;
  points: readonly ApparentG7Gate[];
}

export interface ApparentG7FitOptions {
  /** As measured at the range. */
  atmosphere?: StationAtmosphere | null;
  predictor?: G7VelocityPredictor | null;
  lowerBcG7?: number;
  upperBcG7?: number;
  /** The uncertainty of a gate that doesn't tell its own, and the largest that any gate gets. */
  defaultMeasurementSigmaFps?: number;
  minimumAcceptedShots?: number;
  minimumAcceptedPoints?: number;
  minimumRangeSpanM?: number;
  bootstrapReplicates?: number;
  /** How long the search for a coefficient flies the rounds before it reads between their flights. */
  flownSearchSteps?: number;
}

export interface ApparentG7Blocker {
  code: string;
  message: string;
}

export interface ApparentG7RoundFit {
  shotId: string;
  fittedBcG7: number | null;
  residualRmsFps: number | null;
  includedPointCount: number;
  blockers: ApparentG7Blocker[];
}

export interface ApparentG7Residual {
  shotId: string;
  distanceM: number;
  measuredVelocityFps: number;
  predictedVelocityFps: number;
  /** Measured less predicted. */
  residualFps: number;
  robustWeight: number;
}

export interface ApparentG7Confidence {
  level: 'high' | 'medium' | 'low' | 'unavailable';
  lower95BcG7: number | null;
  upper95BcG7: number | null;
  /** How many resampled fits gave a coefficient. */
  bootstrapReplicates: number;
  rationale: string[];
}

export interface ApparentG7FitResult {
  status: 'qualified' | 'blocked';
  fitKind: 'private_apparent_g7';
  reference: G7ReferenceAttestation | null;
  fittedBcG7: number | null;
  residualRmsFps: number | null;
  perShotFits: ApparentG7RoundFit[];
  residuals: ApparentG7Residual[];
  perShotBcStandardDeviation: number | null;
  confidence: ApparentG7Confidence;
  acceptedShotCount: number;
  acceptedPointCount: number;
  rangeSpanM: number | null;
  blockers: ApparentG7Blocker[];
  /** A fit never changes a load by itself. */
  applied: false;
}
