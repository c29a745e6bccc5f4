import { ask } from '../core/asking';
import type { Dialogs } from '../platform/dialogs';
import { errorText } from '../shared/error-text';
import type { ServerRequest } from '../shared/server-request';
import type { AccountPorts } from './open-account';

export interface SignOutPorts extends AccountPorts {
  request: ServerRequest;
  alert(title: string, message: string): void;
}

const DOUBTS = {
  /** Whoever signs out where there is no reception can't open their record again before they are back. */
  unreachable: {
    title: 'Sign out without a connection?',
    message:
      'Signing in again needs the server, which can’t be reached now. Until then your record stays closed. Changes that wait for the server stay on this phone.',
  },
  /** The next phone to sign in to the account would lack it. */
  unsent: {
    title: 'Sign out before all is sent?',
    message:
      'The server may not have all that you have changed on this phone. It stays here, and goes there once you sign in on this phone again.',
  },
};

const NO_DOUBT = { title: 'Sign out of this phone?', message: '' };

export type SignOutDoubt = keyof typeof DOUBTS;

/** `left` tells what else stays behind. */
export function askToSignOut(
  dialogs: Dialogs,
  doubt: SignOutDoubt | null,
  left: readonly string[],
  signOutNow: () => void,
): void {
  const { title, message } = doubt ? DOUBTS[doubt] : NO_DOUBT;
  const question = {
    title,
    message: [message, ...left].filter(Boolean).join('\n\n'),
    confirm: 'SIGN OUT',
    cancel: 'STAY SIGNED IN',
    isDestructive: true,
  };
  ask(dialogs, question, signOutNow);
}

/** Leaves the account: the server is told, the document saved, and nothing of the account stays in memory. */
export async function signOut(ports: SignOutPorts): Promise<void> {
  const { session, credentials, document, sync, request } = ports;
  const accountId = session.getState().verifiedAccountId;
  // The request carries the token already: nobody at the range waits for a server that doesn't answer.
  request('/auth/logout', { method: 'POST' }).catch(() => {});

  document.save();
  try {
    await credentials.forgetAccount(accountId);
  } catch (error) {
    ports.alert(
      'Sign-out incomplete',
      `You are signed out, but this phone's secure storage kept the session. Sign in and out once more. ${errorText(error, '')}`.trim(),
    );
  }
  // All at once, or the screens would show an empty document for a moment.
  document.close();
  sync.forget();
  session.dropToken();
  ports.startAfresh();
  session.happened({ type: 'signedOut' });
}
