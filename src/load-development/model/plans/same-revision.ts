import { isSameContent } from '../../../shared/same-content';
import type { DevelopmentRevision, DevelopmentStep } from '../records/plan-types';

const stepContent = ({
  id,
  testDefinitionVersionId,
  factorDefinitionId,
  testPoints,
  ...step
}: DevelopmentStep) => [
  step,
  testPoints.map(({ id: pointId, value, quantity, ...point }) => [point, quantity ?? value]),
];

/** "41.5" and "41,50" are one charge, and a keyboard leaves a space behind a word that it suggests. */
const withoutSpelling = (member: string, value: unknown): unknown => {
  if (member === 'enteredText') return undefined;
  return typeof value === 'string' ? value.trim() : value;
};

/** What is planned: every phone gives ids of its own, and when and why somebody planned it makes no other plan of it. */
function plannedIn({ title, fixedRecipe, safetyEnvelope, steps }: DevelopmentRevision): unknown {
  const { safetyAcknowledgementId, userConfirmedResponsibilityAt, ...limits } = safetyEnvelope;
  const content = [title, fixedRecipe, limits, steps.map(stepContent)];
  return JSON.parse(JSON.stringify(content, withoutSpelling));
}

/** Whether two revisions plan the same. */
export const isSameRevision = (one: DevelopmentRevision, other: DevelopmentRevision): boolean =>
  isSameContent(plannedIn(one), plannedIn(other));

/**
 * The revision, and those in which another phone has changed the plan in the same way. One that goes back to what an earlier
 * one planned isn't its equal.
 */
export function equalRevisions(
  revisions: readonly DevelopmentRevision[],
  revision: DevelopmentRevision,
): DevelopmentRevision[] {
  const byId = new Map(revisions.map((each) => [each.id, each]));
  const historyOf = (latest: DevelopmentRevision) => {
    const history = new Set<DevelopmentRevision>();
    let next: DevelopmentRevision | undefined = latest;
    while (next && !history.has(next)) {
      history.add(next);
      next = byId.get(next.parentRevisionId ?? '');
    }
    return history;
  };
  const earlier = historyOf(revision);
  return revisions.filter(
    (each) =>
      each === revision ||
      (each.planId === revision.planId &&
        each.branchId === revision.branchId &&
        !earlier.has(each) &&
        !historyOf(each).has(revision) &&
        isSameRevision(each, revision)),
  );
}
