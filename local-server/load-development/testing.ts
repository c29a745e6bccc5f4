/*
 * Gives tests a way to the load-development service over the app's own request code, and a
 * hand-driven phone on top of it. openBarePhone opens a session, introduces a device, then
 * bootstraps a workspace, and its later commands carry the scope that the bootstrap answered. A
 * commit takes two calls: the server is first asked for its current versions, then sent the
 * commands with those versions as the expected ones. requestOf and send are also handed out
 * singly, so a test can let something happen between the two.
 */
import { createLoadDevelopmentRequest } from '../../src/account/development-session/request';
import type { SyncCommand } from '../../src/load-development/commands/envelope';
import { createRifleProjectileProfile } from '../../src/load-development/model/plans/workspace';
import { projectile, rifle } from '../../src/load-development/model/testing/plan-fixture';
import { createDevelopmentId } from '../../src/load-development/model/values/ids';
import { createLoadDevelopmentCabinetBootstrapBody } from '../../src/load-development/sync/cabinet-body';
import { bootstrapLoadDevelopmentCabinetScope } from '../../src/load-development/sync/cabinet-scopes';
import {
  type AtomicSyncReceipt,
  type AtomicSyncRequest,
  aggregateKey,
  type SyncPreflight,
  syncCommandAggregate,
  validateAtomicSyncReceipt,
} from '../../src/load-development/sync/pass/protocol';
import type { Fault } from '../faults';
import { failureBody } from '../requests';
import type { LocalServer } from '../server';
import type { startServer } from '../testing';
import { rolledBack } from './commits';

type Server = Pick<ReturnType<typeof startServer>, 'ask'> & { server: Pick<LocalServer, 'request'> };
type SignedIn = Record<string, string>;

/** The app's own way to the load-development service, in a session of its own for whoever the headers sign in. */
export async function openDevelopmentService({ server, ask }: Server, signedIn: SignedIn) {
  // The session is asked for with the account's headers; from then on the request function built
  // from it speaks to the server.
  const { body: session } = await ask('GET /auth/load-development-session', undefined, signedIn);
  const ownerUserId: string = session.ownerUserId;
  return { api: createLoadDevelopmentRequest(session, server.request), ownerUserId };
}

/** What a commit meets when another phone was faster. */
export const ROLLED_BACK: Fault = {
  kind: 'status',
  status: 409,
  // The key differs from commit to commit, so the body is built from the request at hand rather
  // than fixed in advance.
  body: (request) =>
    failureBody('Another phone was faster.', {
      code: 'version_conflict',
      ...rolledBack(request.header('Idempotency-Key')),
    }),
};

/** A phone that speaks to the service by hand: it has introduced itself and one workspace, and keeps nothing. */
export async function openBarePhone(server: Server, signedIn: SignedIn, members: Partial<typeof rifle> = {}) {
  const { api, ownerUserId } = await openDevelopmentService(server, signedIn);
  const deviceId = createDevelopmentId('device');
  await api('/v1/load-development/devices', { method: 'POST', body: { id: deviceId } });
  // Another id in members must reach the projectile too, which is why rifleId below is taken from
  // the merged rifle and not from the fixture.
  const owned = { ...rifle, ...members };
  const profile = createRifleProjectileProfile({
    accountId: ownerUserId,
    rifle: owned,
    projectile: { ...projectile, rifleId: owned.id, diameterInches: 0.264 },
  });
  const { scope } = await bootstrapLoadDevelopmentCabinetScope({
    api,
    idempotencyKey: profile.workspaceId,
    cabinet: createLoadDevelopmentCabinetBootstrapBody(profile),
  });

  const command = (type: string, payload: SyncCommand['payload']): SyncCommand => {
    const commandId = createDevelopmentId('command');
    return {
      commandId,
      idempotencyKey: commandId,
      actorUserId: ownerUserId,
      deviceId,
      occurredAt: '2026-05-01T06:00:00.000Z',
      baseVersion: null,
      scope,
      type,
      payload,
    };
  };

  /** What a commit of these commands says, made with the server's versions of now. */
  async function requestOf(commands: SyncCommand[]): Promise<AtomicSyncRequest> {
    // Several commands can touch one aggregate. The map keeps one entry for each key, so three
    // commands on two aggregates ask for two heads.
    const aggregates = new Map(
      commands.map(syncCommandAggregate).map((aggregate) => [aggregateKey(aggregate), aggregate]),
    );
    const { heads } = (await api('/v1/load-development/sync/heads', {
      method: 'POST',
      body: {
        deviceId,
        workspaceId: scope.workspaceId,
        aggregates: [...aggregates.values()],
        commandIds: [],
      },
    })) as SyncPreflight;
    // Each call makes a new transaction id, so sending one request twice is a retry, whereas
    // building it twice makes two commits.
    return { transactionId: createDevelopmentId('commit'), deviceId, expectedVersions: heads, commands };
  }

  async function send(request: AtomicSyncRequest): Promise<AtomicSyncReceipt> {
    const headers = { 'Idempotency-Key': request.transactionId };
    const reply = await api('/v1/load-development/sync/commit', { method: 'POST', body: request, headers });
    return validateAtomicSyncReceipt(reply, request);
  }

  return {
    api,
    ownerUserId,
    scope,
    command,
    requestOf,
    send,
    commit: async (...commands: SyncCommand[]) => send(await requestOf(commands)),
    // Without arguments it starts at the beginning; for more, pass the nextCursor of the last
    // reply while hasMore holds.
    pull: (cursor = 0, limit = 200) =>
      api(`/v1/load-development/sync/pull?cursor=${cursor}&limit=${limit}`) as Promise<{
        changes: { payload: { command: SyncCommand } }[];
        nextCursor: number;
        hasMore: boolean;
      }>,
  };
}
