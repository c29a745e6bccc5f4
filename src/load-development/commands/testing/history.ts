/*
 * Gives tests one known workspace and both directions of its sync: records become the commands
 * that a server would get, and such commands become a cabinet again. Both directions use the same
 * profile and the same receipt, so what `toldOf` returns can go straight into `replayed`. Ids are
 * derived from names, so a test that repeats a name gets the same id again.
 */
import { createRifleProjectileProfile } from '../../model/plans/workspace';
import type { RifleProjectileProfile } from '../../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { projectile, rifle } from '../../model/testing/plan-fixture';
import { stableDevelopmentUuid } from '../../model/values/ids';
import { EMPTY_LOAD_DEVELOPMENT_SNAPSHOT } from '../../store/tables/snapshots';
import { commandsByType } from '../commands';
import type { CabinetBootstrapReply, SyncCommand } from '../envelope';
import { buildCanonicalNormalizedDevelopmentSnapshot } from '../graph';
import { emptyCabinet, type ReplayedCabinet } from '../replayed-cabinet';

/** An id as servers give them. */
export const serverId = (name: string): string => stableDevelopmentUuid(`test|${name}`);

/** A workspace of an account that a server knows. */
export const knownProfile: RifleProjectileProfile = createRifleProjectileProfile(
  { accountId: serverId('owner'), rifle, projectile },
  { now: '2026-05-01T06:00:00.000Z' },
);

export const receipt: CabinetBootstrapReply = {
  scope: {
    ownerUserId: knownProfile.accountId,
    rifleId: serverId('rifle'),
    projectileDefinitionId: serverId('projectile'),
    rifleProjectileProfileId: serverId('profile'),
    workspaceId: serverId('workspace'),
  },
  projectileDefinitionVersionId: serverId('projectile version'),
  rifleSetupVersionId: serverId('setup'),
  rifleConfigurationEpochId: serverId('epoch'),
  clientRifleKey: rifle.id,
  clientProjectileKey: projectile.key,
};

/** What the server hears of the records, as it arrives there. */
export function toldOf(records: Partial<LoadDevelopmentSnapshot>): SyncCommand[] {
  // The test's records are spread last: a test that brings its own `profiles` replaces the known
  // one, and the only receipt here is under `knownProfile.id`.
  const commands = buildCanonicalNormalizedDevelopmentSnapshot({
    snapshot: { ...EMPTY_LOAD_DEVELOPMENT_SNAPSHOT, profiles: [knownProfile], ...records },
    receipts: new Map([[knownProfile.id, receipt]]),
    deviceId: serverId('phone'),
  });
  // Through JSON and back, since members that are undefined vanish on the way, as they would in a
  // request.
  return JSON.parse(JSON.stringify(commands));
}

/** What comes of the server's history on a new phone. */
export function replayed(
  commands: readonly Pick<SyncCommand, 'type' | 'payload' | 'occurredAt'>[],
): ReplayedCabinet {
  const cabinet = emptyCabinet(receipt.scope, knownProfile);
  // One cabinet takes all commands in the order given, so each replay finds what the earlier ones
  // left there.
  for (const { type, payload, occurredAt } of commands) {
    commandsByType.get(type)!.replay(payload, cabinet, occurredAt);
  }
  return cabinet;
}
