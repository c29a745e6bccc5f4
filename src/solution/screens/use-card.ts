import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import { createSolutionCard } from '../solution-card';

/** What was opened and typed on the card of the solution that stands there. */
export function useCard() {
  const { card, cardNow } = useSubject(createSolutionCard);
  useStore(card);
  return useDocument(cardNow);
}
