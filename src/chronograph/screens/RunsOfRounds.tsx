import { useMemo } from 'react';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import { Button } from '../../ui/Button';
import { FewAtFirst } from '../../ui/FewAtFirst';
import { createWaitingRuns } from '../session/waiting-runs';

/** The way to the run that the rounds were loaded for. */
export function RunsOfRounds({ sessionId }: { sessionId: string }) {
  const runsFor = useStore(useSubject(createWaitingRuns), (state) => state.runsFor);
  const session = useDocument(({ chronographSessions }) =>
    chronographSessions.find(({ id }) => id === sessionId),
  );
  const runs = useMemo(() => (session ? runsFor(session) : []), [session, runsFor]);
  return (
    <FewAtFirst few={2} items={runs}>
      {({ id, name, open }) => (
        <Button
          key={id}
          label={`SHARE THE ROUNDS OUT IN ${name.toUpperCase()}`}
          onPress={() => open(sessionId)}
          variant="secondary"
        />
      )}
    </FewAtFirst>
  );
}
