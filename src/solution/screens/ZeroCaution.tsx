import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { zeroTextBesideNews } from '../../calibration/shots/zero/zero-texts';
import { useDocument, useSubject } from '../../core/core-context';
import { createSolution } from '../solution';
import { CautionLine } from './CautionLine';

/** Tells where the load misses at the zero that its clicks count from, or that nobody knows. */
export function ZeroCaution({ solution }: { solution: BallisticSolution }) {
  const { checkZero } = useSubject(createSolution);
  const text = useDocument((document) => zeroTextBesideNews(document, solution));
  return text ? <CautionLine onPress={checkZero} onStrong text={text} /> : null;
}
