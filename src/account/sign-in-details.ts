import type { Notice, Question } from '../core/asking';
import { errorText } from '../shared/error-text';
import type { ServerRequest } from '../shared/server-request';
import { membersOf } from '../shared/stored-values';
import { type AccountOutcome, firstAcceptedRequest } from './account-settings';
import { SHORTEST_PASSWORD } from './sign-in';

/** As typed. What is empty stays as it is. */
export interface SignInDetails {
  email: string;
  password: string;
  /** Nobody sees what they type, and a slip would lock them out. */
  repeatedPassword: string;
  /** Whoever merely holds the open phone doesn't know it. */
  currentPassword: string;
}

export const isNothingNew = ({ email, password }: SignInDetails): boolean => !email.trim() && !password;

/** What the form still lacks, in the order in which its owner would mend it. */
export function detailsRefusal(details: SignInDetails): Notice | null {
  const { password, repeatedPassword, currentPassword } = details;
  const checks: [refused: boolean, title: string, message: string][] = [
    [
      password !== '' && password.length < SHORTEST_PASSWORD,
      'Password too short',
      'Use at least 12 characters.',
    ],
    [
      password !== '' && password !== repeatedPassword,
      'Two different passwords',
      'Enter the new password twice, the same way.',
    ],
    [!currentPassword, 'Current password required', 'Enter the password that you sign in with now, too.'],
  ];
  const refused = checks.find(([fails]) => fails);
  return refused ? { title: refused[1], message: refused[2] } : null;
}

/** A slip in the new address would lock its owner out: it is seen once more before it counts. */
export const questionOfEmail = (email: string): Question => ({
  title: 'Is this your email address?',
  message: `${email.trim()}\n\nYou will sign in with it from now on, on every phone.`,
  confirm: 'YES, CHANGE IT',
  cancel: 'BACK',
});

export interface AccountUpdatePorts {
  request: ServerRequest;
  /** Signs in once more with this password, and gives the token; fails with the server's reason. */
  signInWith(password: string): Promise<string>;
  /** Takes the account's e-mail as the server now has it. */
  emailChanged(email: string): Promise<void>;
}

/** What whoever has lost a phone wants to know. */
const OTHERS_SIGNED_OUT =
  'All your other phones are signed out by the new password: until somebody enters it there, they neither send nor get anything. A lost phone closes your record the next time the app is opened there with reception. Until then, what it holds can be read.';

/** Changes the e-mail, the password or both for whoever knows the present password. */
export async function updateAccount(
  { request, signInWith, emailChanged }: AccountUpdatePorts,
  { email: typedEmail, password, currentPassword }: SignInDetails,
): Promise<AccountOutcome> {
  const email = typedEmail.trim();
  try {
    // No server must know more for this than how to sign in, and that slows down guessing.
    const proof = await signInWith(currentPassword);
    request('/auth/logout', { method: 'POST' }, proof).catch(() => {});
  } catch (error) {
    const message = errorText(error, 'The server could not be reached.');
    return { done: false, title: 'Current password not confirmed', message };
  }
  try {
    const reply = membersOf(
      await firstAcceptedRequest(request, ['/auth/account'], {
        method: 'PATCH',
        body: JSON.stringify({ email: email || undefined, password: password || undefined }),
      }),
    );
    const user = membersOf(reply.user);
    const current = String(user.username || user.email || email)
      .trim()
      .toLowerCase();
    if (current) await emailChanged(current);
    const message = ['Your sign-in details were changed.', password && OTHERS_SIGNED_OUT].filter(Boolean);
    return { done: true, title: 'Account updated', message: message.join(' ') };
  } catch (error) {
    return {
      done: false,
      title: 'Account update failed',
      message: errorText(error, 'The server could not update the account.'),
    };
  }
}
