import { createStore } from 'zustand/vanilla';
import type { DevelopmentSession } from '../../../account/development-session/development-session';
import type { LoadDevelopmentRequest } from '../../../account/development-session/request';
import { createBusy } from '../../../core/busy';
import type { SecureStore } from '../../../platform/secure-store';
import { errorText } from '../../../shared/error-text';
import { nowIso } from '../../../shared/times';
import type { RifleProjectileProfile } from '../../model/records/plan-types';
import { reconcileLoadDevelopmentScopes } from '../../sync/cabinet-scopes';
import { loadOrCreateDevelopmentDeviceRegistration } from '../../sync/device';
import type { Workbench } from '../workbench';

interface ScopePorts {
  workbench: Workbench;
  secureStore: SecureStore;
  connection: Pick<DevelopmentSession, 'getState' | 'reconnect'>;
  /** What the cabinet says of a rifle by now; nothing when it has left. */
  chamberingOf(rifleId: string): string | null | undefined;
}

/** Why a workspace has no ids of the server yet, by the workspace's own id. */
export type ScopeProblems = Readonly<Record<string, string>>;

/**
 * Makes the workspaces known to the server. Until then no run can begin: its commands would name nothing that the server
 * knows. One that the server refuses holds up no other.
 */
export function createServerScopes({ workbench, secureStore, connection, chamberingOf }: ScopePorts) {
  const problems = createStore<ScopeProblems>(() => ({}));
  const busy = createBusy();
  const waiting = () =>
    workbench.getState().snapshot.profiles.filter(({ canonicalScope }) => canonicalScope === null);

  /** The server takes no rifle without its chambering, which may have been added since the workspace was opened. */
  async function withChambering(profile: RifleProjectileProfile): Promise<RifleProjectileProfile> {
    const calibre = profile.rifle.calibre || chamberingOf(profile.rifle.id);
    if (!calibre || calibre === profile.rifle.calibre) return profile;
    const complete = { ...profile, rifle: { ...profile.rifle, calibre }, updatedAt: nowIso() };
    await workbench.repository().saveProfile(complete);
    return complete;
  }

  /** Gives why it couldn't be done, or nothing. */
  async function connect(api: LoadDevelopmentRequest, profile: RifleProjectileProfile): Promise<string> {
    try {
      const device = await loadOrCreateDevelopmentDeviceRegistration(secureStore);
      const repository = workbench.repository();
      const profiles = [await withChambering(profile)];
      await reconcileLoadDevelopmentScopes({ api, device, profiles, repository });
      await workbench.refresh();
      return '';
    } catch (error) {
      return errorText(error, 'The server did not take this workspace.');
    }
  }

  async function connectAll(request: LoadDevelopmentRequest): Promise<void> {
    const tried: Record<string, string> = {};
    const next = () => waiting().find(({ id }) => !(id in tried));
    // Asked again each time: another workspace may have been opened meanwhile.
    for (let profile = next(); profile; profile = next()) tried[profile.id] = await connect(request, profile);
    problems.setState(tried, true);
  }

  /** Without a connection nothing happens: it begins again with the next one. */
  async function reconcile(): Promise<void> {
    const request = connection.getState().loadDevelopmentRequest;
    if (request && workbench.getState().phase === 'open') {
      await busy.run('Connecting this workspace', () => connectAll(request));
    }
  }

  return {
    ...problems,
    busy,
    reconcile,

    /** The owner asks for it, and hears why it can't be done yet. */
    async retry(): Promise<void> {
      const { loadDevelopmentRequest, connectedDevelopmentReason } = connection.getState();
      if (loadDevelopmentRequest) return reconcile();
      const reason = connectedDevelopmentReason || 'Reconnect this device, then retry reconciliation.';
      problems.setState(Object.fromEntries(waiting().map(({ id }) => [id, reason])), true);
      connection.reconnect();
    },
  };
}

export type ServerScopes = ReturnType<typeof createServerScopes>;
