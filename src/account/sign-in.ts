import type { Notice } from '../core/asking';
import type { Session, SignInMode } from '../core/session';
import { errorText } from '../shared/error-text';
import { type Fetcher, fetchTextWithTimeout } from '../shared/request-timeout';
import { normalizeConfiguredApiUrl } from '../shared/server-address';
import { isUnreachable, parseReply, serverSentence } from '../shared/server-reply';
import { membersOf } from '../shared/stored-values';
import type { AccountSession } from './credentials';

export const SHORTEST_PASSWORD = 12;

export interface SignInForm {
  serverAddress: string;
  email: string;
  password: string;
  displayName: string;
  invitationCode: string;
}

interface ExchangePorts {
  fetcher: Fetcher;
  heard: Session['heard'];
}

export interface SignInPorts extends ExchangePorts {
  /** The address is kept before the first request, so that a failed attempt doesn't lose it. */
  storeServerAddress(address: string): Promise<void>;
  openAccount(session: AccountSession): Promise<void>;
  /** Whether the phone holds the record of somebody who had this e-mail at this address. */
  isKnown(email: string, serverAddress: string): boolean;
  /** Whether the server waits for its owner. It may have been set up again since the app began, or be another one. */
  awaitsOwner(serverAddress: string): Promise<boolean>;
}

/** The server itself has said no. */
class Refused extends Error {
  constructor(
    message: string,
    readonly isWrongPassword: boolean,
  ) {
    super(message);
  }
}

/** For whoever has forgotten it as for the server's owner, who are one person at times. */
export const forgottenPassword = (email: string): string =>
  `Password forgotten? The server’s owner can give ${email || 'you'} a new one. Where the server was started with “npm start”, the owner ends it, types “npm run new-password ${email || 'you@example.com'}” in the same place, and starts it again. If no account has that address, the command says which ones there are: yours may have been changed with a slip.`;

export const CHANGED_ELSEWHERE =
  'If you changed your email address or password on another device, enter the new one.';

const SET_UP_AGAIN =
  'If the right password is refused, too, the server may have been set up again, and no longer know you: register with a new invitation from its owner, or, if it is yours, with the code that it shows when it starts. Everything that this phone holds for you comes back then.';

const WITHOUT_ACCOUNT = 'No account on this server yet? Press REGISTER WITH INVITATION.';

const CHECK_ADDRESS = 'If other pages open on this device, check the server address, too.';

const WITHOUT_OWNER =
  'This server is new and has no owner yet. If it is yours, press CREATE ACCOUNT. What this phone holds for you comes back then.';

type Reply = Readonly<Record<string, unknown>>;

/** What the form still lacks, in the order in which the user would mend it. */
function signInRefusal(form: SignInForm, mode: SignInMode): Notice | null {
  const checks: [refused: boolean, title: string, message: string][] = [
    [
      !normalizeConfiguredApiUrl(form.serverAddress) || !form.email.trim() || !form.password,
      'Missing details',
      'Enter the server address, email address and password.',
    ],
    [
      form.password.length < SHORTEST_PASSWORD,
      'Password too short',
      mode === 'login'
        ? 'Your password has at least 12 characters. Enter all of it.'
        : 'Use at least 12 characters. A long phrase is accepted and is easier to remember.',
    ],
    [
      mode === 'register' && !form.invitationCode.trim(),
      'Invite required',
      'Enter the invitation code supplied by the administrator.',
    ],
  ];
  const refused = checks.find(([fails]) => fails);
  return refused ? { title: refused[1], message: refused[2] } : null;
}

/** Signs in, accepts an invitation or creates the owner account, then opens the account. Null: it is open. */
export async function authenticate(
  ports: SignInPorts,
  form: SignInForm,
  mode: SignInMode,
): Promise<Notice | null> {
  const refusal = signInRefusal(form, mode);
  if (refusal) return refusal;
  const serverAddress = normalizeConfiguredApiUrl(form.serverAddress);
  try {
    await ports.storeServerAddress(serverAddress);
    await ports.openAccount(await obtainSession(ports, serverAddress, form, mode));
    return null;
  } catch (error) {
    const title = 'Unable to sign in';
    const message = errorText(error, 'The server could not be reached.');
    if (isUnreachable(error)) return { title, message: `${message} ${CHECK_ADDRESS}` };
    if (!(error instanceof Refused)) return { title, message };
    const isNew = (await ports.awaitsOwner(serverAddress)) && mode !== 'bootstrap';
    if (isNew) return { title, message: WITHOUT_OWNER };
    if (mode !== 'login' || !error.isWrongPassword) return { title, message };
    const email = emailIn(form);
    const last = ports.isKnown(email, serverAddress) ? SET_UP_AGAIN : WITHOUT_ACCOUNT;
    return { title, message: [message, CHANGED_ELSEWHERE, forgottenPassword(email), last].join('\n\n') };
  }
}

