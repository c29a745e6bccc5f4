/*
 * Rebuilds target packs as artifact records. The restorer groups prints by assignment and scans by
 * print once, then each call walks from a pack through its assignments to their prints and scans,
 * and stores one file under the pack's id. The server's records must be complete before the
 * restorer is created, since the groups aren't built again.
 */
import { grouped } from '../../../shared/grouped';
import { listOf, type Stored, textOf } from '../../../shared/stored-values';
import { positiveInteger, uuid, uuidOrNull } from '../../commands/field-checks';
import { revisionOf } from '../../commands/plans/planned-step';
import type { ReplayedCabinet } from '../../commands/replayed-cabinet';
import { firstTime } from '../../commands/times';
import { developmentFingerprint } from '../../model/values/fingerprint';
import { serverFile } from './server-files';

const idOf = (value: unknown): string => textOf(value).toLowerCase();

/** Printed targets that only the server has. The phone knows of each pack of them as of a file that isn't here. */
export function createPackRestorer({ server }: ReplayedCabinet) {
  const printsOf = grouped(server.printInstances.values(), (print) => idOf(print.targetAssignmentId));
  const scansOf = grouped(server.targetScans.values(), (scan) => idOf(scan.targetPrintInstanceId));

  return (pack: Stored, cabinet: ReplayedCabinet): void => {
    const revision = revisionOf(cabinet, { planId: pack.planId, revisionId: pack.revisionId }, 'target pack');
    const assignments = listOf(pack.targetAssignmentIds).map((sent) => {
      const assignment = server.targetAssignments.get(uuid(sent, 'Canonical packed target-assignment ID'));
      if (assignment) return assignment;
      throw new Error('Canonical target pack referenced an unknown target assignment.');
    });
    // A pack may list an assignment twice; the Set keeps its prints from being collected twice.
    // With A, A, B and one print each, there are 2 prints, while targetIdentityCount below still
    // says 3.
    const printInstances = [...new Set(assignments)].flatMap(({ id }) => printsOf.get(textOf(id)) ?? []);
    const scans = printInstances.flatMap(({ id }) => scansOf.get(textOf(id)) ?? []);
    const runIds = assignments.flatMap(
      ({ runId }) => uuidOrNull(runId, 'Canonical target-assignment run ID') ?? [],
    );
    // The file names a run just when its assignments agree on one. Runs r1, r1 give r1; r1, r2
    // leave otherRunIds filled and give null, and so does a pack whose assignments have no run.
    const [runId = null, ...otherRunIds] = new Set(runIds);
    const id = textOf(pack.id);
    const manifest = { canonicalTargetPack: pack, assignments, printInstances, scans };
    const file = serverFile(revision, cabinet, {
      id,
      runId: otherRunIds.length > 0 ? null : runId,
      uri: `canonical-owner-snapshot://target-pack/${id}`,
      fileName: `canonical-target-pack-${id}.metadata.json`,
      sha256: developmentFingerprint(manifest),
      createdAt: firstTime(textOf(pack.createdAt)),
      metadata: {
        targetIdentityCount: assignments.length,
        printInstanceCount: printInstances.length,
        scanCount: scans.length,
        targetsPerSheet: positiveInteger(pack.targetsPerSheet, 'Canonical targets per sheet'),
      },
      manifest,
    });
    cabinet.artifacts.set(id, file);
  };
}
