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

/** The revision and those that it was made of, the newest first. */
function historyOf(
  revisions: ReadonlyMap<string, DevelopmentRevision>,
  id: string,
): readonly DevelopmentRevision[] {
  const history = new Set<DevelopmentRevision>();
  let next = revisions.get(id);
  while (next && !history.has(next)) {
    history.add(next);
    next = revisions.get(next.parentRevisionId ?? '');
  }
  return [...history];
}

/**
 * Two phones can change a plan in the same way, each in a revision of its own, and one of them can go on from there. Then
 * there is nothing to choose: tells which of the two revisions has all that was changed, if not "both". Null where they say
 * different things, or where one was made of the other.
 */
export function revisionWithBoth(
  revisions: readonly DevelopmentRevision[],
  ourId: string,
  theirId: string,
): 'ours' | 'theirs' | 'both' | null {
  const byId = new Map(revisions.map((revision) => [revision.id, revision]));
  const [ourHistory, theirHistory] = [historyOf(byId, ourId), historyOf(byId, theirId)];
  const ours = ourHistory.filter((revision) => !theirHistory.includes(revision));
  const theirs = theirHistory.filter((revision) => !ourHistory.includes(revision));
  const [[our], [their]] = [ours, theirs];
  if (!our || !their) return null;
  const isIn = (history: readonly DevelopmentRevision[], revision: DevelopmentRevision) =>
    history.some((each) => each.branchId === revision.branchId && isSameRevision(each, revision));
  if (isIn([our], their)) return 'both';
  // Whoever says afterwards what the other phone has gone on from may well mean it.
  if (our.createdAt < their.createdAt) return isIn(theirs, our) ? 'theirs' : null;
  return isIn(ours, their) ? 'ours' : null;
}

/** The revision, and those in which another phone has changed the plan in the same way. */
export const equalRevisions = (
  revisions: readonly DevelopmentRevision[],
  revision: DevelopmentRevision,
): DevelopmentRevision[] => {
  const ofPlan = revisions.filter(({ planId }) => planId === revision.planId);
  return ofPlan.filter(
    (each) => each === revision || revisionWithBoth(ofPlan, revision.id, each.id) === 'both',
  );
};
