import { isRecord, type Stored } from '../../shared/stored-values';
import { isServerUuid } from '../../shared/uuid';
import { COLLECTIONS, RECORD_KINDS } from '../kinds/kinds';
import { developmentFingerprint } from '../model/values/fingerprint';
import { isDevelopmentUuid } from '../model/values/ids';
import type { LoadDevelopmentOutboxRecord } from '../store/queue/outbox';
import type { CommandScope, SyncCommand } from './envelope';
import { requireServerUuid } from './server-ids';
import { firstTime } from './times';

/** The type of the commands that hold a phone's whole record, exactly as it is stored there. */
export const PROJECTION = 'project_entity_snapshot';

/** The payload of such a command. */
export interface EntityProjection {
  entityType: string;
  entityId: string;
  /** The plan that the record belongs to, if any; a plan names itself. */
  planId: string | null;
  operation: 'created' | 'updated' | 'archived' | 'superseded' | 'deleted';
  schemaVersion: number;
  entityVersion: number;
  snapshot: Stored;
  snapshotHash: string;
  projectedAt: string;
}

/** The server's word for the records of a queued command. Accepted loads have none: they have a command of their own. */
const SERVER_TYPES: ReadonlyMap<string, string> = new Map(
  COLLECTIONS.flatMap((name) => {
    const { command, pulledAs } = RECORD_KINDS[name];
    return pulledAs ? [[command.entityType, pulledAs] as const] : [];
  }),
);

export const SERVER_ENTITY_TYPES: ReadonlySet<string> = new Set(SERVER_TYPES.values());

const UPDATES: ReadonlySet<string> = new Set([
  'transition_plan',
  'reconcile_rifle_projectile_profile',
  'continue_test_run',
  'abandon_test_run',
]);

function operationOf({ operation }: LoadDevelopmentOutboxRecord, { status }: Stored) {
  if (!UPDATES.has(operation)) return 'created';
  return operation === 'transition_plan' && status === 'abandoned' ? 'archived' : 'updated';
}

export function objectPayload({ id, payloadJson }: Pick<LoadDevelopmentOutboxRecord, 'id' | 'payloadJson'>) {
  let payload: unknown;
  try {
    payload = JSON.parse(payloadJson);
  } catch {
    throw new Error(`Outbox record ${id} contains invalid JSON.`);
  }
  if (isRecord(payload)) return payload;
  throw new Error(`Outbox record ${id} must contain an object payload.`);
}

/** In this order: the first that no server could have given is named. */
const SCOPE_LABELS: Readonly<Record<keyof CommandScope, string>> = {
  ownerUserId: 'Owner user ID',
  rifleId: 'Rifle ID',
  projectileDefinitionId: 'Projectile definition ID',
  rifleProjectileProfileId: 'Rifle/projectile profile ID',
  workspaceId: 'Load-development workspace ID',
};

const sentScope = (scope: CommandScope): CommandScope =>
  Object.fromEntries(
    Object.entries(SCOPE_LABELS).map(([name, label]) => [
      name,
      requireServerUuid(scope[name as keyof CommandScope], label),
    ]),
  ) as unknown as CommandScope;

function planIdOf({ entityType }: LoadDevelopmentOutboxRecord, entityId: string, { planId }: Stored) {
  const named = typeof planId === 'string' && planId.trim() ? planId : null;
  const id = named ?? (entityType === 'plan' ? entityId : null);
  if (id === null || isServerUuid(id.trim().toLowerCase())) return id;
  throw new Error('Projected plan ID must be a server UUID before load-development sync.');
}

export interface OutboxAdapter {
  deviceId: string;
  /** Where the record belongs; fails when nobody knows. */
  resolveScope(record: LoadDevelopmentOutboxRecord, snapshot: Stored): CommandScope;
}

/** A queued change as the server takes it. Nothing in it is new each time: sent again, it is the same to the letter. */
export function adaptLoadDevelopmentOutboxRecord(
  record: LoadDevelopmentOutboxRecord,
  adapter: OutboxAdapter,
): SyncCommand {
  const { id, createdAt } = record;
  if (!isDevelopmentUuid(id)) {
    throw new Error('Load-development outbox command IDs must be RFC 4122 version-4 UUIDs.');
  }
  const entityId = requireServerUuid(record.entityId, 'Projected entity ID');
  const snapshot = objectPayload(record);
  const scope = sentScope(adapter.resolveScope(record, snapshot));
  if (record.accountId !== scope.ownerUserId) {
    throw new Error('Outbox account and canonical server owner do not match.');
  }
  const planId = planIdOf(record, entityId, snapshot);
  const deviceId = requireServerUuid(adapter.deviceId, 'Registered device ID');
  const entityType = SERVER_TYPES.get(record.entityType);
  if (!entityType) {
    throw new Error(`${record.entityType} must use its dedicated server endpoint, not snapshot projection.`);
  }
  const occurredAt = firstTime(createdAt);
  const { schemaVersion } = snapshot;
  const isVersion = Number.isInteger(schemaVersion) && (schemaVersion as number) > 0;
  const payload: EntityProjection = {
    entityType,
    entityId,
    planId,
    operation: operationOf(record, snapshot),
    schemaVersion: isVersion ? (schemaVersion as number) : 1,
    entityVersion: Math.max(1, Date.parse(occurredAt)),
    snapshot,
    snapshotHash: developmentFingerprint(snapshot),
    projectedAt: occurredAt,
  };
  return {
    commandId: id,
    idempotencyKey: id,
    actorUserId: scope.ownerUserId,
    deviceId,
    occurredAt,
    baseVersion: null,
    scope,
    type: PROJECTION,
    payload: { ...payload },
  };
}
