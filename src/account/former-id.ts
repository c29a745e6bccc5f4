import type { OtherAccount } from '../document/storage/accounts-on-phone';
import type { DocumentStorage } from '../document/storage/document-storage';
import { accountLocalDataKey } from '../document/storage/stored-keys';
import { type Fetcher, fetchTextWithTimeout } from '../shared/request-timeout';
import { parseReply } from '../shared/server-reply';
import { membersOf } from '../shared/stored-values';
import type { AccountSession } from './credentials';

/**
 * Asks the server to let a new account go on under an earlier one's id: what the phones hold belongs to that, load
 * development above all. Gives the account as it is then; a server that can't do so leaves it as it was.
 */
export async function withFormerId(
  fetcher: Fetcher,
  account: AccountSession,
  accountId: string,
): Promise<AccountSession> {
  const headers = {
    Accept: 'application/json',
    Authorization: `Bearer ${account.token}`,
    'Content-Type': 'application/json',
  };
  const { response, text } = await fetchTextWithTimeout(
    `${account.serverAddress}/auth/former-account`,
    { method: 'POST', headers, body: JSON.stringify({ accountId }) },
    { operationName: 'Signing in', fetcher },
  );
  const { user } = membersOf(parseReply(text));
  return response.ok && membersOf(user).id === accountId ? { ...account, accountId } : account;
}

/** Of the accounts whose records this phone holds, the last one that had this e-mail at this very address. */
export const knownAccount = (
  storage: Pick<DocumentStorage, 'otherAccounts' | 'ownerOf'>,
  accountEmail: string,
  serverAddress: string,
): OtherAccount | undefined =>
  storage.otherAccounts(null).find(({ key }) => {
    const owner = storage.ownerOf(key);
    return owner.emails[0] === accountEmail && owner.serverAddress === serverAddress;
  });

/** Whoever is new to the server, but not to this phone, goes on with the account that the phone knows. */
export async function asKnownHere(
  fetcher: Fetcher,
  storage: Pick<DocumentStorage, 'holdsRow' | 'otherAccounts' | 'ownerOf'>,
  account: AccountSession,
): Promise<AccountSession> {
  if (storage.holdsRow(accountLocalDataKey(account.accountId))) return account;
  const known = knownAccount(storage, account.accountEmail, account.serverAddress);
  return known ? withFormerId(fetcher, account, known.accountId) : account;
}
