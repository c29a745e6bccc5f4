import { useStore } from 'zustand';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { createRunBoxes, type RoundsCaution } from '../../reloading/book/rounds-at-hand';
import { createSolution } from '../solution';
import { useCard } from './use-card';

/** What speaks against the next shot, by the load in use and what was said of the rounds. */
export function useCautionsNow(): RoundsCaution[] {
  const { cautionsNow } = useSubject(createSolution);
  // What batches tell is told once they are read.
  useStore(useCore().documents, ({ isRead }) => isRead);
  useCard();
  useStore(useSubject(createRunBoxes));
  return cautionsNow(useDocument((document) => document));
}
