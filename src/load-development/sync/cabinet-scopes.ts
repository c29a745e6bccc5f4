/*
 * Obtains the service's ids for local workspaces and stores them with their profiles. A
 * reconciliation first checks the server's capabilities if some projectile has no known diameter,
 * then registers the device, then takes the workspaces one at a time. For each, a body is built
 * and posted, the ids in the reply are checked, and owner and local keys are compared with the
 * profile before the repository is written.
 */
import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { isSameContent } from '../../shared/same-content';
import { membersOf } from '../../shared/stored-values';
import type { CabinetBootstrapReply } from '../commands/envelope';
import { requireServerUuid } from '../commands/server-ids';
import type { RifleProjectileProfile } from '../model/records/plan-types';
import type { SQLiteLoadDevelopmentRepository } from '../store/repository';
import { type CabinetBootstrapBody, createLoadDevelopmentCabinetBootstrapBody } from './cabinet-body';
import { type LoadDevelopmentDeviceRegistration, registerLoadDevelopmentDevice } from './device';

export const NULLABLE_PROJECTILE_DIAMETER_SERVER_UPDATE_REQUIRED =
  'Server update required before a workspace with an unknown projectile diameter can synchronize.';

/**
 * The members are literal types, so a value of this type can only describe a server that passed
 * the check. A change here has to be made in CAPABILITIES as well.
 */
export interface LoadDevelopmentCapabilities {
  schemaVersion: 1;
  nullableProjectileDiameter: true;
  workspaceSchemaVersions: readonly [1, 2, 3];
}

const CAPABILITIES: LoadDevelopmentCapabilities = {
  schemaVersion: 1,
  nullableProjectileDiameter: true,
  workspaceSchemaVersions: [1, 2, 3],
};

export function nullableProjectileDiameterCapability(reply: unknown): LoadDevelopmentCapabilities {
  const members = membersOf(reply);
  // Walks the expected members, not those of the reply, so extra members don't matter but a
  // missing or different one fails. Versions [1, 2] are refused, since [1, 2, 3] is expected.
  const isAble = Object.entries(CAPABILITIES).every(([name, value]) => isSameContent(members[name], value));
  if (!isAble) throw new Error(NULLABLE_PROJECTILE_DIAMETER_SERVER_UPDATE_REQUIRED);
  return { ...CAPABILITIES };
}

export async function requireNullableProjectileDiameterCapability(
  api: LoadDevelopmentRequest,
): Promise<LoadDevelopmentCapabilities> {
  // A failed request becomes null and goes through the same check as a reply, so callers don't get
  // the request's own error.
  const reply = await api('/v1/load-development/capabilities').catch(() => null);
  return nullableProjectileDiameterCapability(reply);
}

/** In this order: the first one that can't be an id is named. */
const IDS: readonly [read: (reply: CabinetBootstrapReply) => unknown, label: string][] = [
  [({ scope }) => scope.ownerUserId, 'Bootstrap owner ID'],
  [({ scope }) => scope.rifleId, 'Bootstrap rifle ID'],
  [({ scope }) => scope.projectileDefinitionId, 'Bootstrap projectile ID'],
  [({ scope }) => scope.rifleProjectileProfileId, 'Bootstrap profile ID'],
  [({ scope }) => scope.workspaceId, 'Bootstrap workspace ID'],
  [(reply) => reply.projectileDefinitionVersionId, 'Bootstrap projectile version ID'],
  [(reply) => reply.rifleSetupVersionId, 'Bootstrap rifle setup version ID'],
  [(reply) => reply.rifleConfigurationEpochId, 'Bootstrap rifle configuration epoch ID'],
];

