import { type Stored, textOf } from '../../../shared/stored-values';
import { optionalText, record, text, uuid } from '../field-checks';
import { findPlan, type ReplayedCabinet } from '../replayed-cabinet';
import type { ReadCommand, ServerCommand } from '../server-command';
import { firstTime } from '../times';

// The server keeps a measurement in layers: where it came from, what was recorded, how that reads, and what it belongs to.

/** One of them, as it is sent. */
export interface EvidenceItem {
  planId: string;
  occurredAt: string;
  item: { id: string };
}

/** Keeps an item until the whole history is read. */
type Keep = (item: Stored, cabinet: ReplayedCabinet, occurredAt: string) => void;

export const evidenceCommand = (
  type: string,
  member: string,
  label: string,
  keep: Keep,
): ServerCommand<EvidenceItem> => ({
  type,
  key: ({ item }) => item.id,
  occurredAt: ({ occurredAt }) => occurredAt,
  payload: ({ planId, item }) => ({ planId, [member]: item }),
  // What the server has once heard of a measurement is history, also where a later release says it in another way.
  mayDiffer: 'all',
  replay(payload, cabinet, occurredAt) {
    findPlan(cabinet, payload.planId);
    keep(record(payload[member], label), cabinet, occurredAt);
  },
});

/** The item with a time that can be read: earlier releases sent times as they were typed. */
function kept(item: Stored, label: string, time: 'observedAt' | 'createdAt', occurredAt: string) {
  const id = uuid(item.id, `${label} ID`);
  return { ...item, id, [time]: firstTime(textOf(item[time]), occurredAt) };
}

export const registerEvidenceSource = evidenceCommand(
  'register_evidence_source',
  'source',
  'Canonical evidence source',
  (source, { scope, server }, occurredAt) => {
    const id = uuid(source.id, 'Canonical evidence source ID');
    const { ownerUserId } = scope;
    if (uuid(source.ownerUserId, 'Canonical evidence owner') !== ownerUserId) {
      throw new Error('Canonical evidence source crossed the authenticated owner.');
    }
    server.sources.set(id, {
      id,
      ownerUserId,
      kind: text(source.kind, 'Canonical evidence source kind'),
      fileName: optionalText(source.fileName, 'Canonical evidence file name') || null,
      capturedAt: firstTime(textOf(source.capturedAt), occurredAt),
      fingerprint: textOf(source.fingerprint) || null,
    });
  },
);

export const recordRawObservation = evidenceCommand(
  'record_raw_observation',
  'observation',
  'Canonical raw observation',
  (sent, { server }, occurredAt) => {
    const observation = kept(sent, 'Canonical raw observation', 'observedAt', occurredAt);
    uuid(sent.sourceId, 'Canonical observation source ID');
    text(sent.kind, 'Canonical observation kind');
    server.observations.set(observation.id, observation);
  },
);

export const createInterpretationVersion = evidenceCommand(
  'create_interpretation_version',
  'interpretation',
  'Canonical interpretation',
  (sent, { server }, occurredAt) => {
    const interpretation = kept(sent, 'Canonical interpretation', 'createdAt', occurredAt);
    uuid(sent.rawObservationId, 'Canonical interpreted raw observation ID');
    record(sent.value, 'Canonical interpreted value');
    server.interpretations.set(interpretation.id, interpretation);
  },
);

export const createMappingRevision = evidenceCommand(
  'create_mapping_revision',
  'mapping',
  'Canonical evidence mapping',
  (sent, { scope, server }, occurredAt) => {
    const mapping = kept(sent, 'Canonical mapping', 'createdAt', occurredAt);
    const { ownerUserId, rifleProjectileProfileId: profileId } = sent;
    const isOwn =
      uuid(ownerUserId, 'Canonical mapping owner') === scope.ownerUserId &&
      (profileId === null || uuid(profileId, 'Canonical mapping profile') === scope.rifleProjectileProfileId);
    if (!isOwn) {
      throw new Error('Canonical evidence mapping crossed the authenticated rifle/projectile scope.');
    }
    server.mappings.set(mapping.id, mapping);
  },
);

/** A group, or what a chronograph's display says of one: others send all layers of it at once. */
const summaryCommand = (type: string): ReadCommand => ({
  type,
  replay(payload, cabinet, occurredAt) {
    findPlan(cabinet, payload.planId);
    const layer = (member: string, noun: string, time: 'observedAt' | 'createdAt') => {
      const label = `Canonical bundled ${noun}`;
      return kept(record(payload[member], label), label, time, occurredAt);
    };
    const observation = layer('rawObservation', 'raw observation', 'observedAt');
    const interpretation = layer('interpretation', 'interpretation', 'createdAt');
    const mapping = layer('mapping', 'mapping', 'createdAt');
    const { observations, interpretations, mappings } = cabinet.server;
    observations.set(observation.id, observation);
    interpretations.set(interpretation.id, interpretation);
    mappings.set(mapping.id, mapping);
  },
});

export const EVIDENCE_COMMANDS = [
  registerEvidenceSource,
  recordRawObservation,
  createInterpretationVersion,
  createMappingRevision,
  summaryCommand('record_group_summary'),
  summaryCommand('record_velocity_summary'),
];
