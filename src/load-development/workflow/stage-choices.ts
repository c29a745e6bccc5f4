/*
 * Lists what a workflow stage can be opened with for one revision. Runs that still count for it
 * come first, whichever revision planned them. For earlier stages, offline targets or new
 * ammunition runs are added for its steps, each with the reason that blocks it, if there is one.
 * Records that don't belong together give an empty list, not an error.
 */
import { isGivenUp } from '../model/analysis/run-evidence';
import { revisionName } from '../model/plans/revision-words';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { stepCountedFor } from './counting-runs';
import { ammunitionCreationBlocker, type PlannedWork, resolveOfflinePlanTargetsReadiness } from './readiness';
import { runNameAmong } from './run-names';
import type { WorkflowStageId } from './stages';

/** What a stage can be opened with, when several things come into question. */
export interface WorkflowStageChoice {
  readonly key: string;
  readonly label: string;
  /**
   * The step of the revision that lies open, which the run was matched to.
   */
  readonly stepId: string;
  /**
   * Set for existing runs alone; the other kinds have no run yet.
   */
  readonly runId?: string;
  readonly kind: 'existing_run' | 'offline_targets' | 'new_run';
  /** Why it can't be taken now. */
  readonly blocker: string | null;
}

export interface StageQuestion extends PlannedWork {
  verifiedAccountId: string;
  snapshot: PlannedWork['snapshot'] & Pick<LoadDevelopmentSnapshot, 'dispositions'>;
  runs: readonly DevelopmentRun[];
  stage: WorkflowStageId;
}

/**
 * The revision's id isn't among these, so that runs of other revisions get as far as
 * `stepCountedFor`, which decides on them.
 */
const SCOPE = ['accountId', 'rifleProjectileProfileId', 'planId'] as const;

/** The runs that count for the revision, and what could be made of its other steps. */
export function workflowStageChoices(question: StageQuestion): WorkflowStageChoice[] {
  const { verifiedAccountId, profile, plan, revision, snapshot, stage } = question;
  // Given-up runs also stop counting as begun, so their step is offered for a new run again.
  const runs = question.runs.filter((run) => !isGivenUp(run, snapshot.dispositions));
  const isOwn = [profile, plan, revision].every(({ accountId }) => accountId === verifiedAccountId);
  const isTogether = [plan, revision].every((record) => record.rifleProjectileProfileId === profile.id);
  if (!verifiedAccountId || !isOwn || !isTogether || revision.planId !== plan.id) return [];

  const isInScope = (run: DevelopmentRun) => SCOPE.every((member) => run[member] === revision[member]);
  const existing = runs.filter(isInScope).flatMap((run): WorkflowStageChoice[] => {
    const stepId = stepCountedFor(run, revision, snapshot);
    const step = revision.steps.find(({ id }) => id === stepId);
    if (!step) return [];
    const planned = snapshot.revisions.find(({ id }) => id === run.revisionId);
    // The name is sought among all runs of the question, given-up ones included. The revision is
    // added just where another one planned the run; `filter(Boolean)` drops the parts that are
    // missing.
    const label = [
      step.name,
      runNameAmong(run, { ...snapshot, runs: question.runs }),
      planned && planned.id !== revision.id && revisionName(planned, revision),
    ];
    const choice = { key: `run:${run.id}`, label: label.filter(Boolean).join(' · '), blocker: null };
    return [{ ...choice, stepId: step.id, runId: run.id, kind: 'existing_run' }];
  });
  /** Whoever has changed the plan may load by that, whatever was loaded and shot before. */
  const isBegun = (step: string) => runs.some((run) => run.revisionId === revision.id && run.stepId === step);
  // These stages need a run that exists, so nothing new is offered.
  if (stage === 'RESULTS' || stage === 'ANALYSIS' || stage === 'NEXT_DECISION') return existing;

  const made = revision.steps.flatMap(({ id: stepId, name }): WorkflowStageChoice[] => {
    if (stage === 'TARGETS') {
      const { ready, message } = resolveOfflinePlanTargetsReadiness({ ...question, stepId });
      const blocker = ready ? null : message;
      const label = `Offline targets · ${name}`;
      return [{ key: `offline:${stepId}`, label, stepId, kind: 'offline_targets', blocker }];
    }
    // Just a run of this very revision hides the offer. If revision 3 was shot and revision 4
    // plans the same step, the old run and a new one are both listed.
    if (isBegun(stepId)) return [];
    const blocker = ammunitionCreationBlocker(question, stepId);
    return [
      { key: `new:${stepId}`, label: `New ammunition run · ${name}`, stepId, kind: 'new_run', blocker },
    ];
  });
  return [...existing, ...made];
}
