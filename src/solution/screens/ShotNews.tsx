import { useMemo } from 'react';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { isDecisionDue } from '../../calibration/proposals/workflow';
import { repeatedMiss } from '../../calibration/shots/repeated-miss';
import { missText } from '../../calibration/shots/shot-texts';
import { useCore, useDocument } from '../../core/core-context';
import { withChosenUnits } from '../../shared/units';
import { CautionLine } from './CautionLine';

/** What the shooter's own results say against these clicks, with the way to what learns from them. */
export function ShotNews({ solution }: { solution: BallisticSolution }) {
  const { navigation } = useCore();
  const ledger = useDocument((document) => document.calibration);
  const settings = useDocument((document) => document.settings);
  const text = useMemo(() => {
    const isDue = isDecisionDue(ledger, solution.rifleId, solution.loadId);
    const miss = repeatedMiss(ledger, solution);
    return [isDue && 'A calibration of this load waits for APPLY or REJECT.', miss && missText(miss)]
      .filter(Boolean)
      .join(' ');
  }, [ledger, solution]);
  return text ? (
    <CautionLine
      onPress={() => navigation.goTo({ tab: 'records', recordTab: 'dope' })}
      onStrong
      text={withChosenUnits(text, settings)}
    />
  ) : null;
}
