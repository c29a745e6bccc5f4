import { useMemo } from 'react';
import { isConfirmed } from '../../core/asking';
import { useCore } from '../../core/core-context';
import { notesDoubt } from '../../records/known-charge';
import { mostPublished } from '../model/plans/round-charge';
import { notedQuestion, type PlacedNote, type PlannedPowder } from '../run-editor/noted-charges';
import { isOpen } from '../workbench/place';
import { roundsByNow } from '../workflow/loaded-boxes';
import { usePlace } from './bench-context';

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

/**
 * Whoever loads the rounds of the open step may go by what is written beside them. Fields that stand in no form ask here: `doubtOn` tells
 * beside a field, and `mayKeep` asks before its words are saved.
 */
export function useWrittenWords() {
  const { dialogs } = useCore().platform;
  const powder = usePlannedPowder();
  const published = useMemo(() => mostPublished(powder.rounds), [powder]);
  const doubtOn = (words: string) => published && notesDoubt(words, published)?.message;
  return {
    doubtOn,
    /** The same of words that name a charge, and stand at a test point with another one. */
    async mayStand(placed: readonly PlacedNote[]): Promise<boolean> {
      const question = notedQuestion(placed, powder);
      return !question || isConfirmed(dialogs, question);
    },
    async mayKeep(...texts: readonly string[]): Promise<boolean> {
      const doubt = texts.map(doubtOn).find(Boolean);
      return (
        !doubt ||
        isConfirmed(dialogs, {
          title: 'Keep these words?',
          message: doubt,
          confirm: 'YES, KEEP THEM',
          cancel: 'CHANGE THEM',
          isDestructive: true,
          isCancelFirst: true,
        })
      );
    },
  };
}
