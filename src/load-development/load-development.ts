import { createDevelopmentSession } from '../account/development-session/development-session';
import type { Core } from '../core/core';
import { createServerScopes, type ServerScopes } from './workbench/server-scopes';
import { createWorkbench, type Workbench } from './workbench/workbench';

/** The workbench of an owner, with what connects it to the server. */
export interface OwnersBench {
  workbench: Workbench;
  scopes: ServerScopes;
}

/** Opens the workbench of whoever is signed in. */
export function createLoadDevelopment(core: Core) {
  const { platform, storage } = core;
  const connection = core.subject(createDevelopmentSession);
  let bench: OwnersBench | null = null;

  function openBench(ownerUserId: string): OwnersBench {
    const workbench = createWorkbench({
      ownerUserId,
      database: storage.database(),
      secureStore: platform.secureStore,
    });
    const scopes = createServerScopes({
      workbench,
      secureStore: platform.secureStore,
      api: () => connection.getState().loadDevelopmentRequest,
    });
    void workbench.open();
    return { workbench, scopes };
  }

  /** A workspace gets its ids as soon as there is one, and a server that can be asked. */
  function follow({ workbench, scopes }: OwnersBench): () => void {
    const stops = [
      workbench.subscribe(({ snapshot, phase }, before) => {
        if (snapshot.profiles !== before.snapshot.profiles || phase !== before.phase) void scopes.reconcile();
      }),
      connection.subscribe(({ loadDevelopmentRequest }, before) => {
        if (loadDevelopmentRequest !== before.loadDevelopmentRequest) void scopes.reconcile();
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }

  let stopFollowing = () => {};
  return {
    /** The same one for as long as the owner stays: what lies open is still there when the tab is shown again. */
    benchOf(ownerUserId: string): OwnersBench {
      if (bench?.workbench.ownerUserId !== ownerUserId) {
        stopFollowing();
        bench = openBench(ownerUserId);
        stopFollowing = follow(bench);
      }
      return bench;
    },
  };
}
