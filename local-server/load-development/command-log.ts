import { setImmediate as othersAreServed } from 'node:timers/promises';
import type { SyncCommand } from '../../src/load-development/commands/envelope';
import {
  aggregateKey,
  type SyncAggregate,
  syncCommandAggregate,
} from '../../src/load-development/sync/pass/protocol';
import type { SqlRow } from '../../src/platform/database';
import type { Store } from '../store';
import type { LongText } from './long-reply';

/** Of what a command tells; none where it lies too deep to be read. */
const RECORD_ID = `iif(json_valid(command), command ->> '$.payload.id', NULL)`;

/** A command has its place among all of its account, and its version among those of the same plan or workspace. */
const TABLE = `CREATE TABLE IF NOT EXISTS development_commands (
  account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  place INTEGER NOT NULL,
  id TEXT NOT NULL,
  workspace_id TEXT NOT NULL,
  type TEXT NOT NULL,
  aggregate TEXT NOT NULL,
  version INTEGER NOT NULL,
  command TEXT NOT NULL,
  PRIMARY KEY (account_id, place),
  UNIQUE (account_id, id),
  UNIQUE (account_id, aggregate, version)
);
CREATE INDEX IF NOT EXISTS development_commands_by_workspace
  ON development_commands (account_id, workspace_id, place);
CREATE INDEX IF NOT EXISTS development_commands_by_type ON development_commands (account_id, type, place);
CREATE INDEX IF NOT EXISTS development_commands_by_record ON development_commands (account_id, type, ${RECORD_ID})`;

export interface LoggedCommand {
  place: number;
  version: number;
  /** The JSON that was sent. */
  command: string;
}

const logged = ({ place, version, command }: SqlRow): LoggedCommand => ({
  place: Number(place),
  version: Number(version),
  command: String(command),
});

export type CommandLog = ReturnType<ReturnType<typeof openCommandLogs>>;

/** All that an account has told of its load development, for ever: whatever else the service says is read from it. */
export function openCommandLogs({ database }: Store) {
  database.exec(TABLE);
  const SELECT = 'SELECT place, version, command FROM development_commands WHERE account_id = ?';

  return (accountId: string) => {
    const last = (column: 'place' | 'version', condition: string, ...values: string[]): number => {
      const sql = `SELECT max(${column}) AS last FROM development_commands WHERE account_id = ? ${condition}`;
      return Number(database.first(sql, [accountId, ...values])?.last);
    };
    const end = () => last('place', '');
    const versionOf = (aggregate: SyncAggregate) =>
      last('version', 'AND aggregate = ?', aggregateKey(aggregate));

    /** The commands behind a place, each read when it is asked for: together they may be too much for the memory. */
    function* after(place: number, condition = '', ...values: string[]): Generator<LoggedCommand> {
      const sql = `${SELECT} AND place > ? ${condition} ORDER BY place LIMIT 1`;
      for (let at = place; ; ) {
        const row = database.first(sql, [accountId, at, ...values]);
        if (!row) return;
        const entry = logged(row);
        yield entry;
        at = entry.place;
      }
    }

    return {
      /** The place of the last command; 0 before there is any. */
      end,
      /** How many commands concern it. */
      versionOf,

      find(id: string): LoggedCommand | null {
        const row = database.first(`${SELECT} AND id = ?`, [accountId, id]);
        return row && logged(row);
      },

      append(command: SyncCommand): LoggedCommand {
        const aggregate = syncCommandAggregate(command);
        const entry = {
          place: end() + 1,
          version: versionOf(aggregate) + 1,
          command: JSON.stringify(command),
        };
        database.run(
          `INSERT INTO development_commands
           (account_id, place, id, workspace_id, type, aggregate, version, command)
           VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
          [
            accountId,
            entry.place,
            command.commandId,
            command.scope.workspaceId,
            command.type,
            aggregateKey(aggregate),
            entry.version,
            entry.command,
          ],
        );
        return entry;
      },

      after: (place: number) => after(place),

      /** A workspace's commands up to the last place, as the JSON of a list. */
      historyOf(workspaceId: string, last: number): LongText {
        const row = database.first(
          `SELECT count(*) AS count, sum(octet_length(command)) AS bytes
           FROM development_commands WHERE account_id = ? AND workspace_id = ? AND place <= ?`,
          [accountId, workspaceId, last],
        );
        const count = Number(row?.count);
        function* pieces() {
          yield '[';
          let separator = '';
          for (const { place, command } of after(0, 'AND workspace_id = ?', workspaceId)) {
            if (place > last) break;
            yield separator + command;
            separator = ',';
          }
          yield ']';
        }
        return { bytes: Number(row?.bytes) + Math.max(0, count - 1) + 2, pieces };
      },

      /** An account may have told of any number, so others are served in between. Those behind `last` are left out. */
      async *ofType(type: string, last = end()): AsyncGenerator<SyncCommand> {
        for (const { place, command } of after(0, 'AND type = ?', type)) {
          if (place > last) return;
          await othersAreServed();
          yield JSON.parse(command);
        }
      },

      bytesOfType(type: string): number {
        const sql = `SELECT sum(octet_length(command)) AS bytes FROM development_commands WHERE account_id = ? AND type = ?`;
        return Number(database.first(sql, [accountId, type])?.bytes);
      },

      /** The first command of this type that tells of this record. */
      thatTold(type: string, recordId: string): SyncCommand | null {
        const sql = `${SELECT} AND type = ? AND ${RECORD_ID} = ? LIMIT 1`;
        const row = database.first(sql, [accountId, type, recordId]);
        return row && JSON.parse(String(row.command));
      },
    };
  };
}
