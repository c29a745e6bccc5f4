import { systemTimers } from '../../../shared/timers';

/** How long an operation of the workbench may take before the owner hears about it. */
export const LOAD_DEVELOPMENT_OPEN_TIMEOUT_MS = 20_000;

class TookTooLong extends Error {
  constructor(
    operationName: string,
    readonly operation: Promise<unknown>,
  ) {
    super(`${operationName} took too long. Your local data remains safe. Retry the operation.`);
  }
}

/** What has failed for its time alone may still succeed: then this is done. */
export function whenDoneAfterAll(error: unknown, then: () => void): void {
  if (error instanceof TookTooLong) error.operation.then(then, () => {});
}

/** Fails when the operation takes too long. It isn't cancelled by that: what it still stores stays stored. */
export async function withLoadDevelopmentTimeout<Result>(
  operation: Promise<Result>,
  {
    operationName,
    timeoutMs = LOAD_DEVELOPMENT_OPEN_TIMEOUT_MS,
  }: { operationName: string; timeoutMs?: number },
): Promise<Result> {
  if (!isDuration(timeoutMs)) throw new Error('Load Development timeout must be a positive finite number.');
  let stopTimer = () => {};
  const overdue = new Promise<never>((_, reject) => {
    stopTimer = systemTimers.after(timeoutMs, () => reject(new TookTooLong(operationName, operation)));
  });
  try {
    return await Promise.race([operation, overdue]);
  } finally {
    stopTimer();
  }
}

export function isDuration(ms: number): boolean {
  return Number.isFinite(ms) && ms > 0;
}
