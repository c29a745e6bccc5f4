/*
 * Turns the stored records of one plan revision into the state of its workflow and the place where
 * the next action is done. The records are first gathered step by step, then boiled down to
 * yes-or-no facts from which deriveLoadDevelopmentWorkflowState names the next stage, and last
 * searched for the step that this stage still waits for. Facts and search share the same
 * predicates, such as isPrepared and isSettled. Whoever changes what completes a stage has to keep
 * both in line, or the action leads to a step that lacks nothing.
 */
import { developmentAnalysisIsStale } from '../model/analysis/currency';
import { holdsResult } from '../model/analysis/run-evidence';
import { assertRevisionExecutable } from '../model/plans/executable';
import type { DevelopmentArtifact } from '../model/records/evidence-types';
import type {
  DevelopmentPlan,
  DevelopmentRevision,
  DevelopmentSafetyAcknowledgement,
  DevelopmentStep,
  RifleProjectileProfile,
} from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { immutableDevelopmentSnapshot } from '../model/values/fingerprint';
import { newest } from '../model/values/newest';
import { deriveLoadDevelopmentWorkflowState, type LoadDevelopmentWorkflowState } from './seven-stages';

type Lists = Pick<LoadDevelopmentSnapshot, 'runs' | 'artifacts' | 'dispositions' | 'analyses' | 'decisions'>;

/**
 * The lists may hold records of other plans and revisions, as they are narrowed down here.
 * Profile, plan and revision must belong together.
 */
export interface LoadDevelopmentWorkflowInput extends Lists {
  profile: RifleProjectileProfile;
  plan: DevelopmentPlan;
  revision: DevelopmentRevision;
  acknowledgement: DevelopmentSafetyAcknowledgement | null | undefined;
  batches: LoadDevelopmentSnapshot['developmentBatches'];
}

/** Where the next thing is done. */
export type LoadDevelopmentWorkflowActionTarget =
  | { readonly kind: 'complete' | 'review_plan' }
  | { readonly kind: 'create_run' | 'open_analysis'; readonly stepId: string }
  | { readonly kind: 'open_run' | 'open_targets'; readonly stepId: string; readonly runId: string };

export interface LoadDevelopmentWorkflowProjection {
  readonly state: LoadDevelopmentWorkflowState;
  readonly actionTarget: LoadDevelopmentWorkflowActionTarget;
}

/**
 * The order counts: FIRED is everything after the first entry, so 'loaded' has to stay in front,
 * and a status added behind it also counts as fired.
 */
const PREPARED: readonly string[] = ['loaded', 'at_range', 'partial', 'complete', 'stopped'];
const FIRED = PREPARED.slice(1);

const isPrepared = ({ status }: DevelopmentRun) => PREPARED.includes(status);
const isFinished = ({ status }: DevelopmentRun) => status === 'complete' || status === 'stopped';
/**
 * A stopped run is settled even without a result, since none may ever come. A complete one needs
 * at least one point that holds a result.
 */
const isSettled = (run: DevelopmentRun) =>
  isFinished(run) && (run.status === 'stopped' || run.results.some(holdsResult));

/** One that can be printed from this phone. */
const isLocalTargetArtifact = ({ kind, runId, metadata, uri }: DevelopmentArtifact): boolean =>
  kind === 'target_pdf' && runId !== null && metadata.canonicalMetadataOnly !== true && uri.trim() !== '';

/**
 * The last three build on each other: what is decided is analysed, and what is analysed has an
 * analysis. An analysis that went stale leaves only hasAnalysis true.
 */
interface StepRecords {
  step: DevelopmentStep;
  runs: readonly DevelopmentRun[];
  hasTargets: boolean;
  hasAnalysis: boolean;
  isAnalysed: boolean;
  isDecided: boolean;
}

