import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import { createSolution } from '../solution';

/** What was opened and typed on the card of the solution that stands there. */
export function useCard() {
  const { card, cardNow } = useSubject(createSolution);
  useStore(card);
  return useDocument(cardNow);
}
