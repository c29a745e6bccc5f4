import { Hono } from 'hono';
import type { ApiEnv, ApiRoutes } from '../api';
import { Refusal } from '../requests';
import { cabinetRoutes } from './cabinet-routes';
import { openDevelopmentSessions } from './sessions';

/** The load-development service: whoever asks shows the token of a session of its own. */
export const developmentRoutes: ApiRoutes = (parts) =>
  new Hono<ApiEnv>()
    .use('/load-development/*', openDevelopmentSessions(parts).only)

    .get('/load-development/diagnostics', (context) =>
      context.json({
        api: { version: '1.0.0', build: 1 },
        schema: { compatibilityStatus: 'compatible', message: null },
        capabilities: { aiAudit: { available: false, reason: 'This server has no AI service.' } },
      }),
    )

    .route('/', cabinetRoutes)

    .all('/load-development/*', ({ req }) => {
      throw new Refusal(404, `This load-development service has no "${req.method} ${req.path}".`);
    });
