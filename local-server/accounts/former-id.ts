import { inTransaction } from '../../src/platform/in-transaction';
import { textOf } from '../../src/shared/stored-values';
import { Refusal } from '../requests';
import type { Store } from '../store';

/** As accounts are given them. */
const ACCOUNT_ID = /^[0-9a-f]{32}$/;

/** Later, the account's phones have filled their own storage under its id. */
const NEW_FOR_MS = 30 * 24 * 60 * 60_000;

/** An account stands here until it has a former id back: two phones that know different ones would take turns for ever. */
const TABLE = `CREATE TABLE IF NOT EXISTS new_accounts (
  account_id TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
  made_at_ms INTEGER NOT NULL
)`;

/** What can move with its account. All else names the account in what it says, load development in every command. */
const MOVABLE = ['acknowledgements', 'development_devices', 'new_accounts', 'records', 'sessions'];

const TABLES_OF_ACCOUNTS = `SELECT name FROM sqlite_schema
  WHERE type = 'table' AND EXISTS (SELECT 1 FROM pragma_foreign_key_list(name) WHERE "table" = 'accounts')`;

/** The record names the account, too; its deletions are sealed with the id that it had. */
const REWRITE_RECORD = `UPDATE records
  SET state = json_remove(json_set(state, '$.ownerAccountId', account_id), '$.personalItemTombstones')
  WHERE account_id = ? AND json_valid(state)`;

/**
 * A server that has lost its data makes new accounts, while the phones still hold what belongs to the former ids. A new
 * account can have such an id back if no account has it: then nothing that is kept here belongs to it.
 */
export function openFormerIds({ database, now }: Omit<Store, 'random'>) {
  database.exec(TABLE);

  const has = (table: string, column: string, value: string) =>
    database.first(`SELECT 1 FROM ${table} WHERE ${column} = ?`, [value]) !== null;

  function mayChange(accountId: string): boolean {
    const tables = database.all(TABLES_OF_ACCOUNTS).map(({ name }) => textOf(name));
    const isNew = database.first('SELECT 1 FROM new_accounts WHERE account_id = ? AND made_at_ms > ?', [
      accountId,
      now() - NEW_FOR_MS,
    ]);
    return (
      !!isNew && !tables.some((table) => !MOVABLE.includes(table) && has(table, 'account_id', accountId))
    );
  }

  return {
    noteNew(accountId: string): void {
      database.run('INSERT INTO new_accounts (account_id, made_at_ms) VALUES (?, ?)', [accountId, now()]);
    },

    takeBack(accountId: string, formerId: string): void {
      inTransaction(database, () => {
        if (!ACCOUNT_ID.test(formerId) || has('accounts', 'id', formerId) || !mayChange(accountId)) {
          throw new Refusal(409, 'This account can’t go on as that earlier one.');
        }
        database.exec('PRAGMA defer_foreign_keys = ON');
        database.run('UPDATE accounts SET id = ? WHERE id = ?', [formerId, accountId]);
        for (const table of MOVABLE) {
          database.run(`UPDATE ${table} SET account_id = ? WHERE account_id = ?`, [formerId, accountId]);
        }
        database.run(REWRITE_RECORD, [formerId]);
        database.run('UPDATE invitations SET accepted_by = ? WHERE accepted_by = ?', [formerId, accountId]);
        database.run('DELETE FROM new_accounts WHERE account_id = ?', [formerId]);
      });
    },
  };
}
