import { LdNotice } from '../../ui/strong/panels';
import { needsText } from '../model/analysis/rule-needs';
import type { DevelopmentStep } from '../model/records/plan-types';

/** What the step's rule will ask for, while it can still be planned, loaded and measured. */
export function RuleNeeds({ step }: { step: DevelopmentStep }) {
  const text = needsText(step);
  return text !== '' && <LdNotice>{text}</LdNotice>;
}
