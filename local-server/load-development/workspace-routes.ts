/*
 * Answers a GET with what an account has in its workspaces, as one JSON text put together from
 * pieces. The end of the command log is fixed first, then accepted loads and safety
 * acknowledgements are read up to it as parsed commands. Each cabinet gets its descriptors, its
 * own share of the loads and its history, and sendLongJson takes the pieces as a list.
 */
import { Hono } from 'hono';
import { deriveLoadDevelopmentOwnerId } from '../../src/account/development-session/owner-id';
import type { SyncCommand } from '../../src/load-development/commands/envelope';
import type { ApiEnv, ApiRoutes } from '../api';
import { Refusal } from '../requests';
import { openAudits } from './audits';
import { type Cabinet, openCabinets } from './cabinets';
import { openCommandLogs } from './command-log';
import { jsonUpTo } from './json-texts';
import { sendLongJson } from './long-reply';
import {
  ACCEPTED_LOAD,
  acceptedLoadsOf,
  SAFETY_ACKNOWLEDGEMENT,
  safetyAcknowledgementOf,
} from './told-records';

const SCHEMA_VERSION = 3;

/** What a workspace is, under the names that the service gave to its parts. */
function descriptorsOf({ receipt, descriptors, createdAt, updatedAt }: Cabinet) {
  const { scope, projectileDefinitionVersionId, rifleSetupVersionId, rifleConfigurationEpochId } = receipt;
  const { ownerUserId, rifleId, projectileDefinitionId, rifleProjectileProfileId, workspaceId } = scope;
  const times = { createdAt, updatedAt };
  return {
    scope,
    rifle: { id: rifleId, ...descriptors.rifle },
    projectile: {
      id: projectileDefinitionId,
      versionId: projectileDefinitionVersionId,
      ...descriptors.projectile,
    },
    profile: {
      id: rifleProjectileProfileId,
      ownerUserId,
      rifleId,
      projectileDefinitionId,
      projectileDefinitionVersionId,
      rifleSetupVersionId,
      configurationEpochId: rifleConfigurationEpochId,
      ...descriptors.profile,
      ...times,
    },
    workspace: { id: workspaceId, ownerUserId, rifleProjectileProfileId, ...times },
  };
}

/** Gives a new phone all that its owner has ever developed. */
export const workspaceRoutes: ApiRoutes = (parts) => {
  const cabinetsOf = openCabinets(parts);
  const logOf = openCommandLogs(parts);
  const auditsOf = openAudits(parts);
  return new Hono<ApiEnv>().get('/load-development/workspace', async (context) => {
    // A query member is text, so the number is compared as text. A missing version is refused like
    // a wrong one.
    if (context.req.query('schemaVersion') !== String(SCHEMA_VERSION)) {
      throw new Refusal(400, `The server gives a workspace in form ${SCHEMA_VERSION} only. Update the app.`);
    }
    const { id } = context.get('account');
    const log = logOf(id);
    // Phones go on committing meanwhile, and each list must end at the same place.
    const end = log.end();
    // The size is announced before the commands are gathered in memory. The hooks makeRoom and
    // admit are optional, so the route also runs where they aren't set.
    const toldBy = async (type: string) => {
      context.get('makeRoom')?.(log.bytesOfType(type));
      const commands: SyncCommand[] = [];
      for await (const command of log.ofType(type, end)) commands.push(command);
      return commands;
    };
    const accepted = await toldBy(ACCEPTED_LOAD);
    const acknowledged = await toldBy(SAFETY_ACKNOWLEDGEMENT);
    // Nothing is awaited from here until the reply is handed over, so no other request can change
    // the list of cabinets halfway.
    context.get('admit')?.();
    const cabinets = cabinetsOf(id)
      .list()
      .flatMap((cabinet, i) => {
        const { workspaceId, rifleProjectileProfileId } = cabinet.receipt.scope;
        const members = {
          ...descriptorsOf(cabinet),
          // Files that a phone made come with its own records of them.
          artifactRefs: [],
          aiAuditRefs: auditsOf(id).referencesIn(rifleProjectileProfileId),
          acceptedLoads: acceptedLoadsOf(accepted.filter(({ scope }) => scope.workspaceId === workspaceId)),
        };
        // jsonUpTo leaves the object open at commands, the history fills that place, and the brace
        // closes it. From the second cabinet on a comma goes ahead, so two give {…},{…} and none
        // gives an empty list.
        return [i > 0 ? ',' : '', jsonUpTo(members, 'commands'), log.historyOf(workspaceId, end), '}'];
      });
    const frame = {
      schemaVersion: SCHEMA_VERSION,
      ownerUserId: deriveLoadDevelopmentOwnerId(id),
      generatedAt: new Date(parts.now()).toISOString(),
      safetyAcknowledgements: acknowledged.map(safetyAcknowledgementOf),
    };
    // The closing marks end the list of cabinets, the snapshot and the whole reply, in this order.
    return sendLongJson(context, ['{"snapshot":', jsonUpTo(frame, 'cabinets'), '[', ...cabinets, ']}}']);
  });
};
