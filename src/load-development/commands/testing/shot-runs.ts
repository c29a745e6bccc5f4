import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import type { RunEntry } from '../../model/runs/runs';
import { createRun } from '../../model/testing/plan-fixture';
import type { ShotPoints } from '../../model/testing/shot-step';
import { EMPTY_LOAD_DEVELOPMENT_SNAPSHOT } from '../../store/tables/snapshots';
import { createReadyBundle } from '../../store/testing/ready-plan';
import type { SyncCommand } from '../envelope';
import { createCommandWorld } from '../graph';
import type { CommandWorld } from '../telling';
import { knownProfile, receipt, serverId, toldOf } from './history';

const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile: knownProfile });

/** A plan with one step of three test points. */
export const bundle = createReadyBundle(knownProfile, acknowledgement);

export const planned: Partial<LoadDevelopmentSnapshot> = {
  plans: [bundle.plan],
  branches: [bundle.branch],
  revisions: [bundle.revision],
};

/** A run of the step with what it brought home from each point. */
export function shotRun(points: ShotPoints = [], entry: Partial<RunEntry> = {}): DevelopmentRun {
  const { rifleConfigurationEpochId } = receipt;
  const run = createRun(
    { revision: bundle.revision, acknowledgement },
    { rifleConfigurationEpochId, ...entry },
  );
  return { ...run, results: run.results.map((result, i) => ({ ...result, ...points[i] })) };
}

/** The plan with these records, once the server has heard of some runs. */
export const worldWith = (
  records: Partial<LoadDevelopmentSnapshot>,
  heardRuns: readonly DevelopmentRun[] = [],
): CommandWorld =>
  createCommandWorld(
    {
      snapshot: { ...EMPTY_LOAD_DEVELOPMENT_SNAPSHOT, ...planned, ...records },
      receipts: new Map([[knownProfile.id, receipt]]),
      deviceId: serverId('phone'),
    },
    new Map(heardRuns.map((run) => [run.id, run])),
  );

/** What the server hears of these records beside their plan. */
export function toldBesidePlan(records: Partial<LoadDevelopmentSnapshot>): SyncCommand[] {
  const ofPlan = new Set(toldOf(planned).map(({ commandId }) => commandId));
  return toldOf({ ...planned, ...records }).filter(({ commandId }) => !ofPlan.has(commandId));
}
