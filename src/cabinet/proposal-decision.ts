/*
 * Carries out the user's decision on a proposal. `withDecision` is the pure part: it returns a new
 * document in which the proposal has its status and, after an approval, a new batch or DOPE record
 * stands first in its list or a load has new values. Each value comes from a chain of sources, of
 * which the first usable one wins. `reviewProposal` applies this to the latest document, makes
 * sure that the decision took hold, and then alerts the user and tells the server, in that order.
 */
import type { LocalData, StoredRecord } from '../document/local-data';
import { makeId } from '../shared/ids';
import type { ServerRequest } from '../shared/server-request';
import { isRecord, numberOrNull, textOf } from '../shared/stored-values';
import { nowIso } from '../shared/times';
import type { ProposalKind, ProposalRecord } from './proposal-types';

type Payload = ProposalRecord['payload'];

/** The first value that says anything, as text; 0 does, and blanks don't. */
function firstGiven(...values: unknown[]): string {
  // The text is returned as it was given, with any blanks around it; trimming serves only the
  // test. With nothing given, the result is ''.
  return values.map(textOf).find((text) => text.trim()) ?? '';
}

/**
 * Compares with null, not for truth, so a 0 ends the search: a payload's 0 °C wins over the
 * environment's 30. Without any number the result is 0.
 */
function firstNumber(...values: unknown[]): number {
  for (const value of values) {
    const number = numberOrNull(value);
    if (number !== null) return number;
  }
  return 0;
}

/** A value as the shooter spoke it; nothing for a proposal that wasn't spoken. */
function heard({ voiceDraft }: Payload, name: string): unknown {
  // Without a draft this is `false`, which is no record either, so the caller gets undefined and
  // moves on to its next source.
  const field = isRecord(voiceDraft) && voiceDraft[name];
  return isRecord(field) ? field.value : undefined;
}

/**
 * These stay null when they aren't given, so that an unmeasured length differs from a 0. Rounds
 * and charge become 0 instead.
 */
const BATCH_MEASUREMENTS = [
  'coalMm',
  'cbtoMm',
  'shoulderBumpMm',
  'neckTensionMm',
  'caseLengthMm',
  'annealCycle',
] as const;

function reloadBatch(
  { payload, summary, imageUri }: ProposalRecord,
  { activeLoadId }: LocalData,
): StoredRecord {
  // One time for the whole record: both timestamps are equal, and the fallback date is cut from
  // the same text.
  const now = nowIso();
  return {
    id: makeId('reload'),
    loadId: firstGiven(payload.loadId, activeLoadId),
    loadedAt: firstGiven(payload.loadedAt, payload.date, now.slice(0, 10)),
    lot: firstGiven(payload.lot, payload.batch, 'Photo import'),
    rounds: firstNumber(payload.rounds, payload.quantity),
    powderChargeGrains: firstNumber(payload.powderChargeGrains, payload.charge),
    ...Object.fromEntries(BATCH_MEASUREMENTS.map((member) => [member, numberOrNull(payload[member])])),
    notes: firstGiven(payload.notes, summary),
    photoUri: imageUri,
    createdAt: now,
    updatedAt: now,
  };
}

/** The conditions of a DOPE record, with the names under which they are heard. */
const CONDITIONS = [
  ['temperatureC', 'temperatureC'],
  ['pressureHpa', 'pressureHpa'],
  ['humidityPct', 'humidityPercent'],
  ['windSpeedKmh', 'windSpeedKmh'],
  ['windFromClock', 'windFromClock'],
] as const;

function dopeRecord({ payload, summary }: ProposalRecord, document: LocalData): StoredRecord {
  const { activeRifleId, activeLoadId, environment } = document;
  const now = nowIso();
  // What was spoken goes before the payload, and that before the current environment. With 8 km/h
  // heard, 11 in the payload and 20 in the environment, the record gets 8.
  const conditions = CONDITIONS.map(([member, heardName]) => [
    member,
    firstNumber(heard(payload, heardName), payload[member], environment[member]),
  ]);
  // Distance and weather can fall back on the environment, but elevation, wind and impact have no
  // such source and end at 0.
  return {
    id: makeId('dope'),
    rifleId: firstGiven(payload.rifleId, activeRifleId),
    loadId: firstGiven(payload.loadId, activeLoadId),
    observedAt: firstGiven(payload.observedAt, payload.date, now.slice(0, 10)),
    distanceM: firstNumber(
      heard(payload, 'targetDistanceM'),
      payload.distanceM,
      payload.distance,
      environment.targetDistanceM,
    ),
    elevationMoa: firstNumber(payload.elevationMoa, payload.elevation),
    windMoa: firstNumber(payload.windMoa, payload.wind),
    ...Object.fromEntries(conditions),
    impactVerticalCm: firstNumber(payload.impactVerticalCm),
    impactHorizontalCm: firstNumber(payload.impactHorizontalCm),
    confirmed: Boolean(payload.confirmed),
    notes: firstGiven(payload.notes, summary),
    createdAt: now,
    updatedAt: now,
  };
}

