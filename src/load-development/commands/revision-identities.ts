import type { DevelopmentPlan, DevelopmentRevision } from '../model/records/plan-types';
import { stableDevelopmentUuid } from '../model/values/ids';

/** The parts of a revision that the server keeps one by one. */
export type RevisionPart = 'workflow-node' | 'definition' | 'factor' | 'point';

/**
 * A revised plan copies the steps of the one before it, ids and all, while the server keeps each revision's parts as
 * records of their own. The first revision that has a part keeps its id; in each later one the part gets another, always
 * the same.
 */
export interface RevisionIdentities {
  resolve(part: RevisionPart, revisionId: string, localId: string): string;
  /** Whether one revision stands before the other: every revision follows the one that it was made of. */
  compareRevisionIds(a: string, b: string): number;
}

export type RevisionHistory = {
  plans: readonly Pick<DevelopmentPlan, 'id' | 'createdAt'>[];
  revisions: readonly DevelopmentRevision[];
};

/** The id that a part gets in a revision that isn't the first to have it. */
export const derivedIdentity = (part: RevisionPart, revisionId: string, localId: string): string =>
  stableDevelopmentUuid(`canonical-revision-entity|${part}|${revisionId}|${localId}`);
