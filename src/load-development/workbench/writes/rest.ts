import type { StoreApi } from 'zustand/vanilla';
import { systemTimers } from '../../../shared/timers';
import type { RouteState } from '../route/kept-route';
import type { WriteState } from './guarded-writes';

export interface Rest {
  /** For a moment after each save, and where another revision has come beneath the thumb: nothing can be started yet. */
  isResting: boolean;
}

export const NOT_RESTING: Rest = { isResting: false };

/** A gloved thumb taps twice within that time. */
const REST_MS = 400;

/** A save is faster than a double tap: its second one would do the same again, or press what has come beneath it. */
export function restAfterWrites({
  subscribe,
  setState,
}: Pick<
  StoreApi<Rest & Pick<WriteState, 'busy'> & Pick<RouteState, 'route'>>,
  'subscribe' | 'setState'
>): void {
  let wake = () => {};
  subscribe(({ busy, route: { revisionId } }, before) => {
    const isSaved = busy === '' && before.busy !== '';
    const shown = before.route.revisionId;
    if (!isSaved && !(revisionId && shown && revisionId !== shown)) return;
    wake();
    wake = systemTimers.after(REST_MS, () => setState(NOT_RESTING));
    setState({ isResting: true });
  });
}
