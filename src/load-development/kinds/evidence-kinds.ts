/*
 * Describes four kinds of development records as plain data: their table, columns, references,
 * retained file, command and the name they are pulled under. Nothing here reads or writes a
 * record; the few functions only check, repair or compare one that is handed in. Evidence and its
 * projections are pulled under the same name, so the shape of the value decides between them.
 * Projections are the one kind here with versions and a change command; the others have a command
 * for creating only.
 */
import { isRecord } from '../../shared/stored-values';
import {
  assertDevelopmentEvidenceProjectionAppendOnly,
  joinedProjection,
} from '../model/evidence/projection';
import { assertProjectionOf } from '../model/evidence/projection-check';
import type {
  DevelopmentArtifact,
  DevelopmentDisposition,
  EvidenceEnvelope,
  EvidenceProjection,
} from '../model/records/evidence-types';
import { CREATED, IN_REVISION, inAccount, orNone, parent, REVISION, type RecordKind, RUN } from './kind';

/**
 * Its target is a pair of type and id without an entry in `refersTo`; what is declared there is
 * the run, next to the references of `IN_REVISION`.
 */
export const dispositions: RecordKind<DevelopmentDisposition> = {
  table: 'ld_dispositions',
  label: 'Development disposition',
  columns: { id: 'id', ...RUN, target_type: 'targetType', target_id: 'targetId', ...CREATED },
  indexes: { ld_dispositions_run_idx: 'run_id, created_at' },
  refersTo: { ...IN_REVISION, runId: parent('runs') },
  scope: ['runId', 'Disposition run scope is invalid.'],
  versions: null,
  proof: null,
  file: null,
  command: { entityType: 'disposition', create: 'change_observation_disposition', change: null },
  pulledAs: 'observation_disposition_event',
};

/**
 * The file's hash is the same member as the nullable `source_fingerprint`, so evidence can be
 * without one. Type and places of the file are paths into `payload`, which therefore has to be a
 * record.
 */
export const evidence: RecordKind<EvidenceEnvelope> = {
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
  indexes: { ld_evidence_run_idx: 'run_id, created_at' },
  refersTo: { ...IN_REVISION, runId: parent('runs') },
  scope: ['runId', 'Development evidence run scope is invalid.'],
  versions: null,
  proof: null,
  file: {
    recordType: 'evidence',
    hash: 'sourceFingerprint',
    mimeType: 'payload.mimeType',
    fileName: null,
    places: ['payload.durableOriginalUri', 'payload.sourceUri'],
    anyPlace: '__PORTABLE_RETAINED_SOURCE__',
    isElsewhere: null,
  },
  command: { entityType: 'evidence', create: 'record_raw_observation', change: null },
  pulledAs: 'raw_observation',
  // The exact opposite of the projections' test, so a pulled `raw_observation` belongs to one of
  // the two kinds and never to both. An empty `events` list still makes a projection.
  isPulled: (value) => !isProjection(value),
  needs: { payload: isRecord },
  repair: (stored) => withRecords(stored, 'payload'),
};

/** Earlier releases took over records without them, and every page reads them. */
function withRecords<Item extends object>(stored: Item, ...members: (keyof Item)[]): Item {
  // Missing is whatever fails `isRecord`, so a member that holds a plain string is replaced too.
  // With nothing missing, the same object goes back, not a copy.
  const missing = members.filter((member) => !isRecord(stored[member]));
  if (missing.length === 0) return stored;
  // The empty records are spread last to win over the stored values: `{ metadata: null, manifest:
  // { a: 1 } }` gets `metadata: {}` and keeps its manifest. `stored` itself stays as it was.
  return { ...stored, ...Object.fromEntries(missing.map((member) => [member, {}])) };
}

/** The server has one word for evidence and for a run's imported observations. */
const isProjection = (value: object) => 'events' in value && Array.isArray(value.events);

/**
 * For `portable`, events e2, e1 and e1, e2 both become e1, e2, and the fingerprint is dropped, so
 * neither order nor numbering makes two copies differ.
 */
export const evidenceProjections: RecordKind<EvidenceProjection> = {
  table: 'ld_evidence_projections',
  label: 'Evidence projection',
  foreign: 'Evidence projection cannot cross account boundaries.',
  columns: { run_id: 'runId', ...REVISION, fingerprint: 'fingerprint', updated_at: null },
  indexes: { ld_evidence_projection_scope_idx: 'profile_id, updated_at' },
  refersTo: { ...IN_REVISION, runId: parent('runs') },
  scope: ['runId', 'Evidence projection run scope is invalid.'],
  versions: {
    columns: ['fingerprint', 'updated_at'],
    fixed: [],
    moved: 'Evidence projection cannot cross account boundaries.',
    assertFollows: assertDevelopmentEvidenceProjectionAppendOnly,
    // Each phone hears of the observations in its own order, and may have numbered a round in its own way.
    portable: ({ events, fingerprint, ...said }) => ({ ...said, events: events.map(({ id }) => id).sort() }),
    meeting: { join: joinedProjection },
  },
  seal: 'fingerprint',
  // Only its run can vouch for it: see `assertProjectionOf`.
  proof: null,
  file: null,
  command: {
    entityType: 'evidence_projection',
    create: 'record_evidence_projection',
    change: 'record_evidence_projection',
  },
  pulledAs: 'raw_observation',
  isPulled: isProjection,
  fits(projection, find) {
    const refusals = { fingerprint: 'changed', scope: 'of another run', events: 'not of its events' };
    // The result is not used: a projection is refused only by an exception from here, never by a
    // returned false.
    assertProjectionOf(find('runs', projection.runId), projection, refusals);
    return true;
  },
  isWorkedOut: true,
};

/**
 * An artifact may have no run, hence the nullable `run_id`, `orNone` and no run scope; its
 * revision is the parent instead.
 */
export const artifacts: RecordKind<DevelopmentArtifact> = {
  table: 'ld_artifacts',
  label: 'Development artifact',
  columns: { id: 'id', ...RUN, kind: 'kind', ...CREATED },
  nullable: ['run_id'],
  indexes: { ld_artifacts_plan_idx: 'plan_id, created_at' },
  refersTo: { ...IN_REVISION, revisionId: parent('revisions'), runId: orNone(inAccount('runs')) },
  scope: null,
  versions: null,
  proof: null,
  file: {
    recordType: 'artifact',
    hash: 'sha256',
    mimeType: 'metadata.canonicalMimeType',
    fileName: 'fileName',
    places: ['uri'],
    anyPlace: '__PORTABLE_RETAINED_ARTIFACT__',
    isElsewhere: 'metadata.canonicalMetadataOnly',
  },
  command: { entityType: 'artifact', create: 'record_generated_artifact', change: null },
  pulledAs: 'generated_artifact',
  needs: { metadata: isRecord, manifest: isRecord },
  repair: (stored) => withRecords(stored, 'metadata', 'manifest'),
  isWorkedOut: true,
};
