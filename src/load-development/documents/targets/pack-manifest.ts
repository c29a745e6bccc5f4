/*
 * Checks that the manifest stored with a printed file belongs to one run. packOfRun reads a pack
 * back and answers null on a mismatch, while assertLinkedTargetArtifactForRun throws, so that its
 * caller stops. A manifest is stored data, so both look at its members before they use them.
 */
import { isRecord, listOf, membersOf } from '../../../shared/stored-values';
import type { DevelopmentArtifact } from '../../model/records/evidence-types';
import { isOfRun } from '../../model/records/run-scope';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { DevelopmentTargetPack } from './pack';

/** The pack that a printed file was made of; null when the file is no pack of this run. */
export function packOfRun(
  { kind, runId, manifest }: DevelopmentArtifact,
  run: DevelopmentRun,
): DevelopmentTargetPack | null {
  const { printBatchId, assignments, printInstances } = manifest;
  // An empty list passes here, since nothing in it contradicts the run; the assertion below
  // refuses one.
  const areOfRun = (records: unknown) =>
    Array.isArray(records) && records.every((record) => isRecord(record) && isOfRun(run, record as never));
  const isPack =
    kind === 'target_pdf' &&
    runId === run.id &&
    typeof printBatchId === 'string' &&
    areOfRun(assignments) &&
    areOfRun(printInstances);
  // The cast rests on the checks above alone: the other members and the fingerprint of the pack
  // are not looked at.
  return isPack ? (manifest as unknown as DevelopmentTargetPack) : null;
}

/** Fails unless a printed file belongs to the run in every part: a wrong one would lead results astray. */
export function assertLinkedTargetArtifactForRun(
  artifact: Pick<DevelopmentArtifact, 'kind' | 'metadata' | 'manifest'>,
  run: DevelopmentRun | null | undefined,
): void {
  const { kind, metadata, manifest } = artifact;
  // Files of other kinds pass at once, even when there is no run.
  if (kind !== 'target_pdf') return;
  if (!run) {
    throw new Error(
      'A linked target PDF requires the exact selected run before it can be retained or sent to Android.',
    );
  }
  if (!isRecord(manifest)) throw new Error('A linked target PDF requires its frozen print manifest.');
  const { printBatchId } = manifest;
  const [assignments, instances] = [manifest.assignments, manifest.printInstances].map((list) =>
    listOf(list).map(membersOf),
  );
  // The batch id must agree in three places: metadata, manifest and every instance. The lengths
  // are tested because `every` is true for an empty list.
  const belongs =
    typeof printBatchId === 'string' &&
    metadata.printBatchId === printBatchId &&
    assignments!.length > 0 &&
    assignments!.every(({ runId }) => runId === run.id) &&
    instances!.length > 0 &&
    instances!.every((instance) => instance.runId === run.id && instance.printBatchId === printBatchId);
  if (!belongs) {
    throw new Error(
      'The linked target PDF does not belong exactly to the selected run, so it was not retained or sent to Android.',
    );
  }
}