/** Optional steps count only where there are no others. */
function recordsByStep(input: LoadDevelopmentWorkflowInput): StepRecords[] {
  const { plan, revision, profile, dispositions } = input;
  const isOfPlan = (record: { revisionId: string; planId: string }) =>
    record.revisionId === revision.id && record.planId === plan.id;
  const required = revision.steps.filter(({ optional }) => !optional);
  const steps = required.length > 0 ? required : revision.steps;
  const stepIds = new Set(steps.map(({ id }) => id));
  // Runs must also be of this profile and of a step that counts. Once there are required steps,
  // runs of optional ones are left out of all that follows.
  const runs = input.runs.filter(
    (run) => isOfPlan(run) && run.rifleProjectileProfileId === profile.id && stepIds.has(run.stepId),
  );
  const targets = input.artifacts.filter((file) => isOfPlan(file) && isLocalTargetArtifact(file));
  // What staleness is judged by: the runs of all counted steps, not just those of the step
  // analysed, and the dispositions of this revision.
  const question = {
    revision,
    runs,
    dispositions: dispositions.filter(({ revisionId }) => revisionId === revision.id),
  };
  return steps.map((step) => {
    const own = runs.filter(({ stepId }) => stepId === step.id);
    // Only the newest analysis of a step speaks for it. If that one is stale, an older one doesn't
    // step in, and a decision on an older one doesn't count.
    const latest = newest(input.analyses.filter((each) => isOfPlan(each) && each.stepId === step.id));
    const isAnalysed = latest !== null && !developmentAnalysisIsStale({ ...question, analysis: latest });
    return {
      step,
      runs: own,
      hasTargets: targets.some(({ runId }) => own.some(({ id }) => id === runId)),
      hasAnalysis: latest !== null,
      isAnalysed,
      isDecided:
        isAnalysed &&
        input.decisions.some((each) => each.revisionId === revision.id && each.analysisRunId === latest.id),
    };
  });
}

/**
 * Blank texts count as missing, and the projectile must be the one kept for this very rifle.
 * Number.isFinite also turns away NaN and Infinity as a weight.
 */
const isSetUp = ({ rifle, projectile }: RifleProjectileProfile): boolean =>
  [rifle.id, rifle.name, projectile.key, projectile.manufacturer, projectile.model].every(
    (text) => text.trim() !== '',
  ) &&
  projectile.rifleId === rifle.id &&
  Number.isFinite(projectile.weightGrains) &&
  projectile.weightGrains > 0;

/** Whether the next step can be loaded: those behind it may wait for what it finds. */
function isExecutable(
  { revision, acknowledgement }: LoadDevelopmentWorkflowInput,
  steps: readonly StepRecords[],
): boolean {
  const next = steps.find(({ runs }) => runs.length === 0);
  try {
    // With a step still without runs, just that one is checked for loading. Once every step has
    // runs there is nothing to load, and all of them are passed as begun instead.
    const [loaded, begun] = next ? [[next.step], []] : [[], steps.map(({ step }) => step)];
    // Answers by throwing, so getting past it means yes. Whatever it throws becomes a plain no,
    // and its reason is not passed on.
    assertRevisionExecutable(revision, acknowledgement, loaded, begun);
    return true;
  } catch {
    return false;
  }
}

function stateOf(input: LoadDevelopmentWorkflowInput, steps: StepRecords[]): LoadDevelopmentWorkflowState {
  const { profile, plan, revision } = input;
  const runs = steps.flatMap((each) => each.runs);
  // A box made for one of these runs is enough for loading to have started, whatever the status of
  // the run says.
  const isLoading = runs.some(({ id }) =>
    input.batches.some(({ revisionId, runId }) => revisionId === revision.id && runId === id),
  );
  // The check of the length matters: `every` on an empty list is true, and a revision without
  // steps would pass for finished.
  const every = (isSo: (records: StepRecords) => boolean) => steps.length > 0 && steps.every(isSo);
  const withTargets = steps.filter(({ step }) => step.targetExpected);
  // What has started needs one run or step, what is complete needs every step. The scope is always
  // selected here, because the caller has thrown otherwise. Where no step expects targets,
  // targetsRequired and targetsReady are both false, so the second can't be read without the
  // first.
  return deriveLoadDevelopmentWorkflowState({
    scopeSelected: true,
    setupComplete: isSetUp(profile),
    revisionExecutable: steps.length > 0 && isExecutable(input, steps),
    plannedRunExists: every((each) => each.runs.length > 0),
    ammunitionPreparationStarted: isLoading || runs.some((run) => isPrepared(run) || run.loadedAt !== null),
    ammunitionPrepared: every((each) => each.runs.some(isPrepared)),
    targetsRequired: withTargets.length > 0,
    targetGenerationStarted: input.artifacts.some(
      (file) => file.revisionId === revision.id && file.planId === plan.id && isLocalTargetArtifact(file),
    ),
    targetsReady: withTargets.length > 0 && withTargets.every(({ hasTargets }) => hasTargets),
    firingStarted: runs.some(
      (run) => FIRED.includes(run.status) || run.shotAt !== null || run.results.some(holdsResult),
    ),
    firingComplete: every((each) => each.runs.some(isFinished)),
    resultsEntryStarted: runs.some((run) => isFinished(run) || run.results.some(holdsResult)),
    resultsComplete: every((each) => each.runs.some(isSettled)),
    analysisExists: every(({ hasAnalysis }) => hasAnalysis),
    analysisCurrent: every(({ isAnalysed }) => isAnalysed),
    progressionReviewStarted: steps.some(({ isDecided }) => isDecided),
    progressionRecorded: every(({ isDecided }) => isDecided),
    revisionId: revision.id,
  });
}

