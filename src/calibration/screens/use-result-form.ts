import { useEffect, useState } from 'react';
import { useSubject } from '../../core/core-context';
import { createUnsavedForms } from '../../core/unsaved-forms';
import { useDrawnInFront } from '../../core/use-drawn-in-front';
import { keptDraft } from '../../records/forms/record-form';
import { firedAt } from '../../records/shot-time';
import { membersOf, textOf } from '../../shared/stored-values';
import { findShot, observationsOf } from '../ledger/ledger-lookup';
import { isOfToday } from '../ledger/ledger-time';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import { effectiveObservationForShot, listPendingObservationShots } from '../ledger/shot-results';
import { isMistake, notedLast } from '../ledger/standing-shots';
import { addedTo, correctedBy, entriesOf } from '../shots/entry/correction';
import { areOthers, OF_ITS_LOAD } from '../shots/entry/other-rounds';
import { FIRST_ENTRIES, isBegun, type ResultEntries } from '../shots/entry/result-entries';

const FORM = 'shot-result';

/** Each result stays with the shot that it was typed for, whichever one the form shows. */
interface ResultDrafts {
  /** By the shot's id; what corrects a saved result, by that of the result. */
  begun: Readonly<Record<string, ResultEntries>>;
  chosenId: string;
}

function keptDrafts(kept: unknown): ResultDrafts {
  const { begun, chosenId, form, recordId } = membersOf(kept);
  const entriesIn = (stored: unknown) => keptDraft({ form: stored }, FIRST_ENTRIES)?.form ?? FIRST_ENTRIES;
  const all = Object.entries(membersOf(begun)).map(([id, stored]) => [id, entriesIn(stored)] as const);
  // Earlier releases kept the one result that was being typed.
  if (form) all.push([textOf(recordId), entriesIn(form)]);
  return endVisit({
    begun: Object.fromEntries(all.filter(([id, entries]) => id !== '' && isBegun(entries))),
    chosenId: textOf(chosenId ?? recordId),
  });
}

/** A choice that nothing was entered for ends with the visit: another shot may be fired until the next one. */
const endVisit = (drafts: ResultDrafts): ResultDrafts =>
  drafts.begun[drafts.chosenId] ? drafts : { ...drafts, chosenId: '' };

function without({ begun, ...drafts }: ResultDrafts, id: string): ResultDrafts {
  const { [id]: _, ...others } = begun;
  return { ...drafts, begun: others };
}

const withEntries = (drafts: ResultDrafts, id: string, entries: ResultEntries): ResultDrafts => ({
  ...drafts,
  begun: { ...drafts.begun, [id]: entries },
});

interface Correction {
  shot: UsedSolutionShotEvent;
  correctedId: string;
  saved: ResultEntries;
}

/**
 * Which fired shot gets its result next, and what was entered for each so far: it outlives the app's end. By itself the
 * form shows only the latest of today, never one of another day.
 */
