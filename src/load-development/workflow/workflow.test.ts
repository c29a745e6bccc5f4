/*
 * Follows the work on a plan through its stages, from planning over ammunition, targets and
 * results to what comes after. The fixtures at the top build one plan with two steps, one shot at
 * targets and one not, and a run of the first; the tests spread small changes over them. Readiness
 * is asked directly, while the statuses come from mobileWorkflowFacts, whose facts
 * deriveMobileWorkflowState turns into stages, the next stage and a blocker. The last tests check
 * where somebody may go from there and what a stage offers.
 */
import { expect, test } from 'vitest';
import { createDevelopmentDisposition } from '../model/evidence/dispositions';
import { TAKEN_BACK } from '../model/evidence/taken-back';
import { reviseDevelopmentPlan } from '../model/plans/plans';
import type { DevelopmentArtifact, DevelopmentDisposition } from '../model/records/evidence-types';
import type { DevelopmentPlan, RifleProjectileProfile } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import { confirmDevelopmentReloadBatch, createDevelopmentReloadBatches } from '../model/runs/reload-batches';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { typedShot } from '../model/testing/shot-fixture';
import { mobileWorkflowFacts, OFFLINE_TARGET_SET, type WorkAtHand } from './facts';
import {
  ammunitionCreationBlocker,
  resolveOfflinePlanTargetsReadiness,
  resolvePlannedTargetsReadiness,
} from './readiness';
import { workflowStageChoices } from './stage-choices';
import {
  deriveMobileWorkflowState,
  MOBILE_WORKFLOW_STAGE_IDS,
  resolveMobileWorkflowStageNavigation,
} from './stages';

/**
 * The step without targets: sheets are missing for step-1 alone, and a run of this one needs none.
 */
const velocities = ladder(['41', '42'], { id: 'step-2', name: 'Velocities', targetExpected: false });
const ready = createReadyPlan([ladder(['41', '41.5', '42']), velocities]);
const { plan, revision, acknowledgement: safetyAcknowledgement } = ready;
/**
 * The owner here is the account that the later tests pass as verified; another account is offered
 * nothing.
 */
const canonicalScope = { ownerUserId: 'account-1', rifleConfigurationEpochId: 'epoch-1' };
const profile = { ...ready.profile, canonicalScope } as RifleProjectileProfile;
const plans = { profiles: [profile], plans: [plan], revisions: [revision] };
/**
 * Everything in order for step-1. Each row below changes one thing of it, so a code that differs
 * comes from that change.
 */
const at = { profile, plan, revision, safetyAcknowledgement, snapshot: plans, stepId: 'step-1' };
/**
 * A profile without this scope stands for one that hasn’t met the server yet.
 */
const unmet = { ...profile, canonicalScope: null };
const abandoned: DevelopmentPlan = { ...plan, status: 'abandoned' };

// The two kinds of targets part ways in one row: without the server, linked targets must wait
// while offline ones can be printed. In the other rows, the same thing stops both.
test.each([
  ['all is there', {}, 'ready', 'ready'],
  ['the server was never met', { profile: unmet }, 'canonical_workspace_required', 'ready'],
  [
    'another revision is current',
    { plan: { ...plan, activeRevisionId: 'newer' } },
    'current_revision_required',
    'current_revision_required',
  ],
  ['the plan is given up', { plan: abandoned }, 'plan_abandoned', 'plan_abandoned'],
  ['the step isn’t shot at targets', { stepId: 'step-2' }, 'target_not_expected', 'target_not_expected'],
  [
    'the notice isn’t accepted',
    { safetyAcknowledgement: null },
    'safety_or_plan_incomplete',
    'safety_or_plan_incomplete',
  ],
])('targets when %s', (_, change, linked, offline) => {
  expect(resolvePlannedTargetsReadiness({ ...at, ...change }).code).toBe(linked);
  expect(resolveOfflinePlanTargetsReadiness({ ...at, ...change }).code).toBe(offline);
});

