import type { VelocityUnit } from '../export-units';

export interface GarminShotViewRound {
  /** Unique within the import. */
  physicalRoundId: string;
  shotNumber: number;
  /** In the file's unit. */
  velocitySource: number | null;
  velocityFps: number | null;
  time: string;
  cleanBore: boolean | null;
  coldBore: boolean | null;
  /** The file's own difference from its average. */
  deltaAverageSource: number | null;
  kineticEnergy: number | null;
  kineticEnergyUnit: string;
  powerFactor: number | null;
  powerFactorUnit: string;
  notes: string;
  /** A flag for whoever reviews the session; no round is left out for it. */
  isStatisticalOutlier: boolean;
  statisticalReviewReasons: readonly string[];
}

/** Calculated again from all rounds. */
export interface GarminShotViewStatistics {
  roundCount: number;
  meanFps: number | null;
  sampleStandardDeviationFps: number | null;
  populationStandardDeviationFps: number | null;
  extremeSpreadFps: number | null;
  meanSource: number | null;
  sampleStandardDeviationSource: number | null;
  populationStandardDeviationSource: number | null;
  extremeSpreadSource: number | null;
}

/** What the file itself says about the session. */
export interface GarminShotViewSummary {
  sessionNote: string;
  averageSource: number | null;
  standardDeviationSource: number | null;
  extremeSpreadSource: number | null;
}

export interface GarminShotViewIssue {
  code: string;
  message: string;
}

export interface GarminShotViewImport {
  /** Its columns have other names than ShotView gives them: another chronograph’s file is read alike. */
  isOfOtherDevice?: true;
  velocityUnit: VelocityUnit;
  /** The file names none: its owner has said it. */
  isUnitSaid?: true;
  rounds: readonly GarminShotViewRound[];
  statistics: GarminShotViewStatistics;
  summary: GarminShotViewSummary;
  parserManifest: {
    parserId: string;
    semanticVersion: string;
    sourceSha256: string;
    parsedModelSha256: string;
  };
  /** What speaks against applying its mean velocity; empty when nothing does. */
  integrityIssues: readonly GarminShotViewIssue[];
  applyMeanV0Eligible: boolean;
}
