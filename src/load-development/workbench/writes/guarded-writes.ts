import type { StoreApi } from 'zustand/vanilla';
import { storageReason } from '../../../shared/storage-reason';
import { type ReadbackOutcome, settleCommittedReadback } from './readback';
import { LOAD_DEVELOPMENT_OPEN_TIMEOUT_MS, whenDoneAfterAll } from './time-limit';
import { createLoadDevelopmentWriteCoordinator } from './write-coordinator';

export interface WriteState {
  /** What is being saved or read, in the owner's words; empty when nothing is. */
  busy: string;
  /** Why the last action failed; empty once one has succeeded. */
  problem: string;
  /** It was refused before there was anything to save. */
  isRefused?: boolean;
  /** Set while the screen may not show what is stored: only reading it again ends that. */
  readback: { message: string; isOutcomeUnknown: boolean } | null;
}

export const NO_WRITE: WriteState = { busy: '', problem: '', readback: null };

interface WritePorts {
  state: Pick<StoreApi<WriteState>, 'getState' | 'setState'>;
  /** Reads the stored records again. */
  refresh(): Promise<void>;
}

/** Why an action can't be done as things stand. */
export class Refusal extends Error {}

/** A failure with its cause: that a save "was not stored" helps nobody. */
export function wholeReason(error: unknown): string {
  const message = storageReason(error, 'Load-development operation failed.');
  const cause = storageReason((error as { cause?: unknown } | null)?.cause, '');
  return cause && !message.includes(cause) ? `${message} ${cause}` : message;
}

/** Lets one write run at a time, reads back what it left, and says truthfully how it ended. */
export function createGuardedWrites({ state, refresh }: WritePorts) {
  const writes = createLoadDevelopmentWriteCoordinator(LOAD_DEVELOPMENT_OPEN_TIMEOUT_MS);

  function told(label: string, outcome: ReadbackOutcome): Partial<WriteState> {
    switch (outcome.status) {
      case 'saved':
        return { problem: '' };
      case 'saved_refresh_failed': {
        const message = `${label} was saved on this device. Do not repeat the save. The screen could not be refreshed: ${outcome.error.message}`;
        return { problem: '', readback: { message, isOutcomeUnknown: false } };
      }
      case 'save_not_confirmed':
        return {
          problem: wholeReason(outcome.error),
          isRefused: outcome.error instanceof Refusal || undefined,
        };
      case 'save_outcome_unknown':
        return { problem: '', readback: { message: outcome.error.message, isOutcomeUnknown: true } };
    }
  }

  /** A slow phone shows what is stored as soon as it has read it, however long that took. */
  function endOnceRead(error: unknown): void {
    const { readback } = state.getState();
    whenDoneAfterAll(
      error,
      () => state.getState().readback === readback && state.setState({ readback: null }),
    );
  }

  return {
    /** True once it is saved, also when the screen couldn't be refreshed afterwards. */
    async runGuardedWrite(label: string, work: () => Promise<unknown>): Promise<boolean> {
      const write = writes.start(work, () =>
        state.setState({
          busy: `${label} — still saving`,
          problem: `${label} is still saving. Completion is pending; do not retry this action.`,
        }),
      );
      if (!write.started) {
        state.setState({ problem: write.error.message });
        return false;
      }
      state.setState({ busy: label, problem: '', isRefused: undefined });
      const outcome = await settleCommittedReadback(write.completion, refresh, write.operationId);
      write.release();
      state.setState({ ...told(label, outcome), busy: '' });
      if (outcome.status === 'saved_refresh_failed') endOnceRead(outcome.error);
      return outcome.status === 'saved' || outcome.status === 'saved_refresh_failed';
    },

    /** Only reads: what became of the save shows in the records. */
    async reloadSavedRecords(): Promise<void> {
      if (state.getState().busy) return;
      state.setState({ busy: 'Reload saved records' });
      try {
        await refresh();
        state.setState({ busy: '', readback: null });
      } catch (error) {
        // The phone's own errors end without a full stop.
        const reason = wholeReason(error).replace(/\.?$/, '.');
        const message = `Reading the previous action still failed: ${reason} Its save outcome has not been reclassified. Do not repeat the save.`;
        const { readback } = state.getState();
        state.setState({ busy: '', readback: readback && { ...readback, message } });
        endOnceRead(error);
      }
    },
  };
}

export type GuardedWrites = ReturnType<typeof createGuardedWrites>;
