/*
 * Tests the workflow at two levels. Facts set by hand go straight into
 * deriveLoadDevelopmentWorkflowState, to check the next action and the contradictions it reports.
 * Below that, runs and artifacts of a plan with two steps go through the projection, to check
 * where the action leads.
 */
import { expect, test } from 'vitest';
import type { DevelopmentArtifact } from '../model/records/evidence-types';
import type { DevelopmentRun } from '../model/records/run-types';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { projectLoadDevelopmentWorkflow } from './seven-stage-projection';
import { deriveLoadDevelopmentWorkflowState, type LoadDevelopmentWorkflowFacts } from './seven-stages';

/**
 * Has to list every fact, since ALL is built from its keys.
 */
const NOTHING: LoadDevelopmentWorkflowFacts = {
  revisionId: null,
  scopeSelected: false,
  setupComplete: false,
  revisionExecutable: false,
  plannedRunExists: false,
  ammunitionPreparationStarted: false,
  ammunitionPrepared: false,
  targetsRequired: false,
  targetGenerationStarted: false,
  targetsReady: false,
  firingStarted: false,
  firingComplete: false,
  resultsEntryStarted: false,
  resultsComplete: false,
  analysisExists: false,
  analysisCurrent: false,
  progressionReviewStarted: false,
  progressionRecorded: false,
};
/**
 * This sets revisionId to true as well, which is no valid id; DONE puts a text in its place.
 */
const ALL = Object.fromEntries(Object.keys(NOTHING).map((name) => [name, true])) as object;
const DONE = { ...ALL, revisionId: 'revision-1' } as LoadDevelopmentWorkflowFacts;

// The last column lists the stages that claim more than those before them allow. With targets
// missing, everything from firing on contradicts that; with a stale analysis, only the progression
// does.
test.each<[string, LoadDevelopmentWorkflowFacts, string, string[]]>([
  ['nothing', NOTHING, 'SELECT RIFLE / PROJECTILE SETUP', []],
  [
    'a set-up without its scope',
    { ...NOTHING, setupComplete: true },
    'SELECT RIFLE / PROJECTILE SETUP',
    ['PLAN'],
  ],
  ['everything', DONE, 'WORKFLOW COMPLETE', []],
  [
    'an analysis that was overtaken',
    { ...DONE, analysisCurrent: false },
    'REGENERATE DETERMINISTIC ANALYSIS',
    ['PROGRESSION'],
  ],
  [
    'targets that nobody printed',
    { ...DONE, targetsReady: false, targetGenerationStarted: false },
    'GENERATE REQUIRED TARGETS',
    ['FIRING', 'RESULTS', 'ANALYSIS', 'PROGRESSION'],
  ],
])('after %s comes the next action, and what contradicts it', (_, facts, label, issues) => {
  const { nextAction, issues: found } = deriveLoadDevelopmentWorkflowState(facts);
  expect(nextAction.label).toBe(label);
  expect(found.map(({ stage }) => stage)).toEqual(issues);
});

test('facts that nobody told are refused', () => {
  // The spread lets an explicit undefined replace the false from NOTHING, so the fact is really
  // missing when it is checked.
  const derive = (facts: object) => () => deriveLoadDevelopmentWorkflowState({ ...NOTHING, ...facts });
  expect(derive({ firingStarted: undefined })).toThrow(
    'Load Development workflow fact firingStarted must be boolean.',
  );
  expect(derive({ revisionId: ' ' })).toThrow('revisionId must be null or a non-empty');
});

/**
 * Expects no targets, so a search for missing ones can only end at the first step.
 */
const second = ladder(['41', '42'], { id: 'step-2', targetExpected: false });
const plan = createReadyPlan([ladder(['41', '42']), second]);
const [one, two] = ['step-1', 'step-2'].map((stepId) => createRun(plan, { stepId })) as [
  DevelopmentRun,
  DevelopmentRun,
];
/**
 * Taken from the run itself, so that the artifact falls into the scope of the same plan and
 * revision.
 */
const { accountId, rifleProjectileProfileId, planId, revisionId } = one;
const targets = {
  ...{ accountId, rifleProjectileProfileId, planId, revisionId, runId: one.id },
  ...{ kind: 'target_pdf', uri: 'file:///t.pdf', metadata: {} },
} as DevelopmentArtifact;
const NO_RECORDS = { batches: [], artifacts: [], dispositions: [], analyses: [], decisions: [] };
/**
 * Changes the status alone. A run set to 'stopped' this way still has no result.
 */
const as = (run: DevelopmentRun, status: DevelopmentRun['status']) => ({ ...run, status });

// Each row gets one stage further. The artifact with canonicalMetadataOnly can't be printed here,
// so targets are still asked for; two stopped runs need no results and lead on to the analysis. A
// target names only the parts that matter to its row.
test.each<[string, DevelopmentRun[], DevelopmentArtifact[], object]>([
  ['no run', [], [], { kind: 'create_run', stepId: 'step-1' }],
  ['one loaded run', [as(one, 'loaded')], [], { kind: 'create_run', stepId: 'step-2' }],
  ['one still to load', [as(one, 'loaded'), two], [], { kind: 'open_run', runId: two.id }],
  [
    'loaded rounds',
    [as(one, 'loaded'), as(two, 'loaded')],
    [{ ...targets, metadata: { canonicalMetadataOnly: true } }],
    { kind: 'open_targets', runId: one.id },
  ],
  [
    'targets, and one run shot',
    [as(one, 'stopped'), as(two, 'at_range')],
    [targets],
    { kind: 'open_run', runId: two.id },
  ],
  [
    'both runs stopped without a result',
    [as(one, 'stopped'), as(two, 'stopped')],
    [targets],
    { kind: 'open_analysis', stepId: 'step-1' },
  ],
])('with %s the next action leads to its step', (_, runs, artifacts, target) => {
  const { actionTarget } = projectLoadDevelopmentWorkflow({ ...plan, ...NO_RECORDS, runs, artifacts });
  expect(actionTarget).toMatchObject(target);
});

test('a plan that can’t be loaded yet is looked at again, and no other plan is', () => {
  const input = { ...plan, ...NO_RECORDS, runs: [] };
  // Without the acknowledgement the revision doesn't pass as executable, which keeps the workflow
  // at the plan stage, where there is no step to open.
  const { state, actionTarget } = projectLoadDevelopmentWorkflow({ ...input, acknowledgement: null });
  expect(state.nextAction.label).toBe('COMPLETE CURRENT PLAN REVISION');
  expect(actionTarget).toEqual({ kind: 'review_plan' });
  // Only the id differs, so the revision no longer points to this plan and the projection throws
  // before it reads any record.
  const other = { ...plan.plan, id: 'another' };
  expect(() => projectLoadDevelopmentWorkflow({ ...input, plan: other })).toThrow('crossed its immutable');
});
