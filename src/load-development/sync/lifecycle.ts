import type { Timers } from '../../shared/timers';
import { nextTurn } from '../../shared/timers';
import { storageTrace, storageTraceId } from '../../shared/trace';

const TIME_LIMIT_MS = 120_000;

const TIMED_OUT =
  'Connected synchronization timed out. Its write outcome may still be pending; local records are retained. Retry reconciliation, not the save.';

export interface SyncAttempt {
  /** Names the attempt in the trace. */
  attemptId: string;
  /** Fails once nobody waits for the attempt any more. */
  assertCurrent(): void;
  /** Does something that may take as long as it needs, such as moving files: the time limit stands still. */
  untimed<Result>(work: () => Promise<Result>): Promise<Result>;
  /** Whether another attempt begins as soon as this one ends. */
  isFollowed(): boolean;
}

export type SyncWork = (attempt: SyncAttempt) => Promise<void>;

export interface LifecyclePorts {
  timers: Timers;
  onStart(): void;
  /** Once for an attempt that fails or takes too long. */
  onFailure(error: unknown): void;
  timeoutMs?: number;
}

interface Request {
  token: string;
  work: SyncWork;
}

/**
 * Lets one attempt run at a time. What is asked for meanwhile waits, and of several requests the last one counts. A token
 * says what an attempt is about: what was tried last isn't tried again for the same reason.
 */
export function createProjectionSyncLifecycle({
  timers,
  onStart,
  onFailure,
  timeoutMs = TIME_LIMIT_MS,
}: LifecyclePorts) {
  let isDisposed = false;
  let running: { token: string; cancel(): void } | null = null;
  let waiting: Request | null = null;
  let lastToken: string | null = null;

  async function start({ token, work }: Request): Promise<void> {
    const attemptId = storageTraceId('attempt');
    let isCurrent = true;
    let isOverdue = false;
    let cancelTimer = () => {};
    const startTimer = () => {
      cancelTimer();
      cancelTimer = timers.after(timeoutMs, () => {
        isOverdue = true;
        isCurrent = false;
        const error = new Error(TIMED_OUT);
        storageTrace('sync.effect.fail', { attemptId }, error);
        onFailure(error);
      });
    };
    running = {
      token,
      cancel() {
        isCurrent = false;
        cancelTimer();
      },
    };
    const attempt: SyncAttempt = {
      attemptId,
      assertCurrent() {
        if (isCurrent) return;
        throw new Error('Synchronization observer is no longer current. Local records are retained.');
      },
      async untimed(longWork) {
        cancelTimer();
        try {
          return await longWork();
        } finally {
          if (isCurrent) startTimer();
        }
      },
      isFollowed: () => waiting !== null,
    };

    storageTrace('sync.effect.start', { attemptId });
    onStart();
    startTimer();
    try {
      await nextTurn(timers);
      attempt.assertCurrent();
      await work(attempt);
      attempt.assertCurrent();
      storageTrace('sync.effect.complete', { attemptId });
    } catch (error) {
      const isHeard = !isDisposed && !isOverdue;
      storageTrace(isHeard ? 'sync.effect.fail' : 'sync.effect.error_ignored', { attemptId }, error);
      if (isHeard) onFailure(error);
    }
    cancelTimer();
    lastToken = token;
    running = null;
    const next = waiting;
    waiting = null;
    if (next && !isDisposed && next.token !== lastToken) void start(next);
  }

  return {
    request(token: string, work: SyncWork): void {
      if (isDisposed) return;
      if (running) {
        if (token !== running.token) waiting = { token, work };
      } else if (token === lastToken) {
        storageTrace('sync.effect.token_skip');
      } else {
        void start({ token, work });
      }
    },

    /** What is under way comes to its end unheard, and nothing follows it. */
    dispose(): void {
      isDisposed = true;
      waiting = null;
      running?.cancel();
      storageTrace('sync.effect.cleanup');
    },
  };
}

export type ProjectionSyncLifecycle = ReturnType<typeof createProjectionSyncLifecycle>;

/** Names the attempt that follows a successful one which left something to send; null when there is none to make. */
export function nextSuccessfulSyncFollowUpKey({
  accountId,
  deviceId,
  projectionToken,
  remainingCommandCount,
  lastScheduledKey,
}: {
  accountId: string;
  deviceId: string;
  projectionToken: string;
  remainingCommandCount: number;
  lastScheduledKey: string | null;
}): string | null {
  if (remainingCommandCount <= 0) return null;
  const key = JSON.stringify([accountId, deviceId, projectionToken]);
  return key === lastScheduledKey ? null : key;
}
