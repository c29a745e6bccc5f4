/*
 * Takes a phone's commit, a list of commands for one workspace, and logs all of it or nothing.
 * `settle` runs in a transaction: it first looks for a reply already stored under the key, and
 * otherwise lets `commit` check the request, compare versions, log the commands and build the
 * receipt. That reply is stored along with the commands, so a phone that lost the answer can ask
 * again and get the same text.
 */
import type { CommandScope, SyncCommand } from '../../src/load-development/commands/envelope';
import { stableDevelopmentUuid } from '../../src/load-development/model/values/ids';
import {
  type AggregateHead,
  type AtomicSyncReceipt,
  aggregateKey,
  type CommandReceipt,
  syncCommandAggregate,
} from '../../src/load-development/sync/pass/protocol';
import { inTransaction } from '../../src/platform/in-transaction';
import { isSameContent } from '../../src/shared/same-content';
import { listOf, membersOf, type Stored, textOf } from '../../src/shared/stored-values';
import { Refusal } from '../requests';
import type { Store } from '../store';
import { openCabinets } from './cabinets';
import { type CommandLog, type LoggedCommand, openCommandLogs } from './command-log';
import { checkedCommand } from './command-rules';
import { openDevices } from './devices';
import { given } from './given';

/** The replies to commits, by the key that each came with. */
const TABLE = `CREATE TABLE IF NOT EXISTS development_commits (
  account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  transaction_id TEXT NOT NULL,
  reply TEXT NOT NULL,
  PRIMARY KEY (account_id, transaction_id)
)`;

/**
 * Bounds the commands of a commit and also the versions that it names.
 */
export const MOST_COMMANDS = 500;

const INVALID = { code: 'commit_invalid' };
const conflict = (code: string, sentence: string) => new Refusal(409, sentence, { code });

/** What tells the phone that nothing of its commit was kept, so that it may make another one. */
export const rolledBack = (transactionId: string | undefined) => ({
  details: { atomicOutcome: 'rolled_back', transactionId },
});

/**
 * The phone is left out of the comparison in `keep`, because a backup may be brought back by a
 * phone with another id.
 */
const withoutDevice = ({ deviceId, ...command }: SyncCommand) => command;

/** Logs the command. One that came before isn't logged again, also when another phone brings it from a backup. */
function keep(command: SyncCommand, log: CommandLog): LoggedCommand {
  // For a command that is already logged, the first entry is returned, so its receipt carries the
  // place and version from then.
  const first = log.find(command.commandId);
  if (!first) return log.append(command);
  if (isSameContent(withoutDevice(JSON.parse(first.command)), withoutDevice(command))) return first;
  throw conflict(
    'command_conflict',
    'The server keeps something else under the id of a change. Nothing is ever written over.',
  );
}

/**
 * The event's id is worked out of the owner and the command, so a command that is sent again under
 * a new key gets the same one.
 */
const receiptOf = (command: SyncCommand, { place, version }: LoggedCommand): CommandReceipt => ({
  commandId: command.commandId,
  ...syncCommandAggregate(command),
  eventId: stableDevelopmentUuid(`committed|${command.actorUserId}|${command.commandId}`),
  committedVersion: version,
  cursor: place,
});

/** A phone must have seen all that it adds to. */
function assertCurrent(
  expected: readonly AggregateHead[],
  commands: readonly SyncCommand[],
  log: CommandLog,
) {
  // A commit may name more than it changes, but not less. Whatever it names has to be current,
  // even if no command touches it.
  const named = new Set(expected.map(aggregateKey));
  if (!commands.every((command) => named.has(aggregateKey(syncCommandAggregate(command))))) {
    throw new Refusal(400, 'A commit must name the version of everything that it changes.', INVALID);
  }
  // Something without any command has version 0, so that is what a phone must expect of a new
  // plan. This runs before anything is logged; afterwards the commit's own commands would have
  // raised the versions.
  if (expected.every((head) => log.versionOf(head) === head.version)) return;
  throw conflict(
    'version_conflict',
    'Another phone was faster. What it sent has to be read first; nothing is lost.',
  );
}

