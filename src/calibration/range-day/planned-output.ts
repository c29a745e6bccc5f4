/*
 * Decides whether the sheet of a planned row can be printed again and what has to happen first.
 * The snapshot is checked for complete texts, then rebuilt and compared, then drawn with its own
 * template version, and last looked up among the printed targets. A failure in the snapshot or the
 * drawing calls for a new plan, whereas a missing or differing link can be repaired by appending
 * the right one. The results are plain values that the message and repair functions take up.
 */
import type { Question } from '../../core/asking';
import { errorText } from '../../shared/error-text';
import { isSameContent } from '../../shared/same-content';
import { createPrintableTarget, type PrintableTarget } from '../../targets/calibration/printable-target';
import {
  type PrintableTargetTemplateIdentity,
  printableTargetTemplateIdentity,
} from '../../targets/calibration/template';
import { type TargetLink, targetPhotoTargetLinksMatch, withLinks } from '../../targets/photos/target-link';
import type { PlannedTargetSnapshot } from '../ledger/ledger-types';

/**
 * These three identify the drawing. They are used both to find lost texts and to compare a fresh
 * drawing with the retained one.
 */
const TEMPLATE_FIELDS = ['templateVersion', 'templateChecksum', 'qrPayload'] as const;
const LINK_FIELDS = [...TEMPLATE_FIELDS, 'mode', 'paperSize'] as const;
type LinkField = (typeof LINK_FIELDS)[number];

/** Whether the sheet of a planned row can be printed again, exactly as it was. */
export type PlannedTargetOutput =
  | { status: 'ready'; target: PrintableTarget; link: TargetLink }
  | RepairRequired
  | {
      status: 'replacement_required';
      reason: 'missing_snapshot' | 'incomplete_snapshot' | 'invalid_snapshot' | 'renderer_unavailable';
      message: string;
      mismatchedFields: readonly LinkField[];
    };

/**
 * The target is included because the snapshot itself has passed: with the link repaired, the sheet
 * can be printed.
 */
interface RepairRequired {
  status: 'repair_required';
  target: PrintableTarget;
  repairLink: TargetLink;
  mismatchedFields: readonly (LinkField | 'retainedLink')[];
  conflictingLinks: readonly TargetLink[];
}

/**
 * Derived from the union, so the reasons are listed in one place and replacement accepts no
 * others.
 */
type ReplacementRequired = Extract<PlannedTargetOutput, { status: 'replacement_required' }>;

/** Why only a new plan can give the row a sheet. */
export function replacementReason({ message, mismatchedFields }: ReplacementRequired): string {
  return mismatchedFields.length > 0
    ? `${message} Affected retained field(s): ${mismatchedFields.join(', ')}.`
    : message;
}

export function repairQuestion({ mismatchedFields }: RepairRequired): Question {
  return {
    title: 'Repair retained target link?',
    message: `The immutable Range Day snapshot is valid, but the auxiliary lookup differs at: ${mismatchedFields.join(', ')}. The exact snapshot link will be appended; conflicting retained records and the historical plan will not be changed.`,
    confirm: 'REPAIR LINK + PRINT',
  };
}

