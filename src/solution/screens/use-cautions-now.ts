import { useStore } from 'zustand';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { createRunBoxes, type RoundsCaution } from '../../reloading/book/rounds-at-hand';
import { createRoundsBeingShot } from '../rounds-being-shot';

/** What speaks against the next shot, by the load in use and what was said of the rounds. */
export function useCautionsNow(): RoundsCaution[] {
  const { lastWord, cautionsNow } = useSubject(createRoundsBeingShot);
  // What batches tell is told once they are read.
  useStore(useCore().documents, ({ isRead }) => isRead);
  useStore(lastWord);
  useStore(useSubject(createRunBoxes));
  return cautionsNow(useDocument((document) => document));
}
