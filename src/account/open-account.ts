import { RECORD_CONNECTED, type Session } from '../core/session';
import type { AccountSession, Credentials } from './credentials';

/** What the account's life asks of the rest of the app. */
export interface AccountPorts {
  session: Session;
  credentials: Credentials;
  document: {
    /** Reads the account's own document, which may take a while; gives the function that puts it in place. */
    read(account: AccountSession): Promise<() => void>;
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
  const tokenBefore = session.token();
  const putInPlace = await document.read(account);
  if (session.token() !== tokenBefore) throw new Error('You have signed out meanwhile.');
  // All at once, or the document would be sent to the account before.
  sync.forget('Restoring the signed-in account before opening the workspace.');
  ports.startAfresh();
  putInPlace();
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
