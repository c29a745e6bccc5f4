import type { SyncCommand } from '../../src/load-development/commands/envelope';
import {
  aggregateKey,
  type SyncAggregate,
  syncCommandAggregate,
} from '../../src/load-development/sync/pass/protocol';
import type { SqlRow } from '../../src/platform/database';
import type { Store } from '../store';
import type { LongText } from './long-reply';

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
CREATE INDEX IF NOT EXISTS development_commands_by_type ON development_commands (account_id, type, place)`;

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
    function* after(place: number, workspaceId?: string): Generator<LoggedCommand> {
      const [condition, values] = workspaceId ? ['AND workspace_id = ?', [workspaceId]] : ['', []];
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

      after,

      /** A workspace's commands up to now, as the JSON of a list. */
      historyOf(workspaceId: string): LongText {
        const row = database.first(
          `SELECT count(*) AS count, sum(octet_length(command)) AS bytes, max(place) AS last
           FROM development_commands WHERE account_id = ? AND workspace_id = ?`,
          [accountId, workspaceId],
        );
        const count = Number(row?.count);
        function* pieces() {
          yield '[';
          let separator = '';
          for (const { place, command } of after(0, workspaceId)) {
            if (place > Number(row?.last)) break;
            yield separator + command;
            separator = ',';
          }
          yield ']';
        }
        return { bytes: Number(row?.bytes) + Math.max(0, count - 1) + 2, pieces };
      },

      ofType: (type: string): SyncCommand[] =>
        database
          .all(`${SELECT} AND type = ? ORDER BY place`, [accountId, type])
          .map(({ command }) => JSON.parse(String(command))),
    };
  };
}
