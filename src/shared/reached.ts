/*
 * Lets callers await a condition on a store. The current state is checked first, because a
 * subscription only hears of later changes.
 */
import type { StoreApi } from 'zustand/vanilla';

/** Resolves once the store's state is so. */
export function reached<State>(
  store: Pick<StoreApi<State>, 'getState' | 'subscribe'>,
  isSo: (state: State) => boolean,
): Promise<void> {
  if (isSo(store.getState())) return Promise.resolve();
  return new Promise((resolve) => {
    const stop = store.subscribe((state) => {
      if (!isSo(state)) return;
      // Ends the subscription, so that later changes aren't checked for nothing.
      stop();
      resolve();
    });
  });
}