export function useResultForm(ledger: CalibrationLedger, shown: boolean) {
  useDrawnInFront();
  const unsavedForms = useSubject(createUnsavedForms);
  const [drafts, setDrafts] = useState(() => keptDrafts(unsavedForms.read(FORM)));
  const [correction, setCorrection] = useState<Correction | null>(null);
  /** The shot that has got what was kept of a mistake. */
  const [tookFromMistake, takeFromMistake] = useState('');
  const { begun, chosenId } = drafts;
  useEffect(() => {
    unsavedForms.keep(FORM, Object.keys(drafts.begun).length > 0 ? drafts : null);
  }, [unsavedForms, drafts]);

  useEffect(() => {
    if (!shown) setDrafts(endVisit);
  }, [shown]);

  const pending = listPendingObservationShots(ledger);
  const latestOfToday = (shots: readonly UsedSolutionShotEvent[]) =>
    shots.find((shot) => isOfToday(firedAt(shot)));
  const chosen = pending.find(({ id }) => id === chosenId);
  // What was typed for one shot must never end at another one, which a sync has put in its place.
  const hasLostShot = (id: string) =>
    ![...pending, ...ledger.dopeObservations].some((known) => known.id === id);
  const lostId = Object.keys(begun).find(hasLostShot);
  const orphanedId = chosen ? undefined : lostId;
  // Whoever looks at one shot must not enter its result for another, which a friend has fired meanwhile.
  const [seenId, see] = useState('');
  const proposed = latestOfToday(pending.filter(({ id }) => id === seenId)) ?? latestOfToday(pending);
  const proposedId = shown ? proposed?.id : '';
  useEffect(() => see(proposedId ?? ''), [proposedId]);
  const shot = orphanedId ? undefined : (chosen ?? proposed);
  const shownId = orphanedId ?? shot?.id ?? '';
  const entries = begun[shownId] ?? FIRST_ENTRIES;

  /** A shot that has its result gets it corrected, as it is known by now. What was begun for another one waits. */
  function open(notedId: string): void {
    const noted = findShot(ledger, notedId);
    const fired = noted && notedLast(ledger, noted);
    const shotId = fired?.id ?? notedId;
    // What was begun stays, also where another phone has corrected the result since.
    const saved =
      observationsOf(ledger, shotId).findLast(({ id }) => begun[id]) ??
      effectiveObservationForShot(ledger, shotId);
    setCorrection(fired && saved ? { shot: fired, correctedId: saved.id, saved: entriesOf(saved) } : null);
    if (!saved) setDrafts((now) => ({ ...now, chosenId: shotId }));
  }

  /** What waits for a result in vain goes to the shot that is chosen for it, unless another result was begun there. */
  function choose(shotId: string): void {
    const saved = effectiveObservationForShot(ledger, shotId);
    const placeId = saved?.id ?? shotId;
    if (orphanedId && !begun[placeId]) {
      const moved = saved ? addedTo(entriesOf(saved), entries) : entries;
      setDrafts((now) => withEntries(without(now, orphanedId), placeId, moved));
    }
    open(shotId);
  }

  const ofEachShot = {
    /** The ids of the shots whose correction was begun. One text: as long as it is the same, nothing else is drawn anew. */
    begunCorrections: ledger.dopeObservations
      .flatMap(({ id, shotEventId }) => (begun[id] ? shotEventId : []))
      .join(' '),
    /** The ids of the shots that had other rounds than their load's, as far as that is typed. */
    ofOtherRounds: Object.keys(begun)
      .filter((id) => areOthers(begun[id]!))
      .join(' '),
    /** What was typed for a shot so far, whichever one the form shows. */
    typedFor: (shotId: string): ResultEntries | undefined => begun[shotId],
    /** What is known of a shot stands in its form, or in that of its correction, for its owner to look over. */
    fillIn(shotId: string, known: Partial<ResultEntries>): void {
      const saved = effectiveObservationForShot(ledger, shotId);
      setDrafts((now) =>
        saved
          ? withEntries(now, saved.id, correctedBy(now.begun[saved.id] ?? entriesOf(saved), known))
          : withEntries(now, shotId, { ...FIRST_ENTRIES, ...known }),
      );
    },
    /** The shot was recorded by mistake: what was entered for it waits until it is recorded again. */
    keepForNext(shotId: string, known: ResultEntries): void {
      const correctedId = correction?.correctedId ?? '';
      setDrafts((now) => ({ ...withEntries(without(now, correctedId), shotId, known), chosenId: '' }));
      setCorrection(null);
    },
    /** What was typed for a shot, or for its saved result, goes along to how that is known from now on. */
    follow: (id: string, notedId: string) =>
      setDrafts((now) => {
        const typed = now.begun[id];
        return typed ? withEntries(without(now, id), notedId, typed) : now;
      }),
    /** The shot has got its result from elsewhere, and what was typed for it went along. */
    wentAlong: (shotId: string) => setDrafts((now) => without(now, shotId)),
  };

  if (correction) {
    const { correctedId, saved } = correction;
    const corrected = begun[correctedId] ?? saved;
    return {
      ...ofEachShot,
      shot: correction.shot,
      correctedId,
      entries: corrected,
      saved,
      shots: [correction.shot],
      orphan: null,
      waiting: null,
      open,
      choose,
      enter: (entered: Partial<ResultEntries>) =>
        setDrafts((now) =>
          withEntries(now, correctedId, correctedBy(now.begun[correctedId] ?? saved, entered)),
        ),
      next() {
        setDrafts((now) => without(now, correctedId));
        setCorrection(null);
        return false;
      },
    };
  }
  /** Whoever has fired since, and entered something else, doesn't record the others again. */
  function withoutMistakes(now: ResultDrafts): ResultDrafts {
    if (!shot || shot.id === tookFromMistake) return now;
    const isOver = (id: string) => {
      const mistake = isMistake(ledger, id) && effectiveObservationForShot(ledger, id);
      return mistake && mistake.observedAt < shot.usedAt;
    };
    return Object.keys(now.begun).filter(isOver).reduce(without, now);
  }
  const lostShot = lostId ? findShot(ledger, lostId) : undefined;
  const canCorrect = orphanedId && lostShot && !isMistake(ledger, lostShot.id);
  return {
    ...ofEachShot,
    entries,
    shot,
    /** Those that can be chosen. */
    shots: canCorrect ? [lostShot, ...pending] : pending,
    /** The saved result that is entered again, and what it says. */
    correctedId: null,
    saved: undefined,
    /** What was typed has lost its shot: that has a result by now, or is gone. */
    orphan: orphanedId === undefined ? null : { shot: lostShot },
    /** The same while a shot is chosen that nothing was entered for: it may belong to that. */
    waiting:
      lostId && chosen && !begun[chosen.id]
        ? {
            shot: lostShot,
            take() {
              takeFromMistake(chosen.id);
              // Which rounds they were was said beside the load of then.
              const isSameLoad = lostShot?.snapshot.load.id === chosen.snapshot.load.id;
              const ofLoad = isSameLoad ? {} : OF_ITS_LOAD;
              setDrafts((now) =>
                withEntries(without(now, lostId), chosen.id, {
                  ...(now.begun[lostId] ?? entries),
                  ...ofLoad,
                }),
              );
            },
          }
        : null,
    open,
    choose,
    enter(entered: Partial<ResultEntries>): void {
      setDrafts((now) => {
        // One answer may enter several, one after the other.
        const changed = { ...(now.begun[shownId] ?? FIRST_ENTRIES), ...entered };
        return {
          ...(isBegun(changed) ? withEntries(now, shownId, changed) : without(now, shownId)),
          chosenId: shownId,
        };
      });
    },
    /** The result is stored, or given up. True when another shot of today follows. */
    next(): boolean {
      setDrafts((now) => ({
        ...withoutMistakes(without(now, shownId)),
        chosenId: '',
      }));
      return latestOfToday(pending.filter(({ id }) => id !== shot?.id)) !== undefined;
    },
  };
}

export type ResultForm = ReturnType<typeof useResultForm>;
