/*
 * Settles what may be believed of the server's answers around an atomic commit, and how large its
 * body may get. Commands are grouped by the aggregate that they change; the preflight gives a
 * version for each aggregate, and a request carries such versions as `expectedVersions`. Both
 * replies have to meet a list of rules before they are cast to their types, so `selectCommands`
 * can look up the status of a command that it asked for without a check of its own.
 */
import { type Rules, requireRules } from '../../../shared/rules';
import { membersOf, type Stored, textOf } from '../../../shared/stored-values';
import type { SyncCommand } from '../../commands/envelope';
import { isDevelopmentUuid } from '../../model/values/ids';

/** What the server counts the changes of: a plan, or a workspace for what belongs to none. */
export interface SyncAggregate {
  aggregateType: string;
  aggregateId: string;
}

export interface AggregateHead extends SyncAggregate {
  version: number;
}

/**
 * `command` may be missing from a committed status: the rules below don't ask for it, and
 * `historyDifference` then refuses the command.
 */
export interface CommandStatus {
  commandId: string;
  status: 'committed' | 'unknown';
  /** As the server keeps it. */
  command?: SyncCommand;
}

export interface SyncPreflight {
  workspaceId: string;
  heads: AggregateHead[];
  commandStatuses: CommandStatus[];
}

export interface AtomicSyncRequest {
  transactionId: string;
  deviceId: string;
  expectedVersions: AggregateHead[];
  commands: SyncCommand[];
}

export interface CommandReceipt extends SyncAggregate {
  commandId: string;
  eventId: string;
  committedVersion: number;
  cursor: number;
}

export interface AtomicSyncReceipt {
  atomic: true;
  transactionId: string;
  deviceId: string;
  workspaceId: string;
  receipts: CommandReceipt[];
  heads: AggregateHead[];
}

/**
 * The type is a part of the key, so a plan and a profile with the same id stay apart.
 */
export const aggregateKey = ({ aggregateType, aggregateId }: SyncAggregate): string =>
  `${aggregateType}:${aggregateId}`;

export function syncCommandAggregate({ type, payload, scope }: SyncCommand): SyncAggregate {
  const members = membersOf(payload);
  // A new plan is named by the payload's own id, other commands by `planId` or, where that is
  // empty, by the `planId` of their source. `create_plan` with id `p1` gives `plan:p1`; a payload
  // that names no plan counts for the profile of its scope.
  const plan =
    type === 'create_plan' ? members.id : textOf(members.planId) || membersOf(members.source).planId;
  const planId = textOf(plan);
  return planId
    ? { aggregateType: 'plan', aggregateId: planId }
    : { aggregateType: 'profile', aggregateId: scope.rifleProjectileProfileId };
}

const isWhole = (value: unknown, least: number): boolean =>
  Number.isSafeInteger(value) && (value as number) >= least;

/** Whether the server answered for each of these things once, and for nothing else. */
function answersEach(
  expected: ReadonlySet<string>,
  answers: unknown,
  key: (answer: Stored) => string,
): boolean {
  // Asked for a and b, [a, a] has the right length but only one key, [a, b, b] fails by its length
  // and [a, c] by its key. When nothing was asked, only an empty list passes.
  if (!Array.isArray(answers) || answers.length !== expected.size) return false;
  const keys = new Set(answers.map((answer) => key(membersOf(answer))));
  return keys.size === expected.size && [...keys].every((one) => expected.has(one));
}

/**
 * A head without these members gives `undefined:undefined`, which matches no aggregate that was
 * asked for.
 */
const keyOfHead = (head: Stored) => aggregateKey(head as unknown as SyncAggregate);
const idOf = ({ commandId }: Stored) => textOf(commandId);

export interface PreflightQuestion {
  workspaceId: string;
  aggregates: readonly SyncAggregate[];
  commandIds: readonly string[];
}

