/*
 * Follows a step back to the depth test before it, then to the plan's analyses of that test and
 * the newest selection that still stands among them. The length is read from the analysis and the
 * revision which that selection names, not from the steps passed in, as those may have changed
 * since.
 */
import { selectedAcceptedTestPoint } from '../model/accepted-load/tested-recipe';
import { standingSelection } from '../model/analysis/decisions';
import { depthTestBefore } from '../model/plans/round-lengths';
import type { DevelopmentStep } from '../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { newest } from '../model/values/newest';
import type { DevelopmentQuantity } from '../model/values/quantity';

/** What the owner last chose where the plan has varied how deep bullets sit; undefined where that is no single length. */
export function chosenDepth(
  { analyses, decisions, revisions }: Pick<LoadDevelopmentSnapshot, 'analyses' | 'decisions' | 'revisions'>,
  { planId, steps }: { planId: string; steps: readonly DevelopmentStep[] },
  step: DevelopmentStep,
): DevelopmentQuantity | undefined {
  const test = depthTestBefore({ steps }, step);
  // Without an earlier depth test the id is undefined, no analysis matches, and the result is
  // undefined.
  const ofTest = analyses.filter((each) => each.planId === planId && each.stepId === test?.id);
  const chosen = newest(ofTest.flatMap((analysis) => standingSelection(analysis, decisions) ?? []));
  const analysis = ofTest.find(({ id }) => id === chosen?.analysisRunId);
  const revision = revisions.find(({ id }) => id === chosen?.revisionId);
  if (!chosen || !analysis || !revision) return undefined;
  const { quantity } = selectedAcceptedTestPoint(analysis, revision, chosen.candidateId) ?? {};
  return quantity && quantity.semantic !== 'custom' ? quantity : undefined;
}
