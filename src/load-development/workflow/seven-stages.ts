/*
 * Derives from a flat set of yes/no facts about one plan revision how far it has come through
 * seven ordered stages, which single action comes next, and which facts clash. Each stage is first
 * judged by its own facts alone. A walk in the listed order then lets a stage count only while all
 * before it are done. Clashes and progress that came too early are reported beside the stages and
 * leave every status as it is. Nothing is stored between calls, so the state has to be derived
 * again whenever a fact changes.
 */
import { immutableDevelopmentSnapshot } from '../model/values/fingerprint';
import { checkFacts, EVIDENCE_FACTS, PREPARATION_FACTS } from './check-facts';

/**
 * The whole way of a revision, over all its steps. Each stage needs every earlier one. The workbench goes by those of
 * `stages.ts`.
 */
export const LOAD_DEVELOPMENT_WORKFLOW_STAGE_IDS = [
  'PLAN',
  'AMMUNITION',
  'TARGETS',
  'FIRING',
  'RESULTS',
  'ANALYSIS',
  'PROGRESSION',
] as const;

/**
 * A union of the ids above. The records keyed by it must name each stage, so a new id does not
 * compile until `stageFacts` has an entry for it.
 */
type StageId = (typeof LOAD_DEVELOPMENT_WORKFLOW_STAGE_IDS)[number];

/**
 * One list serves both the type below and the check at run time. A name added here becomes a
 * required boolean of the facts and is handed to `checkFacts` as well.
 */
const FACTS = [
  ...PREPARATION_FACTS,
  'firingStarted',
  'firingComplete',
  ...EVIDENCE_FACTS,
  'progressionReviewStarted',
  'progressionRecorded',
] as const;

/**
 * The revision is the one fact that is no boolean: null means that there is none yet, and PLAN
 * then counts as not started.
 */
export type LoadDevelopmentWorkflowFacts = { readonly revisionId: string | null } & {
  readonly [Fact in (typeof FACTS)[number]]: boolean;
};

/** Who brings a stage about. */
type Progression = 'USER CONFIRMED' | 'DETERMINISTIC';

export interface LoadDevelopmentWorkflowStage {
  readonly id: StageId;
  /**
   * Counts from 1 in the order of the ids: PLAN is 1, PROGRESSION is 7.
   */
  readonly order: number;
  /**
   * NOT READY outranks the stage's own facts: a stage that is done by itself still shows it while
   * an earlier one is open.
   */
  readonly status: 'COMPLETE' | 'ACTIVE' | 'READY' | 'NOT READY';
  readonly progression: Progression;
}

/**
 * There is one even when all is done: `complete` is then true, and the stage stays PROGRESSION.
 */
export interface LoadDevelopmentWorkflowNextAction {
  readonly stage: StageId;
  readonly label: string;
  readonly reason: string;
  readonly progression: Progression;
  /** Nothing is left to do. */
  readonly complete: boolean;
}

/** Records that contradict each other. They change no stage. */
export interface LoadDevelopmentWorkflowIssue {
  readonly stage: StageId;
  /**
   * FACT_CONFLICT means that two facts cannot both hold, wherever the revision stands.
   * PREREQUISITE_INCOMPLETE means that a stage has progress before its turn.
   */
  readonly code: 'FACT_CONFLICT' | 'PREREQUISITE_INCOMPLETE';
  readonly message: string;
}

export interface LoadDevelopmentWorkflowState {
  readonly revisionId: string | null;
  readonly stages: readonly LoadDevelopmentWorkflowStage[];
  readonly nextAction: LoadDevelopmentWorkflowNextAction;
  /**
   * Conflicts come first, in the order of their table, then the stages that are ahead of their
   * turn. One stage can appear in both ways.
   */
  readonly issues: readonly LoadDevelopmentWorkflowIssue[];
}

/**
 * What one stage says of itself, without a look at the earlier ones. Only the walk in
 * `deriveLoadDevelopmentWorkflowState` puts them in order.
 */
interface StageFacts {
  /**
   * Wins over `isStarted`: a stage with both is COMPLETE, also where no start was recorded.
   */
  isDone: boolean;
  isStarted: boolean;
  /** Something is recorded, whether or not it makes sense yet. */
  hasProgress: boolean;
  /** What to do next; the first that applies. */
  actions: readonly (readonly [applies: boolean, label: string, reason: string])[];
}

/**
 * The order of the actions matters, as the first that applies is taken. With scope and setup in
 * place and a revision that is not executable, PLAN passes over its first two and asks to complete
 * that revision. Each list ends with an entry that always applies, so an open stage is never
 * without an action; keep that one last. Targets that are not required count as done, so the walk
 * goes on to FIRING without any.
 */
