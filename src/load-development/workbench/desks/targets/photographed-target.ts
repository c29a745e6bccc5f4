/*
 * Decides whether a photo fits the run, or the test point, that it is meant for. The codes read
 * from the image are looked up in this phone's snapshot, without asking the server. If the photo
 * has no printed code, or one that fits, the answer is 'own' and no dialog opens. Otherwise the
 * dialog describes the target of the first code, and the owner's choice becomes 'other' or
 * 'unwanted'. Nothing is recorded here.
 */
import { isConfirmed } from '../../../../core/asking';
import { isPrintedCode } from '../../../../paper/qr/printed-codes';
import type { CodeScanner } from '../../../../platform/code-scanner';
import type { Dialogs } from '../../../../platform/dialogs';
import { isOfRun } from '../../../model/records/run-scope';
import type { DevelopmentRun } from '../../../model/records/run-types';
import { pointLabel } from '../../../run-editor/points';
import { namesOfRun } from '../../../workflow/loaded-boxes';
import { runNameAmong } from '../../../workflow/run-names';
import type { Workbench } from '../../workbench';
import { resolveLinkedTargetQrNavigation } from './linked-target-lookup';

export interface PhotographedTargetPorts {
  workbench: Workbench;
  codeScanner: Pick<CodeScanner, 'readCodes'>;
  dialogs: Pick<Dialogs, 'show'>;
}

const UNKNOWN = 'Its code is that of a target that your record on this phone doesn’t know.';

/**
 * What the code on a photo says goes before what somebody has chosen: where it is that of another target than the run's, or than the
 * test point's, the owner is asked whether the photo is wanted here all the same.
 */
export async function whoseTarget(
  { workbench, codeScanner, dialogs }: PhotographedTargetPorts,
  uri: string,
  run: DevelopmentRun,
  testPointId?: string,
): Promise<'own' | 'other' | 'unwanted'> {
  // A failed reading counts as a photo without codes, so it ends as 'own' and doesn't stop the
  // owner.
  const codes = (await codeScanner.readCodes(uri).catch(() => [])).filter(isPrintedCode);
  const { snapshot } = workbench.getState();
  const found = codes.map((code) => resolveLinkedTargetQrNavigation(snapshot, workbench.ownerUserId, code));
  const isOwn = (resolution: (typeof found)[number]) => {
    if (resolution.status !== 'resolved') return false;
    const { assignment } = resolution.binding;
    // Without a test point, each target of the run fits.
    return isOfRun(run, assignment) && (!testPointId || assignment.testPointId === testPointId);
  };
  const [first] = found;
  // One fitting code is enough, even if the photo shows other targets beside it.
  if (!first || found.some(isOwn)) return 'own';

  function told(): string {
    if (first!.status !== 'resolved') return first!.status === 'invalid' ? first!.message : UNKNOWN;
    const { assignment } = first!.binding;
    const shot = snapshot.runs.find((each) => isOfRun(each, assignment));
    // Without a run this is -1, as it is for a point that the run lacks; index 0 is told as Point
    // 1.
    const at = shot?.results.findIndex((result) => result.testPointId === assignment.testPointId) ?? -1;
    if (!shot || at < 0) return UNKNOWN;
    const whose = shot.id === run.id ? 'this run' : `“${runNameAmong(shot, snapshot)}”`;
    const name = namesOfRun(shot, snapshot)?.get(assignment.testPointId) ?? pointLabel(shot.results[at]!);
    return `Its code is that of Point ${at + 1} · ${name} of ${whose}.`;
  }
  const isWanted = await isConfirmed(dialogs, {
    title: 'This photo shows another target',
    message: told(),
    confirm: 'KEEP IT HERE',
    cancel: 'DON’T KEEP IT',
    isCancelFirst: true,
  });
  return isWanted ? 'other' : 'unwanted';
}
