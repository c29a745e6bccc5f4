import type { StoreApi } from 'zustand/vanilla';
import { systemTimers } from '../../../shared/timers';
import type { WriteState } from './guarded-writes';

export interface Rest {
  /** For a moment after each save: nothing can be started yet. */
  isResting: boolean;
}

export const NOT_RESTING: Rest = { isResting: false };

/** A gloved thumb taps twice within that time. */
const REST_MS = 400;

/** A save is faster than a double tap: its second one would do the same again, or press what has come beneath it. */
export function restAfterWrites({
  subscribe,
  setState,
}: Pick<StoreApi<Rest & Pick<WriteState, 'busy'>>, 'subscribe' | 'setState'>): void {
  let wake = () => {};
  subscribe(({ busy }, before) => {
    if (busy !== '' || before.busy === '') return;
    wake();
    wake = systemTimers.after(REST_MS, () => setState(NOT_RESTING));
    setState({ isResting: true });
  });
}
