/*
 * Lets signed-in people read and change their own account, take back a former id and sign out. The
 * handlers rely on the account, token and `admit` that the access middleware has put in the
 * context. Whatever waits for a body or a hash calls `admit` again before it writes, because the
 * session may have ended meanwhile.
 */
import { type Context, Hono } from 'hono';
import { createTurns } from '../../src/platform/turns';
import type { ApiEnv, ApiRoutes } from '../api';
import { givenText, Refusal } from '../requests';
import { canListen } from '../voice/voice-routes';
import { readForm, requireEmail, requirePassword } from './given-details';

const sendUser = (context: Context<ApiEnv>) => context.json({ user: context.get('account') });

/** Hashing a password takes long: a flood of new ones keeps only its sender waiting. */
const takeTurn = createTurns(
  10_000,
  () => new Refusal(503, 'Your account is still being changed. Try again in a moment.'),
);

export const accountRoutes: ApiRoutes = ({ accounts, sessions, invitations }) =>
  new Hono<ApiEnv>()
    .get('/me', async (context) =>
      context.json({ user: context.get('account'), speechRecognition: await canListen() }),
    )
    .get('/state', sendUser)

    .patch('/auth/account', async (context) => {
      const form = await readForm(context);
      // An empty field counts as not given, so a form may change just one of the two.
      if (!form.email && !form.password) {
        throw new Refusal(422, 'Enter a new email address or a new password.');
      }
      const { id } = context.get('account');
      const email = form.email ? requireEmail(form.email) : null;
      const password = form.password ? requirePassword(form.password) : null;
      // Runs inside the transaction of `accounts.change`, after the wait for the turn and the
      // hash. If anything there throws, such as a 409 for a taken address, the other sessions stay
      // open as well.
      const admit = () => {
        context.get('admit')?.();
        if (email) invitations.requireUninvited(email);
        if (password) sessions.endOthers(id, context.get('token'));
      };
      const account = await takeTurn(id, () => accounts.change(id, email, password, admit));
      return context.json({ user: account });
    })

    .post('/auth/former-account', async (context) => {
      const { accountId } = await readForm(context);
      const admit = () => context.get('admit')?.();
      admit();
      // The id in the context is out of date after this. The second `admit` loads the account
      // under its new id, which ending the other sessions and the answer both need.
      accounts.takeBackId(context.get('account').id, givenText(accountId));
      admit();
      // The account's other phones learn its id when they sign in again.
      sessions.endOthers(context.get('account').id, context.get('token'));
      return sendUser(context);
    })

    .post('/auth/logout', (context) => {
      sessions.end(context.get('token'));
      return context.body(null, 204);
    });
