/*
 * Gives the browser page the same states as the phone app, drawn from its visibility and from
 * being left or shown again.
 */
import type { AppState, AppStateName } from './app-state';

const current = (): AppStateName => (document.visibilityState === 'visible' ? 'active' : 'background');

export const appState: AppState = {
  current,
  add(listener) {
    let told = current();
    const tell = (state: AppStateName) => {
      // Hiding and leaving can both report background; the listener hears it once.
      if (state === told) return;
      told = state;
      listener(state);
    };
    const removal = new AbortController();
    const options = { signal: removal.signal };
    document.addEventListener('visibilitychange', () => tell(current()), options);
    // A page that is reloaded or closed may never be hidden first.
    addEventListener('pagehide', () => tell('background'), options);
    addEventListener('pageshow', () => tell(current()), options);
    return () => removal.abort();
  },
};
