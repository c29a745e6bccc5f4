/*
 * Opens the record kept on the phone first and asks the server second, so a slow connection holds
 * up only the sign-in verdict. The stored credentials decide which record opens and which token
 * the session holds. confirmSession then reduces the server's answer to a Check, and launch uses
 * that to choose between signed in, offline and signed out, and to decide which credentials to
 * forget. A run that completes leaves authPhase at signedIn or signedOut.
 */
import type { AccountSession, Credentials, StoredCredentials } from '../account/credentials';
import type { Session } from '../account/session';
import { identifiedAccount, recordOf } from '../account/sign-in';
import { parseReply } from '../account/transport';
import { type Fetcher, fetchTextWithTimeout } from '../shared/request-timeout';
import { migrateKnownLegacyApiUrl, normalizeConfiguredApiUrl } from '../shared/server-address';

/** With a weak signal the record opens without the server rather than keep the shooter waiting. */
const LAUNCH_REQUEST_MS = 5000;

export interface LaunchPorts {
  session: Session;
  credentials: Credentials;
  fetcher: Fetcher;
  record: {
    /** The address that the phone's record names, for a phone whose secure storage has none. */
    storedServerAddress(): string;
    openNone(serverAddress: string): void;
    open(account: Omit<AccountSession, 'token'>): void;
    ready(): void;
  };
}

/**
 * Refused is a 401 or 403, or no token at all; failed is another reply that is not ok, such as a
 * 500; unreachable is anything thrown on the way.
 */
type Check = 'confirmed' | 'refused' | 'failed' | 'unreachable';

/** Opens the phone's record and finds out who is signed in. Ends signed in, online or offline, or signed out. */
export async function launch(ports: LaunchPorts): Promise<void> {
  const { session, credentials, record } = ports;
  const stored = await credentials.read();
  const found = stored.serverAddress || record.storedServerAddress();
  const serverAddress = migrateKnownLegacyApiUrl(found);
  // Written back only when a stored address was changed by the migration; one taken from the
  // phone's record is not stored here.
  if (stored.serverAddress && serverAddress !== stored.serverAddress) {
    await credentials.storeServerAddress(serverAddress);
  }

  const known = knownAccount(stored, serverAddress);
  if (known) record.open(known);
  else record.openNone(serverAddress);
  if (stored.token) {
    // The token keeps the server it was stored with, which may differ from the record's address;
    // only without one does the record's address stand in.
    session.holdToken(stored.token, migrateKnownLegacyApiUrl(stored.tokenServer ?? serverAddress));
  }
  record.ready();

  const check = session.token() ? await confirmSession(ports, stored, serverAddress) : 'refused';
  if (check === 'confirmed') return;
  // Offline opening needs a stored account with an e-mail address, because nothing else vouches
  // for whose record this is.
  if (check === 'unreachable' && known?.accountEmail) {
    session.setState({
      verifiedAccountId: known.accountId,
      transportOnline: false,
      authPhase: 'signedIn',
      statusLine: 'Offline account record opened.',
    });
    return;
  }
  // After a 500 the token stays for the next launch, though this one still ends signed out. A
  // refusal forgets the whole account; an unreachable server without a known e-mail forgets only
  // the token.
  if (stored.token && check !== 'failed') {
    session.dropToken();
    await (check === 'refused' ? credentials.forgetAccount() : credentials.forgetToken());
  }
  await chooseSignInMode(ports, serverAddress);
  session.setState({
    authPhase: 'signedOut',
    statusLine: 'Sign in to connect your private record.',
  });
}

/**
 * Null unless both a token and an account id are stored; a missing e-mail becomes an empty text,
 * which opens the record but rules out the offline sign-in.
 */
function knownAccount(stored: StoredCredentials, serverAddress: string) {
  if (!stored.token || !stored.accountId) return null;
  return { accountId: stored.accountId, accountEmail: stored.accountEmail ?? '', serverAddress };
}

/** Asks the server who the stored session belongs to, and opens that account's record. */
async function confirmSession(
  { session, credentials, record, fetcher }: LaunchPorts,
  stored: StoredCredentials,
  serverAddress: string,
): Promise<Check> {
  const token = session.token();
  if (!token) return 'refused';
  try {
    const { response, text } = await fetchTextWithTimeout(
      `${normalizeConfiguredApiUrl(serverAddress)}/state`,
      { headers: { Accept: 'application/json', Authorization: `Bearer ${token}` } },
      { operationName: 'Opening your record', timeoutMs: LAUNCH_REQUEST_MS, fetcher },
    );
    if (response.status === 401 || response.status === 403) return 'refused';
    if (!response.ok) return 'failed';

    const identified = identifiedAccount(recordOf(recordOf(parseReply(text)).user), stored);
    const account = { ...identified, token, serverAddress };
    // launch has already opened the record for the stored id and e-mail, so it is opened again
    // only when the server's answer differs in one of them.
    const opened = account.accountId === stored.accountId && account.accountEmail === stored.accountEmail;
    if (!opened) record.open(account);
    await credentials.storeSession(account);
    session.setState({
      verifiedAccountId: account.accountId,
      transportOnline: true,
      authPhase: 'signedIn',
      statusLine: 'Record connected.',
    });
    return 'confirmed';
  } catch {
    // Covers more than a timeout: an error from reading the reply or storing the session ends here
    // too.
    return 'unreachable';
  }
}

async function chooseSignInMode({ session, fetcher }: LaunchPorts, serverAddress: string): Promise<void> {
  try {
    const { response, text } = await fetchTextWithTimeout(
      `${normalizeConfiguredApiUrl(serverAddress)}/auth/status`,
      { headers: { Accept: 'application/json' } },
      { operationName: 'Reaching the server', timeoutMs: LAUNCH_REQUEST_MS, fetcher },
    );
    // Taken from the reply even when its status is not ok; such a reply only sets transportOnline
    // to false.
    const bootstrapRequired = Boolean(recordOf(parseReply(text)).bootstrapRequired);
    session.setState({
      bootstrapRequired,
      signInMode: bootstrapRequired ? 'bootstrap' : 'login',
      transportOnline: response.ok,
    });
  } catch {
    session.setOnline(false);
  }
}