/** A session of its own for who has one already, which only the right password gives. */
export async function signInAnew(
  ports: ExchangePorts,
  account: Pick<SignInForm, 'serverAddress' | 'email' | 'password'>,
): Promise<string> {
  const form = { ...account, displayName: '', invitationCode: '' };
  const serverAddress = normalizeConfiguredApiUrl(form.serverAddress);
  try {
    return (await obtainSession(ports, serverAddress, form, 'login')).token;
  } catch (error) {
    if (!(error instanceof Refused && error.isWrongPassword)) throw error;
    throw new Error(`${error.message}\n\n${forgottenPassword(emailIn(form))}`);
  }
}

const emailIn = ({ email }: SignInForm): string => email.trim().toLowerCase();

async function obtainSession(
  ports: ExchangePorts,
  serverAddress: string,
  form: SignInForm,
  mode: SignInMode,
): Promise<AccountSession> {
  const email = emailIn(form);
  const invitation = form.invitationCode.trim();
  const body = JSON.stringify({
    email,
    username: email,
    identifier: email,
    password: form.password,
    displayName: form.displayName.trim() || form.email.trim(),
    inviteCode: invitation,
    invitationCode: invitation,
  });
  const post = (path: string, refused: string) =>
    exchange(ports, `${serverAddress}${path}`, refused, {
      method: 'POST',
      headers: { Accept: 'application/json', 'Content-Type': 'application/json' },
      body,
    });

  let reply = await firstReply(post, mode);
  let token = tokenOf(reply);
  if (!token && mode !== 'login') {
    const login = await post('/auth/login', 'Account created, but sign-in failed.');
    token = tokenOf(login);
    reply = { ...reply, ...login, user: login.user ?? reply.user };
  }
  if (!token) throw new Error('The server did not return a session token.');

  let user = membersOf(reply.user ?? reply.account ?? membersOf(reply.data).user);
  if (!user.id) {
    const identity = await exchange(
      ports,
      `${serverAddress}/me`,
      'The account identity could not be verified.',
      { headers: { Accept: 'application/json', Authorization: `Bearer ${token}` } },
    );
    user = membersOf(identity.user ?? identity.account);
  }
  return { token, serverAddress, ...identifiedAccount(user, { accountEmail: email }) };
}

async function firstReply(
  post: (path: string, refused: string) => Promise<Reply>,
  mode: SignInMode,
): Promise<Reply> {
  if (mode === 'login') return post('/auth/login', 'Unable to sign in.');
  if (mode === 'bootstrap') return post('/auth/bootstrap', 'Unable to sign in.');
  try {
    return await post('/auth/register', 'Unable to sign in.');
  } catch {
    return post('/auth/invitations/accept', 'Unable to create the account.');
  }
}

async function exchange(
  { fetcher, heard }: ExchangePorts,
  url: string,
  refused: string,
  options: RequestInit,
): Promise<Reply> {
  const { response, text } = await fetchTextWithTimeout(url, options, {
    operationName: 'Signing in',
    fetcher,
  }).catch((error) => {
    heard(false);
    throw error;
  });
  const reply = parseReply(text);
  heard(reply !== undefined);
  if (!reply)
    throw new Error('This address did not answer as a TallowVane server. Check the server address.');
  if (!response.ok) {
    const sentence = serverSentence(reply, ['error', 'message', 'detail']) ?? refused;
    throw new Refused(sentence, response.status === 401 && options.body !== undefined);
  }
  return membersOf(reply);
}

function tokenOf(reply: Reply): string {
  const token = reply.token || reply.accessToken || reply.sessionToken || membersOf(reply.data).token;
  return token ? String(token) : '';
}

/** Who the server says has signed in; what it leaves out is taken from what is already known. */
export function identifiedAccount(
  user: Reply,
  known: { accountId?: string | null; accountEmail?: string | null },
): { accountId: string; accountEmail: string } {
  const accountId = String(user.id || known.accountId || '').trim();
  const accountEmail = String(user.username || user.email || known.accountEmail || '')
    .trim()
    .toLowerCase();
  if (!accountId || !accountEmail) throw new Error('The server did not identify the signed-in account.');
  return { accountId, accountEmail };
}