test('a run can be loaded without targets, but not from a given-up plan or before the server is met', () => {
  const bench = { ...at, verifiedAccountId: 'account-1' };
  // Asked of step-2, which expects no targets, so their absence must not hold up the loading.
  expect(ammunitionCreationBlocker(bench, 'step-2')).toBeNull();
  expect(ammunitionCreationBlocker({ ...bench, plan: abandoned }, 'step-2')).toContain('abandoned');
  expect(ammunitionCreationBlocker({ ...bench, profile: unmet }, 'step-2')).toContain('reconciliation');
});

const planned = createRun(ready);
/**
 * Changes the first result and leaves the others as planned, which is enough to tell a run that
 * has begun from one that hasn’t.
 */
const withResult = (member: Partial<DevelopmentRun['results'][number]>): DevelopmentRun => ({
  ...planned,
  results: planned.results.map((result, i) => (i === 0 ? { ...result, ...member } : result)),
});

/**
 * The plan is still in the snapshot, but none is at hand: the stages must begin at PLAN all the
 * same.
 */
const nothing: WorkAtHand = {
  verifiedAccountId: 'account-1',
  profile,
  plan: null,
  revision: null,
  safetyAcknowledgement,
  run: null,
  step: null,
  analysis: null,
  isAnalysisStale: false,
  snapshot: {
    ...plans,
    ...{
      runs: [],
      dispositions: [],
      artifacts: [],
      developmentBatches: [],
      analyses: [],
      decisions: [],
      acceptedLoads: [],
    },
  },
};
const open: WorkAtHand = { ...nothing, plan, revision, step: revision.steps[0]! };
/**
 * Sheets printed without a run, so runId is null. They are tied to the account, profile, plan,
 * revision and step-1; the metadata of OFFLINE_TARGET_SET marks them as the offline kind.
 */
const plainSheets = {
  kind: 'target_pdf',
  uri: 'file:///targets.pdf',
  accountId: 'account-1',
  rifleProjectileProfileId: profile.id,
  planId: plan.id,
  revisionId: revision.id,
  runId: null,
  metadata: { ...OFFLINE_TARGET_SET, stepId: 'step-1' },
} as unknown as DevelopmentArtifact;
const stateOf = (work: WorkAtHand) => deriveMobileWorkflowState(mobileWorkflowFacts(work));

// The statuses stand in the order of the stages, with ammunition second, targets third and results
// fourth. In each row, the next stage is the first that isn’t COMPLETE: with COMPLETE READY READY
// it is AMMUNITION, though targets could be printed as well. The runs that are loaded or at the
// range have ammunition COMPLETE by their status, as no box is in the snapshot.
test.each<[string, WorkAtHand, string, string | null]>([
  ['a workspace', nothing, 'READY BLOCKED BLOCKED BLOCKED BLOCKED BLOCKED', 'PLAN'],
  ['a plan to load', open, 'COMPLETE READY READY BLOCKED BLOCKED BLOCKED', 'AMMUNITION'],
  [
    'a plan of which no step lies open',
    { ...open, step: null },
    'COMPLETE READY READY BLOCKED BLOCKED BLOCKED',
    'AMMUNITION',
  ],
  [
    'a plan with sheets for every step that needs them',
    { ...open, step: null, snapshot: { ...nothing.snapshot, artifacts: [plainSheets] } },
    'COMPLETE READY COMPLETE BLOCKED BLOCKED BLOCKED',
    'AMMUNITION',
  ],
  ['a given-up plan', { ...open, plan: abandoned }, 'ACTIVE BLOCKED BLOCKED BLOCKED BLOCKED BLOCKED', 'PLAN'],
  [
    'loaded rounds and printed sheets',
    {
      ...open,
      run: { ...planned, status: 'loaded' },
      snapshot: { ...nothing.snapshot, artifacts: [plainSheets] },
    },
    'COMPLETE COMPLETE COMPLETE READY BLOCKED BLOCKED',
    'RESULTS',
  ],
  [
    'a group typed without its shots',
    { ...open, run: { ...withResult({ groupSizeMm: 12 }), status: 'at_range' } },
    'COMPLETE COMPLETE READY ACTIVE READY BLOCKED',
    'TARGETS',
  ],
])('the stages of %s', (_, work, statuses, next) => {
  const { stages, nextStage } = stateOf(work);
  expect(stages.map(({ status }) => status).join(' ')).toBe(statuses);
  expect(nextStage).toBe(next);
});

