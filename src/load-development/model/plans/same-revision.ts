import { isSameContent } from '../../../shared/same-content';
import type { DevelopmentRevision, DevelopmentStep } from '../records/plan-types';

const stepContent = ({
  id,
  testDefinitionVersionId,
  factorDefinitionId,
  testPoints,
  ...step
}: DevelopmentStep) => [step, testPoints.map(({ id: pointId, ...point }) => point)];

/** What is planned: every phone gives ids of its own, and when and why somebody planned it makes no other plan of it. */
function plannedIn({ title, fixedRecipe, safetyEnvelope, steps }: DevelopmentRevision) {
  const { safetyAcknowledgementId, userConfirmedResponsibilityAt, ...limits } = safetyEnvelope;
  return [title, fixedRecipe, limits, steps.map(stepContent)];
}

/** Whether two revisions plan the same. */
export const isSameRevision = (one: DevelopmentRevision, other: DevelopmentRevision): boolean =>
  isSameContent(plannedIn(one), plannedIn(other));

/**
 * Whether two phones have changed a plan in the same way, each in revisions of its own. Whoever goes back to what an earlier
 * revision planned has changed something since.
 */
export function isSameChange(
  revisions: readonly DevelopmentRevision[],
  oneId: string,
  otherId: string,
): boolean {
  const byId = new Map(revisions.map((revision) => [revision.id, revision]));
  const isMadeOf = (id: string, earlierId: string) => {
    const history = new Set<string>();
    for (let next: string | null = id; next && !history.has(next); ) {
      history.add(next);
      next = byId.get(next)?.parentRevisionId ?? null;
    }
    return history.has(earlierId);
  };
  const [one, other] = [byId.get(oneId), byId.get(otherId)];
  const isApart = !isMadeOf(oneId, otherId) && !isMadeOf(otherId, oneId);
  return isApart && one !== undefined && other !== undefined && isSameRevision(one, other);
}
