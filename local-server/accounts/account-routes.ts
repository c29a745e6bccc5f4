import { type Context, Hono } from 'hono';
import type { ApiEnv, ApiRoutes } from '../api';
import { Refusal, readRecord } from '../requests';
import { requireEmail, requirePassword } from './given-details';

const sendUser = (context: Context<ApiEnv>) => context.json({ user: context.get('account') });

export const accountRoutes: ApiRoutes = ({ accounts, sessions }) =>
  new Hono<ApiEnv>()
    .get('/me', sendUser)
    .get('/state', sendUser)

    .patch('/auth/account', async (context) => {
      const { email, password } = await readRecord(context.req.raw);
      if (!email && !password) throw new Refusal(422, 'Enter a new email address or a new password.');
      const account = await accounts.change(
        context.get('account').id,
        email ? requireEmail(email) : null,
        password ? requirePassword(password) : null,
      );
      if (password) sessions.endOthers(account.id, context.get('token'));
      return context.json({ user: account });
    })

    .post('/auth/logout', (context) => {
      sessions.end(context.get('token'));
      return context.body(null, 204);
    });
