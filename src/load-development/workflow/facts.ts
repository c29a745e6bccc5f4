/*
 * Turns what lies open at the workbench into a flat set of facts, nearly all of them yes or no,
 * that the stages go by. Targets are judged by three questions: which steps need them, whether any
 * were made, and whether each of those steps has sheets to take along. Results and accepted loads
 * are judged by the open run, through whichever analyses selected it, while the facts on the next
 * decision go by the open analysis.
 */
import { proposedInstead } from '../model/accepted-load/proposed-instead';
import { uncountedRuns } from '../model/analysis/currency';
import { holdsResults, isOver } from '../model/analysis/run-evidence';
import type { DevelopmentArtifact } from '../model/records/evidence-types';
import type { DevelopmentAnalysis } from '../model/records/outcome-types';
import type {
  DevelopmentPlan,
  DevelopmentRevision,
  DevelopmentSafetyAcknowledgement,
  DevelopmentStep,
  RifleProjectileProfile,
} from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { areAllConfirmed } from '../model/runs/reload-batches';
import { doubtOfLimits } from './limits';
import type { Plans } from './plan-words';
import { planBlocker, revisionBlocker } from './readiness';
import type { MobileWorkflowFacts } from './stages';

/** What lies open at the workbench, as far as anything does. */
export interface WorkAtHand {
  verifiedAccountId: string;
  profile: RifleProjectileProfile | null;
  plan: DevelopmentPlan | null;
  revision: DevelopmentRevision | null;
  safetyAcknowledgement: DevelopmentSafetyAcknowledgement | null;
  /** The one run that the stages speak of, or none. */
  run: DevelopmentRun | null;
  step: DevelopmentStep | null;
  analysis: DevelopmentAnalysis | null;
  /**
   * Handed in, not worked out here. It matters only beside an analysis: without one,
   * `analysisCurrent` is false either way.
   */
  isAnalysisStale: boolean;
  snapshot: Plans &
    Pick<
      LoadDevelopmentSnapshot,
      | 'runs'
      | 'dispositions'
      | 'artifacts'
      | 'developmentBatches'
      | 'analyses'
      | 'decisions'
      | 'acceptedLoads'
    >;
}

/** What a set of plain sheets says of itself: it belongs to no run, and nothing on it can be scanned. */
export const OFFLINE_TARGET_SET = {
  targetIdentityLane: 'offline_manual_unlinked',
  manualIdentificationRequired: true,
  linkedRun: false,
  qrAssignments: false,
  printInstanceIdentity: false,
} as const;

/**
 * The values must match strictly: a flag that is missing, or that is the text “false”, isn't
 * `false`, and the sheets then don't pass as a plain set.
 */
const isOfflineSet = ({ metadata }: DevelopmentArtifact): boolean =>
  Object.entries(OFFLINE_TARGET_SET).every(([name, value]) => metadata[name] === value);

/** The steps that are shot at targets: of the one that lies open, or of the whole plan where none does. */
const targetSteps = ({ revision, step }: WorkAtHand): DevelopmentStep[] =>
  (step ? [step] : (revision?.steps ?? [])).filter(({ targetExpected }) => targetExpected);

/** The printed targets of the run; without one, those of the steps. */
function targetFiles(work: WorkAtHand): DevelopmentArtifact[] {
  const { revision, run, snapshot } = work;
  const steps = targetSteps(work);
  return snapshot.artifacts.filter((artifact) => {
    if (!revision || artifact.kind !== 'target_pdf' || artifact.revisionId !== revision.id) return false;
    // With a run open, plain sets of a step don't count here, though `hasTargets` takes them. So
    // targets can be ready without their generation having started.
    return run
      ? artifact.runId === run.id
      : artifact.runId === null && steps.some(({ id }) => artifact.metadata.stepId === id);
  });
}