/** Judged by the plan's own snapshot alone: another drawing is never put in its place. */
export function resolvePlannedTargetOutput(
  snapshot: PlannedTargetSnapshot | null,
  printedTargets: readonly TargetLink[],
): PlannedTargetOutput {
  if (!snapshot) {
    return replacement('missing_snapshot', 'This historical Range Day has no printable-target snapshot.');
  }
  // Runs before the snapshot is rebuilt, so lost texts are reported by field even if the mode is
  // unusable as well. A checksum of '' and a QR text with a leading space are both named.
  const incomplete = TEMPLATE_FIELDS.filter((field) => !isExactText(snapshot[field]));
  if (incomplete.length > 0) {
    return replacement(
      'incomplete_snapshot',
      'This historical Range Day did not retain complete template version, checksum and QR metadata.',
      incomplete,
    );
  }
  const { targetId, mode, paperSize, context, templateVersion, templateChecksum, qrPayload } = snapshot;
  // A context stored as null becomes undefined, as the comparison further down is made with this
  // same object.
  const printed = { targetId, mode, paperSize, context: context ?? undefined };
  let target: PrintableTarget;
  // The stored values may be out of form, and a throw here becomes a reason the user can be told.
  try {
    target = createPrintableTarget(printed);
  } catch (error) {
    return replacement(
      'invalid_snapshot',
      errorText(error, 'The retained printable-target snapshot is invalid.'),
    );
  }
  // Building may succeed and still alter a value, such as a label. Printing that would give a
  // sheet other than the one planned.
  if (!isSameContent(target, printed)) {
    return replacement(
      'invalid_snapshot',
      'The retained printable-target snapshot would change if normalized and cannot be regenerated silently.',
    );
  }
  // Made from the snapshot's own texts and not from today's template, so a plan of an earlier
  // version keeps its own link.
  const link = { targetId, templateVersion, templateChecksum, qrPayload, mode, paperSize };
  // The drawing is judged first: a link is of no use, and no repair is offered, if the sheet can't
  // be drawn as it was.
  return lostRenderer(target, link) ?? retainedOutput(target, link, printedTargets);
}

/** Adds the plan's own link to the printed targets. Those that contradict it stay beside it. */
export function appendPlannedTargetLinkRepair<Workspace extends { printedTargets: readonly TargetLink[] }>(
  workspace: Workspace,
  { repairLink }: RepairRequired,
): Workspace {
  // Returns a new workspace and leaves the given one as it was. Repeating the repair adds nothing.
  return { ...workspace, printedTargets: withLinks(workspace.printedTargets, [repairLink]) };
}

function replacement(
  reason: ReplacementRequired['reason'],
  message: string,
  mismatchedFields: readonly LinkField[] = [],
): ReplacementRequired {
  return { status: 'replacement_required', reason, message, mismatchedFields };
}

function isExactText(value: unknown): boolean {
  // Surrounding spaces count as damage, because the texts are compared character by character
  // later on.
  return typeof value === 'string' && value !== '' && value === value.trim();
}

/** What stands in the way when the app no longer draws the sheet as it was printed. */
function lostRenderer(
  target: PrintableTarget,
  retained: PrintableTargetTemplateIdentity,
): ReplacementRequired | null {
  let drawn: PrintableTargetTemplateIdentity;
  try {
    // Asks for the retained version and not the current one; otherwise sheets of an earlier
    // version would all seem changed.
    drawn = printableTargetTemplateIdentity(target, retained.templateVersion);
  } catch (error) {
    const message = errorText(error, 'The exact frozen template renderer is unavailable.');
    // A throw leaves no drawing to compare, so the version is named as the field at fault.
    return replacement('renderer_unavailable', message, ['templateVersion']);
  }
  // The version can be known and the drawing still differ, for example by its checksum alone.
  const changed = TEMPLATE_FIELDS.filter((field) => drawn[field] !== retained[field]);
  if (changed.length === 0) return null;
  return replacement(
    'renderer_unavailable',
    'The exact frozen template renderer is unavailable; different target geometry will not be substituted.',
    changed,
  );
}

function retainedOutput(
  target: PrintableTarget,
  exactLink: TargetLink,
  printedTargets: readonly TargetLink[],
): PlannedTargetOutput {
  // One matching link is enough, even if others for the same target contradict it and stand before
  // it.
  const link = printedTargets.find((retained) => targetPhotoTargetLinksMatch(retained, exactLink));
  if (link) return { status: 'ready', target, link };
  const conflictingLinks = printedTargets.filter(({ targetId }) => targetId === target.targetId);
  // A field is named if at least one conflicting link differs in it: a retained a3 against a
  // planned a4 gives paperSize.
  const mismatchedFields = LINK_FIELDS.filter((field) =>
    conflictingLinks.some((retained) => retained[field] !== exactLink[field]),
  );
  // With no link for this target there are no fields to compare, so retainedLink stands for the
  // whole missing entry.
  return {
    status: 'repair_required',
    target,
    repairLink: exactLink,
    mismatchedFields: conflictingLinks.length > 0 ? mismatchedFields : ['retainedLink'],
    conflictingLinks,
  };
}
