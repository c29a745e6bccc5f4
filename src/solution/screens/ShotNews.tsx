import { useMemo } from 'react';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { isDecisionDue } from '../../calibration/proposals/workflow';
import { repeatedMiss } from '../../calibration/shots/repeated-miss';
import { missText } from '../../calibration/shots/shot-texts';
import { useCore, useDocument } from '../../core/core-context';
import { withChosenUnits } from '../../shared/units';
import { missedZeroShot, zeroedAt } from '../zero';
import { CautionLine } from './CautionLine';

/** What the shooter's own results say against these clicks, with the way to what learns from them. */
export function ShotNews({ solution }: { solution: BallisticSolution }) {
  const { navigation } = useCore();
  const ledger = useDocument((document) => document.calibration);
  const settings = useDocument((document) => document.settings);
  const since = useDocument((document) => zeroedAt(document, solution));
  // That one is told as what it is.
  const missedZero = useDocument((document) => missedZeroShot(document, solution)?.id);
  const text = useMemo(() => {
    const isDue = isDecisionDue(ledger, solution.rifleId, solution.loadId);
    const miss = repeatedMiss(ledger, solution, since);
    const isNews = miss && miss.shot.id !== missedZero;
    return [isDue && 'A calibration of this load waits for APPLY or REJECT.', isNews && missText(miss)]
      .filter(Boolean)
      .join(' ');
  }, [ledger, solution, since, missedZero]);
  return text ? (
    <CautionLine
      onPress={() => navigation.goTo({ tab: 'records', recordTab: 'dope' })}
      onStrong
      text={withChosenUnits(text, settings)}
    />
  ) : null;
}
