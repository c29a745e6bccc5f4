import { kindOf } from '../../kinds/kinds';
import { columnValue, keyOf } from '../../kinds/record-members';
import type { Collection, RecordIn } from '../../model/records/snapshot';
import { type Instant, isoTime } from '../../model/values/creation';
import { createDevelopmentId, type RandomSource } from '../../model/values/ids';
import { isPulled, type StoreHandle, type WriteOptions } from '../tables/handle';

export type OutboxState = 'pending' | 'in_flight' | 'delivered' | 'failed' | 'superseded';

/** One thing that the server is still to hear. Its row's place in the table is its place in the queue. */
export interface LoadDevelopmentOutboxRecord {
  /** The server knows the command by it. */
  id: string;
  accountId: string;
  entityType: string;
  entityId: string;
  operation: string;
  /** The record as it was saved. */
  payloadJson: string;
  state: OutboxState;
  attemptCount: number;
  nextAttemptAt: string | null;
  lastError: string | null;
  /** The record's own time. */
  createdAt: string;
  updatedAt: string;
}

/** Where each member of a command is stored. */
export const OUTBOX_COLUMNS = {
  id: 'id',
  account_id: 'accountId',
  entity_type: 'entityType',
  entity_id: 'entityId',
  operation: 'operation',
  payload_json: 'payloadJson',
  state: 'state',
  attempt_count: 'attemptCount',
  next_attempt_at: 'nextAttemptAt',
  last_error: 'lastError',
  created_at: 'createdAt',
  updated_at: 'updatedAt',
} as const satisfies Record<string, keyof LoadDevelopmentOutboxRecord>;

export type OutboxCommand = Pick<
  LoadDevelopmentOutboxRecord,
  'accountId' | 'entityType' | 'entityId' | 'operation' | 'payloadJson'
>;

export function createLoadDevelopmentOutboxRecord(
  command: OutboxCommand & { now?: Instant; randomSource?: RandomSource },
): LoadDevelopmentOutboxRecord {
  const { accountId, entityType, entityId, operation, payloadJson } = command;
  const createdAt = isoTime(command.now || null);
  return {
    id: createDevelopmentId('outbox', command.randomSource),
    accountId,
    entityType,
    entityId,
    operation,
    payloadJson,
    state: 'pending',
    attemptCount: 0,
    nextAttemptAt: null,
    lastError: null,
    createdAt,
    updatedAt: createdAt,
  };
}

/** Puts a command at the end of the queue, and gives its id. */
export async function insertOutbox(
  transaction: StoreHandle,
  command: Omit<OutboxCommand, 'accountId'>,
  time?: Instant,
): Promise<string> {
  const record = createLoadDevelopmentOutboxRecord({
    ...command,
    accountId: transaction.accountId,
    now: time,
  });
  const columns = Object.keys(OUTBOX_COLUMNS);
  await transaction.run(
    `INSERT INTO ld_outbox (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
    Object.values(OUTBOX_COLUMNS).map((member) => record[member]),
  );
  return record.id;
}

/** Queues what the server is to hear of a saved record, and gives the command's id. */
export async function queueCommand<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
  payloadJson: string,
  { isNew, savedAt, ...options }: WriteOptions & { isNew: boolean; savedAt?: string },
): Promise<string | null> {
  const { command, columns } = kindOf(name);
  const word = isNew ? command.create : command.change;
  if (!word || isPulled(options)) return null;
  const time = columnValue(name, record, 'updated_at' in columns ? 'updated_at' : 'created_at');
  return insertOutbox(
    transaction,
    {
      entityType: command.entityType,
      entityId: keyOf(name, record),
      operation: typeof word === 'string' ? word : word(record),
      payloadJson,
    },
    // What was imported for a run has no time of its own.
    savedAt ?? String(time ?? ''),
  );
}
