import { useDocument, useSubject } from '../../core/core-context';
import { createSolution } from '../solution';
import { useCard } from './use-card';

/** The box that the next shot comes from, where its rounds aren't what the load has now. */
export function useBoxBeingShot() {
  const { boxNow } = useSubject(createSolution);
  useCard();
  return useDocument(boxNow);
}
