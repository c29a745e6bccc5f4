/*
 * Measures how a server's reply of 1, 10 or 50 megabytes becomes a whole load-development
 * snapshot. Histories of plans are made as the commands that were sent, gathered in a cabinet
 * until the size is reached, and turned into the text of a reply. The restore then parses that
 * text, prepares the workspaces and completes them. Only the restore is repeated, as each case
 * keeps its reply.
 */
import { knownProfile, receipt, toldOf } from '../../src/load-development/commands/testing/history';
import {
  appendCapturedRunEvidenceProjection,
  createDevelopmentEvidenceProjection,
} from '../../src/load-development/model/evidence/projection';
import { createDevelopmentSafetyAcknowledgement } from '../../src/load-development/model/plans/safety-notice';
import type { DevelopmentRevision } from '../../src/load-development/model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../../src/load-development/model/records/snapshot';
import { createRun, ladder } from '../../src/load-development/model/testing/plan-fixture';
import { importedVelocity } from '../../src/load-development/model/testing/shot-fixture';
import { prepareCanonicalAndroidSnapshot } from '../../src/load-development/restore/owner-workspace';
import { cabinetOf, OWNER, replyOf, sentWhole } from '../../src/load-development/restore/testing/owner-reply';
import { wholeSnapshot } from '../../src/load-development/restore/whole-snapshot';
import { rawObservations } from '../../src/load-development/store/saves/save-run';
import { createReadyBundle } from '../../src/load-development/store/testing/ready-plan';
import { atOnce } from '../../src/shared/in-turns';
import type { BenchCase } from '../harness';

const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile: knownProfile });
const step = ladder(['41', '41.2', '41.4', '41.6', '41.8', '42']);

/** A run with the velocities of a chronograph file, and what was imported for it. */
function measuredRun(revision: DevelopmentRevision) {
  const { rifleConfigurationEpochId } = receipt;
  const planned = createRun({ revision, acknowledgement }, { rifleConfigurationEpochId });
  // Five shots of 2701 to 2705 fps for every point. The last argument holds the id of the run and
  // the number of the point, so no two points share it.
  const results = planned.results.map((result, point) => ({
    ...result,
    shots: [1, 2, 3, 4, 5].map((place) => importedVelocity(place, 2700 + place, `${planned.id} ${point}`)),
  }));
  const run = { ...planned, results };
  // The projection starts from the run as it was planned and then takes in the measured one, so
  // the shots enter it as captured evidence.
  return {
    run,
    projection: appendCapturedRunEvidenceProjection(createDevelopmentEvidenceProjection(planned), run),
  };
}

/** All that the server keeps of a plan that was shot twice, each run having been saved three times. */
function historyOfPlan() {
  const { plan, branch, revision } = createReadyBundle(knownProfile, acknowledgement, { step });
  // Two runs of the same revision, each with its own projection.
  const measured = [measuredRun(revision), measuredRun(revision)];
  const runs = measured.map(({ run }) => run);
  const records: Partial<LoadDevelopmentSnapshot> = {
    plans: [plan],
    branches: [branch],
    revisions: [revision],
    runs,
    evidence: runs.flatMap((run) => rawObservations(run)),
    evidenceProjections: measured.map(({ projection }) => projection),
  };
  const earlier = ['planned', 'at_range'] as const;
  // Two earlier states for each of two runs make four versions. Only the status differs, so these
  // carry all the shots too and add to the size of the reply.
  const versions = runs.flatMap((run) => earlier.map((status) => ({ ...run, status })));
  // The earlier versions go first, which leaves the final state of a run as the last one sent.
  return [...sentWhole({ runs: versions }), ...sentWhole(records), ...toldOf(records)];
}

/** As the app gets it, of about so many megabytes. */
function replyOfMegabytes(megabytes: number): string {
  // Sent once and before all plans, since every history is built on this profile and
  // acknowledgement.
  const commands = sentWhole({ profiles: [knownProfile], safetyAcknowledgements: [acknowledgement] });
  // Adds whole histories until their JSON reaches the size, so the last one may pass it. The
  // length counts characters of the commands and not of the finished reply, which makes the size
  // approximate.
  for (let length = 0; length < megabytes * 1e6; ) {
    const history = historyOfPlan();
    length += JSON.stringify(history).length;
    for (const command of history) commands.push(command);
  }
  return JSON.stringify(replyOf(cabinetOf(commands)));
}

function restore(text: string) {
  // The parsing belongs to the measured work, and it gives every run new objects.
  const workspaces = atOnce(prepareCanonicalAndroidSnapshot(JSON.parse(text), OWNER));
  return atOnce(wholeSnapshot(workspaces, workspaces, []));
}

export const cases: BenchCase[] = [1, 10, 50].map((megabytes) => {
  let reply = '';
  return {
    name: `${megabytes} MB of load development restored from the server`,
    run() {
      // Built on the first run of this case and kept for the next ones, so a size that nobody runs
      // costs nothing.
      reply ||= replyOfMegabytes(megabytes);
      return restore(reply);
    },
  };
});
