import { createStore } from 'zustand/vanilla';
import type { Core } from '../../core/core';

export type DevelopmentSyncPhase = 'checking' | 'offline' | 'queued' | 'synchronized' | 'error' | 'conflict';

export interface DevelopmentSync {
  state: DevelopmentSyncPhase;
  detail: string;
}

const UNKNOWN: DevelopmentSync = { state: 'checking', detail: '' };

/** Whether the server has all load-development records, as the workbench says. It knows once it has been opened. */
export function createDevelopmentSyncState({ session }: Core) {
  const { setState, ...store } = createStore<DevelopmentSync>(() => UNKNOWN);
  session.onAccountChange(() => setState(UNKNOWN, true));
  return {
    ...store,
    report(state: DevelopmentSyncPhase, detail = ''): void {
      const now = store.getState();
      if (state !== now.state || detail !== now.detail) setState({ state, detail }, true);
    },
  };
}

/** Something is known to be wanting: until then the app's sign speaks of the cabinet alone. */
export const needsAttention = ({ state }: DevelopmentSync): boolean =>
  state === 'queued' || state === 'error' || state === 'conflict';
