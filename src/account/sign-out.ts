import { ask } from '../core/asking';
import type { Dialogs } from '../platform/dialogs';
import { errorText } from '../shared/error-text';
import type { ServerRequest } from '../shared/server-request';
import type { AccountPorts } from './open-account';

export interface SignOutPorts extends AccountPorts {
  request: ServerRequest;
  alert(title: string, message: string): void;
}

/** Whoever signs out where there is no reception can't open their record again before they are back. */
export function askToSignOut(dialogs: Dialogs, signOutNow: () => void): void {
  const question = {
    title: 'Sign out without a connection?',
    message:
      'Signing in again needs the server, which can’t be reached now. Until then your record stays closed. Changes that wait for the server stay on this phone.',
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
