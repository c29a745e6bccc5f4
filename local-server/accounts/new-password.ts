import type { Store } from '../store';
import { openAccounts } from './accounts';
import { requireEmail } from './given-details';
import { openSessions } from './sessions';

/** Gives the account a password that nobody knows yet, and ends all its sessions. */
export async function giveNewPassword(store: Store, email: string, passwordCost?: number): Promise<string> {
  const accounts = openAccounts(store, passwordCost);
  const sessions = openSessions(store);
  const address = requireEmail(email);
  const accountId = accounts.idOf(address);
  if (!accountId) {
    // A thief may have changed it.
    const addresses = accounts.emails().join(', ');
    throw new Error(`No account on this server has the address ${address}. It knows: ${addresses}.`);
  }
  const password = Buffer.from(store.random(9)).toString('hex').match(/.{6}/g)!.join('-');
  await accounts.change(accountId, null, password, () => sessions.endAll(accountId));
  return password;
}
