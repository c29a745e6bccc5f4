import type { DevelopmentQuantity } from '../values/quantity';
import type { DevelopmentTestPoint, FixedRecipe } from './plan-types';
import type { RevisionScope, WorkspaceScope } from './record-scopes';

// What the runs showed, what the owner decided on it, and the load that came of it.

/** Null where too few values were given. */
export interface DevelopmentNumericSummary {
  n: number;
  mean: number | null;
  sampleStandardDeviation: number | null;
  extremeSpread: number | null;
  minimum: number | null;
  maximum: number | null;
}

/** One test point over all analysed runs: "raw" with everything, "curated" without what the owner excluded. */
export interface DevelopmentPointAnalysis {
  testPointId: string;
  label: string;
  value: number | string | null;
  quantity: DevelopmentQuantity | null;
  unit: string | null;
  runCount: number;
  groupCount: number;
  rawVelocity: DevelopmentNumericSummary;
  curatedVelocity: DevelopmentNumericSummary;
  rawGroupSizeMm: DevelopmentNumericSummary;
  curatedGroupSizeMm: DevelopmentNumericSummary;
  meanRadiusMm: DevelopmentNumericSummary;
  rawCentroidXmm: DevelopmentNumericSummary;
  curatedCentroidXmm: DevelopmentNumericSummary;
  rawCentroidYmm: DevelopmentNumericSummary;
  curatedCentroidYmm: DevelopmentNumericSummary;
  rawImpactYmm: DevelopmentNumericSummary;
  curatedImpactYmm: DevelopmentNumericSummary;
  functionAttemptCount: number;
  functionPassCount: number;
  functionPassRate: number | null;
  excludedVelocityCount: number;
  excludedImpactCount: number;
}

/** "manual_review" is the owner's own choice, or one that the server says no more of. */
export type DevelopmentCandidateKind =
  | 'velocity_window'
  | 'seating_window'
  | 'group_precision'
  | 'ocw_window'
  | 'audette_window'
  | 'function_pass'
  | 'categorical_comparison'
  | 'temperature_trend'
  | 'confirmation_result'
  | 'matrix_cell'
  | 'manual_review';

/** "inconclusive" stands where no rule has found the candidate. */
export type EvidenceLevel = 'confirmed_selected_runs' | 'repeated_pattern' | 'exploratory' | 'inconclusive';

export interface DevelopmentCandidate {
  id: string;
  kind: DevelopmentCandidateKind;
  testPointIds: readonly string[];
  centreTestPointId: string | null;
  title: string;
  finding: string;
  evidenceLevel: EvidenceLevel;
  /** Set when the owner's exclusions change the result. */
  exclusionSensitive: boolean;
  /** Lower is better. */
  score: number | null;
  requiresConfirmation: boolean;
}

export interface DevelopmentAnalysis extends RevisionScope {
  schemaVersion: 1;
  id: string;
  stepId: string;
  selectedRunIds: readonly string[];
  dispositionIds: readonly string[];
  /** What of these runs isn't counted, because the rifle had another barrel then, or the powder was of another lot. */
  otherBarrelResultIds?: readonly string[];
  status: 'no_data' | 'candidate_found' | 'inconclusive';
  pointAnalyses: readonly DevelopmentPointAnalysis[];
  candidates: readonly DevelopmentCandidate[];
  warnings: readonly string[];
  createdAt: string;
  inputFingerprint: string;
  analysisFingerprint: string;
}

export type DecisionChoice = 'selected_for_confirmation' | 'deferred' | 'rejected' | 'no_candidate_selected';

export interface DevelopmentDecision extends RevisionScope {
  schemaVersion: 1;
  id: string;
  analysisRunId: string;
  candidateId: string | null;
  decision: DecisionChoice;
  note: string;
  createdAt: string;
}

export type AcceptedComponentSource =
  | { kind: 'free_text'; label: string }
  | {
      kind: 'catalog';
      catalogKey: string;
      catalogVersion: string;
      label: string;
      manufacturer: string | null;
      model: string | null;
    };

export interface AcceptedRecipe {
  projectile: AcceptedComponentSource;
  powder: AcceptedComponentSource;
  powderCharge: DevelopmentQuantity;
  powderLotId: string | null;
  primer: AcceptedComponentSource | null;
  primerLotId: string | null;
  brass: AcceptedComponentSource | null;
  brassLotId: string | null;
  coal: DevelopmentQuantity | null;
  cbto: DevelopmentQuantity | null;
  jump: DevelopmentQuantity | null;
  notes: string;
  fixedRecipeSnapshot: FixedRecipe;
}

/** How the load came to be, down to the very test point, which only a load that was accepted elsewhere may lack. */
export interface AcceptedLoadProvenance {
  kind: 'load_development_decision';
  planId: string;
  revisionId: string;
  analysisRunId: string;
  analysisInputHash: string;
  analysisFingerprint: string;
  decisionId: string;
  candidateId: string | null;
  userInterpretation: string;
  comments: string;
  acceptedAt: string;
  testPointId: string | null;
  testPointSnapshot: DevelopmentTestPoint | null;
}

export interface AcceptedLoad extends WorkspaceScope {
  schemaVersion: 1;
  loadId: string;
  loadVersionId: string;
  rifleId: string;
  name: string;
  recipe: AcceptedRecipe;
  provenance: AcceptedLoadProvenance;
  createdAt: string;
  contentFingerprint: string;
}

export interface DevelopmentAiAuditClaim {
  id: string;
  text: string;
  evidenceRefs: readonly string[];
  severity: 'important' | 'caution' | 'information';
}

export interface DevelopmentAiAuditSuggestion {
  id: string;
  title: string;
  rationale: string;
  action: 'repeat_run' | 'add_confirmation' | 'refine_points' | 'review_exclusions' | 'no_action';
  sourceTestPointIds: readonly string[];
}

/** What the server's AI found in one analysis. */
export interface DevelopmentAiAudit extends RevisionScope {
  schemaVersion: 1;
  id: string;
  analysisRunId: string;
  analysisFingerprint: string;
  inputManifestFingerprint: string;
  status: 'complete' | 'stale' | 'queued' | 'failed';
  title: string;
  summary: string;
  claims: readonly DevelopmentAiAuditClaim[];
  suggestions: readonly DevelopmentAiAuditSuggestion[];
  limitations: readonly string[];
  modelLabel: string;
  createdAt: string;
  completedAt: string | null;
  error: string | null;
}
