import { useEffect, useReducer } from 'react';
import { useCore } from './core-context';

/** Draws again when the app comes to the front: it may have lain open since yesterday. */
export function useDrawnInFront(): void {
  const { appState } = useCore().platform;
  const [, drawAgain] = useReducer((times: number) => times + 1, 0);
  useEffect(() => appState.add(drawAgain), [appState]);
}
