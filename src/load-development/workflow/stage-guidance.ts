/*
 * Holds the fixed help texts for the workflow stages and hands them out by stage id. The texts
 * don't depend on any record or on how far the work has come, so they describe what to do and not
 * what has been done.
 */
import type { WorkflowStageId } from './stages';

/** What a stage of the work is about, for somebody who is there for the first time. */
export interface StageGuidance {
  what: string;
  /**
   * Also the place to say what is not entered, as the analysis stage does for tuning values.
   */
  input: string;
  completion: string;
  /**
   * Names buttons and stages as the user reads them, such as “Next decision”. When a label in
   * `STAGE_LABELS` changes, these sentences have to be changed by hand, since nothing links the
   * two.
   */
  next: string;
}

/**
 * `satisfies` makes the compiler demand an entry with all four texts for each stage id, and refuse
 * unknown ones. A stage added to `MOBILE_WORKFLOW_STAGE_IDS` therefore fails to compile until it
 * has its guidance here.
 */
export const WORKFLOW_STAGE_GUIDANCE = {
  PLAN: {
    what: 'Records the plan and its saved revision for this exact rifle and projectile.',
    input: 'Choose the rifle and projectile, then enter the plan details and steps the app asks for.',
    completion: 'Save and confirm the revision. The saved revision is the version used by later stages.',
    next: 'Use the existing Continue to Ammunition action or tap Ammunition.',
  },
  AMMUNITION: {
    what: 'Records one exact ammunition run and the preparation details you provide.',
    input:
      'Choose or create the exact run, then enter the requested preparation, batch, and function-cycle records.',
    completion: 'Save the run and confirm any requested preparation records.',
    next: 'Tap Targets for this same run, or choose another existing stage from the header.',
  },
  TARGETS: {
    what: 'Records the target artifact for the selected run and step, or a manually identified offline target set.',
    input:
      'Choose the exact run when linking a target, or enter the requested page and mark settings for offline targets.',
    completion:
      'Retain or export the artifact. Offline/manual targets are explicitly unlinked and have no QR code or linked run identity.',
    next: 'Tap Results to enter evidence for the exact run; offline targets return to the existing plan flow.',
  },
  RESULTS: {
    what: 'Records measured range evidence for the selected ammunition run.',
    input: 'Enter the shots, measurements, observations, and notes you actually have.',
    completion: 'Save the results or the explicit no-data state offered by the editor.',
    next: 'Tap Analysis for this same run once results are saved.',
  },
  ANALYSIS: {
    what: 'Shows the deterministic analysis record for the exact saved revision and run.',
    input:
      'Choose the exact run when prompted and review the recorded evidence; no tuning values are entered here.',
    completion: 'Open or refresh the current analysis record for that run.',
    next: 'Tap Next decision to record the user-owned outcome, or return to an earlier stage.',
  },
  NEXT_DECISION: {
    what: 'Records the explicit outcome you choose after reviewing the current analysis.',
    input: 'Enter the decision and supporting note requested by the screen.',
    completion: 'Save the decision for this exact revision and run.',
    next: 'Use the existing navigation to return to Plan or revisit another stage; nothing is applied automatically.',
  },
} as const satisfies Record<WorkflowStageId, StageGuidance>;

/**
 * Needs no fallback, because the table covers the whole id type. The return type widens the
 * literal texts to plain strings, so callers don't depend on the exact wording.
 */
export const workflowStageGuidance = (stage: WorkflowStageId): StageGuidance =>
  WORKFLOW_STAGE_GUIDANCE[stage];
