/*
 * Builds the reply with which a server hands an owner's workspaces to a phone, as plain data for
 * the restore tests. `sentWhole` puts records through the phone's own outbox and command adapter,
 * `cabinetOf` lays such commands into a cabinet as its history, and `replyOf` wraps one or more
 * cabinets in a snapshot of the owner. The server's ids come from one receipt and the phone's own
 * keys from `knownProfile`, so commands, profile and workspace agree with one another.
 */
import type { Stored } from '../../../shared/stored-values';
import type { SyncCommand } from '../../commands/envelope';
import { adaptLoadDevelopmentOutboxRecord } from '../../commands/projections';
import { knownProfile, receipt, serverId } from '../../commands/testing/history';
import { COLLECTIONS, kindOf } from '../../kinds/kinds';
import { keyOf } from '../../kinds/record-members';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { createLoadDevelopmentOutboxRecord } from '../../store/queue/outbox';

export const { scope } = receipt;
export const OWNER = scope.ownerUserId;

/**
 * One fixed time serves for all that is dated here. A test that depends on who worked last has to
 * put its own `occurredAt` into the commands.
 */
const T = '2026-05-01T06:00:00.000Z';

/** The commands with which a phone sends the records whole. */
export function sentWhole(records: Partial<LoadDevelopmentSnapshot>): SyncCommand[] {
  const resolveScope = () => scope;
  return COLLECTIONS.flatMap((name) => {
    const { command, pulledAs } = kindOf(name);
    // A kind without `pulledAs` yields no command, so records of such a kind drop out without a
    // word.
    if (!pulledAs) return [];
    return (records[name] ?? []).map((record) => {
      // Whatever its state, a record is queued as a creation with its whole content as the
      // payload, so one command per record is enough.
      const queued = createLoadDevelopmentOutboxRecord({
        accountId: OWNER,
        entityType: command.entityType,
        entityId: keyOf(name, record),
        operation: 'create',
        payloadJson: JSON.stringify(record),
        now: T,
      });
      return adaptLoadDevelopmentOutboxRecord(queued, { deviceId: serverId('phone'), resolveScope });
    });
  });
}

/** The tests' workspace as the server gives it, with this history. */
export const cabinetOf = (commands: readonly SyncCommand[], members: Stored = {}) => ({
  scope,
  rifle: {
    id: scope.rifleId,
    clientKey: knownProfile.rifle.id,
    name: knownProfile.rifle.name,
    make: null,
    model: null,
    caliber: knownProfile.rifle.calibre,
  },
  projectile: {
    id: scope.projectileDefinitionId,
    clientKey: knownProfile.projectile.key,
    stableId: knownProfile.projectile.key,
    version: 1,
    versionId: receipt.projectileDefinitionVersionId,
    manufacturer: knownProfile.projectile.manufacturer,
    model: knownProfile.projectile.model,
    weightGrains: '140',
    diameter: null,
    partNumber: null,
  },
  profile: {
    id: scope.rifleProjectileProfileId,
    ownerUserId: OWNER,
    rifleId: scope.rifleId,
    projectileDefinitionId: scope.projectileDefinitionId,
    projectileDefinitionVersionId: receipt.projectileDefinitionVersionId,
    rifleSetupVersionId: receipt.rifleSetupVersionId,
    configurationEpochId: receipt.rifleConfigurationEpochId,
    name: knownProfile.name,
    notes: '',
    createdAt: T,
    updatedAt: T,
  },
  workspace: {
    id: scope.workspaceId,
    ownerUserId: OWNER,
    rifleProjectileProfileId: scope.rifleProjectileProfileId,
    createdAt: T,
    updatedAt: T,
  },
  commands,
  artifactRefs: [],
  aiAuditRefs: [],
  acceptedLoads: [],
  ...members,
});

/**
 * Two workspaces of the same owner are simply two cabinets in one reply.
 */
export const replyOf = (...cabinets: object[]) => ({
  snapshot: {
    schemaVersion: 3,
    ownerUserId: OWNER,
    generatedAt: T,
    cabinets,
    safetyAcknowledgements: [],
  },
});
