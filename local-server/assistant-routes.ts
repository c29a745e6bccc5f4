import { Hono } from 'hono';
import { ownerOnly } from './accounts/access';
import type { ApiEnv, ApiRoutes } from './api';
import { Refusal } from './requests';

/** What a server with an AI offers. This one calls none, and takes no key that it would only throw away. */
export const assistantRoutes: ApiRoutes = () =>
  new Hono<ApiEnv>()
    .get('/beta/status', (context) => context.json({ aiConfigured: false }))

    .on('POST', ['/beta/settings/ai', '/beta/ai/config'], ownerOnly, () => {
      throw new Refusal(
        501,
        'This server works without an AI, so it has no use for a key. Nothing was kept.',
      );
    })

    // Nothing to store: the decision and the sample arrive with the record.
    .on('POST', ['/beta/proposals/:id/:decision{approve|reject}', '/beta/devices/capture'], (context) =>
      context.body(null, 204),
    );
