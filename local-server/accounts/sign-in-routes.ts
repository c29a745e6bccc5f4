/*
 * Opens the server to people: it says whether the first account is free to take, makes the owner,
 * takes in invited members and signs in who has an account. Wherever a password is worked on, the
 * form is read and checked first, then the request waits for its visitor's turn, and success ends
 * in a new session that goes back with its user. Whether there is an owner decides which of these
 * ways is open.
 */
import { type Context, Hono } from 'hono';
import { createTurns } from '../../src/platform/turns';
import { sha256Text } from '../../src/shared/sha256';
import type { ApiEnv, ApiRoutes } from '../api';
import { givenText, Refusal } from '../requests';
import type { Account, NewAccount } from './accounts';
import { readForm, requireEmail, requirePassword } from './given-details';
import { createSignInDelay } from './sign-in-delay';

const LONGEST_WAIT_MS = 10_000;

function readNewAccount({ email, password, displayName }: Record<string, unknown>): NewAccount {
  const address = requireEmail(email);
  return {
    email: address,
    password: requirePassword(password),
    displayName: givenText(displayName).trim() || address,
  };
}

/** A code as it was given out, however somebody copies it from a window or a letter: in groups, or in capitals. */
const codeIn = (typed: string): string => typed.replace(/[^\da-z]/gi, '').toLowerCase();

export const signInRoutes: ApiRoutes = (parts) => {
  const { accounts, sessions, invitations, visitors, ownerCode, steadyNow } = parts;
  const delay = createSignInDelay(steadyNow);
  const signedIn = (account: Account) => ({ token: sessions.start(account.id), user: account });

  /** Each visitor has one password worked on at a time, so that a flood of them keeps only its sender waiting. */
  const takeTurn = createTurns(
    LONGEST_WAIT_MS,
    () => new Refusal(503, 'Too many people are signing in from your address. Try again in a moment.'),
  );
  const inTurn = <Result>(context: Context<ApiEnv>, work: () => Promise<Result>) =>
    takeTurn(visitors.nameOf(context), work);

  function requireOwner() {
    if (accounts.hasOwner()) return;
    throw new Refusal(
      403,
      'This server has no accounts yet. Register the first one with the invitation code that its window shows.',
    );
  }

  // The typed code has been through codeIn and ownerCode has not, so ownerCode must itself consist
  // of lowercase letters and digits. Once there is an owner, the code opens nothing here.
  const isOwnerCode = (code: string) => !accounts.hasOwner() && sha256Text(code) === sha256Text(ownerCode);

  async function createOwner(context: Context<ApiEnv>, newcomer: NewAccount) {
    // Others may register while this request waits for its turn, so an earlier look at hasOwner
    // proves nothing by now. Of two newcomers who both hold the code, the later one gets the 409.
    const admit = () => {
      if (!accounts.hasOwner()) return;
      throw new Refusal(
        409,
        'This server already has an owner. Sign in, or ask the owner for an invitation.',
      );
    };
    const account = await inTurn(context, () => accounts.create(newcomer, 'owner', admit));
    return context.json(signedIn(account), 201);
  }

  async function acceptInvitation(context: Context<ApiEnv>) {
    const form = await readForm(context);
    const newcomer = readNewAccount(form);
    const code = codeIn(givenText(form.inviteCode));
    if (isOwnerCode(code)) return createOwner(context, newcomer);
    // Comes after the owner's code has been ruled out: without an owner, a mistyped code is
    // answered with where to find the right one.
    requireOwner();
    const admit = (id: string) => invitations.accept(code, newcomer.email, id);
    const account = await inTurn(context, () => accounts.create(newcomer, 'member', admit));
    return context.json(signedIn(account), 201);
  }

  return (
    new Hono<ApiEnv>()
      // Whoever comes first from elsewhere registers with the code, as if invited.
      .get('/auth/status', (context) =>
        context.json({ bootstrapRequired: !accounts.hasOwner() && visitors.isAtThisMachine(context) }),
      )

      .post('/auth/bootstrap', async (context) => {
        const newcomer = readNewAccount(await readForm(context));
        // From elsewhere an ownerless server answers 403 and points to the code. If there is an
        // owner already, the request passes here and meets the 409 in createOwner.
        if (!visitors.isAtThisMachine(context)) requireOwner();
        return createOwner(context, newcomer);
      })

      .post('/auth/register', acceptInvitation)
      .post('/auth/invitations/accept', acceptInvitation) // where the app turns when registering failed

      .post('/auth/login', async (context) => {
        const { email, password } = await readForm(context);
        const address = requireEmail(email);
        requireOwner();
        const session = await inTurn(context, async () => {
          const who = `${address} from ${visitors.nameOf(context)}`;
          // The fifth failure in a row sets a wait of 1 s, the next one 2 s, then 4 s, up to 60 s.
          // A try during the wait throws here, before the password is looked at, so even the right
          // one is refused.
          delay.countTry(who);
          const begun = await accounts.withPassword(address, givenText(password), signedIn);
          if (begun) delay.succeeded(who);
          return begun;
        });
        if (!session) throw new Refusal(401, 'The email address or the password is wrong.');
        return context.json(session);
      })
  );
};
