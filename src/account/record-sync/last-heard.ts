import { createStore } from 'zustand/vanilla';
import type { Timers } from '../../shared/timers';

/**
 * How often a phone in front asks what others have entered: somebody may be reading a charge from it. A question without news takes a few
 * hundred bytes, and a phone that nobody holds soon turns its screen off.
 */
export const LOOK_EVERY_MS = 20_000;
/** What was heard this long ago is still new to whoever opens another page, or dials. */
export const RECENT_MS = 10_000;
/** The next answer may take a moment. After that nobody knows any more whether another phone has changed something. */
const HOLDS_MS = LOOK_EVERY_MS + 10_000;

/** All who ask do so at the same moments: in between, the radio sleeps. */
export const untilNextLook = (monotonicMs: number): number => LOOK_EVERY_MS - (monotonicMs % LOOK_EVERY_MS);

interface LastHeard {
  /** When the phone last had all that the server has. */
  at: string | null;
  atMs: number;
  /** Whether "in step" still holds. */
  isRecent: boolean;
}

const NEVER: LastHeard = { at: null, atMs: Number.NEGATIVE_INFINITY, isRecent: false };

export interface LastHeardPorts {
  timers: Timers;
  monotonicMs(): number;
  nowIso(): string;
}

/** How old it is what the phone knows of the server's record. */
export function createLastHeard({ timers, monotonicMs, nowIso }: LastHeardPorts) {
  const { setState, ...store } = createStore<LastHeard>(() => NEVER);
  let cancel = () => {};
  return {
    ...store,
    hear(): void {
      cancel();
      setState({ at: nowIso(), atMs: monotonicMs(), isRecent: true });
      cancel = timers.after(HOLDS_MS, () => setState({ isRecent: false }));
    },
    forget(): void {
      cancel();
      setState(NEVER);
    },
  };
}
