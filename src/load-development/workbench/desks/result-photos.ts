/*
 * Lets the owner pick a photo, copies it into a lasting folder and records it as evidence beside a
 * run. Both ways in, with a read code and without, share `keep` and differ in the folder, the name
 * and the function that builds the evidence envelope. That function runs only after the file is
 * kept, because the envelope carries its address and hash. The run itself isn't written here. Both
 * return a text for the owner, which is empty when no photo was picked.
 */
import { keepPickedFile, type PickedFilePorts } from '../../../core/picked-file';
import type { PhotoSource, Photos } from '../../../platform/photos';
import { fileEnding } from '../../../shared/file-name';
import { makeId } from '../../../shared/ids';
import { nowIso } from '../../../shared/times';
import { SUPPORTING_ATTACHMENT_MAX_BYTES } from '../../capture/attachments';
import type { LinkedTargetBinding } from '../../capture/linked-targets';
import { createResultsManualTargetPhotoEnvelope } from '../../capture/manual-photo';
import { createDevelopmentTargetPhotoEvidence } from '../../capture/target-photos';
import { createDevelopmentEvidenceEnvelope } from '../../model/evidence/envelope';
import type { EvidenceEnvelope } from '../../model/records/evidence-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../../model/records/run-types';
import type { Workbench } from '../workbench';
import { requireDone } from '../writes/require-done';

/** Holes stay sharp, and the photo stays small enough for the server. */
const QUALITY = 0.8;
/**
 * Handed to keepPickedFile with each photo, so the size and the words of the refusal stay together
 * for both ways in.
 */
const LIMIT = {
  bytes: SUPPORTING_ATTACHMENT_MAX_BYTES,
  refusal: 'This photo is larger than the 8 MiB that the server takes. Take it at a lower resolution.',
};

/** A photo that is kept already, as evidence names it. */
interface KeptPhoto {
  sourceUri: string;
  durableOriginalUri: string;
  sourceSha256: string;
  /**
   * The moment when the file had been kept, not when the picture was taken: a photo from the
   * library may be much older.
   */
  capturedAt: string;
}

interface PhotoPorts extends PickedFilePorts {
  workbench: Workbench;
  photos: Pick<Photos, 'pick'>;
}

/** Keeps photos of shot targets. None of them is measured by itself. */
export function createResultPhotos({ workbench, photos, ...ports }: PhotoPorts) {
  /** False when the owner changed their mind. */
  async function keep(
    source: PhotoSource,
    { folder, name }: { folder: string; name: string },
    evidenceOf: (photo: KeptPhoto) => EvidenceEnvelope,
  ): Promise<boolean> {
    const photo = await photos.pick(source, QUALITY);
    if (!photo) return false;
    // The ending comes from the picked file's name, or from its address where it has no name, with
    // jpg to fall back on.
    const place = { folder, name: `${makeId(name)}.${fileEnding(photo.fileName || photo.uri, 'jpg')}` };
    const { uri, sha256 } = await keepPickedFile(ports, photo.uri, place, LIMIT);
    const evidence = evidenceOf({
      sourceUri: photo.uri,
      durableOriginalUri: uri,
      sourceSha256: sha256,
      capturedAt: nowIso(),
    });
    // Waited for before `keep` gives true, so the owner reads of a saved photo only once the
    // evidence is recorded.
    await requireDone(workbench, workbench.do.recordEvidence(evidence));
    return true;
  }

  return {
    /** Of a target without a code, for the test point that its owner chose. Says what came of it. */
    async attach(source: PhotoSource, run: DevelopmentRun, result: DevelopmentPointResult): Promise<string> {
      const place = { folder: 'load-development-manual-photos', name: 'manual-target-photo' };
      const isKept = await keep(source, place, (photo) =>
        createResultsManualTargetPhotoEnvelope({ run, result, ...photo }),
      );
      // The empty text stands for a change of mind alone. A failure is thrown and doesn't end up
      // here.
      return isKept
        ? 'Manual photo saved on this device as record-only evidence; server sync is separate. It was not entered into analysis.'
        : '';
    },

    /** Of a target whose code was read. */
    async attachLinked(
      source: PhotoSource,
      run: DevelopmentRun,
      binding: LinkedTargetBinding,
    ): Promise<string> {
      const place = { folder: 'load-development-target-photos', name: 'development-target-photo' };
      const isKept = await keep(source, place, (photo) => {
        // All confirmations start as false: a read code tells which target it is, but nobody has
        // yet vouched for orientation, print scale or aim point. They come after the spreads, so
        // nothing in `binding` or `photo` can override them.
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
        // The photo's own hash serves as the fingerprint, and the time is taken from the record,
        // so the envelope and its payload agree.
        return createDevelopmentEvidenceEnvelope({
          run,
          kind: 'target_photo',
          payload: { ...record },
          sourceFingerprint: record.sourceSha256,
          createdAt: record.importedAt,
        });
      });
      return isKept
        ? 'Photo saved on this device as record-only evidence; server sync is separate. No shot analysis was applied. Manual and chronograph values remain available.'
        : '';
    },
  };
}