function stageFacts(facts: LoadDevelopmentWorkflowFacts): Record<StageId, StageFacts> {
  // The id goes into two of the texts, which are built even when it is null. They are shown only
  // when it is set: one asks for that itself, and the other belongs to AMMUNITION, which is next
  // only once PLAN is complete.
  const { revisionId: id } = facts;
  return {
    PLAN: {
      isDone: id !== null && facts.revisionExecutable,
      isStarted: id !== null,
      hasProgress: id !== null || facts.revisionExecutable,
      actions: [
        [
          !facts.scopeSelected,
          'SELECT RIFLE / PROJECTILE SETUP',
          'Select the exact rifle/projectile scope that will own this Load Development plan.',
        ],
        [
          !facts.setupComplete,
          'COMPLETE RIFLE / PROJECTILE SETUP',
          'Finish and confirm the exact rifle/projectile setup before defining an executable plan revision.',
        ],
        [
          id !== null,
          'COMPLETE CURRENT PLAN REVISION',
          `Revision ${id} is an immutable snapshot but is not executable yet. Complete the missing requirements; any edit must create a successor revision.`,
        ],
        [
          true,
          'CREATE PLAN REVISION',
          'Create an immutable plan revision with its recipe, safety acknowledgement and test steps.',
        ],
      ],
    },
    AMMUNITION: {
      isDone: facts.plannedRunExists && facts.ammunitionPrepared,
      isStarted: facts.ammunitionPreparationStarted,
      hasProgress: facts.plannedRunExists || facts.ammunitionPreparationStarted || facts.ammunitionPrepared,
      actions: [
        [
          !facts.plannedRunExists,
          'CREATE PLANNED RUN',
          "Create the run that will own this revision's prepared ammunition, targets and evidence.",
        ],
        [
          facts.ammunitionPreparationStarted,
          'FINISH AMMUNITION PREPARATION',
          `Finish and confirm ammunition preparation for the planned run on revision ${id}.`,
        ],
        [
          true,
          'START AMMUNITION PREPARATION',
          'Prepare the ammunition specified by the exact executable plan revision.',
        ],
      ],
    },
    TARGETS: {
      isDone: !facts.targetsRequired || facts.targetsReady,
      isStarted: facts.targetGenerationStarted,
      hasProgress: facts.targetGenerationStarted || facts.targetsReady,
      actions: [
        [
          facts.targetGenerationStarted,
          'FINISH TARGET GENERATION',
          'Finish and verify the printable target artifact for the exact planned run and revision.',
        ],
        [
          true,
          'GENERATE REQUIRED TARGETS',
          'Generate the required target set and verify that it remains linked to the exact planned run and revision.',
        ],
      ],
    },
    FIRING: {
      isDone: facts.firingComplete,
      isStarted: facts.firingStarted,
      hasProgress: facts.firingStarted || facts.firingComplete,
      actions: [
        [
          facts.firingStarted,
          'CONTINUE FIRING',
          'Finish or explicitly stop the current physical run; partial evidence remains recorded.',
        ],
        [
          true,
          'START FIRING',
          'Open the prepared run and record its physical firing execution at the range.',
        ],
      ],
    },
    RESULTS: {
      isDone: facts.resultsComplete,
      isStarted: facts.resultsEntryStarted,
      hasProgress: facts.resultsEntryStarted || facts.resultsComplete,
      actions: [
        [
          facts.resultsEntryStarted,
          'COMPLETE RESULT ENTRY',
          'Review the recorded observations and complete the required measurements for this run.',
        ],
        [
          true,
          'ENTER OR IMPORT RESULTS',
          'Enter or import the measured velocity, target, group or function evidence required by the plan.',
        ],
      ],
    },
    ANALYSIS: {
      isDone: facts.analysisExists && facts.analysisCurrent,
      isStarted: facts.analysisExists,
      hasProgress: facts.analysisExists || facts.analysisCurrent,
      actions: [
        [
          facts.analysisExists,
          'REGENERATE DETERMINISTIC ANALYSIS',
          'The retained analysis is not current for this revision and evidence set. Generate a new immutable analysis record.',
        ],
        [
          true,
          'GENERATE DETERMINISTIC ANALYSIS',
          'Run the configured deterministic rules over the completed evidence. Analysis may remain inconclusive and never chooses for the user.',
        ],
      ],
    },
    PROGRESSION: {
      isDone: facts.progressionRecorded,
      isStarted: facts.progressionReviewStarted,
      hasProgress: facts.progressionReviewStarted || facts.progressionRecorded,
      actions: [
        [
          facts.progressionReviewStarted,
          'FINISH PROGRESSION REVIEW',
          'Record the explicit user judgment for the current analysis; no candidate or next step is applied automatically.',
        ],
        [
          true,
          'REVIEW AND RECORD PROGRESSION',
          'Review the current deterministic analysis and explicitly select, defer, reject or record no candidate before progressing.',
        ],
      ],
    },
  };
}

/**
 * All rows are built on each call, and the caller keeps those that apply. A row compares facts of
 * the same stage and does not correct them: with `firingComplete` but no `firingStarted`, FIRING
 * can still be COMPLETE, and the conflict stands beside it.
 */
