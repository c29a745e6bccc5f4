import { type Context, Hono } from 'hono';
import { textOf } from '../../src/shared/stored-values';
import type { ApiEnv, ApiRoutes } from '../api';
import { Refusal, readRecord } from '../requests';
import type { Account, NewAccount } from './accounts';
import { readEmail, requireEmail, requirePassword } from './given-details';
import { createSignInDelay } from './sign-in-delay';

function readNewAccount({ email, password, displayName }: Record<string, unknown>): NewAccount {
  const address = requireEmail(email);
  return {
    email: address,
    password: requirePassword(password),
    displayName: textOf(displayName).trim() || address,
  };
}

export const signInRoutes: ApiRoutes = ({ accounts, sessions, invitations, now }) => {
  const delay = createSignInDelay(now);
  const signedIn = (account: Account) => ({ token: sessions.start(account.id), user: account });

  async function acceptInvitation(context: Context<ApiEnv>) {
    const body = await readRecord(context.req.raw);
    const newcomer = readNewAccount(body);
    const code = textOf(body.inviteCode).trim();
    const account = await accounts.create(newcomer, 'member', (id) =>
      invitations.accept(code, newcomer.email, id),
    );
    return context.json(signedIn(account), 201);
  }

  return new Hono<ApiEnv>()
    .get('/auth/status', (context) => context.json({ bootstrapRequired: !accounts.hasOwner() }))

    .post('/auth/bootstrap', async (context) => {
      const newcomer = readNewAccount(await readRecord(context.req.raw));
      const account = await accounts.create(newcomer, 'owner', () => {
        if (!accounts.hasOwner()) return;
        throw new Refusal(
          409,
          'This server already has an owner. Sign in, or ask the owner for an invitation.',
        );
      });
      return context.json(signedIn(account), 201);
    })

    .post('/auth/register', acceptInvitation)
    .post('/auth/invitations/accept', acceptInvitation) // where the app turns when registering failed

    .post('/auth/login', async (context) => {
      const { email, password } = await readRecord(context.req.raw);
      const address = readEmail(email);
      const who = `${address} from ${context.env?.incoming?.socket.remoteAddress}`;
      delay.countTry(who);
      const account = await accounts.withPassword(address, textOf(password));
      if (!account) throw new Refusal(401, 'The email address or the password is wrong.');
      delay.succeeded(who);
      return context.json(signedIn(account));
    });
};
