/*
 * Builds the draft that a plan builder holds on top of a revision, with a full state, so that a
 * caller names only the members that it changes.
 */
import type { DevelopmentRevision } from '../../model/records/plan-types';
import type { PlanEditorDraft, PlanEditorState } from '../plan-commits/plan-editor-draft';

/** What the plan builder keeps after an edit of the revision. */
export function draftOf(
  revision: DevelopmentRevision,
  edited: Partial<PlanEditorState> = {},
  sequence = 1,
): PlanEditorDraft {
  // These are the revision's own objects, not copies. Members of edited come last and replace
  // whole values: a given rawInputByKey takes the place of the empty map.
  const { title, fixedRecipe, safetyEnvelope, steps } = revision;
  return {
    schemaVersion: 1,
    accountId: revision.accountId,
    rifleProjectileProfileId: revision.rifleProjectileProfileId,
    planId: revision.planId,
    baseRevisionId: revision.id,
    sequence,
    state: {
      canonicalDirty: true,
      unappliedInputKeys: [],
      title,
      fixedRecipe,
      safetyEnvelope,
      steps,
      revisionReason: '',
      branchLabel: '',
      templateName: '',
      progressionByStepId: {},
      pointInputByPointId: {},
      rawInputByKey: {},
      ...edited,
    },
    updatedAt: '2026-05-01T06:07:08.000Z',
  };
}
