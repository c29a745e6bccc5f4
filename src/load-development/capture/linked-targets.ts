import { isRecord } from '../../shared/stored-values';
import {
  type DevelopmentTargetAssignment,
  type DevelopmentTargetPack,
  type DevelopmentTargetPrintInstance,
  isBackupCode,
} from '../documents/targets/pack';
import type { DevelopmentArtifact } from '../model/records/evidence-types';
import { isOfRun } from '../model/records/run-scope';
import type { DevelopmentPointResult, DevelopmentRun } from '../model/records/run-types';
import { isIntact } from '../model/values/fingerprint';

/** One printed target, and the test point of a run that it was printed for. */
export interface LinkedTargetBinding {
  readonly assignment: DevelopmentTargetAssignment;
  readonly printInstance: DevelopmentTargetPrintInstance;
}

/** Nobody changed it since it was printed: archives and servers hand over packs, too. */
function retainedTargetPack(manifest: DevelopmentArtifact['manifest']): DevelopmentTargetPack | null {
  const { fingerprint, printBatchId, assignments, printInstances } = manifest;
  const isPack =
    typeof fingerprint === 'string' &&
    typeof printBatchId === 'string' &&
    [assignments, printInstances].every((list) => Array.isArray(list) && list.every(isRecord)) &&
    isIntact({ ...manifest, fingerprint });
  return isPack ? (manifest as unknown as DevelopmentTargetPack) : null;
}

export const isExactLinkedTargetBinding = (
  run: DevelopmentRun,
  { assignment, printInstance }: LinkedTargetBinding,
): boolean =>
  isOfRun(run, assignment) &&
  assignment.stepId === run.stepId &&
  isOfRun(run, printInstance) &&
  printInstance.assignmentId === assignment.id;

/** All targets that were printed for the run, those of the newest pack first. Every reprint counts beside the first. */
export function linkedTargetBindingsForRun(
  artifacts: readonly DevelopmentArtifact[],
  run: DevelopmentRun,
): readonly LinkedTargetBinding[] {
  const printed = artifacts
    .filter((artifact) => artifact.kind === 'target_pdf' && artifact.uri.trim() && isOfRun(run, artifact))
    .sort((a, b) => Number(a.createdAt < b.createdAt) - Number(a.createdAt > b.createdAt));
  const bindings = new Map<string, LinkedTargetBinding>();
  for (const { manifest } of printed) {
    const pack = retainedTargetPack(manifest);
    for (const printInstance of pack?.printInstances ?? []) {
      const assignment = pack?.assignments.find(({ id }) => id === printInstance.assignmentId);
      if (!assignment || bindings.has(printInstance.id)) continue;
      const binding = { assignment, printInstance };
      if (isExactLinkedTargetBinding(run, binding) && isIntact(printInstance)) {
        bindings.set(printInstance.id, binding);
      }
    }
  }
  return Object.freeze([...bindings.values()]);
}

/** Whether a photo can be taken in, and what the owner reads of it. */
export interface TargetPhotoReadiness {
  readonly ready: boolean;
  readonly message: string;
}

/** Whether a printed target is the one of this result. */
export function validateResultsTargetPhotoBinding(
  run: DevelopmentRun,
  result: Pick<DevelopmentPointResult, 'testPointId'>,
  binding: LinkedTargetBinding | null | undefined,
): TargetPhotoReadiness {
  if (!binding) {
    return {
      ready: false,
      message:
        'No retained linked target instance is available for this result. Print and retain the exact linked target before adding a photo.',
    };
  }
  const ready =
    isExactLinkedTargetBinding(run, binding) && binding.assignment.testPointId === result.testPointId;
  return {
    ready,
    message: ready
      ? 'Exact retained target instance is ready for a Results photo.'
      : 'The retained target assignment or print instance does not match this exact run and test point. No photo was accepted.',
  };
}

/** The printed targets that a photo of the run's results can show. */
export function resultsTargetPhotoBindingsForRun(
  artifacts: readonly DevelopmentArtifact[],
  run: DevelopmentRun,
): readonly LinkedTargetBinding[] {
  const isOfResult = (binding: LinkedTargetBinding) =>
    run.results.some((result) => validateResultsTargetPhotoBinding(run, result, binding).ready);
  return Object.freeze(linkedTargetBindingsForRun(artifacts, run).filter(isOfResult));
}

/** Whether the code that was scanned or typed is that of the target: the photo may show another one. */
export function validateResultsTargetPhotoQr(
  binding: LinkedTargetBinding | null | undefined,
  text: string,
): TargetPhotoReadiness {
  const refused = (message: string) => ({ ready: false, message });
  if (!binding) return refused('No retained linked target instance is available.');
  const payload = text.trim();
  if (!payload) {
    return refused('Scan or paste the QR from this physical printed target before attaching its photo.');
  }
  if (isBackupCode(payload)) {
    return refused(
      `“${payload}” is the short code beside the QR. It only lets you tell the printed targets apart by eye. Scan the QR itself, or paste its text, which begins with “LD1|”. If it can’t be read any more, keep the photo under OPTIONAL MANUAL PHOTO on this page: there you choose the test point.`,
    );
  }
  if (payload !== binding.printInstance.qrPayload) {
    return refused(
      'The scanned or pasted QR does not match this exact retained physical target. No photo was accepted.',
    );
  }
  return { ready: true, message: 'User-supplied QR matches this exact retained physical target.' };
}
