import { useEffect, useState } from 'react';
import { useSubject } from '../../core/core-context';
import { createUnsavedForms } from '../../core/unsaved-forms';
import { draftOf, keptDraft } from '../../records/forms/record-form';
import type { UsedSolutionShotEvent } from '../ledger-types';
import { entriesForNextShot, FIRST_ENTRIES, isBegun, type ResultEntries } from '../shots/result-entries';

const FORM = 'shot-result';

/** Which fired shot gets its result next, and what was entered for it so far: it outlives the app's end. */
export function useResultForm(pending: readonly UsedSolutionShotEvent[]) {
  const unsavedForms = useSubject(createUnsavedForms);
  const [{ form: entries, recordId: chosenId }, setDraft] = useState(
    () => keptDraft(unsavedForms.read(FORM), FIRST_ENTRIES) ?? draftOf(FIRST_ENTRIES),
  );
  const change = (form: ResultEntries, shotId = '') => setDraft(draftOf(form, shotId));
  useEffect(() => {
    unsavedForms.keep(FORM, isBegun(entries) ? { form: entries, recordId: chosenId } : null);
  }, [unsavedForms, entries, chosenId]);

  const chosen = pending.find(({ id }) => id === chosenId);
  // What was typed for one shot must never end at another one, which a sync has put in its place.
  const isOrphaned = chosenId !== '' && !chosen && isBegun(entries);
  const shot = isOrphaned ? undefined : (chosen ?? pending[0]);
  return {
    entries,
    shot,
    isOrphaned,
    choose: (shotId: string) => change(entries, shotId),
    enter: (entered: Partial<ResultEntries>) => change({ ...entries, ...entered }, shot?.id ?? chosenId),
    /** The result is stored, or given up: the next shot follows. */
    next: () => change(entriesForNextShot(entries)),
  };
}

export type ResultForm = ReturnType<typeof useResultForm>;
