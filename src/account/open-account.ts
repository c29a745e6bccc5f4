import { RECORD_CONNECTED, type Session } from '../core/session';
import type { AccountSession, Credentials } from './credentials';

/** What the account's life asks of the rest of the app. */
export interface AccountPorts {
  session: Session;
  credentials: Credentials;
  document: {
    /** Puts the account's own document in place. */
    open(account: AccountSession): void;
    save(): void;
    /** Saves what isn't saved yet and puts an empty one in place. */
    close(): void;
  };
  sync: {
    /** Gets the server's copy; false when the server couldn't be reached or refused. */
    restore(): Promise<boolean>;
    /** Lets go of the account before; `next` is what the restore status then tells. */
    forget(next?: string): void;
  };
  /** Screens let go of what belonged to the account before. */
  startAfresh(): void;
}

/** Opens the account that has just signed in: its document first, then the server's copy of it. */
export async function openVerifiedAccount(ports: AccountPorts, account: AccountSession): Promise<void> {
  const { session, credentials, document, sync } = ports;
  sync.forget('Restoring the signed-in account before opening the workspace.');
  ports.startAfresh();
  document.open(account);
  session.holdToken(account.token, account.serverAddress);
  await credentials.storeSession(account);
  session.happened({ type: 'identified', accountId: account.accountId });

  const restored = await sync.restore();
  session.happened({
    type: 'signedIn',
    accountId: account.accountId,
    news: restored ? RECORD_CONNECTED : 'Signed in. Server record will load when the connection resumes.',
  });
}
