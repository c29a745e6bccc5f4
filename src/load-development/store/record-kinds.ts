import type { DevelopmentRun, ExecutionKind } from '../model/run-types';
import type { LoadDevelopmentSnapshot } from './record-types';

// How load development is stored: a row for each record, in one table a kind, in the app's one database file.
//
// The table below says of every kind all that saving, reading, restoring and pulling have to know, and the record tables
// themselves are made from it (`schema.ts`). A new kind is a list in `LoadDevelopmentSnapshot` and an entry here.
//
// - A row holds the whole record as its canonical JSON, `payload_json`. The other columns repeat what is looked up.
// - Parents stand before their children: records written in this order find theirs.
// - `record-rows.ts` writes the rows. A new or changed row always stands last in its table, and none is ever deleted: so
//   a snapshot finds what is new (`snapshots.ts`). An UPDATE of one's own would go unseen.
// - All that belongs together is one transaction (`write` of the repository), with the commands that tell the server
//   (`outbox.ts`). A function called `…In` works in a transaction that has begun.
// - What a kind demands beyond this table stands in its save: `saves.ts` names them all. A save that returns false found
//   nothing new to store.
// - A plan's revision is committed so that its outcome is known even if the phone dies meanwhile (`plan-commits.ts`).
// - `sync/` sends the commands and takes over what the server sends: other phones' records, and this one's own older
//   versions. `restore/` fills a phone with a whole account, or with a workspace from an archive.
//
// `atomicity.test.ts` fails every statement of what it is given: add whatever writes in a way of its own.

export type Collection = keyof LoadDevelopmentSnapshot;
export type RecordIn<Name extends Collection> = LoadDevelopmentSnapshot[Name][number];

/** A member of a record, or of a record inside it: "rifle.id". */
type MemberPath<Item> = {
  [Member in keyof Item & string]: Item[Member] extends string | number | boolean | readonly unknown[] | null
    ? Member
    : Member | `${Member}.${keyof NonNullable<Item[Member]> & string}`;
}[keyof Item & string];

type CommandWord<Item> = string | ((record: Item) => string);

export interface RecordKind<Item> {
  table: `ld_${string}`;
  /** What a refusal calls the record. */
  label: string;
  /** Says that the record is another account's, where the label doesn't make that sentence. */
  foreign?: string;
  /** Which member each column repeats, the key first. Null: the time of the save. */
  columns: Readonly<Record<string, MemberPath<Item> | null>>;
  nullable?: readonly string[];
  unique?: readonly (readonly string[])[];
  /** What a later save may change besides the payload. A kind without it is stored once and never changes. */
  changes?: readonly string[];
  /** The records that must be stored before this one. */
  parents?: Readonly<Record<string, Collection>>;
  /** The parent whose scope the record must share, and what is said when it doesn't. */
  scope?: readonly [column: string, refusal: string];
  /** What else the record refers to. No save looks for it, but a whole account that is restored must hold it. */
  mentions?: Readonly<{ [Path in MemberPath<Item>]?: Collection }>;
  /** Snapshots begin with the record that was changed last. */
  newestFirst?: true;
  /** What the server is asked for the record's first save, and for a change of it. */
  command: { entityType: string; create: CommandWord<Item>; change?: CommandWord<Item> };
  /** The server's own word for the kind, by which it sends such records. */
  pulledAs?: string;
}

const WORKSPACE = { account_id: 'accountId', profile_id: 'rifleProjectileProfileId' } as const;
const REVISION = { ...WORKSPACE, plan_id: 'planId', revision_id: 'revisionId' } as const;
const RUN = { ...REVISION, run_id: 'runId' } as const;
const CREATED = { created_at: 'createdAt' } as const;
const CHANGED = { ...CREATED, updated_at: 'updatedAt' } as const;

const FIRST_RUN_COMMANDS: Record<ExecutionKind, string> = {
  initial: 'create_test_run',
  exact_repeat: 'repeat_test_run',
  additional_sample: 'add_sample_run',
};

