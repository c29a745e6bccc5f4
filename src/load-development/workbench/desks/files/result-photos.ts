import { type FitPhotoPorts, fitPhoto } from '../../../../core/fit-photo';
import { keepPickedFile, type PickedFilePorts } from '../../../../core/picked-file';
import { type PickPhotoPorts, pickPhoto } from '../../../../core/picked-photo';
import type { PhotoSource } from '../../../../platform/photos';
import { fileEnding } from '../../../../shared/file-name';
import { makeId } from '../../../../shared/ids';
import { nowIso } from '../../../../shared/times';
import { SUPPORTING_ATTACHMENT_MAX_BYTES } from '../../../capture/attachments';
import type { LinkedTargetBinding } from '../../../capture/linked-targets';
import { createResultsManualTargetPhotoEnvelope } from '../../../capture/manual-photo';
import { createDevelopmentTargetPhotoEvidence } from '../../../capture/target-photos';
import { createDevelopmentEvidenceEnvelope } from '../../../model/evidence/envelope';
import type { EvidenceEnvelope } from '../../../model/records/evidence-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../../../model/records/run-types';
import type { Workbench } from '../../workbench';
import { requireDone } from '../../writes/require-done';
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
  durableOriginalUri: string;
  sourceSha256: string;
  capturedAt: string;
}

interface PhotoPorts extends PickedFilePorts, PickPhotoPorts, FitPhotoPorts {
  workbench: Workbench;
}

/** Keeps photos of shot targets. None of them is measured by itself. */
export function createResultPhotos({ workbench, ...ports }: PhotoPorts) {
  /** Gives what there is to say of it; nothing when the owner changed their mind. */
  async function keep(
    source: PhotoSource,
    { folder, name, saved }: { folder: string; name: string; saved: string },
    evidenceOf: (photo: KeptPhoto) => EvidenceEnvelope,
  ): Promise<string> {
    const photo = await pickPhoto(ports, source);
    if (!photo) return '';
    const isRedrawn = await fitPhoto(ports, photo.uri, SUPPORTING_ATTACHMENT_MAX_BYTES);
    const ending = isRedrawn ? 'jpg' : fileEnding(photo.fileName || photo.uri, 'jpg');
    const place = { folder, name: `${makeId(name)}.${ending}` };
    const { uri, sha256, byteLength } = await keepPickedFile(ports, photo.uri, place);
    const evidence = evidenceOf({
      sourceUri: photo.uri,
      durableOriginalUri: uri,
      sourceSha256: sha256,
      capturedAt: nowIso(),
    });
    await requireDone(workbench, workbench.do.recordEvidence(evidence));
    return byteLength > SUPPORTING_ATTACHMENT_MAX_BYTES ? saved + ONLY_HERE : saved;
  }

  return {
    /** Of a target without a code, for the test point that its owner chose. */
    attach: (source: PhotoSource, run: DevelopmentRun, result: DevelopmentPointResult): Promise<string> =>
      keep(source, MANUAL, (photo) => createResultsManualTargetPhotoEnvelope({ run, result, ...photo })),

    /** Of a target whose code was read. */
    attachLinked: (source: PhotoSource, run: DevelopmentRun, binding: LinkedTargetBinding): Promise<string> =>
      keep(source, LINKED, (photo) => {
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
      }),
  };
}