/** Sheets that can be taken to the range: the run's own, or a plain set of the step. */
function hasTargets(work: WorkAtHand, stepId: string): boolean {
  const { profile, plan, revision, run, snapshot, verifiedAccountId } = work;
  if (!profile || !plan || !revision) return false;
  return snapshot.artifacts.some((artifact) => {
    const isKept =
      artifact.kind === 'target_pdf' &&
      artifact.uri.trim() !== '' &&
      artifact.accountId === verifiedAccountId &&
      artifact.rifleProjectileProfileId === profile.id &&
      artifact.planId === plan.id &&
      artifact.revisionId === revision.id;
    if (!isKept) return false;
    // The run's own sheets are settled here and don't reach the check for a plain set. Where the
    // flag is missing they count, and as their step isn't compared, one such file serves each step
    // that is asked about.
    if (run && artifact.runId === run.id) return artifact.metadata.canonicalMetadataOnly !== true;
    return artifact.runId === null && isOfflineSet(artifact) && artifact.metadata.stepId === stepId;
  });
}

/**
 * Spent boxes stay in this list, so shooting the rounds doesn't undo that they were loaded.
 */
const LOADED: readonly string[] = ['loaded', 'partially_consumed', 'consumed'];

export function mobileWorkflowFacts(work: WorkAtHand): MobileWorkflowFacts {
  const { profile, plan, revision, run, step, analysis, snapshot, safetyAcknowledgement } = work;
  const isScopeOpen = profile !== null && profile.accountId === work.verifiedAccountId;
  const batches = snapshot.developmentBatches.filter(({ runId }) => run !== null && runId === run.id);
  const isDecided = snapshot.decisions.some(({ analysisRunId }) => analysisRunId === analysis?.id);
  const toPrint = targetSteps(work);
  // Empty without a run: then no load is accepted, and the results are decided only if the plan is
  // complete.
  const countedIn = new Set(
    snapshot.analyses
      .filter(({ selectedRunIds }) => run && selectedRunIds.includes(run.id))
      .map(({ id }) => id),
  );
  const isLoading = batches.some(({ status }) => LOADED.includes(status));
  const isShot = run !== null && holdsResults(run, snapshot.dispositions);
  // One of these signs is enough, so a run without boxes can have its ammunition prepared, too. A
  // run that got this far is no longer held up by a doubt of limits, though its blocker is still
  // asked.
  const isSaidOrShot = isShot || Boolean(run?.loadedAt) || (run !== null && run.status !== 'planned');
  // `every` is true of an empty list: with no targets to print, `targetsReady` holds, whereas
  // `boxesUncounted` first asks for a box. A blocker is a text, and only an empty one leaves the
  // revision executable.
  return {
    revisionId: revision?.id ?? null,
    scopeSelected: isScopeOpen,
    setupComplete: isScopeOpen,
    revisionExecutable:
      plan !== null &&
      revision !== null &&
      (isLoading || isSaidOrShot || !doubtOfLimits({ plan, revision, snapshot })) &&
      // A run that was begun goes on.
      (run
        ? revisionBlocker({ plan, revision, safetyAcknowledgement, snapshot, run })
        : planBlocker({ plan, revision, safetyAcknowledgement, snapshot }, step ? [step] : undefined)) === '',
    plannedRunExists: run !== null,
    ammunitionPreparationStarted: Boolean(run?.loadedAt) || batches.length > 0,
    // The first of eight boxes is a beginning.
    ammunitionPrepared: isSaidOrShot || (isLoading && areAllConfirmed(batches)),
    boxesUncounted:
      batches.length > 0 && batches.every(({ actualRoundsLoaded }) => actualRoundsLoaded === null),
    targetsRequired: toPrint.length > 0,
    targetGenerationStarted: targetFiles(work).length > 0,
    targetsReady: toPrint.every(({ id }) => hasTargets(work, id)),
    resultsEntryStarted: isShot,
    resultsComplete: run !== null && isOver(run, step, snapshot),
    analysisExists: analysis !== null,
    analysisCurrent: analysis !== null && !work.isAnalysisStale,
    resultsUncounted: analysis !== null && uncountedRuns(analysis, snapshot).length > 0,
    resultsDecided:
      plan?.status === 'complete' ||
      snapshot.decisions.some(({ analysisRunId }) => countedIn.has(analysisRunId)),
    loadAccepted: snapshot.acceptedLoads.some(
      (load) => countedIn.has(load.provenance.analysisRunId) && !proposedInstead(load, snapshot),
    ),
    nextDecisionStarted: isDecided,
    nextDecisionRecorded: isDecided,
  };
}
