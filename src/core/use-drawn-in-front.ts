import { useEffect, useReducer } from 'react';
import { useCore } from './core-context';

const NOW_AND_THEN_MS = 10 * 60_000;

/** Draws again when the app comes to the front, now and then while it stays there, and once the time is put right: what is shown grows older. */
export function useDrawnInFront(): void {
  const { appState, clock, timers } = useCore().platform;
  const [times, drawAgain] = useReducer((drawn: number) => drawn + 1, 0);
  useEffect(() => appState.add(drawAgain), [appState]);
  useEffect(() => clock.watch(drawAgain), [clock]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each drawing waits for the next one.
  useEffect(() => timers.after(NOW_AND_THEN_MS, drawAgain), [timers, times]);
}