const conflicts = (
  facts: LoadDevelopmentWorkflowFacts,
): readonly [applies: boolean, stage: StageId, message: string][] => [
  [
    facts.setupComplete && !facts.scopeSelected,
    'PLAN',
    'Plan setup is marked complete without an exact rifle/projectile scope.',
  ],
  [
    facts.revisionExecutable && facts.revisionId === null,
    'PLAN',
    'An executable plan must identify its exact immutable revision.',
  ],
  [
    facts.ammunitionPreparationStarted && !facts.plannedRunExists,
    'AMMUNITION',
    'Ammunition preparation is not linked to a planned run for this revision.',
  ],
  [
    facts.ammunitionPrepared && !facts.ammunitionPreparationStarted,
    'AMMUNITION',
    'Ammunition is marked prepared without a recorded preparation start.',
  ],
  [
    facts.targetsRequired && facts.targetsReady && !facts.targetGenerationStarted,
    'TARGETS',
    'Required targets are marked ready without a recorded generation start.',
  ],
  [
    facts.firingComplete && !facts.firingStarted,
    'FIRING',
    'Firing is marked complete without a recorded range start.',
  ],
  [
    facts.resultsComplete && !facts.resultsEntryStarted,
    'RESULTS',
    'Results are marked complete without recorded result entry or import.',
  ],
  [
    facts.analysisCurrent && !facts.analysisExists,
    'ANALYSIS',
    'Analysis is marked current although no analysis record exists.',
  ],
  [
    facts.progressionRecorded && !facts.progressionReviewStarted,
    'PROGRESSION',
    'Progression is marked recorded without an explicit user review.',
  ],
];

/**
 * Analysis is the one stage that rules work out. The others wait for somebody to confirm them.
 */
const progressionOf = (id: StageId): Progression => (id === 'ANALYSIS' ? 'DETERMINISTIC' : 'USER CONFIRMED');

/** How far a revision has come, the one thing to do next, and which of its facts contradict each other. */
export function deriveLoadDevelopmentWorkflowState(
  facts: LoadDevelopmentWorkflowFacts,
): LoadDevelopmentWorkflowState {
  // Comes before anything is derived, with the same names that the type requires.
  checkFacts(facts, FACTS, 'Load Development workflow');
  const { revisionId } = facts;
  const known = stageFacts(facts);
  const stages: LoadDevelopmentWorkflowStage[] = [];
  const issues: LoadDevelopmentWorkflowIssue[] = conflicts(facts)
    .filter(([applies]) => applies)
    .map(([, stage, message]) => ({ stage, code: 'FACT_CONFLICT', message }));

  // The setup is no stage of its own but the condition for the first one. Without it all seven are
  // NOT READY, even if every later fact is true.
  let mayStart = facts.scopeSelected && facts.setupComplete;
  LOAD_DEVELOPMENT_WORKFLOW_STAGE_IDS.forEach((id, place) => {
    const { isDone, isStarted, hasProgress } = known[id];
    // Reports what was recorded too early. Without the question for `mayStart`, every ordinary
    // stage with progress would be reported.
    if (hasProgress && !mayStart) {
      // At PLAN this reads index -1 and gives undefined, which picks the message about the setup.
      // Elsewhere it is the direct neighbour, which may itself only be waiting for a still earlier
      // stage.
      const before = LOAD_DEVELOPMENT_WORKFLOW_STAGE_IDS[place - 1];
      const message = before
        ? `${id} contains progress while ${before} is not complete for this revision. Review the recorded facts; nothing was changed automatically.`
        : 'PLAN contains progress while its exact rifle/projectile setup prerequisite is incomplete. Nothing was changed automatically.';
      issues.push({ stage: id, code: 'PREREQUISITE_INCOMPLETE', message });
    }
    const open = isStarted ? 'ACTIVE' : 'READY';
    const possible = isDone ? 'COMPLETE' : open;
    // With ammunition open and no targets required, TARGETS is done by its own facts but shows NOT
    // READY, as AMMUNITION has closed the way.
    const status = mayStart ? possible : 'NOT READY';
    stages.push({ id, order: place + 1, status, progression: progressionOf(id) });
    // Has to come last, since the status above must depend on earlier stages only. Once false it
    // stays false for the rest of the walk.
    mayStart &&= isDone;
  });

  // The first stage that is not complete. It is ACTIVE or READY, or PLAN as NOT READY where the
  // setup is missing; one of PLAN's first two actions then applies.
  const next = stages.find(({ status }) => status !== 'COMPLETE');
  // The fallback is reached only when no stage is left, because each list of actions has an entry
  // that always applies.
  const [, label, reason] = (next && known[next.id].actions.find(([applies]) => applies)) ?? [
    true,
    'WORKFLOW COMPLETE',
    `Explicit progression is recorded for immutable revision ${revisionId}. Further changes require a successor revision or branch.`,
  ];
  const stage = next?.id ?? 'PROGRESSION';
  const nextAction = { stage, label, reason, progression: progressionOf(stage), complete: !next };
  return immutableDevelopmentSnapshot({ revisionId, stages, nextAction, issues });
}
