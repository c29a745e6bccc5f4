import { storageTrace } from '../../../shared/trace';
import { LoadDevelopmentCommitOutcomeUnknownError } from '../../store/plan-commits/commit-identity';

/** How a save ended, and whether the screen shows it. */
export type ReadbackOutcome =
  | { status: 'saved' }
  | { status: 'saved_refresh_failed' | 'save_not_confirmed' | 'save_outcome_unknown'; error: Error };

const asError = (failure: unknown): Error =>
  failure instanceof Error ? failure : new Error(String(failure));

/** Waits for the save and then reads the stored records again. Never fails. */
export async function settleCommittedReadback(
  completion: Promise<unknown>,
  refresh: () => Promise<unknown>,
  operationId?: string,
): Promise<ReadbackOutcome> {
  const fields = operationId ? { operationId } : {};
  storageTrace('readback.start', fields);
  try {
    await completion;
  } catch (error) {
    const isUnknown = error instanceof LoadDevelopmentCommitOutcomeUnknownError;
    storageTrace(isUnknown ? 'readback.save_unknown' : 'readback.save_fail', fields, error);
    return { status: isUnknown ? 'save_outcome_unknown' : 'save_not_confirmed', error: asError(error) };
  }
  try {
    await refresh();
  } catch (error) {
    storageTrace('readback.refresh_fail', fields, error);
    return { status: 'saved_refresh_failed', error: asError(error) };
  }
  storageTrace('readback.saved', fields);
  return { status: 'saved' };
}

/** A route is held against the records only while they are known to be what is stored. */
export const canReconcileSavedRoute = (now: { busy: boolean; postCommitRefreshError: boolean }): boolean =>
  !now.busy && !now.postCommitRefreshError;
