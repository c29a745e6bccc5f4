import { checkFacts, EVIDENCE_FACTS, PREPARATION_FACTS } from './check-facts';

/** The way from a plan to the next one, in the order in which it is gone. */
export const MOBILE_WORKFLOW_STAGE_IDS = [
  'PLAN',
  'AMMUNITION',
  'TARGETS',
  'RESULTS',
  'ANALYSIS',
  'NEXT_DECISION',
] as const;

export type WorkflowStageId = (typeof MOBILE_WORKFLOW_STAGE_IDS)[number];

export const STAGE_LABELS: Readonly<Record<WorkflowStageId, string>> = {
  PLAN: 'Plan',
  AMMUNITION: 'Ammunition',
  TARGETS: 'Targets',
  RESULTS: 'Results',
  ANALYSIS: 'Analysis',
  NEXT_DECISION: 'Next decision',
};

const FACTS = [
  ...PREPARATION_FACTS,
  ...EVIDENCE_FACTS,
  'nextDecisionStarted',
  'nextDecisionRecorded',
] as const;

/** What there is of the revision that lies open, and of the one run that was chosen. */
export type MobileWorkflowFacts = { readonly revisionId: string | null } & {
  readonly [Fact in (typeof FACTS)[number]]: boolean;
} & {
  /** Boxes were made for the run, and nobody has said what any of them holds. */
  readonly boxesUncounted?: boolean;
  /** Runs have brought results since the analysis. It can be decided on all the same. */
  readonly resultsUncounted?: boolean;
  /** The owner has made up their mind on the run's results, or on the whole plan. */
  readonly resultsDecided?: boolean;
  /** They have made a load of them: whatever else is analysed, there is nothing more to decide. */
  readonly loadAccepted?: boolean;
};

export type StageStatus = 'COMPLETE' | 'ACTIVE' | 'READY' | 'BLOCKED';

export interface MobileWorkflowStage {
  readonly id: WorkflowStageId;
  readonly order: number;
  readonly status: StageStatus;
  /** Done with, though nobody has done anything there: the work went on without it. */
  readonly isSkipped?: true;
  readonly label: string;
  /** Computed from the records, by nobody's judgement. */
  readonly deterministic: boolean;
}

export interface MobileWorkflowState {
  readonly revisionId: string | null;
  readonly stages: readonly MobileWorkflowStage[];
  /** The last one that somebody works at. */
  readonly activeStage: WorkflowStageId | null;
  /** The first one that isn't done; null when all are. */
  readonly nextStage: WorkflowStageId | null;
  /** Why the next one can't begin. */
  readonly blocker: string | null;
}

interface Progress {
  isDone: boolean;
  mayStart: boolean;
  isStarted: boolean;
  isSkipped?: boolean;
}

function progressOf(facts: MobileWorkflowFacts): Record<WorkflowStageId, Progress> {
  const isSetUp = facts.scopeSelected && facts.setupComplete;
  const isExecutable = isSetUp && facts.revisionId !== null && facts.revisionExecutable;
  const hasRun = isExecutable && facts.plannedRunExists;
  const isMeasured = hasRun && facts.resultsEntryStarted;
  const isAnalysed = isMeasured && facts.analysisExists && facts.analysisCurrent;
  // Nobody goes back for what came before.
  const isDecided = isMeasured && Boolean(facts.resultsDecided);
  const isShot = isDecided || (isMeasured && facts.resultsComplete);
  const hasTargets = facts.targetsRequired ? facts.targetsReady : facts.targetGenerationStarted;
  return {
    PLAN: { isDone: isExecutable, mayStart: isSetUp, isStarted: facts.revisionId !== null },
    AMMUNITION: {
      isDone: isDecided || (hasRun && facts.ammunitionPrepared),
      mayStart: isExecutable,
      isStarted: facts.ammunitionPreparationStarted,
      isSkipped: facts.boxesUncounted,
    },
    TARGETS: {
      isDone: isShot || (isExecutable && (!facts.targetsRequired || facts.targetsReady)),
      mayStart: isExecutable,
      isStarted: facts.targetGenerationStarted,
      isSkipped: !hasTargets,
    },
    RESULTS: {
      isDone: isDecided || (hasRun && facts.resultsComplete),
      mayStart: hasRun,
      isStarted: facts.resultsEntryStarted,
    },
    ANALYSIS: {
      isDone: isAnalysed && !facts.resultsUncounted,
      mayStart: isMeasured,
      isStarted: facts.analysisExists,
    },
    NEXT_DECISION: {
      isDone: (isMeasured && Boolean(facts.loadAccepted)) || (isAnalysed && facts.nextDecisionRecorded),
      mayStart: isAnalysed,
      isStarted: facts.nextDecisionStarted,
    },
  };
}

function statusOf({ isDone, mayStart, isStarted }: Progress): StageStatus {
  if (isDone) return 'COMPLETE';
  if (!mayStart) return 'BLOCKED';
  return isStarted ? 'ACTIVE' : 'READY';
}

