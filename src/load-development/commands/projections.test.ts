/*
 * Checks how a queued change becomes a snapshot command for the server. Each test builds a valid
 * queue record through adapted, overrides what it is about, and looks at the command or the error.
 * The tables cover the naming of types, operations and plans, and the refusals; the test between
 * them pins down one whole command.
 */
import { expect, test } from 'vitest';
import { sha256Text } from '../../shared/sha256';
import type { Stored } from '../../shared/stored-values';
import { createLoadDevelopmentOutboxRecord, type LoadDevelopmentOutboxRecord } from '../store/queue/outbox';
import { adaptLoadDevelopmentOutboxRecord } from './projections';
import { receipt, serverId } from './testing/history';

const { scope } = receipt;
const [entityId, planId, deviceId] = [serverId('entity'), serverId('plan'), serverId('phone')];
const T = '2026-05-01T06:00:00.000Z';

/** What is queued of a run, but for what a test says otherwise. */
function adapted(snapshot: Stored, members: Partial<LoadDevelopmentOutboxRecord> = {}, device = deviceId) {
  // Built by the queue's own function, so that a test only has to name what differs. Members are
  // laid over the finished record, which lets a row put in an id or a payload text that is broken.
  const queued = createLoadDevelopmentOutboxRecord({
    accountId: scope.ownerUserId,
    entityType: 'run',
    entityId,
    operation: 'create_test_run',
    payloadJson: JSON.stringify(snapshot),
    now: T,
  });
  const record = { ...queued, ...members };
  // Padded and in capitals on purpose: the command must still carry the rifle's id in the server's
  // spelling.
  const resolveScope = () => ({ ...scope, rifleId: ` ${scope.rifleId.toUpperCase()}` });
  return { record, command: adaptLoadDevelopmentOutboxRecord(record, { deviceId: device, resolveScope }) };
}

// Only the operations listed as updates give "updated" or "archived"; any other gives "created",
// even update_development_batch. A plan without a planId names itself, while a blank planId on
// another record counts as none and gives null.
test.each([
  ['plan', 'create_plan', {}, 'development_plan', 'created', entityId],
  ['plan', 'transition_plan', { status: 'active' }, 'development_plan', 'updated', entityId],
  ['plan', 'transition_plan', { status: 'abandoned' }, 'development_plan', 'archived', entityId],
  ['profile', 'reconcile_rifle_projectile_profile', {}, 'rifle_projectile_profile', 'updated', null],
  ['run', 'repeat_test_run', { planId }, 'test_run', 'created', planId],
  ['run', 'continue_test_run', { planId }, 'test_run', 'updated', planId],
  ['run', 'abandon_test_run', { planId, status: 'abandoned' }, 'test_run', 'updated', planId],
  ['development_batch', 'update_development_batch', { planId }, 'development_batch', 'created', planId],
  ['evidence_projection', 'record_evidence_projection', { planId }, 'raw_observation', 'created', planId],
  ['template', 'extract_workflow_template', { planId: ' ' }, 'workflow_template_version', 'created', null],
])('%s, %s, %j', (entityType, operation, snapshot, serverType, change, plan) => {
  const { command } = adapted(snapshot, { entityType, operation });
  const told = { entityType: serverType, entityId, operation: change, planId: plan, snapshot };
  expect(command.payload).toMatchObject(told);
});

// Compared whole, so a member added to the command fails here too. The times and the entity
// version all derive from the record's creation time, and both command ids are the record's own;
// none comes from the clock or from chance.
test('the same change is the same command to the letter, in the server’s own spelling', () => {
  const { record, command } = adapted({ schemaVersion: 3 }, { entityId: ` ${entityId.toUpperCase()} ` });
  expect(command).toEqual({
    commandId: record.id,
    idempotencyKey: record.id,
    actorUserId: scope.ownerUserId,
    deviceId,
    occurredAt: T,
    baseVersion: null,
    scope,
    type: 'project_entity_snapshot',
    payload: {
      entityType: 'test_run',
      entityId,
      planId: null,
      operation: 'created',
      schemaVersion: 3,
      entityVersion: Date.parse(T),
      snapshot: { schemaVersion: 3 },
      snapshotHash: sha256Text('{"schemaVersion":3}'),
      projectedAt: T,
    },
  });
  // Anything but a whole number above 0 falls back to 1, also the string "3". The undefined one
  // vanishes in JSON.stringify, so it stands for a snapshot without the member.
  for (const schemaVersion of [undefined, 0, 1.5, '3']) {
    expect(adapted({ schemaVersion }).command.payload.schemaVersion).toBe(1);
  }
});

// Each row breaks one thing, since the adapter stops at the first failure. The account id is
// compared as it stands, not respelled like the ids of the scope, so capitals alone make it
// another owner.
test.each<[string, Partial<LoadDevelopmentOutboxRecord>, string?]>([
  ['Outbox account and canonical server owner do not match.', { accountId: scope.ownerUserId.toUpperCase() }],
  ['must be RFC 4122 version-4 UUIDs.', { id: 'outbox-1' }],
  ['Projected entity ID must be a server UUID', { entityId: 'run-1' }],
  ['Projected plan ID must be a server UUID', { payloadJson: '{"planId":"plan-1"}' }],
  ['contains invalid JSON.', { payloadJson: '{' }],
  ['must contain an object payload.', { payloadJson: '[]' }],
  ['accepted_load must use its dedicated server endpoint', { entityType: 'accepted_load' }],
  ['Registered device ID must be a server UUID', {}, 'phone-1'],
])('refuses: %s', (message, members, device) => {
  // A row without a device passes undefined, which brings in the default one.
  expect(() => adapted({}, members, device)).toThrow(message);
});
