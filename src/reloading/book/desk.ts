import { createStore } from 'zustand/vanilla';
import type { Dialogs } from '../../platform/dialogs';
import { errorText } from '../../shared/error-text';
import type { Timers } from '../../shared/timers';

/** What lies open in the batch book. */
export interface DeskState {
  /** The photo that is worked on. */
  selectedPhotoDraftId: string | null;
  /** The batch that the next photo of a form is for. */
  photoTargetBatchId: string | null;
  entryBatchId: string | null;
  reviewBatchId: string | null;
  /** The photos that the server is reading. */
  extractingDraftIds: readonly string[];
  /** The long action that is under way, in the user's words; nothing else starts beside it. */
  underWay: string | null;
}

export const CLEAR_DESK: DeskState = {
  selectedPhotoDraftId: null,
  photoTargetBatchId: null,
  entryBatchId: null,
  reviewBatchId: null,
  extractingDraftIds: [],
  underWay: null,
};

interface LongAction {
  doing: string;
  /** The title of the dialog that tells a failure. */
  failed: string;
  /** What it says when the failure itself says nothing. */
  otherwise: string;
}

export function createDesk({ dialogs, timers }: { dialogs: Dialogs; timers: Timers }) {
  const store = createStore<DeskState>(() => CLEAR_DESK);
  return {
    ...store,

    /** Runs one long action at a time, and tells when it fails. */
    async perform({ doing, failed, otherwise }: LongAction, action: () => Promise<void>): Promise<void> {
      if (store.getState().underWay) return;
      store.setState({ underWay: doing });
      // The screen says so before the phone is busy.
      await new Promise<void>((resolve) => {
        timers.after(0, resolve);
      });
      try {
        await action();
      } catch (error) {
        dialogs.show({ title: failed, message: errorText(error, otherwise) });
      } finally {
        store.setState({ underWay: null });
      }
    },
  };
}

export type Desk = ReturnType<typeof createDesk>;
