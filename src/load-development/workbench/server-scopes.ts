import { createStore } from 'zustand/vanilla';
import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { createBusy } from '../../core/busy';
import type { SecureStore } from '../../platform/secure-store';
import { errorText } from '../../shared/error-text';
import { reconcileLoadDevelopmentScopes } from '../sync/cabinet-scopes';
import { loadOrCreateDevelopmentDeviceRegistration } from '../sync/device';
import type { Workbench } from './workbench';

interface ScopePorts {
  workbench: Workbench;
  secureStore: SecureStore;
  /** Null while the load-development service can't be asked. */
  api(): LoadDevelopmentRequest | null;
}

/** Why a workspace has no ids of the server yet, by the workspace's own id. */
export type ScopeProblems = Readonly<Record<string, string>>;

/**
 * Makes the workspaces known to the server. Until then no run can begin: its commands would name nothing that the server
 * knows. One that the server refuses holds up no other.
 */
export function createServerScopes({ workbench, secureStore, api }: ScopePorts) {
  const problems = createStore<ScopeProblems>(() => ({}));
  const busy = createBusy();

  async function reconcileAll(request: LoadDevelopmentRequest): Promise<void> {
    const { snapshot } = workbench.getState();
    const waiting = snapshot.profiles.filter(({ canonicalScope }) => canonicalScope === null);
    if (waiting.length === 0) return;
    const device = await loadOrCreateDevelopmentDeviceRegistration(secureStore);
    const repository = workbench.repository();
    const found: Record<string, string> = {};
    for (const profile of waiting) {
      await reconcileLoadDevelopmentScopes({ api: request, device, profiles: [profile], repository }).catch(
        (error) => {
          found[profile.id] = errorText(error, 'The server did not take this workspace.');
        },
      );
    }
    problems.setState(found, true);
    await workbench.refresh();
  }

  return {
    ...problems,
    busy,

    /** Also what RETRY does. Without a connection nothing happens: it begins again with the next one. */
    async reconcile(): Promise<void> {
      const request = api();
      if (!request || workbench.getState().phase !== 'open') return;
      await busy.run('Connecting this workspace', () => reconcileAll(request)).catch(() => {});
    },
  };
}

export type ServerScopes = ReturnType<typeof createServerScopes>;
