import { useDocument, useSubject } from '../../core/core-context';
import { nowIso } from '../../shared/times';
import { boxOfShot } from '../box-of-shot';
import { firingContext } from '../firing-context';
import { createSolution } from '../solution';
import { useCard } from './use-card';

/** The box that the next shot comes from, where its rounds aren't what the load has now. */
export function useBoxBeingShot() {
  const { roundsSaid } = useSubject(createSolution);
  useCard();
  return useDocument((document) => {
    const { calibratedLoad: load } = firingContext(document);
    return load && boxOfShot(document, { load }, nowIso(), roundsSaid(document));
  });
}
