import type { DevelopmentDisposition, EvidenceEnvelope, EvidenceProjection } from '../model/evidence-types';
import type { AcceptedLoad, DevelopmentAnalysis, DevelopmentDecision } from '../model/outcome-types';
import type {
  DevelopmentBranch,
  DevelopmentObjective,
  DevelopmentPlan,
  DevelopmentRevision,
  DevelopmentSafetyAcknowledgement,
  DevelopmentStep,
  RifleProjectileProfile,
} from '../model/plan-types';
import type { RevisionScope } from '../model/record-scopes';
import type { DevelopmentBatch, DevelopmentBatchAllocation, DevelopmentRun } from '../model/run-types';

/** All that the store holds of one account, or of one workspace. */
export interface LoadDevelopmentSnapshot {
  /** The one changed last comes first; so with the templates. All others come in the order of their making. */
  profiles: readonly RifleProjectileProfile[];
  plans: readonly DevelopmentPlan[];
  branches: readonly DevelopmentBranch[];
  revisions: readonly DevelopmentRevision[];
  safetyAcknowledgements: readonly DevelopmentSafetyAcknowledgement[];
  runs: readonly DevelopmentRun[];
  developmentBatches: readonly DevelopmentBatch[];
  batchAllocations: readonly DevelopmentBatchAllocation[];
  dispositions: readonly DevelopmentDisposition[];
  analyses: readonly DevelopmentAnalysis[];
  decisions: readonly DevelopmentDecision[];
  acceptedLoads: readonly AcceptedLoad[];
  /** Always those of the whole account. */
  templates: readonly WorkflowTemplate[];
  evidence: readonly EvidenceEnvelope[];
  evidenceProjections: readonly EvidenceProjection[];
  artifacts: readonly DevelopmentArtifact[];
  audits: readonly DevelopmentAiAudit[];
}

export type TemplatePublicationStatus =
  'not_requested' | 'draft_pending_moderation' | 'pending_moderation' | 'published' | 'withdrawn';

/** The steps of a plan without its recipe, to begin other plans with. */
export interface WorkflowTemplate {
  schemaVersion: 1;
  id: string;
  /** Null for those that come with the app, which aren't stored. */
  accountId: string | null;
  name: string;
  description: string;
  visibility: 'built_in' | 'personal' | 'published';
  publicationStatus: TemplatePublicationStatus;
  publicationAttestedAt: string | null;
  serverTemplateVersionId: string | null;
  publicationId: string | null;
  serverManaged: boolean;
  sanitizationWarnings: readonly string[];
  revision: number;
  objective: DevelopmentObjective;
  steps: readonly DevelopmentStep[];
  createdAt: string;
  updatedAt: string;
}

/** The last two come only from the server. */
export type DevelopmentArtifactKind =
  | 'plan_pdf'
  | 'results_pdf'
  | 'target_pdf'
  | 'results_csv'
  | 'results_xlsx'
  | 'portable_archive'
  | 'source_form'
  | 'ai_audit_pdf';

/** A file that was made of a plan or a run, and what it showed. */
export interface DevelopmentArtifact extends RevisionScope {
  schemaVersion: 1;
  id: string;
  /** Null for a file of the plan itself. */
  runId: string | null;
  kind: DevelopmentArtifactKind;
  safetyNoticeVersion: string;
  uri: string;
  fileName: string;
  sha256: string;
  createdAt: string;
  metadata: Readonly<Record<string, unknown>>;
  manifest: Readonly<Record<string, unknown>>;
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
