/*
 * Keeps the accounts in the server's database and checks and changes their passwords. Hashing is
 * slow and asynchronous, so it's done first, and whatever may have changed meanwhile is checked
 * afterwards in one synchronous step. `create` and `change` run a caller's `admit` in the
 * transaction that writes the account, which lets invitations and sessions succeed or fail
 * together with it.
 */
import type { SqlRow } from '../../src/platform/database';
import { inTransaction } from '../../src/platform/in-transaction';
import { Refusal } from '../requests';
import type { Store } from '../store';
import { openFormerIds } from './former-id';
import { hashPassword, nobodysPassword, PASSWORD_COST, passwordMatches } from './passwords';

export interface Account {
  id: string;
  /** The same as the email address. */
  username: string;
  email: string;
  role: 'owner' | 'member';
}

export interface NewAccount {
  email: string;
  password: string;
  displayName: string;
}

export type Accounts = ReturnType<typeof openAccounts>;

const TABLE = `CREATE TABLE IF NOT EXISTS accounts (
  id TEXT PRIMARY KEY,
  email TEXT NOT NULL UNIQUE,
  display_name TEXT NOT NULL,
  role TEXT NOT NULL,
  password TEXT NOT NULL
)`;

/**
 * Tests pass a lower cost to save time.
 */
export function openAccounts({ database, now, random }: Store, passwordCost = PASSWORD_COST) {
  database.exec(TABLE);
  const formerIds = openFormerIds({ database, now });

  // The account named by `accountId` doesn't count, so it may be given the address that it already
  // has.
  function requireFreeEmail(email: string, accountId = '') {
    if (database.first('SELECT 1 FROM accounts WHERE email = ? AND id <> ?', [email, accountId])) {
      throw new Refusal(409, 'This email address already has an account.');
    }
  }

  return {
    requireFreeEmail,
    takeBackId: formerIds.takeBack,

    hasOwner(): boolean {
      return database.first(`SELECT 1 FROM accounts WHERE role = 'owner'`) !== null;
    },

    emails: () => database.all('SELECT email FROM accounts ORDER BY rowid').map(({ email }) => String(email)),

    idOf(email: string): string | null {
      const row = database.first('SELECT id FROM accounts WHERE email = ?', [email]);
      return row && String(row.id);
    },

    /** `admit` refuses the newcomer by throwing; what it writes is kept only together with the account. */
    async create(
      { email, password, displayName }: NewAccount,
      role: Account['role'],
      admit: (accountId: string) => void,
    ): Promise<Account> {
      // Done before the transaction, whose work is synchronous and shouldn't wait for a hash.
      const hash = await hashPassword(password, passwordCost);
      // 16 bytes make 32 hex digits, the form that former ids are checked against.
      const id = Buffer.from(random(16)).toString('hex');
      return inTransaction(database, () => {
        // Comes before the check of the address, so its more precise refusal is the one that
        // people see. No row has this id yet: `admit` may store it only where no foreign key is
        // enforced at once.
        admit(id);
        requireFreeEmail(email, id);
        database.run(
          'INSERT INTO accounts (id, email, display_name, role, password) VALUES (?, ?, ?, ?, ?)',
          [id, email, displayName, role, hash],
        );
        // Has to follow the insert, because `new_accounts` refers to the row in `accounts`.
        formerIds.noteNew(id);
        return accountOf({ id, email, role });
      });
    },

    /** `begin` is given the account at the moment in which the password still holds; null when it doesn't. */
    async withPassword<Result>(
      email: string,
      password: string,
      begin: (account: Account) => Result,
    ): Promise<Result | null> {
      const row = database.first('SELECT password FROM accounts WHERE email = ?', [email]);
      // An unknown address is put through a check at the same cost. An immediate null would show
      // by its speed that there is no such account.
      const hash = row ? String(row.password) : nobodysPassword(passwordCost);
      if (!(await passwordMatches(password, hash))) return null;
      // Checking takes its time, and the password may have been changed meanwhile.
      const current = database.first('SELECT id, email, role FROM accounts WHERE password = ?', [hash]);
      return current && begin(accountOf(current));
    },

    /** What is null stays as it is. `admit` refuses by throwing, and what it writes is kept only with the change. */
    async change(
      accountId: string,
      email: string | null,
      password: string | null,
      admit: () => void,
    ): Promise<Account> {
      // A null password stays null, and `coalesce` below then keeps the stored hash.
      const hash = password && (await hashPassword(password, passwordCost));
      return inTransaction(database, () => {
        admit();
        if (email) requireFreeEmail(email, accountId);
        // The account must still exist, since no row comes back for an unknown id. Callers make
        // sure of that in `admit`.
        const row = database.first(
          `UPDATE accounts SET email = coalesce(?, email), password = coalesce(?, password)
           WHERE id = ? RETURNING id, email, role`,
          [email, hash, accountId],
        );
        return accountOf(row!);
      });
    },
  };
}

/**
 * Any stored role other than 'owner' is read as 'member', so an unknown value never gives more
 * rights.
 */
export function accountOf({ id, email, role }: SqlRow): Account {
  const address = String(email);
  return { id: String(id), username: address, email: address, role: role === 'owner' ? 'owner' : 'member' };
}
