/*
 * Makes printed sheets and original photos again from stored values, by the same readers that give
 * their normal form. A failed requirement throws, which the restoring wrapper turns into a reason.
 * Where the stored object already has the right content it is preferred to the rebuilt one, so
 * that unchanged records can keep their identity.
 */
import { preferStored } from '../../../shared/prefer-stored';
import { immutableSnapshot, requireText } from '../../../shared/record-integrity';
import { isSameContent } from '../../../shared/same-content';
import { listOf, membersOf, numberOrNull, textOf } from '../../../shared/stored-values';
import { normalizePrintableTargetContext } from '../../calibration/printable-target';
import { readPhotoFacts, type TargetPhotoOriginal } from '../photo-original';
import { resolveTargetQrPayload } from '../qr-resolution';
import type { TargetLink } from '../target-link';
import { restoring } from './restoring';

export const restorePrintedTarget = restoring((stored) => {
  const { targetId, templateVersion, templateChecksum, qrPayload, mode, paperSize } = stored;
  const context = normalizePrintableTargetContext(membersOf(stored.context));
  // Optional members are added only when they hold something: a printedForM of 0 or an empty
  // printedForLoadId is left out altogether, not stored as an empty value.
  const link = {
    targetId: requireText(targetId, 'Printed target ID'),
    templateVersion: requireText(templateVersion, 'Printed target template version'),
    templateChecksum: requireText(templateChecksum, 'Printed target template checksum'),
    qrPayload: requireText(qrPayload, 'Printed target QR payload'),
    mode,
    paperSize,
    ...(context && { context }),
    ...(numberOrNull(stored.printedForM) && { printedForM: stored.printedForM }),
    ...(textOf(stored.printedForLoadId) && { printedForLoadId: stored.printedForLoadId }),
  } as TargetLink;
  // The link is the only candidate, so its payload must lead back to this very sheet.
  if (resolveTargetQrPayload(link.qrPayload, [link]).status !== 'resolved') {
    throw new Error('Printed target metadata cannot resolve its own QR payload.');
  }
  return immutableSnapshot(preferStored(stored, link), 'Printed target link');
});

/** The fingerprint has yet to be compared. */
export const restoreOriginal = restoring((stored) => {
  if (stored.schemaVersion !== 1) throw new Error('Unsupported original-photo schema version.');
  const facts = stored as unknown as TargetPhotoOriginal;
  const original: TargetPhotoOriginal = {
    ...readPhotoFacts({
      ...facts,
      shotEventLinks: listOf(facts.shotEventLinks) as TargetPhotoOriginal['shotEventLinks'],
    }),
    recordFingerprint: requireText(stored.recordFingerprint, 'Original-photo fingerprint'),
  };
  // The ids are stored beside the links, so they are compared with those of the rebuilt photo; a
  // disagreement is refused, not repaired.
  if (!isSameContent(stored.shotEventIds, original.shotEventIds)) {
    throw new Error('Original-photo ShotEvent IDs do not match its immutable target links.');
  }
  return immutableSnapshot(isSameContent(stored, original) ? facts : original, 'Restored target photo');
});
