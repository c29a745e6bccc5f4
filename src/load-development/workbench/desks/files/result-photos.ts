/*
 * Takes a photo from the camera or library, keeps a durable copy of it, and records it as evidence
 * for one test point of a run. In attach, the photo is picked, compared with the target it shows,
 * made smaller if need be, copied, and only then recorded, because the record names the copy's
 * address and hash. A photo with a binding becomes evidence linked to its printed target; one
 * without becomes a manual photo. Removal adds one more record and leaves the earlier one as it
 * is.
 */
import { isConfirmed, type Question } from '../../../../core/asking';
import { type FitPhotoPorts, fitPhoto } from '../../../../core/fit-photo';
import { dropPickedCopy, keepPickedFile, type PickedFilePorts } from '../../../../core/picked-file';
import { type PickPhotoPorts, pickPhoto } from '../../../../core/picked-photo';
import type { PhotoSource } from '../../../../platform/photos';
import { fileEnding } from '../../../../shared/file-name';
import { makeId } from '../../../../shared/ids';
import { nowIso } from '../../../../shared/times';
import { SUPPORTING_ATTACHMENT_MAX_BYTES } from '../../../capture/attachments';
import type { LinkedTargetBinding } from '../../../capture/linked-targets';
import { createPhotoRemoval, createResultsManualTargetPhotoEnvelope } from '../../../capture/manual-photo';
import { createDevelopmentTargetPhotoEvidence } from '../../../capture/target-photos';
import { createDevelopmentEvidenceEnvelope } from '../../../model/evidence/envelope';
import type { EvidenceEnvelope } from '../../../model/records/evidence-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../../../model/records/run-types';
import { requireDone } from '../../writes/require-done';
import { type PhotographedTargetPorts, whoseTarget } from '../targets/photographed-target';
import { ONLY_HERE } from './server-size';

const MANUAL = {
  folder: 'load-development-manual-photos',
  name: 'manual-target-photo',
  saved:
    'Manual photo saved on this device as record-only evidence; server sync is separate. It was not entered into analysis.',
};
const LINKED = {
  folder: 'load-development-target-photos',
  name: 'development-target-photo',
  saved:
    'Photo saved on this device as record-only evidence; server sync is separate. No shot analysis was applied. Manual and chronograph values remain available.',
};

/** A photo that is kept already, as evidence names it. */
interface KeptPhoto {
  sourceUri: string;
  /**
   * Where the kept copy lies, whereas sourceUri is the address that the picker gave.
   */
  durableOriginalUri: string;
  sourceSha256: string;
  /**
   * The time at which the copy was kept, not one read from the photo.
   */
  capturedAt: string;
}

interface PhotoPorts extends PickedFilePorts, PickPhotoPorts, FitPhotoPorts, PhotographedTargetPorts {}

const REMOVE: Question = {
  title: 'Remove this photo?',
  message: 'It won’t be shown with its run any more, on none of your phones.',
  confirm: 'REMOVE IT',
  isDestructive: true,
};

function linkedEnvelope(
  run: DevelopmentRun,
  binding: LinkedTargetBinding,
  photo: KeptPhoto,
): EvidenceEnvelope {
  // The payload is taken from the binding, not from a scan of this photo. All confirmations are
  // false because nobody has checked orientation, scale or aim point here, so the record claims
  // nothing that an analysis could rest on.
  const record = createDevelopmentTargetPhotoEvidence({
    run,
    ...binding,
    ...photo,
    scannedQrPayload: binding.printInstance.qrPayload,
    orientationConfirmed: false,
    printScaleConfirmed: false,
    aimPointConfirmed: false,
    confirmForAnalysis: false,
  });
  return createDevelopmentEvidenceEnvelope({
    run,
    kind: 'target_photo',
    payload: { ...record },
    sourceFingerprint: record.sourceSha256,
    createdAt: record.importedAt,
  });
}

/** Keeps photos of shot targets. None of them is measured by itself. */
export function createResultPhotos(ports: PhotoPorts) {
  const { workbench, dialogs } = ports;

  return {
    /**
     * For the test point that its owner chose, or whose target's code they have read. Gives what there is to say of it; nothing when they
     * changed their mind.
     */
    async attach(
      source: PhotoSource,
      run: DevelopmentRun,
      result: DevelopmentPointResult,
      target?: LinkedTargetBinding,
    ): Promise<string> {
      const picked = await pickPhoto(ports, source);
      if (!picked) return '';
      // Asked before anything is made smaller or copied, so that a photo the owner doesn't want
      // leaves only the picked copy to drop.
      const shown = await whoseTarget(ports, picked.uri, run, result.testPointId);
      if (shown === 'unwanted') {
        await dropPickedCopy(ports, picked.uri);
        return '';
      }
      // Whoever wants the photo of another target here has it without that one's code.
      const binding = shown === 'own' ? target : undefined;
      // A photo without a binding goes the manual way, be it that no target was handed in or that
      // it shows another one. Folder, name and closing sentence change together.
      const { folder, name, saved } = binding ? LINKED : MANUAL;
      // Has to come before the copy is made: a smaller photo takes the place of the picked one at
      // the same address, and hash and length are to be those of what is kept.
      const isRedrawn = await fitPhoto(ports, picked.uri, SUPPORTING_ATTACHMENT_MAX_BYTES);
      // A redrawn photo is a JPG whatever it was called before. Otherwise the picked name decides,
      // so IMG 1.PNG gives png; without a name the address does, and jpg is the last resort.
      const ending = isRedrawn ? 'jpg' : fileEnding(picked.fileName || picked.uri, 'jpg');
      const place = { folder, name: `${makeId(name)}.${ending}` };
      const { uri, sha256, byteLength } = await keepPickedFile(ports, picked.uri, place);
      const photo: KeptPhoto = {
        sourceUri: picked.uri,
        durableOriginalUri: uri,
        sourceSha256: sha256,
        capturedAt: nowIso(),
      };
      const evidence = binding
        ? linkedEnvelope(run, binding, photo)
        : createResultsManualTargetPhotoEnvelope({ run, result, ...photo });
      await requireDone(workbench, workbench.do.recordEvidence(evidence));
      // Still too large means that the photo couldn't be made small enough. It is kept and
      // recorded all the same, and the owner is told that it won't reach the server.
      return byteLength > SUPPORTING_ATTACHMENT_MAX_BYTES ? saved + ONLY_HERE : saved;
    },

    /** What was recorded stays so; from now on it is left out wherever photos are shown. */
    async remove(run: DevelopmentRun, photo: EvidenceEnvelope): Promise<void> {
      // Without a yes nothing is recorded, and the photo stays in view.
      if (await isConfirmed(dialogs, REMOVE)) {
        await workbench.do.recordEvidence(createPhotoRemoval(run, photo));
      }
    },
  };
}
