import type { Core } from './core';

/** Nobody who prints waits longer for a weak signal. */
const MOMENT_MS = 4000;

/** What other phones have entered a moment ago, for whoever does what can't be taken back: prints a charge, or deletes for good. */
export function createOtherPhones({ session, platform: { timers } }: Core) {
  const looks = new Set<() => Promise<unknown>>();
  return {
    /** Whoever keeps a part of the record in step brings its news here, until the function that this gives is called. */
    onHear(look: () => Promise<unknown>): () => void {
      looks.add(look);
      return () => looks.delete(look);
    },

    /** Ends once all of it has come. Without reception there is nothing to wait for. */
    async hearFirst(): Promise<void> {
      if (!session.getState().transportOnline) return;
      await new Promise<void>((goOn) => {
        const cancel = timers.after(MOMENT_MS, goOn);
        void Promise.allSettled([...looks].map((look) => look())).then(() => {
          cancel();
          goOn();
        });
      });
    },
  };
}

export type HearFirst = ReturnType<typeof createOtherPhones>['hearFirst'];
