/*
 * Makes the sheet for a planned row and checks a given sheet before it enters a new plan. Both
 * ways rest on createPlannedTargetBundle: the check rebuilds the bundle from the given values and
 * demands equal content. A sheet with an outdated template is therefore refused here, although an
 * existing plan may still hold one.
 */
import { immutableSnapshot, requireText } from '../../shared/record-integrity';
import { isSameContent } from '../../shared/same-content';
import {
  createPrintableTarget,
  PRINTABLE_TARGET_MODES,
  type PrintableTarget,
  type PrintableTargetInput,
  type RandomFraction,
} from '../../targets/calibration/printable-target';
import { printableTargetTemplateIdentity } from '../../targets/calibration/template';
import { TARGET_PAGE_SPECS } from '../../targets/page-specs';
import { createTargetPhotoTargetLink, type TargetLink } from '../../targets/photos/target-link';
import type { PlannedTargetSnapshot } from '../ledger/ledger-types';

/** A new sheet for a planned row, as it is printed, kept in the plan and found again by its code. */
export interface PlannedTargetBundle {
  target: PrintableTarget;
  /**
   * The target together with its template identity. This part goes into the plan, while the link
   * belongs in the list of printed targets.
   */
  snapshot: PlannedTargetSnapshot;
  link: TargetLink;
}

export function createPlannedTargetBundle(
  input: PrintableTargetInput,
  random?: RandomFraction,
): PlannedTargetBundle {
  // The snapshot and the link are both derived from this one target, so its id and labels agree in
  // all three parts.
  const target = createPrintableTarget(input, random);
  const snapshot = { ...target, ...printableTargetTemplateIdentity(target) };
  return immutableSnapshot(
    { target, snapshot, link: createTargetPhotoTargetLink(target) },
    'Planned printable target bundle',
  );
}

/** Takes a sheet into a new plan: only one that is printed exactly as new sheets are now. */
export function readPlannedTarget(given: PlannedTargetSnapshot, rowTargetId: string): PlannedTargetSnapshot {
  const { mode, paperSize, context } = given;
  // Copied field by field, so nothing else that the given object carries gets into the plan. A
  // missing context stays absent instead of becoming an undefined key.
  const snapshot: PlannedTargetSnapshot = {
    targetId: requireText(given.targetId, 'Printable target ID'),
    mode,
    paperSize,
    templateVersion: requireText(given.templateVersion, 'Printable target template version'),
    templateChecksum: requireText(given.templateChecksum, 'Printable target template checksum'),
    qrPayload: requireText(given.qrPayload, 'Printable target QR payload'),
    ...(context && { context: readLabels(context) }),
  };
  // The row and its sheet must name the same target, or a photo of the sheet would lead to another
  // row.
  if (snapshot.targetId !== rowTargetId) {
    throw new Error('Range row and printable target IDs must match exactly.');
  }
  // Mode and paper size are checked before the rebuild below, so that a wrong one gets its own
  // message.
  if (!PRINTABLE_TARGET_MODES.includes(mode)) {
    throw new Error('Range row printable target mode is unsupported.');
  }
  // Asks for own keys, because a name such as toString is found on every plain object by
  // inheritance.
  if (!Object.hasOwn(TARGET_PAGE_SPECS, paperSize)) {
    throw new Error('Range row printable paper size is unsupported.');
  }
  // The rebuild is given the snapshot's own id, as a fresh one could never be equal. It uses the
  // current template, so a changed version, checksum or QR text ends in the error below.
  if (isSameContent(snapshot, createPlannedTargetBundle(snapshot).snapshot)) return snapshot;
  throw new Error(
    'New Range Day printable target metadata must exactly match the current frozen template version, checksum and QR payload.',
  );
}

type Labels = NonNullable<PlannedTargetSnapshot['context']>;

const LABELS: readonly [name: keyof Labels, title: string][] = [
  ['profileLabel', 'Printable profile label'],
  ['loadLabel', 'Printable load label'],
  ['distanceLabel', 'Printable distance label'],
];

function readLabels(given: Labels): Labels {
  const labels: Labels = {};
  // Empty labels are dropped and unknown names ignored: an empty loadLabel beside the profileLabel
  // "Rifle" leaves the profile label alone.
  for (const [name, title] of LABELS) if (given[name]) labels[name] = requireText(given[name], title);
  return labels;
}