/** Where the first step that lacks something is seen to; with none, the plan itself. */
function targetOf(
  { nextAction: { stage, complete } }: LoadDevelopmentWorkflowState,
  steps: StepRecords[],
): LoadDevelopmentWorkflowActionTarget {
  if (complete) return { kind: 'complete' };
  // Gives undefined when no step lacks it, which lets the searches below fall through to their
  // next choice.
  const without = (has: (records: StepRecords) => boolean) => steps.find((each) => !has(each));
  // Functions, so that only the search of the reported stage runs. For ammunition a step without
  // any run comes first, then one whose runs aren't prepared: with step 1 loaded and step 2
  // without a run, step 2 is chosen.
  const chosen = {
    PLAN: () => undefined,
    AMMUNITION: () =>
      without(({ runs }) => runs.length > 0) ?? without(({ runs }) => runs.some(isPrepared)) ?? steps[0],
    TARGETS: () =>
      without(({ step, hasTargets }) => !step.targetExpected || hasTargets) ??
      steps.find(({ step }) => step.targetExpected) ??
      steps[0],
    FIRING: () => without(({ runs }) => runs.some(isFinished)) ?? steps[0],
    RESULTS: () => without(({ runs }) => runs.some(isSettled)) ?? steps[0],
    ANALYSIS: () => without(({ isAnalysed }) => isAnalysed) ?? steps[0],
    PROGRESSION: () => without(({ isDecided }) => isDecided) ?? steps[0],
  }[stage]();
  // Reached for the plan stage, and for any other when there are no steps at all.
  if (!chosen) return { kind: 'review_plan' };
  const stepId = chosen.step.id;
  if (stage === 'ANALYSIS' || stage === 'PROGRESSION') return { kind: 'open_analysis', stepId };
  // In a step found by what its runs lack, none of them passes, so the first is as open as the
  // others. Without a run, one has to be created before anything can be opened.
  const [run] = chosen.runs;
  if (!run) return { kind: 'create_run', stepId };
  return { kind: stage === 'TARGETS' ? 'open_targets' : 'open_run', stepId, runId: run.id };
}

/** Reads all of that from the records of a revision. It decides nothing for the owner, and writes nothing. */
export function projectLoadDevelopmentWorkflow(
  input: LoadDevelopmentWorkflowInput,
): LoadDevelopmentWorkflowProjection {
  const { profile, plan, revision } = input;
  const isOneScope =
    revision.planId === plan.id &&
    [plan, revision].every(({ rifleProjectileProfileId }) => rifleProjectileProfileId === profile.id);
  // Throws rather than filters: records of another rifle or plan would otherwise look like work
  // not yet done.
  if (!isOneScope) {
    throw new Error('Workflow projection crossed its immutable rifle/projectile plan scope.');
  }
  const steps = recordsByStep(input);
  const state = stateOf(input, steps);
  // The target depends on the stage that the state names, so the state has to be derived first.
  return immutableDevelopmentSnapshot({ state, actionTarget: targetOf(state, steps) });
}
