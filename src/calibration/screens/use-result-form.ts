import { useEffect, useState } from 'react';
import { useSubject } from '../../core/core-context';
import { createUnsavedForms } from '../../core/unsaved-forms';
import { draftOf, keptDraft } from '../../records/forms/record-form';
import { findShot } from '../ledger/ledger-lookup';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import { effectiveObservationForShot, listPendingObservationShots } from '../ledger/shot-results';
import { entriesOf } from '../shots/correction';
import { entriesForNextShot, FIRST_ENTRIES, isBegun, type ResultEntries } from '../shots/result-entries';

const FORM = 'shot-result';
/** What was begun for a shot while the form shows another one. */
const formOf = (shotId: string) => `${FORM} ${shotId}`;

interface Correction {
  shot: UsedSolutionShotEvent;
  correctedId: string;
  entries: ResultEntries;
}

/** Which fired shot gets its result next, and what was entered for it so far: it outlives the app's end. */
export function useResultForm(ledger: CalibrationLedger) {
  const unsavedForms = useSubject(createUnsavedForms);
  const [{ form: entries, recordId: chosenId }, setDraft] = useState(
    () => keptDraft(unsavedForms.read(FORM), FIRST_ENTRIES) ?? draftOf(FIRST_ENTRIES),
  );
  const [correction, setCorrection] = useState<Correction | null>(null);
  const change = (form: ResultEntries, shotId = '') => setDraft(draftOf(form, shotId));
  useEffect(() => {
    unsavedForms.keep(FORM, isBegun(entries) ? { form: entries, recordId: chosenId } : null);
  }, [unsavedForms, entries, chosenId]);

  const pending = listPendingObservationShots(ledger);
  const chosen = pending.find(({ id }) => id === chosenId);
  // What was typed for one shot must never end at another one, which a sync has put in its place.
  const isOrphaned = chosenId !== '' && !chosen && isBegun(entries);
  const shot = isOrphaned ? undefined : (chosen ?? pending[0]);
  /** For whoever typed a result and then saw that it belongs to another shot. */
  const choose = (shotId: string) => change(entries, shotId);

  /** Goes on with what was begun for a shot; false when nothing was. */
  function resume(shotId: string): boolean {
    const begun = keptDraft(unsavedForms.read(formOf(shotId)), FIRST_ENTRIES);
    if (!begun) return false;
    unsavedForms.keep(formOf(shotId), null);
    change(begun.form, shotId);
    return true;
  }

  /** A shot that has its result gets it corrected. What was begun for another one waits. */
  function open(shotId: string): void {
    const fired = findShot(ledger, shotId);
    const saved = effectiveObservationForShot(ledger, shotId);
    setCorrection(fired && saved ? { shot: fired, correctedId: saved.id, entries: entriesOf(saved) } : null);
    if (saved || shotId === shot?.id) return;
    if (isOrphaned) {
      choose(shotId);
      return;
    }
    if (shot && isBegun(entries)) unsavedForms.keep(formOf(shot.id), { form: entries });
    if (!resume(shotId)) change(entriesForNextShot(entries), shotId);
  }

  if (correction) {
    return {
      ...correction,
      shots: [correction.shot],
      isOrphaned: false,
      open,
      choose,
      enter: (entered: Partial<ResultEntries>) =>
        setCorrection({ ...correction, entries: { ...correction.entries, ...entered } }),
      next: () => setCorrection(null),
    };
  }
  return {
    entries,
    shot,
    /** Those that can be chosen. */
    shots: pending,
    /** The saved result that is entered again. */
    correctedId: null,
    isOrphaned,
    open,
    choose,
    enter: (entered: Partial<ResultEntries>) => change({ ...entries, ...entered }, shot?.id ?? chosenId),
    /** The result is stored, or given up: the next shot follows. */
    next() {
      const following = pending.find(({ id }) => id !== shot?.id);
      if (!following || !resume(following.id)) change(entriesForNextShot(entries));
    },
  };
}

export type ResultForm = ReturnType<typeof useResultForm>;
