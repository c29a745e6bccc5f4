import { type ReactNode, useState } from 'react';
import { useStore } from 'zustand';
import { createDevelopmentSession } from '../../../account/development-session/development-session';
import { useSubject } from '../../../core/core-context';
import { useOutcome } from '../../../core/use-outcome';
import { LdOutcome } from '../../../ui/strong/LdOutcome';
import { useIsLocked } from '../bench-context';

/** What can be done with templates on the server: one thing at a time, told where it was begun. */
export function useTemplateActions() {
  const { run, ...outcome } = useOutcome('The server’s answer could not be read. Try again.');
  const [place, setPlace] = useState('');
  const isLocked = useIsLocked();
  const isConnected = useStore(
    useSubject(createDevelopmentSession),
    ({ loadDevelopmentRequest }) => loadDevelopmentRequest !== null,
  );
  return {
    isConnected,
    isOff: isLocked || !isConnected || outcome.doing !== null,
    /** `done` is said once it is. */
    start(from: string, doing: string, work: () => Promise<void>, done: string): void {
      setPlace(from);
      void run(doing, async () => {
        await work();
        return done;
      });
    },
    outcomeAt: (here: string): ReactNode => here === place && <LdOutcome {...outcome} />,
  };
}

export type TemplateActions = ReturnType<typeof useTemplateActions>;
