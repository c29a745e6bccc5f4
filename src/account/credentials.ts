import type { SecureStore } from '../platform/secure-store';

const SERVER_ADDRESS = 'quenlark.server.address';
const TOKEN = 'quenlark.auth.token';
const TOKEN_SERVER = 'quenlark.auth.token-server';
const ACCOUNT_ID = 'quenlark.auth.account-id';
const ACCOUNT_EMAIL = 'quenlark.auth.account-email';

/** A signed-in account's session, and the server that issued it: it is good nowhere else. */
export interface AccountSession {
  token: string;
  accountId: string;
  accountEmail: string;
  serverAddress: string;
}

export interface StoredCredentials {
  serverAddress: string | null;
  token: string | null;
  tokenServer: string | null;
  accountId: string | null;
  accountEmail: string | null;
}

export function loadDevelopmentOwnerKey(accountId: string): string {
  return `quenlark.auth.load-development-owner.${accountId.replace(/[^A-Za-z0-9_.-]/g, '_').slice(0, 180)}`;
}

/** What the phone's secure storage keeps of the account. */
export function createCredentials(store: SecureStore) {
  return {
    /** What the phone can no longer decrypt counts as absent: signing in writes it anew. */
    async read(): Promise<StoredCredentials> {
      const [serverAddress, token, tokenServer, accountId, accountEmail] = await Promise.all(
        [SERVER_ADDRESS, TOKEN, TOKEN_SERVER, ACCOUNT_ID, ACCOUNT_EMAIL].map((key) =>
          store.get(key).catch(() => null),
        ),
      );
      return {
        serverAddress: serverAddress ?? null,
        token: token || null,
        tokenServer: tokenServer || null,
        accountId: accountId || null,
        accountEmail: accountEmail || null,
      };
    },
    storeServerAddress: (address: string) => store.set(SERVER_ADDRESS, address),
    storeAccountEmail: (email: string) => store.set(ACCOUNT_EMAIL, email),
    async storeSession(session: AccountSession): Promise<void> {
      await Promise.all([
        store.set(TOKEN, session.token),
        store.set(TOKEN_SERVER, session.serverAddress),
        store.set(ACCOUNT_ID, session.accountId),
        store.set(ACCOUNT_EMAIL, session.accountEmail),
      ]);
    },
    async forgetToken(): Promise<void> {
      await Promise.all([store.delete(TOKEN), store.delete(TOKEN_SERVER)]);
    },
    async forgetAccount(accountId?: string | null): Promise<void> {
      const keys = [TOKEN, TOKEN_SERVER, ACCOUNT_ID, ACCOUNT_EMAIL];
      if (accountId) keys.push(loadDevelopmentOwnerKey(accountId));
      await Promise.all(keys.map((key) => store.delete(key)));
    },
  };
}

export type Credentials = ReturnType<typeof createCredentials>;
