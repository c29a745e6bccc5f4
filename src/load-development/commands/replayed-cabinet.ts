import type { Stored } from '../../shared/stored-values';
import type {
  DevelopmentArtifact,
  DevelopmentDisposition,
  EvidenceEnvelope,
  EvidenceProjection,
} from '../model/records/evidence-types';
import type {
  AcceptedLoad,
  DevelopmentAiAudit,
  DevelopmentAnalysis,
  DevelopmentDecision,
} from '../model/records/outcome-types';
import type {
  DevelopmentBranch,
  DevelopmentPlan,
  DevelopmentRevision,
  DevelopmentSafetyAcknowledgement,
  DevelopmentStep,
  RifleProjectileProfile,
  WorkflowTemplate,
} from '../model/records/plan-types';
import type {
  DevelopmentBatch,
  DevelopmentBatchAllocation,
  DevelopmentRun,
} from '../model/records/run-types';
import type { CommandScope } from './envelope';
import { uuid } from './field-checks';
import { createLocalIds, type LocalIds } from './revision-identities';

/** A record while commands go on changing it. */
export type Mutable<Value> = Value extends readonly (infer Item)[]
  ? Mutable<Item>[]
  : Value extends object
    ? { -readonly [Member in keyof Value]: Mutable<Value[Member]> }
    : Value;

/** A test as the server defines it, with the step that it has become here. The same object stands in its revision. */
export interface ReplayedDefinition {
  revision: Mutable<DevelopmentRevision>;
  step: Mutable<DevelopmentStep>;
  protocol: Stored;
  /** Whether its points are numbers, also where one had to be sent as text. */
  isMeasured: boolean;
  defaultSampleCount: number;
  fingerprint: string;
}

/**
 * One workspace while it is rebuilt from the server's history. Maps keep the order in which ids were first met. What the
 * server keeps in pieces waits in its own form until the whole history is read.
 */
export interface ReplayedCabinet {
  scope: CommandScope;
  /** The workspace itself: its id may be another one here than on the server. */
  profile: RifleProjectileProfile;

  plans: Map<string, Mutable<DevelopmentPlan>>;
  branches: Map<string, DevelopmentBranch>;
  revisions: Map<string, Mutable<DevelopmentRevision>>;
  runs: Map<string, Mutable<DevelopmentRun>>;
  batches: Map<string, DevelopmentBatch>;
  batchAllocations: Map<string, DevelopmentBatchAllocation>;
  evidence: Map<string, EvidenceEnvelope>;
  /** By run. */
  evidenceProjections: Map<string, EvidenceProjection>;
  analyses: Map<string, DevelopmentAnalysis>;
  dispositions: Map<string, DevelopmentDisposition>;
  decisions: Map<string, DevelopmentDecision>;
  /** By load version. */
  acceptedLoads: Map<string, AcceptedLoad>;
  templates: Map<string, WorkflowTemplate>;
  artifacts: Map<string, DevelopmentArtifact>;
  audits: Map<string, DevelopmentAiAudit>;
  acknowledgements: Map<string, DevelopmentSafetyAcknowledgement>;

  definitions: Map<string, ReplayedDefinition>;
  /** What the phone calls the steps, tests, factors and points that commands name. */
  localIds: LocalIds;
  server: {
    sources: Map<string, Stored>;
    observations: Map<string, Stored>;
    interpretations: Map<string, Stored>;
    mappings: Map<string, Stored>;
    batches: Map<string, Stored>;
    allocations: Map<string, Stored>;
    targetPacks: Map<string, Stored>;
    targetAssignments: Map<string, Stored>;
    printInstances: Map<string, Stored>;
    targetScans: Map<string, Stored>;
    dispositions: Stored[];
    analyses: Stored[];
    decisions: Stored[];
  };

  /** What nothing here can be made of, by its type. */
  ignored: Set<string>;
  /** What the owner may want to know of what wasn't restored as the server has it. */
  warnings: string[];
}

export const emptyCabinet = (scope: CommandScope, profile: RifleProjectileProfile): ReplayedCabinet => ({
  scope,
  profile,
  plans: new Map(),
  branches: new Map(),
  revisions: new Map(),
  runs: new Map(),
  batches: new Map(),
  batchAllocations: new Map(),
  evidence: new Map(),
  evidenceProjections: new Map(),
  analyses: new Map(),
  dispositions: new Map(),
  decisions: new Map(),
  acceptedLoads: new Map(),
  templates: new Map(),
  artifacts: new Map(),
  audits: new Map(),
  acknowledgements: new Map(),
  definitions: new Map(),
  localIds: createLocalIds(),
  server: {
    sources: new Map(),
    observations: new Map(),
    interpretations: new Map(),
    mappings: new Map(),
    batches: new Map(),
    allocations: new Map(),
    targetPacks: new Map(),
    targetAssignments: new Map(),
    printInstances: new Map(),
    targetScans: new Map(),
    dispositions: [],
    analyses: [],
    decisions: [],
  },
  ignored: new Set(),
  warnings: [],
});

/** What every record of the workspace says of where it belongs. */
export const placeOf = ({ scope, profile }: ReplayedCabinet) =>
  ({
    schemaVersion: 1,
    accountId: scope.ownerUserId,
    rifleProjectileProfileId: profile.id,
  }) as const;

const finder =
  <Name extends 'plans' | 'revisions' | 'definitions' | 'runs'>(name: Name, label: string, noun: string) =>
  (cabinet: ReplayedCabinet, value: unknown) => {
    const id = uuid(value, `${label} ID`);
    const found = cabinet[name].get(id);
    if (found) return found as ReplayedCabinet[Name] extends Map<string, infer Found> ? Found : never;
    throw new Error(`Canonical history referenced unknown ${noun} ${id}.`);
  };

export const findPlan = finder('plans', 'Canonical plan', 'plan');
export const findRevision = finder('revisions', 'Canonical revision', 'revision');
export const findDefinition = finder('definitions', 'Canonical test-definition', 'test definition');
export const findRun = finder('runs', 'Canonical run', 'run');
