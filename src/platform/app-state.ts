/*
 * Reports whether the app is in front, passing React Native's states on in three names.
 */
import { AppState as NativeAppState } from 'react-native';

export type AppStateName = 'active' | 'inactive' | 'background';

export interface AppState {
  current(): AppStateName;
  /** Tells the listener each change; gives the function that removes it. */
  add(listener: (state: AppStateName) => void): () => void;
}

/**
 * Any other state, such as "unknown" at the start, counts as inactive, so callers handle three
 * cases.
 */
const known = (state: string): AppStateName =>
  state === 'active' || state === 'background' ? state : 'inactive';

export const appState: AppState = {
  current: () => known(NativeAppState.currentState),
  add(listener) {
    const subscription = NativeAppState.addEventListener('change', (state) => listener(known(state)));
    return () => subscription.remove();
  },
};
