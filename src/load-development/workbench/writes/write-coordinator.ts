import { systemTimers } from '../../../shared/timers';
import { storageTrace, storageTraceId } from '../../../shared/trace';
import { isDuration } from './time-limit';

export type WriteStart<Result> =
  | { started: false; error: Error }
  | {
      started: true;
      operationId: string;
      completion: Promise<Result>;
      /** Lets the next write begin. To be called in every case, once what was written has been read back. */
      release(): void;
    };

/** Lets one write begin at a time, so that no two actions leave the workspace in a state that nobody chose. */
export interface WriteCoordinator {
  readonly inFlight: boolean;
  start<Result>(work: () => Result | Promise<Result>, onSlow: () => void): WriteStart<Result>;
}

export function createLoadDevelopmentWriteCoordinator(slowAfterMs: number): WriteCoordinator {
  if (!isDuration(slowAfterMs)) {
    throw new Error('Load Development write timeout must be a positive finite number.');
  }
  let running: Promise<unknown> | null = null;

  return {
    get inFlight() {
      return running !== null;
    },
    start(work, onSlow) {
      if (running) {
        storageTrace('write.rejected');
        const error = new Error(
          'Another Load Development action is still saving. Wait for its completion before starting a different action.',
        );
        return { started: false, error };
      }
      const operationId = storageTraceId('operation');
      storageTrace('write.start', { operationId });
      const completion = Promise.resolve().then(work);
      running = completion;
      const stopTimer = systemTimers.after(slowAfterMs, onSlow);
      const release = () => {
        stopTimer();
        if (running === completion) running = null;
      };
      completion.then(
        () => {
          stopTimer();
          storageTrace('write.complete', { operationId });
        },
        (error) => {
          storageTrace('write.fail', { operationId }, error);
          release();
        },
      );
      return { started: true, operationId, completion, release };
    },
  };
}
