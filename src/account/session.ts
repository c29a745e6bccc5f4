import { createStore } from 'zustand/vanilla';
import { normalizeConfiguredApiUrl } from '../shared/server-address';

export type AuthPhase = 'loading' | 'signedOut' | 'signedIn';
export type SignInMode = 'login' | 'register' | 'bootstrap';
export type AccountRole = 'owner' | 'member';

export interface SessionState {
  authPhase: AuthPhase;
  /** The app's one line of news. */
  statusLine: string;
  /** The account that the server confirmed, and whose record is open. */
  verifiedAccountId: string | null;
  accountRole: AccountRole | null;
  /** Whether the server answered last time. */
  transportOnline: boolean;
  signInMode: SignInMode;
  /** The server has no owner yet: the first account becomes it. */
  bootstrapRequired: boolean;
}

const SIGNED_OUT_ACCOUNT = { verifiedAccountId: null, accountRole: null } as const;

/** Who is signed in, and whether the server can be reached. */
export function createSession(serverAddress: () => string) {
  const store = createStore<SessionState>(() => ({
    ...SIGNED_OUT_ACCOUNT,
    authPhase: 'loading',
    statusLine: 'Opening your field record...',
    transportOnline: false,
    signInMode: 'login',
    bootstrapRequired: false,
  }));
  let held: { token: string; issuer: string } | null = null;

  return {
    ...store,

    holdToken(token: string, issuer: string): void {
      held = { token, issuer: normalizeConfiguredApiUrl(issuer) };
    },

    dropToken(): void {
      held = null;
    },

    /** The token, only while the address in force is the server that issued it. */
    token(): string | null {
      return held && held.issuer === normalizeConfiguredApiUrl(serverAddress()) ? held.token : null;
    },

    /** The server that the user is signed in to, which may no longer be the one in the settings. */
    signedInServer: () => held?.issuer ?? null,

    report: (statusLine: string) => store.setState({ statusLine }),
    setOnline: (transportOnline: boolean) => {
      if (store.getState().transportOnline !== transportOnline) store.setState({ transportOnline });
    },
  };
}

export type Session = ReturnType<typeof createSession>;
