import { createStore, type StoreApi } from 'zustand/vanilla';
import { latestRun } from '../shared/latest-run';

/** What is being done all over the app, in the user's words. */
export type Working = StoreApi<readonly string[]>;

/** One place of the app where a single thing is done at a time: its state says what, or null. */
export interface Busy extends Pick<StoreApi<string | null>, 'getState' | 'getInitialState' | 'subscribe'> {
  /** Nothing, and undefined at once, while something else is being done. Fails as the work does. */
  run<Result>(doing: string, work: () => Promise<Result>): Promise<Result | undefined>;
  /** The work lost its sense, as when another account signed in: what becomes of it no longer shows. */
  drop(): void;
}

/** Gives one place its voice there: what it says takes the place of what it said before, and null is silence. */
export function voiceIn(working: Working): (doing: string | null) => void {
  let said: string | null = null;
  return (doing) => {
    const others = [...working.getState()];
    if (said !== null) others.splice(others.indexOf(said), 1);
    said = doing;
    working.setState(doing === null ? others : [...others, doing], true);
  };
}

/** With `working`, the main screen says over every page what is being done here. */
export function createBusy(working?: Working): Busy {
  const { setState, ...store } = createStore<string | null>(() => null);
  const runs = latestRun();
  if (working) store.subscribe(voiceIn(working));
  return {
    ...store,
    async run(doing, work) {
      if (store.getState() !== null) return undefined;
      const { isLatest } = runs.begin();
      setState(doing, true);
      try {
        const result = await work();
        return isLatest() ? result : undefined;
      } catch (error) {
        if (isLatest()) throw error;
        return undefined;
      } finally {
        if (isLatest()) setState(null, true);
      }
    },
    drop() {
      runs.cancel();
      setState(null, true);
    },
  };
}
