import { useState } from 'react';
import type { UsedSolutionShotEvent } from '../ledger-types';
import { entriesForNextShot, FIRST_ENTRIES, isBegun, type ResultEntries } from '../shots/result-entries';

/** Which fired shot gets its result next, and what was entered for it so far. */
export function useResultForm(pending: readonly UsedSolutionShotEvent[]) {
  const [entries, setEntries] = useState(FIRST_ENTRIES);
  const [chosenId, setChosenId] = useState('');
  const chosen = pending.find(({ id }) => id === chosenId);
  // What was typed for one shot must never end at another one, which a sync has put in its place.
  const isOrphaned = chosenId !== '' && !chosen && isBegun(entries);
  const shot = isOrphaned ? undefined : (chosen ?? pending[0]);
  return {
    entries,
    shot,
    isOrphaned,
    choose: setChosenId,
    enter(change: Partial<ResultEntries>) {
      setEntries({ ...entries, ...change });
      if (shot) setChosenId(shot.id);
    },
    /** The result is stored: the next shot follows. */
    next() {
      setEntries(entriesForNextShot(entries));
      setChosenId('');
    },
  };
}

export type ResultForm = ReturnType<typeof useResultForm>;
