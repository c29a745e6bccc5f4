import { errorText } from '../shared/error-text';
import type { ServerRequest } from '../shared/server-request';
import type { AccountPorts } from './open-account';

export interface SignOutPorts extends AccountPorts {
  request: ServerRequest;
  alert(title: string, message: string): void;
}

/** Leaves the account: the server is told, the record saved, and nothing of the account stays in memory. */
export async function signOut(ports: SignOutPorts): Promise<void> {
  const { session, credentials, record, sync, request } = ports;
  const accountId = session.getState().verifiedAccountId;
  // The request carries the token already: nobody at the range waits for a server that doesn't answer.
  request('/auth/logout', { method: 'POST' }).catch(() => {});

  record.save();
  try {
    await credentials.forgetAccount(accountId);
  } catch (error) {
    ports.alert(
      'Sign-out incomplete',
      `You are signed out, but this phone's secure storage kept the session. Sign in and out once more. ${errorText(error, '')}`.trim(),
    );
  }
  // All at once, or the screens would show an empty record for a moment.
  record.close();
  sync.forget();
  session.dropToken();
  ports.startAfresh();
  session.happened({ type: 'signedOut' });
}
