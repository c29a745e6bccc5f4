/*
 * Builds a large account in memory, without a database, for tests that need a store of realistic
 * size. Profiles and acknowledgements come first, since the plans need them; each plan is then
 * revised several times, and its runs are made from the last revision. A clock that only moves
 * forward dates the records as they are made.
 */
import { reviseDevelopmentPlan } from '../../model/plans/plans';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import { createRifleProjectileProfile } from '../../model/plans/workspace';
import type { EvidenceEnvelope } from '../../model/records/evidence-types';
import type { DevelopmentBranch, DevelopmentPlan, DevelopmentRevision } from '../../model/records/plan-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { createDevelopmentRun } from '../../model/runs/runs';
import { ladder, projectile, rifle } from '../../model/testing/plan-fixture';
import { typedShot } from '../../model/testing/shot-fixture';
import { rawObservations } from '../saves/save-run';
import { NOTHING_HELD, snapshotOf } from '../tables/snapshots';
import { createReadyBundle } from './ready-plan';
import { scope } from './whole-workspace';

const WORKSPACES = 5;
const PLANS_EACH = 10;
const REVISIONS_EACH = 10;
const RUNS_EACH = 6;
/**
 * 50 plans with 6 runs each make 300 runs, and 67 shots in each make 20,100.
 */
const SHOTS_EACH = 67;

const step = ladder(['41', '41.2', '41.4', '41.6', '41.8', '42']);

/** The records of somebody who has developed loads for years: 50 plans, 500 revisions, 300 runs, 20,100 shots. */
export function fullAccount(accountId: string): LoadDevelopmentSnapshot {
  let nowMs = Date.parse('2026-03-01T08:00:00.000Z');
  // Each call moves on by a minute, so no two calls give the same time and the order doesn't
  // depend on how fast the test runs.
  const time = () => {
    nowMs += 60_000;
    return { now: nowMs };
  };
  // The rifle is the same in all of them; the numbered projectile key tells the workspaces apart.
  const profiles = Array.from({ length: WORKSPACES }, (_, i) => ({
    ...createRifleProjectileProfile(
      { accountId, rifle, projectile: { ...projectile, key: `projectile-${i}` } },
      time(),
    ),
    canonicalScope: { ...scope, ownerUserId: accountId },
  }));
  const safetyAcknowledgements = profiles.map((profile) =>
    createDevelopmentSafetyAcknowledgement({ profile }),
  );
  const plans: DevelopmentPlan[] = [];
  const branches: DevelopmentBranch[] = [];
  const revisions: DevelopmentRevision[] = [];
  const runs: DevelopmentRun[] = [];
  const evidence: EvidenceEnvelope[] = [];
  // The remainder deals the plans out in turn: plans 0, 5, 10 and so on go to the first workspace,
  // ten to each.
  for (let i = 0; i < WORKSPACES * PLANS_EACH; i += 1) {
    const safetyAcknowledgement = safetyAcknowledgements[i % WORKSPACES]!;
    const first = createReadyBundle(profiles[i % WORKSPACES]!, safetyAcknowledgement, { ...time(), step });
    let { plan, revision } = first;
    branches.push(first.branch);
    revisions.push(revision);
    // Each turn revises the result of the one before, until revision 10.
    while (revision.revisionNumber < REVISIONS_EACH) {
      const change = { plan, current: revision, patch: {}, changeReason: 'Another look' };
      ({ plan, revision } = reviseDevelopmentPlan(change, time()));
      revisions.push(revision);
    }
    // Pushed only after the loop, so that the list holds the plan once, in its latest state.
    plans.push(plan);
    for (let position = 0; position < RUNS_EACH; position += 1) {
      const entry = {
        revision,
        safetyAcknowledgement,
        stepId: revision.steps[0]!.id,
        rifleConfigurationEpochId: 'epoch-1',
      };
      const run = withShots(createDevelopmentRun(entry, time()), SHOTS_EACH);
      runs.push(run);
      evidence.push(...rawObservations(run));
    }
  }
  const records = { profiles, plans, branches, revisions, safetyAcknowledgements, runs, evidence };
  // The empty snapshot supplies a list for each kind that isn't made here.
  return { ...snapshotOf(NOTHING_HELD), ...records };
}

/** The run with so many shots, spread over its test points. */
export const withShots = (run: DevelopmentRun, count: number): DevelopmentRun => ({
  ...run,
  results: run.results.map((result, point) => {
    // The first results take what doesn't divide evenly: 67 shots over six results give 12, 11,
    // 11, 11, 11 and 11.
    const own = Math.ceil((count - point) / run.results.length);
    return { ...result, shots: Array.from({ length: own }, (_, i) => typedShot(i + 1, 2700 + i)) };
  }),
});