const PREFLIGHT: Rules<{ reply: Stored; asked: PreflightQuestion }> = [
  [
    'Sync preflight returned no verified workspace heads.',
    ({ reply, asked }) =>
      reply.workspaceId === asked.workspaceId &&
      Array.isArray(reply.heads) &&
      Array.isArray(reply.commandStatuses),
  ],
  [
    'Sync preflight omitted or changed an aggregate head.',
    ({ reply, asked }) =>
      answersEach(new Set(asked.aggregates.map(aggregateKey)), reply.heads, keyOfHead) &&
      (reply.heads as AggregateHead[]).every(({ version }) => isWhole(version, 0)),
  ],
  [
    'Sync preflight omitted a command identity.',
    ({ reply, asked }) =>
      answersEach(new Set(asked.commandIds), reply.commandStatuses, idOf) &&
      (reply.commandStatuses as CommandStatus[]).every(({ status }) =>
        ['committed', 'unknown'].includes(status),
      ),
  ],
];

export function checkedPreflight(reply: unknown, asked: PreflightQuestion): SyncPreflight {
  requireRules(PREFLIGHT, { reply: membersOf(reply), asked });
  return reply as SyncPreflight;
}

const RECEIPT: Rules<{ reply: Stored; request: AtomicSyncRequest }> = [
  [
    'Server did not confirm this exact atomic sync transaction; the local request is retained.',
    ({ reply, request }) =>
      reply.atomic === true &&
      reply.transactionId === request.transactionId &&
      reply.deviceId === request.deviceId &&
      reply.workspaceId === request.commands[0]?.scope.workspaceId &&
      Array.isArray(reply.receipts) &&
      Array.isArray(reply.heads),
  ],
  [
    'Atomic sync receipt is incomplete or belongs to different records; nothing is acknowledged locally.',
    ({ reply, request }) => {
      // `answersEach` has to come first: it makes sure that each receipt names a command that was
      // sent, so the lookup after it finds one.
      const sent = new Map(request.commands.map((command) => [command.commandId, command]));
      return (
        answersEach(new Set(sent.keys()), reply.receipts, idOf) &&
        (reply.receipts as CommandReceipt[]).every(
          (receipt) =>
            aggregateKey(receipt) === aggregateKey(syncCommandAggregate(sent.get(receipt.commandId)!)) &&
            isDevelopmentUuid(receipt.eventId) &&
            isWhole(receipt.committedVersion, 1) &&
            isWhole(receipt.cursor, 1),
        )
      );
    },
  ],
  [
    'Atomic sync receipt omitted its final version heads.',
    ({ reply, request }) => {
      // The version that was sent is the least that the final head may have: with 4 sent, 4 and 6
      // pass and 3 fails.
      const expected = new Map(request.expectedVersions.map((head) => [aggregateKey(head), head.version]));
      return (
        answersEach(new Set(expected.keys()), reply.heads, keyOfHead) &&
        (reply.heads as AggregateHead[]).every((head) =>
          isWhole(head.version, expected.get(aggregateKey(head))!),
        )
      );
    },
  ],
];

/** The receipt itself, if it speaks of exactly what was sent. */
export function validateAtomicSyncReceipt(reply: unknown, request: AtomicSyncRequest): AtomicSyncReceipt {
  requireRules(RECEIPT, { reply: membersOf(reply), request });
  return reply as AtomicSyncReceipt;
}

/**
 * A text of up to 250,000 units fits without a count, as three times that is just the limit; a
 * longer one is counted.
 */
export const MOST_COMMIT_BYTES = 750_000;

/** The bytes of a text as it is sent, without making them. */
export function byteLength(text: string): number {
  // Starts with one byte for each unit and adds what UTF-8 needs beyond that: `é` comes to 1 + 1 =
  // 2, `€` to 1 + 1 + 1 = 3, and an emoji of two units to 2 + 1 + 1 = 4.
  let bytes = text.length;
  for (let i = 0; i < text.length; i += 1) {
    const unit = text.charCodeAt(i);
    if (unit > 0x7f) bytes += 1;
    // Both halves of a pair count: four bytes in all.
    if (unit > 0x7ff && (unit < 0xd800 || unit > 0xdfff)) bytes += 1;
  }
  return bytes;
}

/** No unit of a text takes more than three bytes, so most texts needn't be counted. */
export const atomicSyncBodyFits = (text: string): boolean =>
  3 * text.length <= MOST_COMMIT_BYTES || byteLength(text) <= MOST_COMMIT_BYTES;
