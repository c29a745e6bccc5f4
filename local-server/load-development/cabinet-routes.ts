/*
 * Tells phones what the service can do, and registers a phone or a workspace for the signed-in
 * account. A commit looks both up and is refused with 409 while either is unknown, so these
 * requests have to come before the first commit.
 */
import { Hono } from 'hono';
import type { ApiEnv, ApiRoutes } from '../api';
import { readRecord } from '../requests';
import { openCabinets } from './cabinets';
import { openDevices } from './devices';
import { givenId } from './given';

/** Makes phones and workspaces known to the service, before it takes anything of theirs. */
export const cabinetRoutes: ApiRoutes = (parts) => {
  const devicesOf = openDevices(parts);
  const cabinetsOf = openCabinets(parts);
  return new Hono<ApiEnv>()
    .get('/load-development/capabilities', (context) =>
      context.json({
        schemaVersion: 1,
        nullableProjectileDiameter: true,
        workspaceSchemaVersions: [1, 2, 3],
        atomicWorkspaceSync: 1,
      }),
    )

    .post('/load-development/devices', async (context) => {
      const registration = await readRecord(context);
      const id = givenId(registration.id, 'Device ID');
      devicesOf(context.get('account').id).register(id, registration);
      return context.json({ id });
    })

    .post('/load-development/bootstrap/cabinet', async (context) => {
      const body = await readRecord(context);
      // The workspace's ids are worked out of this key: sent again it means the same workspace,
      // and another key means another one.
      const key = givenId(context.req.header('Idempotency-Key'), 'Idempotency-Key');
      return context.json(cabinetsOf(context.get('account').id).introduce(key, body));
    });
};
