/*
 * Keeps at most one exchange in flight and one timer pending. A passing failure sets the timer for
 * another run with a growing delay, while a success, a manual retry or a planned refresh starts
 * the count of retries anew. Disposal is final: it stops the timer, and a reply that still arrives
 * is dropped.
 */
import type { Timers } from '../../shared/timers';
import type { CanonicalSession } from './canonical-session';
import { isTransientSessionExchangeFailure } from './exchange';

const LONGEST_RETRY_MS = 8000;

export interface SessionLifecycleOptions {
  exchange(): Promise<CanonicalSession>;
  onSuccess(session: CanonicalSession): void;
  onFailure(error: unknown, willRetry: boolean): void;
  timers: Timers;
  maxTransientRetries?: number;
  baseRetryMs?: number;
}

/** Runs the exchange, one at a time, and again after a failure that may pass. */
export function createSessionLifecycle({
  exchange,
  onSuccess,
  onFailure,
  timers,
  maxTransientRetries = 3,
  baseRetryMs = 1000,
}: SessionLifecycleOptions) {
  let isDisposed = false;
  let isInFlight = false;
  let retries = 0;
  let cancelTimer = () => {};

  function runAfter(delayMs: number): void {
    cancelTimer();
    cancelTimer = timers.after(delayMs, run);
  }

  function succeeded(session: CanonicalSession): void {
    if (isDisposed) return;
    retries = 0;
    // Comes before the callback, so that a refresh planned inside it keeps its timer.
    cancelTimer();
    onSuccess(session);
  }

  function failed(error: unknown): void {
    if (isDisposed) return;
    const willRetry = isTransientSessionExchangeFailure(error) && retries < maxTransientRetries;
    onFailure(error, willRetry);
    if (!willRetry) return;
    // Counted up only afterwards: with the defaults the waits are 1000, 2000 and 4000 ms. The cap
    // matters from a fifth retry on, where 16000 becomes 8000.
    runAfter(Math.min(LONGEST_RETRY_MS, baseRetryMs * 2 ** retries));
    retries += 1;
  }

  function run(): void {
    // A call during an exchange is dropped, not queued.
    if (isDisposed || isInFlight) return;
    isInFlight = true;
    exchange()
      .then(succeeded, failed)
      .finally(() => {
        isInFlight = false;
      });
  }

  function retryNow(): void {
    retries = 0;
    cancelTimer();
    run();
  }

  return {
    start: retryNow,
    retryNow,
    /** Renews the session later on. */
    refreshAfter(delayMs: number): void {
      if (isDisposed) return;
      retries = 0;
      runAfter(delayMs);
    },
    dispose(): void {
      isDisposed = true;
      cancelTimer();
    },
  };
}
