import type { DevelopmentRun } from '../model/records/run-types';
import { ammunitionCreationBlocker, type PlannedWork, resolveOfflinePlanTargetsReadiness } from './readiness';
import { runNameAmong } from './run-names';
import type { WorkflowStageId } from './stages';

/** What a stage can be opened with, when several things come into question. */
export interface WorkflowStageChoice {
  readonly key: string;
  readonly label: string;
  readonly stepId: string;
  readonly runId?: string;
  readonly kind: 'existing_run' | 'offline_targets' | 'new_run';
  /** Why it can't be taken now. */
  readonly blocker: string | null;
}

export interface StageQuestion extends PlannedWork {
  verifiedAccountId: string;
  runs: readonly DevelopmentRun[];
  stage: WorkflowStageId;
}

const SCOPE = ['accountId', 'rifleProjectileProfileId', 'planId', 'branchId'] as const;

/** The runs of the revision, and what could be made of its other steps. */
export function workflowStageChoices(question: StageQuestion): WorkflowStageChoice[] {
  const { verifiedAccountId, profile, plan, revision, runs, snapshot, stage } = question;
  const isOwn = [profile, plan, revision].every(({ accountId }) => accountId === verifiedAccountId);
  const isTogether = [plan, revision].every((record) => record.rifleProjectileProfileId === profile.id);
  if (!verifiedAccountId || !isOwn || !isTogether || revision.planId !== plan.id) return [];

  const isOfRevision = (run: DevelopmentRun) =>
    run.revisionId === revision.id && SCOPE.every((member) => run[member] === revision[member]);
  const existing = runs.filter(isOfRevision).flatMap((run): WorkflowStageChoice[] => {
    const step = revision.steps.find(({ id }) => id === run.stepId);
    const label = `${step?.name} · ${runNameAmong(run, { ...snapshot, runs })}`;
    const choice = { key: `run:${run.id}`, label, stepId: run.stepId, runId: run.id, blocker: null };
    return step ? [{ ...choice, kind: 'existing_run' }] : [];
  });
  if (stage === 'RESULTS' || stage === 'ANALYSIS' || stage === 'NEXT_DECISION') return existing;

  const made = revision.steps.flatMap(({ id: stepId, name }): WorkflowStageChoice[] => {
    if (stage === 'TARGETS') {
      const { ready, message } = resolveOfflinePlanTargetsReadiness({ ...question, stepId });
      const blocker = ready ? null : message;
      const label = `Offline targets · ${name}`;
      return [{ key: `offline:${stepId}`, label, stepId, kind: 'offline_targets', blocker }];
    }
    if (existing.some((choice) => choice.stepId === stepId)) return [];
    const blocker = ammunitionCreationBlocker(question, stepId);
    return [
      { key: `new:${stepId}`, label: `New ammunition run · ${name}`, stepId, kind: 'new_run', blocker },
    ];
  });
  return [...existing, ...made];
}
