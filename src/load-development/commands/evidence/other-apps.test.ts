/*
 * Replays a history made of what is told of a planned bundle plus one more command, then looks at
 * the evidence layers that result or at the sentence with which the replay fails. The constants
 * are the smallest payloads that the cases need, and each case varies them by spreading. The cases
 * cover bundled summaries, readings of time, and refusals.
 */
import { expect, test } from 'vitest';
import type { Stored } from '../../../shared/stored-values';
import { receipt, replayed, serverId, toldOf } from '../testing/history';
import { bundle, planned } from '../testing/shot-runs';

// What the server heard of measurements from a browser, and from earlier releases.

const T = '2026-08-17T10:00:00.000Z';
const { ownerUserId } = receipt.scope;

/**
 * The added command comes last, so the plan that it names is already in the history. Members of
 * the payload win over the plan's id, being spread after it.
 */
const serverAfter = (type: string, payload: Stored) =>
  replayed([...toldOf(planned), { type, payload: { planId: bundle.plan.id, ...payload }, occurredAt: T }])
    .server;

/**
 * One id serves all three layers, since each is looked up in a map of its own.
 */
const id = serverId('item');
const observation = { id, sourceId: serverId('source'), kind: 'velocity' };
const interpretation = { id, rawObservationId: serverId('observation'), value: {} };
const mapping = { id, ownerUserId, rifleProjectileProfileId: null };

test.each(['record_group_summary', 'record_velocity_summary'])('%s brings all layers at once', (type) => {
  const summary = { rawObservation: observation, interpretation, mapping };
  const { observations, interpretations, mappings } = serverAfter(type, summary);
  // None of the layers brings a time, so the command's own time fills in: as observedAt here, as
  // createdAt for the other two.
  expect(observations.get(id)).toEqual({ ...observation, observedAt: T });
  expect(interpretations.get(id)).toEqual({ ...interpretation, createdAt: T });
  expect(mappings.get(id)).toEqual({ ...mapping, createdAt: T });
});

// An offset is worked in: 09:30 at +02:00 becomes 07:30 UTC, while 09:30 without one is read as
// UTC. Unreadable or missing times fall back to T.
test.each([
  ['2026-08-17 09:30', '2026-08-17T09:30:00.000Z'],
  ['2026-08-17T09:30+02:00', '2026-08-17T07:30:00.000Z'],
  ['Saturday', T],
  [undefined, T],
])('the time %j is kept as it reads', (observedAt, time) => {
  const sent = { observation: { ...observation, observedAt } };
  expect(serverAfter('record_raw_observation', sent).observations.get(id)?.observedAt).toBe(time);
});

const other = serverId('other');

// The empty dimensions come with the right actor, so that the owner check can't be what fails.
test.each<[string, Stored, string]>([
  [
    'register_evidence_source',
    { source: { id, ownerUserId: other, kind: 'manual' } },
    'Canonical evidence source crossed the authenticated owner.',
  ],
  [
    'create_mapping_revision',
    { mapping: { ...mapping, rifleProjectileProfileId: other } },
    'Canonical evidence mapping crossed the authenticated rifle/projectile scope.',
  ],
  [
    'change_observation_disposition',
    { event: { id, actorUserId: other } },
    'Canonical disposition crossed the authenticated owner.',
  ],
  [
    'change_observation_disposition',
    { event: { id, actorUserId: ownerUserId, subject: {}, dimensions: [] } },
    'Canonical disposition has no evidence dimensions.',
  ],
  ['record_group_summary', {}, 'Canonical bundled raw observation must be an object.'],
])('refuses %s with %j', (type, payload, message) => {
  // The replay runs inside the function, where toThrow can catch it.
  expect(() => serverAfter(type, payload)).toThrow(message);
});
