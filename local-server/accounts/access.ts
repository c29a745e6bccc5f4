/*
 * Turns the bearer token of a request into an account, or refuses the request. The middleware from
 * `onlyWith` leaves the account, the token and the check itself in the context, so that a handler
 * can repeat the check after an await. `ownerOnly` reads the account from there and therefore has
 * to run after it.
 */
import type { Context, MiddlewareHandler } from 'hono';
import type { ApiEnv } from '../api';
import { Refusal } from '../requests';
import type { Account } from './accounts';
import type { Sessions } from './sessions';

/**
 * A missing or malformed header gives an empty token, which is looked up like any other.
 */
const bearerToken = ({ req }: Context): string =>
  /^Bearer (.+)$/i.exec(req.header('Authorization') ?? '')?.[1] ?? '';

/** Lets in whose token belongs to an account, and looks again whenever a route has waited for something. */
export const onlyWith =
  (accountOf: (token: string) => Account | null, refusal: string): MiddlewareHandler<ApiEnv> =>
  async (context, next) => {
    const token = bearerToken(context);
    const admit = () => {
      // Looked up anew on each call, so a repeated check also replaces the account in the context
      // with its present state.
      const account = accountOf(token);
      if (!account) throw new Refusal(401, refusal);
      context.set('account', account);
    };
    admit();
    context.set('token', token);
    context.set('admit', admit);
    await next();
  };

export const signedInOnly = (sessions: Sessions) => onlyWith(sessions.accountOf, 'Sign in first.');

export const ownerOnly: MiddlewareHandler<ApiEnv> = async (context, next) => {
  if (context.get('account').role !== 'owner')
    throw new Refusal(403, 'Only the owner of this server can do this.');
  await next();
};
