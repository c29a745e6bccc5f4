/*
 * Looks through the user's other records for what bears on the planned powder and steps, and shows
 * it in two weights: pressing texts joined in one warning, the others in a quiet line. When both
 * lists are empty nothing is drawn.
 */
import { useMemo } from 'react';
import { useDocument } from '../../core/core-context';
import { QuietLine } from '../../ui/QuietLine';
import { LdNotice } from '../../ui/strong/panels';
import type { PowderPlan } from '../model/plans/plan-powders';
import type { DevelopmentStep } from '../model/records/plan-types';
import { notedElsewhere } from '../workflow/noted-elsewhere';
import type { PlanAtHand } from '../workflow/plan-words';

interface NotedElsewhereProps {
  place: PlanAtHand;
  planned: PowderPlan;
  steps: readonly DevelopmentStep[];
}

/** Whoever plans or loads as much as they have loaded before reads what they wrote of it then. */
export function NotedElsewhere({ place, planned, steps }: NotedElsewhereProps) {
  // Each collection is selected by itself because the memo below compares them one by one. A
  // single selector that built a new object of all five would hand the memo a changed dependency
  // on each run, and the search would be repeated for nothing.
  const loads = useDocument((document) => document.loads);
  const reloadBatches = useDocument((document) => document.reloadBatches);
  const formerRecords = useDocument((document) => document.formerRecords);
  const components = useDocument((document) => document.components);
  const publishedCharges = useDocument((document) => document.publishedCharges);
  const { pressing, others } = useMemo(
    () =>
      notedElsewhere(place, planned, steps, {
        loads,
        reloadBatches,
        formerRecords,
        components,
        publishedCharges,
      }),
    [place, planned, steps, loads, reloadBatches, formerRecords, components, publishedCharges],
  );
  return (
    <>
      {pressing.length > 0 && <LdNotice warning>{pressing.join('\n')}</LdNotice>}
      {others.length > 0 && <QuietLine lines={3} onStrong texts={others} />}
    </>
  );
}
