import { RECORD_CONNECTED, type Session } from '../core/session';
import { type Fetcher, fetchTextWithTimeout } from '../shared/request-timeout';
import { migrateKnownLegacyApiUrl, normalizeConfiguredApiUrl } from '../shared/server-address';
import { parseReply, serverSentence } from '../shared/server-reply';
import { membersOf } from '../shared/stored-values';
import type { AccountSession, Credentials, StoredCredentials } from './credentials';
import { identifiedAccount } from './sign-in';

/** With a weak signal the document opens without the server rather than keep the shooter waiting. */
const LAUNCH_REQUEST_MS = 5000;

interface EntryPorts {
  session: Session;
  fetcher: Fetcher;
}

export interface LaunchPorts extends EntryPorts {
  credentials: Credentials;
  /** Resolves when the phone's document can be read. */
  storageReady(): Promise<void>;
  document: {
    /** The address that the phone's document names, for a phone whose secure storage has none. */
    storedServerAddress(): string;
    openNone(serverAddress: string): void;
    open(account: Omit<AccountSession, 'token'>): Promise<void>;
  };
  /** Takes over with whoever is signed in, when the account may not open yet; null: it may. */
  admit: ((account: AccountSession) => Promise<void>) | null;
}

/** Opens the phone's document and finds out who is signed in. Ends signed in, online or offline, or signed out. */
export async function launchSequence(ports: LaunchPorts): Promise<void> {
  const { session, credentials, document, admit } = ports;
  const [stored] = await Promise.all([credentials.read(), ports.storageReady()]);
  const serverAddress = migrateKnownLegacyApiUrl(stored.serverAddress || document.storedServerAddress());
  if (stored.serverAddress && serverAddress !== stored.serverAddress) {
    await attempt(credentials.storeServerAddress(serverAddress));
  }

  document.openNone(serverAddress);
  if (stored.token) {
    session.holdToken(stored.token, migrateKnownLegacyApiUrl(stored.tokenServer ?? serverAddress));
  }
  // The server answers while the phone reads years of records.
  const asked = askWhoIsSignedIn(ports, stored, serverAddress);
  const known = knownAccount(stored, serverAddress);
  if (known && !admit) await document.open(known);

  const answer = await asked;
  if (admit && typeof answer === 'object') return admit(answer);
  if (typeof answer === 'object') {
    const isOpen = answer.accountId === known?.accountId && answer.accountEmail === known.accountEmail;
    if (!isOpen) {
      document.openNone(serverAddress);
      await document.open(answer);
    }
    await attempt(credentials.storeSession(answer, stored));
    session.happened({ type: 'serverHeard' });
    session.happened({ type: 'signedIn', accountId: answer.accountId, news: RECORD_CONNECTED });
    return;
  }
  if (answer === 'unreachable' && known?.accountEmail) {
    const issuer = session.signedInServer();
    if (admit && stored.token && issuer) {
      return admit({ ...known, token: stored.token, serverAddress: issuer });
    }
    session.happened({ type: 'serverLost' });
    session.happened({
      type: 'signedIn',
      accountId: known.accountId,
      news: 'Offline account record opened.',
    });
    return;
  }
  if (stored.token) {
    session.dropToken();
    await attempt(
      answer === 'refused'
        ? credentials.forgetAccount().then(credentials.noteSignInEnded)
        : credentials.forgetToken(),
    );
  }
  document.openNone(serverAddress);
  await learnEntry(ports, serverAddress);
  session.happened({ type: 'signedOut' });
  if (answer === 'refused' || stored.signInEnded) session.tokenProven(false);
}

/** What secure storage refuses now is done at the next start; the document opens all the same. */
const attempt = (storing: Promise<void>) => storing.catch(() => {});

function knownAccount(stored: StoredCredentials, serverAddress: string) {
  if (!stored.token || !stored.accountId) return null;
  return { accountId: stored.accountId, accountEmail: stored.accountEmail ?? '', serverAddress };
}

/**
 * Asks the server that issued the stored session whose it is. Only its own refusal ends the session: a server in
 * trouble, a proxy or a hotel's sign-in page may answer in its place, and none of them keeps a shooter from the record.
 */
async function askWhoIsSignedIn(
  ports: LaunchPorts,
  stored: StoredCredentials,
  serverAddress: string,
): Promise<AccountSession | 'refused' | 'unreachable'> {
  const token = ports.session.token();
  if (!token) return 'unreachable';
  try {
    const { response, text } = await ask(ports, serverAddress, '/state', {
      Authorization: `Bearer ${token}`,
    });
    const reply = parseReply(text);
    const isRefused = response.status === 401 || response.status === 403;
    if (isRefused && serverSentence(reply) !== undefined) return 'refused';
    if (!response.ok || reply === undefined) return 'unreachable';
    const { user } = membersOf(reply);
    return { ...identifiedAccount(membersOf(user), stored), token, serverAddress };
  } catch {
    return 'unreachable';
  }
}

/** Asks the server whether it has an owner yet: the sign-in screen offers what it needs. */
export async function learnEntry(ports: EntryPorts, serverAddress: string): Promise<void> {
  const { session } = ports;
  try {
    const { response, text } = await ask(ports, serverAddress, '/auth/status');
    const reply = parseReply(text);
    const bootstrapRequired = Boolean(membersOf(reply).bootstrapRequired);
    session.happened({ type: 'entryLearned', bootstrapRequired });
    // A network that wants its own sign-in first answers for every server.
    session.heard(response.ok && reply !== undefined);
  } catch {
    session.heard(false);
  }
}

function ask({ fetcher }: EntryPorts, serverAddress: string, path: string, headers = {}) {
  const base = normalizeConfiguredApiUrl(serverAddress);
  if (!base) throw new Error('Enter a server address first.');
  return fetchTextWithTimeout(
    `${base}${path}`,
    { headers: { Accept: 'application/json', ...headers } },
    { operationName: 'Opening your record', timeoutMs: LAUNCH_REQUEST_MS, fetcher },
  );
}