/** All other stages may begin as soon as those before them are done. */
function blockerOf(next: MobileWorkflowStage | undefined, { scopeSelected }: MobileWorkflowFacts) {
  if (next?.status !== 'BLOCKED') return null;
  if (next.id === 'ANALYSIS') {
    return 'Record at least one measured result for this exact run before opening analysis.';
  }
  return scopeSelected
    ? 'Complete and confirm the exact rifle/projectile setup before saving this plan revision.'
    : 'Select the exact rifle and projectile before opening this plan.';
}

/** How far the work has come, what is next, and why it can't begin. */
export function deriveMobileWorkflowState(facts: MobileWorkflowFacts): MobileWorkflowState {
  checkFacts(facts, FACTS, 'Mobile workflow');
  const progress = progressOf(facts);
  const stages = MOBILE_WORKFLOW_STAGE_IDS.map((id, place) => ({
    id,
    order: place + 1,
    status: statusOf(progress[id]),
    ...(progress[id].isDone && progress[id].isSkipped && { isSkipped: true as const }),
    label: STAGE_LABELS[id],
    deterministic: id === 'ANALYSIS',
  }));
  return stateOf(facts.revisionId, stages, (next) => blockerOf(next, facts));
}

function stateOf(
  revisionId: string | null,
  stages: readonly MobileWorkflowStage[],
  blockerOfNext: (next: MobileWorkflowStage | undefined) => string | null,
): MobileWorkflowState {
  const next = stages.find(({ status }) => status !== 'COMPLETE');
  return {
    revisionId,
    stages,
    activeStage: stages.findLast(({ status }) => status === 'ACTIVE')?.id ?? null,
    nextStage: next?.id ?? null,
    blocker: blockerOfNext(next),
  };
}

const FURTHEST: readonly StageStatus[] = ['COMPLETE', 'ACTIVE', 'READY', 'BLOCKED'];

const furthestOf = (statuses: readonly StageStatus[]): StageStatus =>
  FURTHEST.find((status) => statuses.includes(status)) ?? 'BLOCKED';

/**
 * How far a whole plan has come, where no single run lies open: a step as far as any of its runs, and the plan is done with a stage once
 * each step is. `steps` holds the states of the runs of each.
 */
export function joinedWorkflowState(
  plan: MobileWorkflowState,
  steps: readonly (readonly MobileWorkflowState[])[],
): MobileWorkflowState {
  const stages = plan.stages.map(({ isSkipped: _, ...stage }, place) => {
    if (stage.id === 'PLAN') return stage;
    const isSkipped = steps.flat().every((run) => run.stages[place]!.isSkipped);
    const ofSteps = steps.map((runs) => furthestOf(runs.map((run) => run.stages[place]!.status)));
    const furthest = furthestOf(ofSteps);
    const isDone = ofSteps.every((status) => status === 'COMPLETE');
    return {
      ...stage,
      status: furthest === 'COMPLETE' && !isDone ? ('ACTIVE' as const) : furthest,
      ...(isSkipped && { isSkipped }),
    };
  });
  return stateOf(plan.revisionId, stages, (next) => {
    const waiting = [plan, ...steps.flat()].find(({ nextStage }) => nextStage === next?.id);
    return next?.status === 'BLOCKED' ? (waiting?.blocker ?? null) : null;
  });
}

const PREREQUISITE: Readonly<Record<WorkflowStageId, WorkflowStageId>> = {
  PLAN: 'PLAN',
  AMMUNITION: 'PLAN',
  TARGETS: 'PLAN',
  RESULTS: 'PLAN',
  ANALYSIS: 'RESULTS',
  NEXT_DECISION: 'ANALYSIS',
};

export interface StageWanted {
  stage: WorkflowStageId;
  state: MobileWorkflowState;
  planId?: string | null;
  revisionId?: string | null;
  stepId?: string | null;
  runId?: string | null;
}

/** The records that a stage was asked for with. */
export interface MobileWorkflowStageRoute {
  readonly screen: string;
  readonly stage: WorkflowStageId;
  readonly planId: string | null;
  readonly revisionId: string | null;
  readonly stepId?: string;
  readonly runId?: string;
}

/** Where a stage is found, or why it can't be opened yet. */
export function resolveMobileWorkflowStageNavigation(wanted: StageWanted): {
  readonly route: MobileWorkflowStageRoute;
  readonly blocker: string | null;
} {
  const { stage, state, stepId, runId } = wanted;
  const planId = wanted.planId?.trim() || null;
  const revisionId = wanted.revisionId?.trim() || state.revisionId;
  const route = {
    screen: stage.toLowerCase(),
    stage,
    planId,
    revisionId,
    ...(stepId && { stepId }),
    ...(runId && { runId }),
  };
  const isBlocked = state.stages.some(({ id, status }) => id === stage && status === 'BLOCKED');
  const first = STAGE_LABELS[PREREQUISITE[stage]];
  const checks: [isClosed: boolean, blocker: string][] = [
    [!planId, 'A plan is required before opening this stage.'],
    [!revisionId, 'An immutable plan revision is required before opening this stage.'],
    [isBlocked, state.blocker ?? `Complete ${first} before opening ${STAGE_LABELS[stage]}.`],
  ];
  return { route, blocker: checks.find(([isClosed]) => isClosed)?.[1] ?? null };
}
