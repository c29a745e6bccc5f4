import { useMemo } from 'react';
import { isConfirmed, type Question } from '../../core/asking';
import { useCore } from '../../core/core-context';
import { withConfirmed } from '../../records/called-right';
import { toldAside } from '../../records/charges/counted-as';
import { keepQuestion } from '../../records/charges/written-charges';
import { countedRounds } from '../model/plans/counted-rounds';
import { publishedDoubt } from '../model/plans/printed-words';
import { roundsAt } from '../model/plans/round-charge';
import { roundsAsHeld } from '../model/runs/held-charge';
import { notedQuestion, type PlacedNote, type PlannedPowder } from '../run-editor/noted-charges';
import { isOpen } from '../workbench/place';
import { roundsByNow } from '../workflow/loaded-boxes';
import { usePlace, useWorkbench } from './bench-context';

/** What the rounds of the open step were planned with, beside what is published by now. */
export function usePlannedPowder(): PlannedPowder {
  const place = usePlace();
  return useMemo(
    () => ({
      rounds: isOpen('step', place) ? roundsByNow(place, place.step) : [],
      bulletGrains: place.profile?.projectile.weightGrains ?? 0,
    }),
    [place],
  );
}

/** Asks about words before they are saved: the save then doesn't ask once more. */
export function useIsStoodBy() {
  const { documents, platform } = useCore();
  const { standBy } = useWorkbench();
  return async (
    question: Question,
    texts: readonly string[],
    answers: readonly string[] = [],
  ): Promise<boolean> => {
    const isRight = await isConfirmed(platform.dialogs, question);
    if (isRight) texts.forEach(standBy);
    if (isRight && answers.length > 0) documents.update(withConfirmed(answers));
    return isRight;
  };
}

/**
 * Whoever loads the rounds of the open step may go by what is written beside them. Each save asks about that by itself. `toldBeside` gives a
 * field what it will ask, and what the rounds count as; `mayKeep` asks earlier, where something is done with the words before they are saved.
 */
export function useWrittenWords() {
  const isStoodBy = useIsStoodBy();
  const planned = usePlannedPowder();
  const { run } = usePlace();
  // Once somebody has said what they really hold, that is what words are read beside.
  const powder = { ...planned, rounds: roundsAsHeld(planned.rounds, run?.results ?? []) };
  const doubtAt = (words: string, testPointId?: string) =>
    publishedDoubt(words, roundsAt(powder.rounds, testPointId));
  return {
    toldBeside: (words: string, testPointId?: string) => ({
      error: doubtAt(words, testPointId)?.message,
      counted: toldAside(countedRounds(roundsAt(powder.rounds, testPointId))),
    }),
    /** The same of words that name a charge, and stand at a test point with another one. */
    async mayStand(placed: readonly PlacedNote[]): Promise<boolean> {
      const question = notedQuestion(placed, powder);
      return (
        !question ||
        isStoodBy(
          question,
          placed.map(({ note }) => note),
        )
      );
    },
    async mayKeep(...texts: readonly string[]): Promise<boolean> {
      const doubted = texts.flatMap((text) => {
        const { message: doubt, kept } = doubtAt(text) ?? {};
        return doubt ? { text, doubt, kept } : [];
      });
      return (
        doubted.length === 0 ||
        isStoodBy(
          keepQuestion(...doubted),
          doubted.map(({ text }) => text),
        )
      );
    },
  };
}

export type ToldBeside = ReturnType<typeof useWrittenWords>['toldBeside'];
