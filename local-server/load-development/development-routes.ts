/*
 * Puts the load-development routes together into one service behind a shared row of checks. A
 * request passes the checks first, then the first route that matches it answers, and what none of
 * them answers ends in a 404 that names the method and path. Hono goes by the order of
 * registration, so the order below matters.
 */
import { Hono } from 'hono';
import type { ApiEnv, ApiRoutes } from '../api';
import { limitedMemory, Refusal, takesPacked } from '../requests';
import { auditRoutes } from './audit-routes';
import { cabinetRoutes } from './cabinet-routes';
import { fairDiskShare } from './disk-share';
import { mediaRoutes } from './media-routes';
import { openDevelopmentSessions } from './sessions';
import { syncRoutes } from './sync-routes';
import { templateRoutes } from './template-routes';
import { workspaceRoutes } from './workspace-routes';

const ROUTES: readonly ApiRoutes[] = [
  cabinetRoutes,
  syncRoutes,
  workspaceRoutes,
  mediaRoutes,
  templateRoutes,
  auditRoutes,
];

/** The load-development service: whoever asks shows the token of a session of its own. */
export const developmentRoutes: ApiRoutes = (parts) => {
  // The session check comes first because fairDiskShare reads the account from the context.
  const service = new Hono<ApiEnv>()
    .use(
      '/load-development/*',
      openDevelopmentSessions(parts).only,
      limitedMemory(),
      takesPacked,
      fairDiskShare(parts),
    )

    .get('/load-development/diagnostics', (context) =>
      context.json({
        api: { version: '1.0.0', build: 1 },
        schema: { compatibilityStatus: 'compatible', message: null },
        capabilities: { aiAudit: { available: true, reason: null } },
      }),
    );
  for (const routes of ROUTES) service.route('/', routes(parts));
  // This must stay last: registered before the loop, it would refuse the requests that the mounted
  // routes answer.
  return service.all('/load-development/*', ({ req }) => {
    throw new Refusal(404, `This load-development service has no "${req.method} ${req.path}".`);
  });
};
