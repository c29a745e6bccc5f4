/*
 * Times three steps of syncing load development: making a changed run ready to send, working out
 * the token for whether a pass is due, and joining two phones' changes to one run. savedRun builds
 * a snapshot with the new version of a run and keeps the version heard before beside it; tell
 * turns the two into commands and then commits. The data for each size is built at load, so
 * building it isn't timed.
 */
import { createCommandWorld } from '../../src/load-development/commands/graph';
import { knownProfile, receipt, serverId } from '../../src/load-development/commands/testing/history';
import { createDevelopmentSafetyAcknowledgement } from '../../src/load-development/model/plans/safety-notice';
import type { LoadDevelopmentSnapshot } from '../../src/load-development/model/records/snapshot';
import { createRun, ladder } from '../../src/load-development/model/testing/plan-fixture';
import { canonicalDevelopmentJson } from '../../src/load-development/model/values/fingerprint';
import { createLoadDevelopmentOutboxRecord } from '../../src/load-development/store/queue/outbox';
import { joinChanges } from '../../src/load-development/store/sync/join-changes';
import { readRecord } from '../../src/load-development/store/tables/record-rows';
import { EMPTY_LOAD_DEVELOPMENT_SNAPSHOT } from '../../src/load-development/store/tables/snapshots';
import { withShots } from '../../src/load-development/store/testing/full-account';
import { createReadyBundle } from '../../src/load-development/store/testing/ready-plan';
import { buildQueue, commitsOf } from '../../src/load-development/sync/pass/queue';
import { loadDevelopmentProjectionSyncToken } from '../../src/load-development/sync/token';
import { atOnce } from '../../src/shared/in-turns';
import type { BenchCase } from '../harness';

const SHOTS_EACH = 50;

const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile: knownProfile });
const step = ladder(['41', '41.2', '41.4', '41.6', '41.8', '42']);

/** Runs of one plan with so many shots in all, and the last one saved again with a shot more. */
function savedRun(shots: number) {
  const { plan, branch, revision } = createReadyBundle(knownProfile, acknowledgement, { step });
  const planned = () =>
    createRun({ revision, acknowledgement }, { rifleConfigurationEpochId: serverId('epoch') });
  // The shot count has to be a multiple of 50 and not zero: 200 shots make 4 runs and 10,000 make
  // 200, while zero would leave no last run to save again.
  const runs = Array.from({ length: shots / SHOTS_EACH }, () => withShots(planned(), SHOTS_EACH));
  const heard = runs.at(-1)!;
  const run = withShots(heard, SHOTS_EACH + 1);
  // The longer run takes the place of the heard one, so the snapshot holds one shot more than the
  // case names, 201 for 200.
  const snapshot: LoadDevelopmentSnapshot = {
    ...EMPTY_LOAD_DEVELOPMENT_SNAPSHOT,
    profiles: [knownProfile],
    plans: [plan],
    branches: [branch],
    revisions: [revision],
    runs: [...runs.slice(0, -1), run],
  };
  return { snapshot, run, heardRuns: new Map([[heard.id, heard]]) };
}

function tell({ snapshot, run, heardRuns }: ReturnType<typeof savedRun>) {
  // The payload is the whole run, and writing it out is part of the measured time.
  const record = createLoadDevelopmentOutboxRecord({
    accountId: knownProfile.accountId,
    entityType: 'run',
    entityId: run.id,
    operation: 'continue_test_run',
    payloadJson: canonicalDevelopmentJson(run),
  });
  // Every pass reads the records anew, so nothing is known of their list.
  const receipts = new Map([[knownProfile.id, receipt]]);
  // The copied snapshot has a new identity but the same lists inside.
  const world = createCommandWorld(
    { snapshot: { ...snapshot }, receipts, deviceId: serverId('phone') },
    heardRuns,
  );
  return commitsOf(atOnce(buildQueue([record], world)).commands);
}

/** What a phone reads and compares where another one has changed other fields of a run that was saved 300 times. */
const { revision } = createReadyBundle(knownProfile, acknowledgement, { step });
const saved = withShots(createRun({ revision, acknowledgement }), SHOTS_EACH);
/**
 * The 300 payloads differ only in their notes, which run from 0 to 299.
 */
const versions = Array.from({ length: 300 }, (_, i) => canonicalDevelopmentJson({ ...saved, notes: `${i}` }));
function join() {
  return joinChanges('runs', {
    origin: readRecord('runs', versions[0]!),
    ours: { ...saved, notes: 'Gusts' },
    theirs: { ...saved, wind: 'Left' },
    left: [],
    passed: [],
    // The versions are handed over as a function, so the 300 payloads are parsed if and when
    // joinChanges asks for them; the origin is parsed in each run regardless.
    told: () => versions.map((payload) => readRecord('runs', payload)),
  });
}

export const cases: BenchCase[] = [
  { name: 'two phones’ changes of a run joined, after 300 saves of it', run: join },
  ...[200, 2000, 10_000].flatMap((shots) => {
    // This name hides the saved run above. Both cases of a size share the one set of data.
    const saved = savedRun(shots);
    return [
      { name: `a saved run made ready for the server, among ${shots} shots`, run: () => tell(saved) },
      {
        name: `whether a pass is due, with ${shots} shots`,
        // The same snapshot object goes in at each run, unlike in tell, which copies it.
        run: () => loadDevelopmentProjectionSyncToken(saved.snapshot),
      },
    ];
  }),
];
