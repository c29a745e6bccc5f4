/*
 * Decides whether stored evidence may stand beside the restored photo it refers to. The checks run
 * in order and the first broken one gives the reason; then the id and time are required, and the
 * stored content itself is frozen without judging it anew. The photo comes in as the context of
 * the restoring wrapper, so a remembered answer counts only for that same photo object.
 */
import { immutableSnapshot, requireIso, requireText } from '../../../shared/record-integrity';
import { isSameContent } from '../../../shared/same-content';
import { isRecord, type Stored, textOf } from '../../../shared/stored-values';
import type { TargetPhotoEvidence } from '../evidence/evidence';
import type { TargetPhotoOriginal } from '../photo-original';
import { restoring } from './restoring';

/** `<photo>` stands for the photo's id; the checks after that of the photo itself may rely on it. */
type Check = readonly [message: string, isBroken: (stored: Stored, original: TargetPhotoOriginal) => boolean];

/**
 * The order matters: the checks below the one for a missing photo read the photo's members, and
 * the candidate check reads eligibility as a record, which the check before it has established.
 */
const CHECKS: readonly Check[] = [
  ['Unsupported target-photo evidence schema version.', ({ schemaVersion }) => schemaVersion !== 1],
  [
    'Unsupported target-photo evidence use.',
    ({ evidenceUse }) => evidenceUse !== 'record_only' && evidenceUse !== 'calibration_candidate',
  ],
  [
    'Target-photo evidence confidence is invalid.',
    ({ confidence }) => confidence !== 'low' && confidence !== 'medium' && confidence !== 'high',
  ],
  ['Evidence references missing target photo <photo>.', (_, original) => !original],
  [
    'Target-photo evidence does not match its immutable original/template.',
    ({ originalFingerprint, targetId, templateChecksum }, { recordFingerprint: fingerprint, target }) =>
      originalFingerprint !== fingerprint ||
      targetId !== target.targetId ||
      templateChecksum !== target.templateChecksum,
  ],
  [
    'Target-photo evidence ShotEvent links do not match its immutable original.',
    ({ shotEventIds }, original) => !isSameContent(shotEventIds, original.shotEventIds),
  ],
  [
    'Target-photo evidence eligibility is invalid.',
    ({ eligibility }) => !isRecord(eligibility) || eligibility.recordOnly !== true,
  ],
  [
    'Ineligible target photo cannot be restored as a calibration candidate.',
    ({ evidenceUse, eligibility }) =>
      evidenceUse === 'calibration_candidate' && (eligibility as Stored).calibrationEligible !== true,
  ],
  [
    'Target-photo evidence contains an annotation that was not explicitly user-confirmed.',
    ({ annotations }) => !isRecord(annotations) || !isUserConfirmed(annotations),
  ],
];

/** Its group and eligibility stay as they were judged when it was made. The fingerprint has yet to be compared. */
export const restoreEvidence = restoring((stored, original?: TargetPhotoOriginal) => {
  for (const [message, isBroken] of CHECKS) {
    // The photo may be undefined here in spite of the assertion; the fourth check catches that.
    // The id is put in by a function because a plain replacement string would give dollar signs in
    // it a special meaning.
    if (isBroken(stored, original!))
      throw new Error(message.replace('<photo>', () => textOf(stored.photoId)));
  }
  requireText(stored.id, 'Target-photo evidence ID');
  requireIso(stored.finalizedAt, 'Target-photo evidence finalized at');
  return immutableSnapshot(stored, 'Restored target-photo evidence') as unknown as TargetPhotoEvidence;
});

const isConfirmed = (element: unknown) => isRecord(element) && element.confirmedByUser === true;
/**
 * Loose equality lets both null and undefined pass: a step that was left out is no fault, but one
 * that is there must be confirmed.
 */
const isAbsentOrConfirmed = (element: unknown) => element == null || isConfirmed(element);

/**
 * Fiducials and shot markers must be lists, though empty ones pass. For the proposals and their
 * ids only the list itself is required, since a proposal needs no confirmation by the user.
 */
function isUserConfirmed(annotations: Stored): boolean {
  const { fiducials, confirmedShotMarkers, aiProposals, sourceProposalIds } = annotations;
  const { orientation, printScale, confirmedAimPoint, manualGroupMeasurement } = annotations;
  return (
    [fiducials, confirmedShotMarkers].every((list) => Array.isArray(list) && list.every(isConfirmed)) &&
    [aiProposals, sourceProposalIds].every(Array.isArray) &&
    [orientation, printScale, confirmedAimPoint, manualGroupMeasurement].every(isAbsentOrConfirmed)
  );
}
