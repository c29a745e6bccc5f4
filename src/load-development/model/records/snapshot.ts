import type {
  DevelopmentArtifact,
  DevelopmentDisposition,
  EvidenceEnvelope,
  EvidenceProjection,
} from './evidence-types';
import type {
  AcceptedLoad,
  DevelopmentAiAudit,
  DevelopmentAnalysis,
  DevelopmentDecision,
} from './outcome-types';
import type {
  DevelopmentBranch,
  DevelopmentPlan,
  DevelopmentRevision,
  DevelopmentSafetyAcknowledgement,
  RifleProjectileProfile,
  WorkflowTemplate,
} from './plan-types';
import type { DevelopmentBatch, DevelopmentBatchAllocation, DevelopmentRun } from './run-types';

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

/** Names a kind of record. */
export type Collection = keyof LoadDevelopmentSnapshot;
export type RecordIn<Name extends Collection> = LoadDevelopmentSnapshot[Name][number];
