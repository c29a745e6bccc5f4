import { createStore } from 'zustand/vanilla';
import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { createBusy } from '../../core/busy';
import type { SecureStore } from '../../platform/secure-store';
import { errorText } from '../../shared/error-text';
import type { RifleProjectileProfile } from '../model/records/plan-types';
import { reconcileLoadDevelopmentScopes } from '../sync/cabinet-scopes';
import { loadOrCreateDevelopmentDeviceRegistration } from '../sync/device';
import type { Workbench } from './workbench';

interface ScopePorts {
  workbench: Workbench;
  secureStore: SecureStore;
  /** Null while the load-development service can't be asked. */
  api(): LoadDevelopmentRequest | null;
  /** Looks for the service at once. */
  reconnect(): void;
}

/** Why a workspace has no ids of the server yet, by the workspace's own id. */
export type ScopeProblems = Readonly<Record<string, string>>;

/**
 * Makes the workspaces known to the server. Until then no run can begin: its commands would name nothing that the server
 * knows. One that the server refuses holds up no other.
 */
export function createServerScopes({ workbench, secureStore, api, reconnect }: ScopePorts) {
  const problems = createStore<ScopeProblems>(() => ({}));
  const busy = createBusy();
  const waiting = () =>
    workbench.getState().snapshot.profiles.filter(({ canonicalScope }) => canonicalScope === null);

  /** Gives why it couldn't be done, or nothing. */
  async function connect(api: LoadDevelopmentRequest, profile: RifleProjectileProfile): Promise<string> {
    try {
      const device = await loadOrCreateDevelopmentDeviceRegistration(secureStore);
      const repository = workbench.repository();
      await reconcileLoadDevelopmentScopes({ api, device, profiles: [profile], repository });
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

  return {
    ...problems,
    busy,

    /** Without a connection nothing happens: it begins again with the next one. */
    async reconcile(): Promise<void> {
      const request = api();
      if (request && workbench.getState().phase === 'open') {
        await busy.run('Connecting this workspace', () => connectAll(request));
      }
    },

    /** The owner asks for it. */
    async retry(): Promise<void> {
      if (api()) return this.reconcile();
      const unreached = waiting().map(({ id }) => [id, 'Reconnect this device, then retry reconciliation.']);
      problems.setState(Object.fromEntries(unreached), true);
      reconnect();
    },
  };
}

export type ServerScopes = ReturnType<typeof createServerScopes>;