/**
 * Each result gets its five shots and a group; the copy below takes one shot from the third and
 * leaves this list as it is.
 */
const allIn = planned.results.map((result) => ({ ...result, actualShotsFired: 5, groupSizeMm: 12 }));
const oneMissed = allIn.with(2, { ...allIn[2]!, actualShotsFired: 4 });

// The status of a run can outweigh its numbers in both directions: complete or stopped ends it
// with a shot missing, and partial keeps it open with all of them there.
test.each<[string, Partial<DevelopmentRun>, string]>([
  ['with the last result, whatever was said before', { results: allIn }, 'Not needed, COMPLETE'],
  ['not while a planned shot is missing', { results: oneMissed }, 'READY, ACTIVE'],
  ['unless that was all', { results: oneMissed, status: 'complete' }, 'Not needed, COMPLETE'],
  ['or the run was stopped', { results: oneMissed, status: 'stopped' }, 'Not needed, COMPLETE'],
  ['nor while more is to come', { results: allIn, status: 'partial' }, 'READY, ACTIVE'],
])('results are done %s, and nobody needs targets after that', (_, shot, told) => {
  const { stages } = stateOf({ ...open, run: { ...planned, ...shot } });
  // A skipped stage has the status COMPLETE too, so isSkipped is looked at first; otherwise the
  // rows couldn’t tell unneeded targets from finished ones.
  const [, , targets, results] = stages.map(({ status, isSkipped }) => (isSkipped ? 'Not needed' : status));
  expect(`${targets}, ${results}`).toBe(told);
});

test('ammunition is done with the last box of a run, not with its first', () => {
  const boxes = createDevelopmentReloadBatches({ revision, run: planned });
  const statusWith = (loaded: number) => {
    // Confirms the first boxes up to the number asked for and leaves the rest unconfirmed.
    const developmentBatches = boxes.map((batch, i) =>
      i < loaded ? confirmDevelopmentReloadBatch({ batch, actualRoundsLoaded: 5 }) : batch,
    );
    return stateOf({ ...open, run: planned, snapshot: { ...open.snapshot, developmentBatches } }).stages[1]!
      .status;
  };
  // Three points give three boxes. The stage is ACTIVE with none confirmed, since the run is there
  // already, and stays so at two of three.
  expect([0, 1, 2, 3].map(statusWith)).toEqual(['ACTIVE', 'ACTIVE', 'ACTIVE', 'COMPLETE']);
});

test('a run is as if it had never been shot once all is taken back out of it', () => {
  const run = withResult({ shots: [typedShot(1, 2700)] });
  const targetId = run.results[0]!.shots[0]!.id;
  // The shot stays in the run; the disposition beside it in the snapshot is what takes it out. Its
  // targetId must be that of the shot, and is set after the spread so that nothing in TAKEN_BACK
  // can replace it.
  const takeBack = createDevelopmentDisposition({ run, ...TAKEN_BACK, targetId, timing: 'after_review' });
  const resultsWith = (dispositions: DevelopmentDisposition[]) =>
    stateOf({ ...open, run, snapshot: { ...open.snapshot, dispositions } }).stages.at(3)!.status;
  // The same run is read twice, first without the disposition and then with it.
  expect([[], [takeBack]].map(resultsWith)).toEqual(['ACTIVE', 'READY']);
});

