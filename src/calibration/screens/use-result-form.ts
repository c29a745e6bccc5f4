import { useEffect, useState } from 'react';
import { useSubject } from '../../core/core-context';
import { createUnsavedForms } from '../../core/unsaved-forms';
import { useDrawnInFront } from '../../core/use-drawn-in-front';
import { draftOf, keptDraft } from '../../records/forms/record-form';
import { findShot } from '../ledger/ledger-lookup';
import { firedAt, isOfToday } from '../ledger/ledger-time';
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

/**
 * Which fired shot gets its result next, and what was entered for it so far: it outlives the app's end. By itself it is
 * only the latest of today, never one of another day.
 */
export function useResultForm(ledger: CalibrationLedger, shown: boolean) {
  useDrawnInFront();
  const unsavedForms = useSubject(createUnsavedForms);
  const [{ form: entries, recordId: chosenId }, setDraft] = useState(
    () => keptDraft(unsavedForms.read(FORM), FIRST_ENTRIES) ?? draftOf(FIRST_ENTRIES),
  );
  const [correction, setCorrection] = useState<Correction | null>(null);
  const change = (form: ResultEntries, shotId = '') => setDraft(draftOf(form, shotId));
  useEffect(() => {
    const isKept = isBegun(entries) || entries.isInCentimetres;
    unsavedForms.keep(FORM, isKept ? { form: entries, recordId: chosenId } : null);
  }, [unsavedForms, entries, chosenId]);

  // A choice that nothing was entered for ends with the visit: another shot may be fired until the next one.
  useEffect(() => {
    if (!shown) setDraft((draft) => (isBegun(draft.form) ? draft : draftOf(draft.form)));
  }, [shown]);

  const pending = listPendingObservationShots(ledger);
  const latestOfToday = (shots: readonly UsedSolutionShotEvent[]) =>
    shots.find((shot) => isOfToday(firedAt(shot)));
  const chosen = pending.find(({ id }) => id === chosenId);
  // What was typed for one shot must never end at another one, which a sync has put in its place.
  const isOrphaned = chosenId !== '' && !chosen && isBegun(entries);
  // Whoever looks at one shot must not enter its result for another, which a friend has fired meanwhile.
  const [seenId, see] = useState('');
  const proposed = latestOfToday(pending.filter(({ id }) => id === seenId)) ?? latestOfToday(pending);
  const proposedId = shown ? proposed?.id : '';
  useEffect(() => see(proposedId ?? ''), [proposedId]);
  const shot = isOrphaned ? undefined : (chosen ?? proposed);

  /** Goes on with what was begun for a shot; false when nothing was. */
  function resume(shotId: string): boolean {
    const begun = keptDraft(unsavedForms.read(formOf(shotId)), FIRST_ENTRIES);
    if (!begun) return false;
    unsavedForms.keep(formOf(shotId), null);
    change(begun.form, shotId);
    return true;
  }

  /** Whoever typed a result and then saw that it belongs to another shot takes it there. */
  function choose(shotId: string): void {
    if (isBegun(entries) || !resume(shotId)) change(entries, shotId);
  }

  /** A shot that has its result gets it corrected. What was begun for another one waits. */
  function open(shotId: string): void {
    const fired = findShot(ledger, shotId);
    const saved = effectiveObservationForShot(ledger, shotId);
    setCorrection(fired && saved ? { shot: fired, correctedId: saved.id, entries: entriesOf(saved) } : null);
    if (saved || shotId === shot?.id) return;
    if (isOrphaned) {
      change(entries, shotId);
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
      next() {
        setCorrection(null);
        return false;
      },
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
    /** The result is stored, or given up. True when another shot of today follows. */
    next(isInCentimetres = false): boolean {
      const following = latestOfToday(pending.filter(({ id }) => id !== shot?.id));
      if (!following || !resume(following.id)) {
        const next = entriesForNextShot(entries);
        change({ ...next, isInCentimetres: isInCentimetres || next.isInCentimetres });
      }
      return following !== undefined;
    },
  };
}

export type ResultForm = ReturnType<typeof useResultForm>;
