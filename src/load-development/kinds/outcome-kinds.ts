/*
 * Describes the records that follow from a revision as plain data, which the general code for
 * saving, restoring and comparing reads through RECORD_KINDS. Their rows build on one another: an
 * analysis needs its revision stored first, a decision or an audit needs its analysis, and an
 * accepted load needs its decision. All four have null versions, so none goes through the general
 * merging of two versions. The accepted load alone carries a seal and a proof.
 */
import { assertAcceptedLoadIntegrity } from '../model/accepted-load/accepted-load';
import type {
  AcceptedLoad,
  DevelopmentAiAudit,
  DevelopmentAnalysis,
  DevelopmentDecision,
} from '../model/records/outcome-types';
import {
  CREATED,
  IN_REVISION,
  IN_WORKSPACE,
  inAccount,
  inArchive,
  parent,
  REVISION,
  type RecordKind,
  WORKSPACE,
} from './kind';

/**
 * The id must stay the first column, because keyColumn takes the first one as the key. The
 * revision is a parent and must be stored before the row; the plan is asked for only by an
 * archive.
 */
export const analyses: RecordKind<DevelopmentAnalysis> = {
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
  indexes: { ld_analyses_revision_idx: 'revision_id, created_at' },
  refersTo: { planId: inArchive('plans'), revisionId: parent('revisions') },
  scope: ['revisionId', 'Development analysis revision scope is invalid.'],
  versions: null,
  proof: null,
  file: null,
  command: { entityType: 'analysis', create: 'create_analysis_run', change: null },
  pulledAs: 'analysis_run',
  needs: {
    pointAnalyses: Array.isArray,
    candidates: Array.isArray,
    warnings: Array.isArray,
    selectedRunIds: Array.isArray,
  },
  // A reference names one id by one member, so a list of ids has to be checked here. One run that
  // isn't found fails the analysis; an empty list passes.
  fits: ({ selectedRunIds }, find) => selectedRunIds.every((id) => find('runs', id)),
  isWorkedOut: true,
};

/**
 * An undecided candidate is allowed: fillsRow accepts null for candidate_id alone, while a null
 * decision or analysisRunId keeps the record from filling its row.
 */
export const decisions: RecordKind<DevelopmentDecision> = {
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
  indexes: { ld_decisions_analysis_idx: 'analysis_id, created_at' },
  refersTo: { ...IN_REVISION, analysisRunId: parent('analyses') },
  scope: ['analysisRunId', 'Decision analysis scope is invalid.'],
  versions: null,
  proof: null,
  file: null,
  command: { entityType: 'decision', create: 'record_decision', change: null },
  pulledAs: 'decision_record',
};

/**
 * The key is the load version, yet load_id is unique as well, so a load has one row. Within an
 * account a decision gives at most one load, and one rifle can't have two loads with the same
 * content fingerprint. The dotted paths are followed by valueAt into provenance.
 */
export const acceptedLoads: RecordKind<AcceptedLoad> = {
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
  indexes: { ld_accepted_loads_scope_idx: 'profile_id, created_at' },
  refersTo: {
    ...IN_WORKSPACE,
    'provenance.decisionId': parent('decisions'),
    'provenance.planId': inAccount('plans'),
    'provenance.revisionId': inAccount('revisions'),
    'provenance.analysisRunId': inAccount('analyses'),
  },
  scope: null,
  // What its owner says beside the recipe can still give way to another phone's words: its save sees to that.
  versions: null,
  seal: 'contentFingerprint',
  proof: assertAcceptedLoadIntegrity,
  file: null,
  command: { entityType: 'accepted_load', create: 'accept_load_from_decision', change: null },
  // The server keeps it, but never sends it.
  pulledAs: null,
};

/** A phone that was set up meanwhile may know only that the server was asked, or that it had nothing to say. */
export const hasReport = ({ completedAt, error }: DevelopmentAiAudit): boolean =>
  completedAt !== null && error === null;

/**
 * The three lists must be there even when the audit has no report: an empty list passes, null
 * doesn't.
 */
export const audits: RecordKind<DevelopmentAiAudit> = {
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
  indexes: { ld_audits_analysis_idx: 'analysis_id, created_at' },
  refersTo: { ...IN_REVISION, analysisRunId: parent('analyses') },
  scope: null,
  // A report can still take the place of an audit that has none: its save sees to that.
  versions: null,
  proof: null,
  file: null,
  command: { entityType: 'ai_audit', create: 'retain_ai_audit_report', change: null },
  pulledAs: 'ai_audit_run',
  needs: { claims: Array.isArray, suggestions: Array.isArray, limitations: Array.isArray },
  isWorkedOut: true,
};