export function openCommits(store: Store) {
  const { database } = store;
  database.exec(TABLE);
  const devicesOf = openDevices(store);
  const cabinetsOf = openCabinets(store);
  const logOf = openCommandLogs(store);

  /** Where a commit goes. The phone and the workspace must have been introduced: this server may be a new one. */
  function scopeOf(accountId: string, deviceId: string, command: unknown): CommandScope {
    if (!devicesOf(accountId).has(deviceId)) {
      throw conflict('device_unknown', 'The server doesn’t know this phone yet. Synchronise again.');
    }
    // Only the first command is asked for its workspace. The stored scope found by it is then
    // required of every command, so a commit can't span two workspaces.
    const { workspaceId } = membersOf(membersOf(command).scope);
    const scope = cabinetsOf(accountId).scopeOf(textOf(workspaceId));
    if (scope) return scope;
    throw conflict('workspace_unknown', 'The server doesn’t know this workspace yet. Synchronise again.');
  }

  function commit(accountId: string, transactionId: string, request: Stored): AtomicSyncReceipt {
    const sent = listOf(request.commands);
    const expected = listOf(request.expectedVersions).map(membersOf) as unknown as AggregateHead[];
    const isOfSize = sent.length >= 1 && Math.max(sent.length, expected.length) <= MOST_COMMANDS;
    if (request.transactionId !== transactionId || !isOfSize) {
      throw new Refusal(400, `A commit needs its key and 1 to ${MOST_COMMANDS} commands.`, INVALID);
    }
    const deviceId = textOf(request.deviceId);
    const scope = scopeOf(accountId, deviceId, sent[0]);
    // All commands are checked before the first is logged.
    const commands = sent.map((command) => given(() => checkedCommand(command, scope), INVALID));

    const log = logOf(accountId);
    assertCurrent(expected, commands, log);
    // Keyed by id, so a command that stands twice in a request is logged once and gets one
    // receipt.
    const receipts = new Map(
      commands.map((command) => [command.commandId, receiptOf(command, keep(command, log))]),
    );
    // The heads are read after logging: two new commands for a plan at version 4 get versions 5
    // and 6, and its head says 6.
    return {
      atomic: true,
      transactionId,
      deviceId,
      workspaceId: scope.workspaceId,
      receipts: [...receipts.values()],
      heads: expected.map((head) => ({ ...head, version: log.versionOf(head) })),
    };
  }

  /**
   * Keeps all of a request's commands or none, and gives the JSON of the reply: for a key that has been answered, the same
   * as then, whatever the request says now.
   */
  return function settle(accountId: string, transactionId: string, request: Stored | Refusal): string {
    const keyed = [accountId, transactionId];
    try {
      return inTransaction(database, () => {
        const sql = 'SELECT reply FROM development_commits WHERE account_id = ? AND transaction_id = ?';
        // Looked up before the request is judged: a key that was answered keeps its answer even if
        // the request can't be read this time.
        const answered = database.first(sql, keyed);
        if (answered) return String(answered.reply);
        // A request that failed earlier arrives as its refusal, and is thrown only once it is
        // known that the key has no reply.
        if (request instanceof Refusal) throw request;
        const reply = JSON.stringify(commit(accountId, transactionId, request));
        database.run('INSERT INTO development_commits (account_id, transaction_id, reply) VALUES (?, ?, ?)', [
          ...keyed,
          reply,
        ]);
        return reply;
      });
    } catch (error) {
      // Other errors go on unchanged, without telling the phone that its commit was rolled back.
      if (!(error instanceof Refusal)) throw error;
      // The rollback's members come last, so their `details` win over any that the refusal already
      // had.
      throw new Refusal(error.status, error.message, { ...error.members, ...rolledBack(transactionId) });
    }
  };
}
