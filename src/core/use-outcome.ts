import { useState } from 'react';
import { useStore } from 'zustand';
import { systemTimers } from '../shared/timers';
import { createBusy } from './busy';
import { perform } from './long-action';

/** One thing at a time on a page that shows, as `LdOutcome` does, what is being done and then what came of it. */
export function useOutcome(otherwise: string) {
  const [busy] = useState(() => createBusy());
  const [outcome, setOutcome] = useState({ text: '', hasFailed: false });

  /** The work gives what there is to say once it is done. */
  const run = (doing: string, work: () => Promise<string>): Promise<void> =>
    perform(
      {
        busy,
        timers: systemTimers,
        tell: ({ message }) => setOutcome({ text: message, hasFailed: true }),
      },
      { doing, failure: { title: '', message: otherwise } },
      async () => setOutcome({ text: await work(), hasFailed: false }),
    );

  return { ...outcome, doing: useStore(busy), run };
}

export type ShownOutcome = ReturnType<typeof useOutcome>;
