import type { Core } from './core';

const KEY = 'quenlark.right-time.v1';

/** Whoever opens the app where there is no reception still has the server's time. */
export const createRememberedTime = ({ storage, platform }: Core) => ({
  watch(): () => void {
    const { appState, clock, databases, log } = platform;
    databases
      .ready()
      .then(() => clock.recall(JSON.parse(storage.readNote(KEY) ?? '{}')))
      .catch((error) => log.warn('The time was not recalled', error));
    return appState.add((state) => {
      // Clocks are set in other apps: looked at before and after, this one tells by how much.
      clock.now();
      if (state === 'active' || clock.known().heardMs === 0) return;
      try {
        storage.writeNote(KEY, JSON.stringify(clock.known()));
      } catch (error) {
        log.warn('The time was not noted', error);
      }
    });
  },
});
