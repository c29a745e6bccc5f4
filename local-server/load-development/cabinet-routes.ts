import { Hono } from 'hono';
import { deriveLoadDevelopmentOwnerId } from '../../src/account/development-session/owner-id';
import { requireServerUuid } from '../../src/load-development/commands/server-ids';
import { errorText } from '../../src/shared/error-text';
import { sha256Text } from '../../src/shared/sha256';
import { membersOf, textOf } from '../../src/shared/stored-values';
import { uuidFrom } from '../../src/shared/uuid';
import type { ApiEnv } from '../api';
import { Refusal, readRecord } from '../requests';

function givenId(value: unknown, label: string): string {
  try {
    return requireServerUuid(value, label);
  } catch (error) {
    throw new Refusal(400, errorText(error, `${label} is missing.`));
  }
}

/**
 * The ids of a workspace are worked out of its owner and its keys. So they are the same each time it is asked for, also
 * from a server that was set up anew.
 */
export const cabinetRoutes = new Hono<ApiEnv>()
  .get('/load-development/capabilities', (context) =>
    context.json({
      schemaVersion: 1,
      nullableProjectileDiameter: true,
      workspaceSchemaVersions: [1, 2, 3],
    }),
  )

  .post('/load-development/devices', async (context) => {
    const { id } = await readRecord(context);
    return context.json({ id: givenId(id, 'Device ID') });
  })

  .post('/load-development/bootstrap/cabinet', async (context) => {
    const { clientRifleKey, clientProjectileKey, rifle } = await readRecord(context);
    const cabinet = givenId(context.req.header('Idempotency-Key'), 'Idempotency-Key');
    if (!textOf(clientRifleKey) || !textOf(clientProjectileKey) || !textOf(membersOf(rifle).chambering)) {
      throw new Refusal(400, 'A cabinet needs its rifle, the rifle’s chambering and its projectile.');
    }
    const ownerUserId = deriveLoadDevelopmentOwnerId(context.get('account').id);
    const idOf = (...names: unknown[]) => uuidFrom(sha256Text(JSON.stringify([ownerUserId, ...names])), 5);
    return context.json({
      scope: {
        ownerUserId,
        rifleId: idOf('rifle', clientRifleKey),
        projectileDefinitionId: idOf('projectile', clientRifleKey, clientProjectileKey),
        rifleProjectileProfileId: idOf('profile', cabinet),
        workspaceId: idOf('workspace', cabinet),
      },
      projectileDefinitionVersionId: idOf('projectile version', cabinet),
      rifleSetupVersionId: idOf('rifle setup', cabinet),
      rifleConfigurationEpochId: idOf('rifle epoch', cabinet),
      clientRifleKey,
      clientProjectileKey,
    });
  });
