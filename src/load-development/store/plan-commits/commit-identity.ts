import { isRecord, membersOf } from '../../../shared/stored-values';
import { canonicalDevelopmentJson, immutableDevelopmentSnapshot } from '../../model/values/fingerprint';

const COMMITTED_TABLES = ['ld_revisions', 'ld_plans', 'ld_branches'] as const;
const MOST_RECORDS = 3;

/** A record that a plan commit writes, with its exact text. */
export interface CommittedRecord {
  table: (typeof COMMITTED_TABLES)[number];
  id: string;
  payloadJson: string;
}

/** All that a plan commit does, so that after an interruption the tables can tell whether it was done. */
export interface LoadDevelopmentCommitIdentity {
  accountId: string;
  /** The id of the new revision. */
  operationId: string;
  /** The revision first. */
  records: readonly CommittedRecord[];
  /** The command that tells the server of the revision. */
  outbox?: {
    entityType: 'revision';
    entityId: string;
    operation: 'create_plan_revision';
    payloadJson: string;
  };
  /** The editor's draft that the revision was made of. */
  deletedDraft?: { planId: string; baseRevisionId: string; sequence: number };
}

/** Nothing of the commit is stored; it may be tried again. */
export class LoadDevelopmentCommitNotAppliedError extends Error {
  override readonly name = 'LoadDevelopmentCommitNotAppliedError';

  constructor(
    readonly commitIdentity: LoadDevelopmentCommitIdentity,
    cause?: unknown,
  ) {
    super(`Load Development operation ${commitIdentity.operationId} was not stored.`, { cause });
  }
}

/** Nobody can tell yet whether the commit is stored. Done again under another id, it could be stored twice. */
export class LoadDevelopmentCommitOutcomeUnknownError extends Error {
  override readonly name = 'LoadDevelopmentCommitOutcomeUnknownError';

  constructor(
    readonly commitIdentity: LoadDevelopmentCommitIdentity,
    message = `Load Development operation ${commitIdentity.operationId} has an unknown local commit outcome. Do not retry with a new ID.`,
    cause?: unknown,
  ) {
    super(message, { cause });
  }
}

export function samePlanCommit(
  first: LoadDevelopmentCommitIdentity,
  second: LoadDevelopmentCommitIdentity,
): boolean {
  return (
    first.accountId === second.accountId &&
    first.operationId === second.operationId &&
    canonicalDevelopmentJson(first) === canonicalDevelopmentJson(second)
  );
}

/** The identity of a commit to come. The revision stands first among the records; its id is the operation's. */
export function planCommitIdentity(
  accountId: string,
  operationId: string,
  records: readonly { table: CommittedRecord['table']; id: string; value: object }[],
  {
    expectRevisionOutbox,
    deletedDraft,
  }: { expectRevisionOutbox?: boolean } & Pick<LoadDevelopmentCommitIdentity, 'deletedDraft'> = {},
): LoadDevelopmentCommitIdentity {
  const operation = operationId.trim();
  if (!operation) {
    throw new Error('An immutable Load Development operation ID is required before commit.');
  }
  const entries = records.map(({ table, id, value }) => ({
    table,
    id: id.trim(),
    payloadJson: canonicalDevelopmentJson(value),
  }));
  const [revision] = entries;
  if (!revision || entries.some(({ id }) => !id)) {
    throw new Error('An immutable Load Development commit requires exact record IDs.');
  }
  const identity = {
    accountId,
    operationId: operation,
    records: entries,
    ...(expectRevisionOutbox && { outbox: revisionOutbox(revision) }),
    ...(deletedDraft && { deletedDraft }),
  };
  // One that couldn't be read back would leave its commit in doubt for ever.
  return parseLoadDevelopmentCommitIdentity(identity, accountId);
}

/** Reads an identity as it was stored. What doesn't name one commit of this account exactly is refused. */
export function parseLoadDevelopmentCommitIdentity(
  value: unknown,
  accountId: string,
): LoadDevelopmentCommitIdentity {
  if (!isRecord(value)) throw new Error('Stored local commit identity is invalid.');
  const { operationId, records: entries } = value;
  if (value.accountId !== accountId || !isName(operationId)) {
    throw new Error('Stored local commit identity crossed its account or operation boundary.');
  }
  if (!Array.isArray(entries) || entries.length < 1 || entries.length > MOST_RECORDS) {
    throw new Error('Stored local commit identity has an invalid record set.');
  }
  const records = entries.map((entry) => committedRecord(entry, accountId));
  const revision = records[0]!;
  const places = new Set(records.map(({ table, id }) => `${table} ${id}`));
  if (revision.table !== 'ld_revisions' || revision.id !== operationId || places.size !== records.length) {
    throw new Error('Stored local commit identity has an invalid immutable revision anchor.');
  }
  return immutableDevelopmentSnapshot({
    accountId,
    operationId,
    records,
    ...('outbox' in value && { outbox: revisionCommand(value.outbox, revision) }),
    ...('deletedDraft' in value && { deletedDraft: deletedDraft(value.deletedDraft, records) }),
  });
}

const isName = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

function committedRecord(entry: unknown, accountId: string): CommittedRecord {
  const table = isRecord(entry) && COMMITTED_TABLES.find((name) => name === entry.table);
  if (!isRecord(entry) || !table || !isName(entry.id) || !isName(entry.payloadJson)) {
    throw new Error('Stored local commit record is invalid.');
  }
  const { id, payloadJson } = entry;
  const payload: unknown = JSON.parse(payloadJson);
  if (!isRecord(payload) || payload.accountId !== accountId || payload.id !== id) {
    throw new Error('Stored local commit payload crossed its account or record identity boundary.');
  }
  return { table, id, payloadJson };
}

/** The command that a new revision leaves. */
const revisionOutbox = ({ id, payloadJson }: CommittedRecord) =>
  ({ entityType: 'revision', entityId: id, operation: 'create_plan_revision', payloadJson }) as const;

function revisionCommand(stored: unknown, revision: CommittedRecord) {
  if (!isRecord(stored)) throw new Error('Stored local commit outbox identity is invalid.');
  const expected = revisionOutbox(revision);
  const members = Object.keys(expected) as (keyof typeof expected)[];
  if (members.some((member) => stored[member] !== expected[member])) {
    throw new Error('Stored local commit outbox identity does not match its revision.');
  }
  return expected;
}

function deletedDraft(stored: unknown, records: readonly CommittedRecord[]) {
  const { planId, baseRevisionId, sequence } = membersOf(stored);
  if (!isName(planId) || !isName(baseRevisionId) || !Number.isSafeInteger(sequence) || Number(sequence) < 1) {
    throw new Error('Stored local commit draft identity is invalid.');
  }
  if (!records.some(({ table, id }) => table === 'ld_plans' && id === planId)) {
    throw new Error('Stored local commit draft does not match its plan record.');
  }
  return { planId, baseRevisionId, sequence: Number(sequence) };
}
