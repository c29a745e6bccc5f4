import type { Workbench } from '../workbench';

/** The workbench says itself why something wasn't saved; for who waits for it, that is a failure with that reason. */
export async function requireDone(workbench: Workbench, isDone: Promise<boolean>): Promise<void> {
  if (await isDone) return;
  const { problem, readback } = workbench.getState();
  throw new Error(problem || readback?.message);
}
