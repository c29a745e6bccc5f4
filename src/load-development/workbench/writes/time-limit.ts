import { systemTimers } from '../../../shared/timers';

/** How long an operation of the workbench may take before the owner hears about it. */
export const LOAD_DEVELOPMENT_OPEN_TIMEOUT_MS = 20_000;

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
    const error = new Error(
      `${operationName} took too long. Your local data remains safe. Retry the operation.`,
    );
    stopTimer = systemTimers.after(timeoutMs, () => reject(error));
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
