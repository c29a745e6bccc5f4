import { createStore } from 'zustand/vanilla';
import type { Core } from '../../core/core';

export type DevelopmentSyncPhase = 'checking' | 'offline' | 'queued' | 'synchronized' | 'error' | 'conflict';

export interface DevelopmentSync {
  state: DevelopmentSyncPhase;
  detail: string;
}

const UNKNOWN: DevelopmentSync = { state: 'checking', detail: '' };

/** Whether the server has all load-development records, as the workbench says. */
export function createDevelopmentSyncState({ session, platform: { timers } }: Core) {
  const { setState, ...store } = createStore<DevelopmentSync>(() => UNKNOWN);
  let cancel = () => {};
  const askers = new Set<() => void>();
  let unsentSince: string | null = null;

  function tell(sync: DevelopmentSync): void {
    const now = store.getState();
    if (sync.state !== now.state || sync.detail !== now.detail) setState(sync, true);
  }

  session.onAccountChange(() => {
    unsentSince = null;
    cancel();
    tell(UNKNOWN);
  });
  return {
    ...store,

    /** The owner wants everything in step now. */
    ask(): void {
      for (const answer of askers) answer();
    },

    /** Gives its own end. */
    onAsk(answer: () => void): () => void {
      askers.add(answer);
      return () => askers.delete(answer);
    },

    /** Somebody has signed in, and may not know what was saved on this phone since it was last in step. */
    tellUnsent(since: string): void {
      unsentSince = since;
    },

    /** Gives that time once; null when nobody has to be told. */
    takeUnsentSince(): string | null {
      const since = unsentSince;
      unsentSince = null;
      return since;
    },

    report(state: DevelopmentSyncPhase, detail = ''): void {
      cancel();
      tell({ state, detail });
    },

    /** Says it after so long, unless there is something else to say by then: what is over at once is nothing to read about. */
    reportAfter(ms: number, state: DevelopmentSyncPhase, detail = ''): void {
      cancel();
      cancel = timers.after(ms, () => tell({ state, detail }));
    },
  };
}

export type DevelopmentSyncState = ReturnType<typeof createDevelopmentSyncState>;