test('targets that nobody needs aren’t called done, but printed ones are', () => {
  const targetsOf = (work: WorkAtHand) => stateOf(work).stages[2];
  expect(targetsOf({ ...open, step: velocities })).toMatchObject({ status: 'COMPLETE', isSkipped: true });
  const printed = { ...open, snapshot: { ...nothing.snapshot, artifacts: [plainSheets] } };
  // The property has to be absent altogether: a false one would fail here too.
  expect(targetsOf(printed)).not.toHaveProperty('isSkipped');
});

test('a run that was finished without a result says what is missing', () => {
  // The status alone lets the work go on to ANALYSIS, though the run holds nothing to analyse; the
  // blocker has to say so.
  const finished = stateOf({ ...open, step: velocities, run: { ...planned, status: 'complete' } });
  expect(finished).toMatchObject({ nextStage: 'ANALYSIS' });
  expect(finished.blocker).toContain('Record at least one measured result');
  const wanted = { state: finished, planId: plan.id, stage: 'NEXT_DECISION' } as const;
  // Going further on meets the same blocker, while RESULTS stays open, as that is where the
  // missing result is entered. A planId of blanks counts as no plan.
  expect(resolveMobileWorkflowStageNavigation(wanted).blocker).toBe(finished.blocker);
  expect(resolveMobileWorkflowStageNavigation({ ...wanted, stage: 'RESULTS' }).blocker).toBeNull();
  expect(resolveMobileWorkflowStageNavigation({ ...wanted, planId: ' ' }).blocker).toContain('plan');
});

test('a stage offers the runs there are, and what its other steps could begin with', () => {
  const known = { ...at.snapshot, dispositions: [] };
  const question = { ...at, snapshot: known, verifiedAccountId: 'account-1', runs: [planned] };
  // A choice that can’t be taken is still offered, with its reason; the brackets mark it here.
  const offered = MOBILE_WORKFLOW_STAGE_IDS.map((stage) =>
    workflowStageChoices({ ...question, stage }).map(({ kind, blocker }) => (blocker ? `(${kind})` : kind)),
  );
  // For ammunition, step-1 has its run to go on with and step-2 could begin one. For targets, both
  // steps are listed, but step-2 is blocked as it expects none. Results can’t begin without a run.
  expect(offered.slice(1, 4)).toEqual([
    ['existing_run', 'new_run'],
    ['existing_run', 'offline_targets', '(offline_targets)'],
    ['existing_run'],
  ]);
  expect(workflowStageChoices({ ...question, stage: 'RESULTS', verifiedAccountId: 'friend' })).toEqual([]);
  // After a change of the plan, new rounds are offered also of what was shot before.
  const changed = reviseDevelopmentPlan({
    plan,
    current: revision,
    patch: { title: 'B' },
    changeReason: 'Name',
  });
  // Both revisions stay in the snapshot, as the run was begun on the earlier one.
  const snapshot = { ...known, revisions: [revision, changed.revision] };
  const results = planned.results.map((result) => ({ ...result, groupSizeMm: 12 }));
  const offeredAfter = (run: DevelopmentRun) =>
    workflowStageChoices({ ...question, ...changed, snapshot, runs: [run], stage: 'AMMUNITION' }).map(
      ({ kind }) => kind,
    );
  // The run belongs to the earlier revision, so it no longer stands in for step-1 of the new one:
  // both steps offer a new run beside it, whether or not it has results.
  expect(offeredAfter(planned)).toEqual(['existing_run', 'new_run', 'new_run']);
  expect(offeredAfter({ ...planned, results })).toEqual(['existing_run', 'new_run', 'new_run']);
  // Nobody has to go on with a run that was begun by mistake.
  const stopped = [{ ...planned, status: 'stopped' as const }];
  // The stopped run is no longer offered, and step-1 can begin anew like step-2.
  expect(
    workflowStageChoices({ ...question, runs: stopped, stage: 'AMMUNITION' }).map(({ kind }) => kind),
  ).toEqual(['new_run', 'new_run']);
});
