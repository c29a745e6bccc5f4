import { createStore } from 'zustand/vanilla';
import { normalizeConfiguredApiUrl } from '../shared/server-address';

export type AuthPhase = 'loading' | 'signedOut' | 'legalGate' | 'signedIn';
export type SignInMode = 'login' | 'register' | 'bootstrap';
export type AccountRole = 'owner' | 'member';

export interface SessionState {
  authPhase: AuthPhase;
  /** The app's one line of news. */
  statusLine: string;
  /** The account that the server confirmed, and whose document is open. */
  verifiedAccountId: string | null;
  accountRole: AccountRole | null;
  /** Whether the server answered last time. */
  transportOnline: boolean;
  /** Whether the server turns speech into text, as far as it has said. */
  serverListens: boolean;
  /** The server no longer knows this phone's sign-in: what is changed waits here until the next one. */
  signInEnded: boolean;
  signInMode: SignInMode;
  /** The server has no owner yet: the first account becomes it. */
  bootstrapRequired: boolean;
}

export type SessionEvent =
  /** The server answered, or couldn't be reached. A refusal is an answer too. */
  | { type: 'serverHeard' }
  | { type: 'serverLost' }
  /** The server has let the session in, or asked for a new one. */
  | { type: 'tokenProven'; holds: boolean }
  /** What the sign-in screen offers, as the server says and as the user chooses. */
  | { type: 'entryLearned'; bootstrapRequired: boolean }
  | { type: 'entryChosen'; mode: SignInMode }
  /** Somebody has signed in and must accept the server's notice before the account opens. */
  | { type: 'noticeAsked' }
  /** It is known whose document is open; the main screen waits for the server's copy. */
  | { type: 'identified'; accountId: string }
  | { type: 'signedIn'; accountId: string; news: string }
  | { type: 'signedOut' }
  | { type: 'roleLearned'; role: AccountRole | null }
  | { type: 'hearingLearned'; serverListens: boolean }
  | { type: 'told'; news: string };

/** News that holds only as long as the server answers. */
export const RECORD_CONNECTED = 'Record connected.';

const BEFORE_THE_START: SessionState = {
  authPhase: 'loading',
  statusLine: 'Opening your field record...',
  verifiedAccountId: null,
  accountRole: null,
  transportOnline: false,
  serverListens: true,
  signInEnded: false,
  signInMode: 'login',
  bootstrapRequired: false,
};

/** Whoever signs out next finds an account to sign in to. */
const SERVER_WITH_ACCOUNTS = { signInMode: 'login', bootstrapRequired: false } as const;

function sessionAfter(state: SessionState, event: SessionEvent): SessionState {
  switch (event.type) {
    case 'serverHeard':
      return { ...state, transportOnline: true };
    case 'serverLost': {
      const statusLine = state.statusLine === RECORD_CONNECTED ? '' : state.statusLine;
      return { ...state, transportOnline: false, statusLine };
    }
    case 'tokenProven':
      return { ...state, signInEnded: !event.holds };
    case 'entryLearned': {
      const { bootstrapRequired } = event;
      if (bootstrapRequired === state.bootstrapRequired) return state;
      return { ...state, bootstrapRequired, signInMode: bootstrapRequired ? 'bootstrap' : 'login' };
    }
    case 'entryChosen':
      return { ...state, signInMode: event.mode };
    case 'noticeAsked':
      return { ...state, ...SERVER_WITH_ACCOUNTS, authPhase: 'legalGate' };
    case 'identified':
      return { ...state, verifiedAccountId: event.accountId, signInEnded: false };
    case 'signedIn':
      return {
        ...state,
        authPhase: 'signedIn',
        verifiedAccountId: event.accountId,
        statusLine: event.news,
        ...SERVER_WITH_ACCOUNTS,
      };
    case 'signedOut':
      return {
        ...state,
        authPhase: 'signedOut',
        signInEnded: false,
        verifiedAccountId: null,
        accountRole: null,
        serverListens: true,
        statusLine: 'Sign in to connect your private record.',
      };
    case 'roleLearned':
      return { ...state, accountRole: event.role };
    case 'hearingLearned':
      return { ...state, serverListens: event.serverListens };
    case 'told':
      return { ...state, statusLine: event.news };
  }
}

/** Who is signed in, and whether the server can be reached. It changes by what happens, and in no other way. */
export function createSession(serverAddress: () => string) {
  const { getState, subscribe, getInitialState, setState } = createStore<SessionState>(
    () => BEFORE_THE_START,
  );
  let held: { token: string; issuer: string } | null = null;

  function happened(event: SessionEvent): void {
    const before = getState();
    const after = sessionAfter(before, event);
    const isChanged = (Object.keys(after) as (keyof SessionState)[]).some(
      (name) => after[name] !== before[name],
    );
    if (isChanged) setState(after, true);
  }

  return {
    getState,
    getInitialState,
    subscribe,
    happened,

    /** Whether the server itself answered a request: a refusal counts, a hotel's sign-in page doesn't. */
    heard: (fromServer: boolean) => happened({ type: fromServer ? 'serverHeard' : 'serverLost' }),

    tokenProven: (holds: boolean) => happened({ type: 'tokenProven', holds }),

    /** Gives the function that takes the news back once it no longer holds; newer news stays. */
    report(news: string): () => void {
      happened({ type: 'told', news });
      return () => {
        if (getState().statusLine === news) happened({ type: 'told', news: '' });
      };
    },

    /** What was open or under way belongs to the account before. Gives its own end. */
    onAccountChange: (changed: () => void): (() => void) =>
      subscribe(({ verifiedAccountId }, before) => {
        if (verifiedAccountId !== before.verifiedAccountId) changed();
      }),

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
  };
}

export type Session = ReturnType<typeof createSession>;
