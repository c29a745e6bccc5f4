import { Hono } from 'hono';
import { deriveLoadDevelopmentOwnerId } from '../../src/account/development-session/owner-id';
import type { ApiEnv, ApiRoutes } from '../api';
import { openDevelopmentSessions } from './sessions';

/** The load-development service lies beside the account's API: what follows "/v1" is the service's own. */
const servicePath = (path: string) => path.slice(0, path.indexOf('/v1/'));

/** Gives who has signed in a session with the load-development service. */
export const developmentSessionRoutes: ApiRoutes = (parts) => {
  const sessions = openDevelopmentSessions(parts);
  return new Hono<ApiEnv>().get('/auth/load-development-session', (context) => {
    const { id, email } = context.get('account');
    return context.json({
      ...sessions.start(context.get('token')),
      apiBaseUrl: parts.visitors.wayHere(context) + servicePath(context.req.path),
      ownerUserId: deriveLoadDevelopmentOwnerId(id),
      displayName: email,
      locale: 'en-ZA',
    });
  });
};
