/*
 * Draws a caution line for each doubtful value that was kept and counts in this solution; a press
 * opens the form it belongs to.
 */
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { useDocument, useSubject } from '../../core/core-context';
import { createFormRequests } from '../../records/form-requests';
import { withChosenUnits } from '../../shared/units-in-text';
import { keptDoubts } from '../profile-doubts';
import { CautionLine } from './CautionLine';

/** Names what can hardly be so, and counts in these clicks because somebody has kept it. */
export function KeptDoubts({ solution }: { solution: BallisticSolution }) {
  const { open } = useSubject(createFormRequests);
  const rifles = useDocument((document) => document.rifles);
  const loads = useDocument((document) => document.loads);
  const settings = useDocument((document) => document.settings);
  // The key is the text before its units are changed, so a line stays the same one for React when
  // the shooter chooses other units.
  return keptDoubts({ rifles, loads }, solution).map(({ text, form }) => (
    <CautionLine key={text} onPress={() => open(form)} onStrong text={withChosenUnits(text, settings)} />
  ));
}