/** The same key reaches the same cabinet, however often it is asked for. */
export async function bootstrapLoadDevelopmentCabinetScope({
  api,
  idempotencyKey,
  cabinet,
}: {
  api: LoadDevelopmentRequest;
  idempotencyKey: string;
  cabinet: CabinetBootstrapBody;
}): Promise<CabinetBootstrapReply> {
  // Checked before the request, so a malformed key is never sent.
  requireServerUuid(idempotencyKey, 'Cabinet bootstrap idempotency key');
  const reply = (await api('/v1/load-development/bootstrap/cabinet', {
    method: 'POST',
    body: cabinet,
    headers: { 'Idempotency-Key': idempotencyKey },
  })) as CabinetBootstrapReply;
  // The cast above checks nothing at run time. Without this test, a reply that lacks its scope
  // would fail inside the first reader of IDS with a bare TypeError.
  const { scope } = membersOf(reply);
  if (!scope) throw new Error('The load-development service answered without the workspace’s ids.');
  for (const [read, label] of IDS) requireServerUuid(read(reply), label);
  return reply;
}

/**
 * Asks for the one repository method used here, so any object with that method will do.
 */
type ScopeKeeper = Pick<SQLiteLoadDevelopmentRepository, 'reconcileProfileCanonicalScope'>;

/** Makes one workspace known to the service, and keeps the ids that it gives it, once and for all. */
export async function introduceWorkspace(
  api: LoadDevelopmentRequest,
  profile: RifleProjectileProfile,
  repository: ScopeKeeper,
): Promise<CabinetBootstrapReply> {
  // The workspace's own id is the idempotency key, so a repeat after a lost reply or a failed
  // write asks with the same key. The body is built while the arguments are evaluated, so an
  // incomplete profile throws before anything is sent.
  const reply = await bootstrapLoadDevelopmentCabinetScope({
    api,
    idempotencyKey: profile.workspaceId,
    cabinet: createLoadDevelopmentCabinetBootstrapBody(profile),
  });
  // This and the next comparison must stay ahead of the write: otherwise ids that belong to
  // another account, rifle or projectile would be stored with this profile.
  if (reply.scope.ownerUserId !== profile.accountId) {
    throw new Error("Cabinet bootstrap returned another account's scope.");
  }
  const { rifle, projectile } = profile;
  if (reply.clientRifleKey !== rifle.id || reply.clientProjectileKey !== projectile.key) {
    throw new Error('Cabinet bootstrap returned a different local rifle/projectile identity.');
  }
  // These three ids sit beside the scope in the reply but are stored together with its members as
  // one flat scope.
  const { projectileDefinitionVersionId, rifleSetupVersionId, rifleConfigurationEpochId } = reply;
  await repository.reconcileProfileCanonicalScope(profile, {
    ...reply.scope,
    projectileDefinitionVersionId,
    rifleSetupVersionId,
    rifleConfigurationEpochId,
  });
  return reply;
}

export interface ScopeReconciliation {
  api: LoadDevelopmentRequest;
  device: LoadDevelopmentDeviceRegistration;
  profiles: readonly RifleProjectileProfile[];
  repository: ScopeKeeper;
}

/** The same for several workspaces; the first one that the service refuses ends it. */
export async function reconcileLoadDevelopmentScopes({
  api,
  device,
  profiles,
  repository,
}: ScopeReconciliation): Promise<Map<string, CabinetBootstrapReply>> {
  const isDiameterUnknown = profiles.some(({ projectile }) => projectile.diameterInches === null);
  // Comes before registration, so a server that can't take an unknown diameter stops the run
  // before the device or any workspace is sent.
  if (isDiameterUnknown) await requireNullableProjectileDiameterCapability(api);
  await registerLoadDevelopmentDevice({ api, device });
  const replies = new Map<string, CabinetBootstrapReply>();
  // Each workspace is stored before the next is sent. If the second of three is refused, the first
  // keeps its stored ids, the third is never sent, and the caller gets the error instead of the
  // map. An empty list still registers the device.
  for (const profile of profiles) replies.set(profile.id, await introduceWorkspace(api, profile, repository));
  return replies;
}
