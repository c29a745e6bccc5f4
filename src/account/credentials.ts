import type { SecureStore } from '../platform/secure-store';

const SERVER_ADDRESS = 'quenlark.server.address';
const TOKEN = 'quenlark.auth.token';
const TOKEN_SERVER = 'quenlark.auth.token-server';
const ACCOUNT_ID = 'quenlark.auth.account-id';
const ACCOUNT_EMAIL = 'quenlark.auth.account-email';
const SIGN_IN_ENDED = 'quenlark.auth.sign-in-ended';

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
  /** The server has ended the last sign-in, and nobody has signed in or out since. */
  signInEnded: boolean;
}

export function loadDevelopmentOwnerKey(accountId: string): string {
  return `quenlark.auth.load-development-owner.${accountId.replace(/[^A-Za-z0-9_.-]/g, '_').slice(0, 180)}`;
}

/** What the phone's secure storage keeps of the account. */
export function createCredentials(store: SecureStore) {
  return {
    /** What the phone can no longer decrypt counts as absent: signing in writes it anew. */
    async read(): Promise<StoredCredentials> {
      const [serverAddress, token, tokenServer, accountId, accountEmail, ended] = await Promise.all(
        [SERVER_ADDRESS, TOKEN, TOKEN_SERVER, ACCOUNT_ID, ACCOUNT_EMAIL, SIGN_IN_ENDED].map((key) =>
          store.get(key).catch(() => null),
        ),
      );
      return {
        serverAddress: serverAddress ?? null,
        token: token || null,
        tokenServer: tokenServer || null,
        accountId: accountId || null,
        accountEmail: accountEmail || null,
        signInEnded: Boolean(ended),
      };
    },
    storeServerAddress: (address: string) => store.set(SERVER_ADDRESS, address),
    storeAccountEmail: (email: string) => store.set(ACCOUNT_EMAIL, email),
    /** Writes only what differs from `stored`: a start waits for it, and mostly finds the session of the last one. */
    async storeSession(session: AccountSession, stored?: StoredCredentials): Promise<void> {
      const entries = [
        [TOKEN, session.token, stored?.token],
        [TOKEN_SERVER, session.serverAddress, stored?.tokenServer],
        [ACCOUNT_ID, session.accountId, stored?.accountId],
        [ACCOUNT_EMAIL, session.accountEmail, stored?.accountEmail],
      ] as const;
      const changed = entries.filter(([, value, before]) => value !== before);
      await Promise.all(changed.map(([key, value]) => store.set(key, value)));
      if (!stored) await store.delete(SIGN_IN_ENDED);
    },
    async forgetToken(): Promise<void> {
      await Promise.all([store.delete(TOKEN), store.delete(TOKEN_SERVER)]);
    },
    async forgetAccount(accountId?: string | null): Promise<void> {
      const keys = [TOKEN, TOKEN_SERVER, ACCOUNT_ID, ACCOUNT_EMAIL, SIGN_IN_ENDED];
      if (accountId) keys.push(loadDevelopmentOwnerKey(accountId));
      await Promise.all(keys.map((key) => store.delete(key)));
    },
    /** Later starts still say why nobody is signed in. */
    noteSignInEnded: () => store.set(SIGN_IN_ENDED, 'yes'),
  };
}

export type Credentials = ReturnType<typeof createCredentials>;
