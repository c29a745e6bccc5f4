import type { Context, MiddlewareHandler } from 'hono';
import type { ApiEnv } from '../api';
import { Refusal } from '../requests';
import type { Sessions } from './sessions';

export const bearerToken = ({ req }: Context): string =>
  /^Bearer (.+)$/i.exec(req.header('Authorization') ?? '')?.[1] ?? '';

export const signedInOnly =
  (sessions: Sessions): MiddlewareHandler<ApiEnv> =>
  async (context, next) => {
    const token = bearerToken(context);
    const account = sessions.accountOf(token);
    if (!account) throw new Refusal(401, 'Sign in first.');
    context.set('account', account);
    context.set('token', token);
    await next();
  };

export const ownerOnly: MiddlewareHandler<ApiEnv> = async (context, next) => {
  if (context.get('account').role !== 'owner')
    throw new Refusal(403, 'Only the owner of this server can do this.');
  await next();
};