const PROFILE_VALUES = ['muzzleVelocityFps', 'bcG7', 'powderChargeGrains'] as const;

/** The loads with the proposed values in the load that the proposal names, else in the active one. */
function changedLoads({ payload }: ProposalRecord, { loads, activeLoadId }: LocalData): LocalData['loads'] {
  const loadId = firstGiven(payload.loadId, activeLoadId);
  // Other loads keep their identity. If no load has the id, the list is new but holds the same
  // objects.
  return loads.map((load) => {
    if (load.id !== loadId) return load;
    // The copy keeps the stored load unchanged while values are assigned. A proposed 'high' yields
    // null, so `bcG7` stays at, say, 0.25.
    const changed = { ...load, updatedAt: nowIso() };
    // No load has a 0 for any of them.
    for (const member of PROFILE_VALUES) changed[member] = numberOrNull(payload[member]) || load[member];
    return changed;
  });
}

/**
 * Each entry returns just the members of the document that it replaces, for `withDecision` to
 * spread. The `Record` type makes the compiler ask for an entry when a kind is added.
 */
const APPROVALS: Readonly<
  Record<ProposalKind, (proposal: ProposalRecord, document: LocalData) => Partial<LocalData>>
> = {
  reload: (proposal, document) => ({
    reloadBatches: [reloadBatch(proposal, document), ...document.reloadBatches],
  }),
  dope: (proposal, document) => ({
    dopeRecords: [dopeRecord(proposal, document), ...document.dopeRecords],
  }),
  profile: (proposal, document) => ({ loads: changedLoads(proposal, document) }),
  note: () => ({}),
};

/** The document after the user's decision. One that was decided already, maybe on another device, stays decided. */
export function withDecision(document: LocalData, proposal: ProposalRecord, approve: boolean): LocalData {
  // Compares ids, because the document may hold a newer object for the same proposal than the one
  // passed in.
  const isThis = ({ id }: ProposalRecord) => id === proposal.id;
  // Returning the same object lets a caller see by identity that nothing changed. This also covers
  // a proposal that is gone.
  if (!document.proposals.some((other) => isThis(other) && other.status === 'pending')) return document;
  const status = approve ? 'approved' : 'rejected';
  // Spreading `false` adds nothing, so a rejection changes the status alone.
  return {
    ...document,
    ...(approve && APPROVALS[proposal.kind](proposal, document)),
    proposals: document.proposals.map((other) => (isThis(other) ? { ...other, status } : other)),
  };
}

/** A spoken command names distance and weather; every other value is left to the user. */
const LEFT_TO_ENTER: Readonly<Partial<Record<ProposalKind, [title: string, message: string]>>> = {
  reload: [
    'Batch saved without its values',
    'It holds only your words. Open it in My Workspace and enter its rounds, charge and measurements.',
  ],
  dope: [
    'DOPE saved without its correction',
    'Elevation, wind and impact stand at 0. Open the record in My Workspace and enter them before you rely on it.',
  ],
  profile: ['Load not changed', 'The new value could not be taken from your words. Enter it in the load.'],
};

export interface ProposalPorts {
  /**
   * `latest` is read straight after `update`, so `update` must have applied the change by the time
   * it returns.
   */
  documents: { latest(): LocalData; update(change: (current: LocalData) => LocalData): void };
  alert(title: string, message: string): void;
  isOnline(): boolean;
  request: ServerRequest;
}

/** Decides on this phone at once. The server also learns of it with the document, so its answer doesn't matter. */
export async function reviewProposal(
  { documents, alert, isOnline, request }: ProposalPorts,
  proposal: ProposalRecord,
  approve: boolean,
): Promise<void> {
  // The change starts from the current document, not from the one that was on screen, so edits
  // made since are kept.
  documents.update((current) => withDecision(current, proposal, approve));
  const decided = documents.latest().proposals.find(({ id }) => id === proposal.id);
  // Stops if the proposal is gone or was decided the other way before: neither the alert nor the
  // request would fit then.
  if (decided?.status !== (approve ? 'approved' : 'rejected')) return;
  const toEnter = LEFT_TO_ENTER[proposal.kind];
  // Stands before the check for a connection, so that a user who is offline also learns what is
  // left to enter.
  if (approve && toEnter && isRecord(proposal.payload.voiceDraft)) alert(...toEnter);
  if (!isOnline()) return;
  // Encoding keeps an id with a slash or question mark within its own part of the path.
  const path = `/beta/proposals/${encodeURIComponent(proposal.id)}/${approve ? 'approve' : 'reject'}`;
  // A failed request is dropped, and the promise still resolves; the decision already stands in
  // the document.
  await request(path, { method: 'POST' }).catch(() => {});
}
