import { createStore } from 'zustand/vanilla';
import { createBusy, type Working } from '../../core/busy';
import { type LongAction, perform } from '../../core/long-action';
import type { Dialogs } from '../../platform/dialogs';
import type { Timers } from '../../shared/timers';

/** What lies open in the batch book. */
export interface DeskState {
  /** The photo that is worked on. */
  selectedPhotoDraftId: string | null;
  /** The load that was in use when that photo was taken up: it may be another one's. */
  selectedBesideLoadId: string;
  /** The batch that the next photo of a form is for. */
  photoTargetBatchId: string | null;
  /** The user said so; otherwise the sheet before went there. */
  isPhotoTargetChosen: boolean;
  entryBatchId: string | null;
  reviewBatchId: string | null;
  /** The load that was in use when the open batch was asked for: it may be another one's. */
  openedBesideLoadId: string;
  /** Whose rounds the quick form is for, where they aren't those of the load in use; and which load that was. */
  quickFormLoadId: string;
  quickFormBesideLoadId: string;
  /** Somebody has asked for the next batch: what was begun waits beside its form. */
  isNextAsked: boolean;
  /** The photos that the server is reading. */
  extractingDraftIds: readonly string[];
}

export const CLEAR_DESK: DeskState = {
  selectedPhotoDraftId: null,
  selectedBesideLoadId: '',
  photoTargetBatchId: null,
  isPhotoTargetChosen: false,
  entryBatchId: null,
  reviewBatchId: null,
  openedBesideLoadId: '',
  quickFormLoadId: '',
  quickFormBesideLoadId: '',
  isNextAsked: false,
  extractingDraftIds: [],
};

export interface DeskPorts {
  dialogs: Dialogs;
  timers: Timers;
  working: Working;
}

export function createDesk({ dialogs, timers, working }: DeskPorts) {
  const busy = createBusy(working);
  return {
    ...createStore<DeskState>(() => CLEAR_DESK),
    /** The long action that is under way. */
    busy,

    /** Runs one long action at a time, and tells when it fails. */
    perform: (action: LongAction, work: () => Promise<void>): Promise<void> =>
      perform({ busy, timers, tell: dialogs.show }, action, work),
  };
}

export type Desk = ReturnType<typeof createDesk>;
