import type { DevelopmentPlan, DevelopmentPlanStatus } from '../records/plan-types';
import type { DevelopmentRun } from '../records/run-types';

/** Whoever loads by a plan seldom says besides that it is no draft any more. */
export const lifecycleOf = (
  { id, status }: DevelopmentPlan,
  runs: readonly DevelopmentRun[],
): DevelopmentPlanStatus =>
  status === 'draft' && runs.some(({ planId }) => planId === id) ? 'active' : status;