export const RECORD_KINDS: { readonly [Name in Collection]: RecordKind<RecordIn<Name>> } = {
  profiles: {
    table: 'ld_profiles',
    label: 'Rifle/projectile profile',
    columns: {
      id: 'id',
      account_id: 'accountId',
      rifle_id: 'rifle.id',
      projectile_key: 'projectile.key',
      scope_fingerprint: 'scopeFingerprint',
      ...CHANGED,
    },
    unique: [['account_id', 'rifle_id', 'projectile_key']],
    changes: ['updated_at'],
    newestFirst: true,
    command: { entityType: 'profile', create: 'create_rifle_projectile_profile' },
    pulledAs: 'rifle_projectile_profile',
  },
  plans: {
    table: 'ld_plans',
    label: 'Plan',
    columns: {
      id: 'id',
      ...WORKSPACE,
      active_revision_id: 'activeRevisionId',
      status: 'status',
      ...CHANGED,
    },
    changes: ['active_revision_id', 'status', 'updated_at'],
    parents: { profile_id: 'profiles' },
    command: { entityType: 'plan', create: 'create_plan', change: 'transition_plan' },
    pulledAs: 'development_plan',
  },
  branches: {
    table: 'ld_branches',
    label: 'Plan branch',
    columns: { id: 'id', ...WORKSPACE, plan_id: 'planId', ...CREATED },
    parents: { profile_id: 'profiles', plan_id: 'plans' },
    command: { entityType: 'branch', create: 'branch_plan' },
    pulledAs: 'plan_branch',
  },
  revisions: {
    table: 'ld_revisions',
    label: 'Plan revision',
    columns: {
      id: 'id',
      ...WORKSPACE,
      plan_id: 'planId',
      branch_id: 'branchId',
      // Not unique: two phones can make the same next revision of a plan.
      revision_number: 'revisionNumber',
      content_fingerprint: 'contentFingerprint',
      ...CREATED,
    },
    parents: { profile_id: 'profiles', plan_id: 'plans', branch_id: 'branches' },
    command: { entityType: 'revision', create: 'create_plan_revision' },
    pulledAs: 'plan_revision',
  },
  safetyAcknowledgements: {
    table: 'ld_safety_acknowledgements',
    label: 'Safety acknowledgement',
    columns: {
      id: 'id',
      ...WORKSPACE,
      notice_version: 'noticeVersion',
      notice_fingerprint: 'noticeFingerprint',
      created_at: 'acceptedAt',
    },
    parents: { profile_id: 'profiles' },
    command: { entityType: 'safety_acknowledgement', create: 'acknowledge_safety_notice' },
    pulledAs: 'safety_acknowledgement',
  },
  runs: {
    table: 'ld_runs',
    label: 'Development run',
    columns: { id: 'id', ...REVISION, step_id: 'stepId', status: 'status', ...CHANGED },
    changes: ['status', 'updated_at'],
    parents: { profile_id: 'profiles', plan_id: 'plans', revision_id: 'revisions' },
    scope: ['revision_id', 'Run revision scope is invalid.'],
    command: {
      entityType: 'run',
      create: ({ executionKind }: DevelopmentRun) => FIRST_RUN_COMMANDS[executionKind] ?? 'create_test_run',
      change: ({ status }: DevelopmentRun) =>
        status === 'stopped' ? 'abandon_test_run' : 'continue_test_run',
    },
    pulledAs: 'test_run',
  },
  developmentBatches: {
    table: 'ld_development_batches',
    label: 'Development batch',
    columns: { id: 'id', ...RUN, test_point_id: 'testPointId', status: 'status', ...CHANGED },
    changes: ['status', 'updated_at'],
    parents: { run_id: 'runs' },
    scope: ['run_id', 'Development batch run scope is invalid.'],
    mentions: { revisionId: 'revisions' },
    command: {
      entityType: 'development_batch',
      create: 'create_development_batch',
      change: 'update_development_batch',
    },
    pulledAs: 'development_batch',
  },
  batchAllocations: {
    table: 'ld_batch_allocations',
    label: 'Development batch allocation',
    columns: { id: 'id', ...RUN, batch_id: 'batchId', test_point_id: 'testPointId', ...CREATED },
    parents: { run_id: 'runs', batch_id: 'developmentBatches' },
    scope: ['batch_id', 'Development batch allocation scope is invalid.'],
    command: { entityType: 'batch_allocation', create: 'allocate_batch_to_run' },
    pulledAs: 'run_batch_allocation',
  },
  dispositions: {
    table: 'ld_dispositions',
    label: 'Development disposition',
    columns: { id: 'id', ...RUN, target_type: 'targetType', target_id: 'targetId', ...CREATED },
    parents: { run_id: 'runs' },
    scope: ['run_id', 'Disposition run scope is invalid.'],
    command: { entityType: 'disposition', create: 'change_observation_disposition' },
    pulledAs: 'observation_disposition_event',
  },
  analyses: {
    table: 'ld_analyses',
    label: 'Development analysis',
    columns: {
      id: 'id',
      ...REVISION,
      step_id: 'stepId',
      input_fingerprint: 'inputFingerprint',
      analysis_fingerprint: 'analysisFingerprint',
      ...CREATED,
    },
    parents: { revision_id: 'revisions' },
    scope: ['revision_id', 'Development analysis revision scope is invalid.'],
    command: { entityType: 'analysis', create: 'create_analysis_run' },
    pulledAs: 'analysis_run',
  },
  decisions: {
    table: 'ld_decisions',
    label: 'Development decision',
    columns: {
      id: 'id',
      ...REVISION,
      analysis_id: 'analysisRunId',
      candidate_id: 'candidateId',
      decision: 'decision',
      ...CREATED,
    },
    nullable: ['candidate_id'],
    parents: { analysis_id: 'analyses' },
    scope: ['analysis_id', 'Decision analysis scope is invalid.'],
    command: { entityType: 'decision', create: 'record_decision' },
    pulledAs: 'decision_record',
  },
  acceptedLoads: {
    table: 'ld_accepted_loads',
    label: 'Accepted load',
    columns: {
      load_version_id: 'loadVersionId',
      load_id: 'loadId',
      ...WORKSPACE,
      rifle_id: 'rifleId',
      decision_id: 'provenance.decisionId',
      content_fingerprint: 'contentFingerprint',
      ...CREATED,
    },
    unique: [['load_id'], ['account_id', 'decision_id'], ['account_id', 'rifle_id', 'content_fingerprint']],
    parents: { profile_id: 'profiles', decision_id: 'decisions' },
    mentions: {
      'provenance.planId': 'plans',
      'provenance.revisionId': 'revisions',
      'provenance.analysisRunId': 'analyses',
    },
    command: { entityType: 'accepted_load', create: 'accept_load_from_decision' },
  },
  templates: {
    table: 'ld_templates',
    label: 'Workflow template',
    foreign: 'Personal templates cannot cross account boundaries.',
    columns: {
      id: 'id',
      account_id: 'accountId',
      visibility: 'visibility',
      revision: 'revision',
      ...CHANGED,
    },
    changes: ['visibility', 'revision', 'updated_at'],
    newestFirst: true,
    command: {
      entityType: 'template',
      create: 'extract_workflow_template',
      change: 'extract_workflow_template',
    },
    pulledAs: 'workflow_template_version',
  },
  evidence: {
    table: 'ld_evidence',
    label: 'Development evidence',
    columns: {
      id: 'id',
      ...RUN,
      kind: 'kind',
      source_fingerprint: 'sourceFingerprint',
      review_status: 'reviewStatus',
      ...CREATED,
    },
    nullable: ['source_fingerprint'],
    parents: { run_id: 'runs' },
    scope: ['run_id', 'Development evidence run scope is invalid.'],
    command: { entityType: 'evidence', create: 'record_raw_observation' },
    pulledAs: 'raw_observation',
  },
  evidenceProjections: {
    table: 'ld_evidence_projections',
    label: 'Evidence projection',
    foreign: 'Evidence projection cannot cross account boundaries.',
    columns: { run_id: 'runId', ...REVISION, fingerprint: 'fingerprint', updated_at: null },
    changes: ['fingerprint', 'updated_at'],
    parents: { run_id: 'runs' },
    scope: ['run_id', 'Evidence projection run scope is invalid.'],
    command: {
      entityType: 'evidence_projection',
      create: 'record_evidence_projection',
      change: 'record_evidence_projection',
    },
    pulledAs: 'raw_observation',
  },
  artifacts: {
    table: 'ld_artifacts',
    label: 'Development artifact',
    columns: { id: 'id', ...RUN, kind: 'kind', ...CREATED },
    nullable: ['run_id'],
    parents: { revision_id: 'revisions' },
    mentions: { runId: 'runs' },
    command: { entityType: 'artifact', create: 'record_generated_artifact' },
    pulledAs: 'generated_artifact',
  },
  audits: {
    table: 'ld_ai_audits',
    label: 'AI audit',
    columns: {
      id: 'id',
      ...REVISION,
      analysis_id: 'analysisRunId',
      analysis_fingerprint: 'analysisFingerprint',
      status: 'status',
      ...CREATED,
    },
    parents: { analysis_id: 'analyses' },
    command: { entityType: 'ai_audit', create: 'retain_ai_audit_report' },
    pulledAs: 'ai_audit_run',
  },
};

export const COLLECTIONS = Object.keys(RECORD_KINDS) as readonly Collection[];
