import { immutableSnapshot, recordFingerprint, requireIso, requireText } from '../../shared/record-integrity';
import { isSameContent } from '../../shared/same-content';
import { compareEvents } from './event-order';
import type {
  CalibrationLedger,
  CalibrationProfileValues,
  CalibrationProfileVersion,
  CalibrationProposal,
  CalibrationWorkflowEvent,
} from './ledger-types';

export interface ProfileVersionInput {
  id: string;
  parentVersionId?: string | null;
  rifleId: string;
  loadId: string;
  createdAt: string;
  reason: string;
  sourceProposalId?: string | null;
  values: CalibrationProfileValues;
}

export function createCalibrationProfileVersion(input: ProfileVersionInput): CalibrationProfileVersion {
  const { parentVersionId, sourceProposalId } = input;
  const version = {
    schemaVersion: 1 as const,
    id: requireText(input.id, 'Profile version ID'),
    parentVersionId: parentVersionId ? requireText(parentVersionId, 'Parent profile version ID') : null,
    rifleId: requireText(input.rifleId, 'Profile version rifle ID'),
    loadId: requireText(input.loadId, 'Profile version load ID'),
    createdAt: requireIso(input.createdAt, 'Profile version creation time'),
    reason: requireText(input.reason, 'Profile version reason'),
    sourceProposalId: sourceProposalId ? requireText(sourceProposalId, 'Source proposal ID') : null,
    values: immutableSnapshot({ ...input.values }, 'Calibration profile values'),
  };
  return immutableSnapshot(
    { ...version, fingerprint: recordFingerprint(version) },
    'Calibration profile version',
  );
}

/** The steps that put a profile version in force. */
export type ProfileEvent = Extract<CalibrationWorkflowEvent, { type: 'applied' | 'reverted' }>;

export function isProfileEvent(event: CalibrationWorkflowEvent): event is ProfileEvent {
  return event.type === 'applied' || event.type === 'reverted';
}

/** The steps that decided which profile version a rifle and load calculate with, the latest last. */
export function profileEventsOf(ledger: CalibrationLedger, rifleId: string, loadId: string): ProfileEvent[] {
  const isOfPair = ({ profileVersion }: ProfileEvent) =>
    profileVersion.rifleId === rifleId && profileVersion.loadId === loadId;
  return ledger.calibrationWorkflowEvents.filter(isProfileEvent).filter(isOfPair).sort(compareEvents);
}

/** Only the latest decision can be taken back: whatever came before it stays. */
export const isLatestDecision = (
  ledger: CalibrationLedger,
  { id, baseProfile: { rifleId, loadId } }: CalibrationProposal,
): boolean => profileEventsOf(ledger, rifleId, loadId).at(-1)?.proposalId === id;

/** The profile version in force; null while none was ever applied. */
export function currentCalibrationProfileHead(
  ledger: CalibrationLedger,
  rifleId: string,
  loadId: string,
): CalibrationProfileVersion | null {
  return profileEventsOf(ledger, rifleId, loadId).at(-1)?.profileVersion ?? null;
}

/**
 * Two phones that snapshot the same calculator values name them with the same id at different times: that is
 * one version, whichever copy a record carries.
 */
export function isSameProfileVersion(a: CalibrationProfileVersion, b: CalibrationProfileVersion): boolean {
  return a.fingerprint === b.fingerprint || isSameContent(timeless(a), timeless(b));
}

/**
 * Whether a calibration that started from this version may follow the head: it stands on the head itself, or on what
 * the records made of it. Any other one was started before the head, and knows nothing of it.
 */
export function continuesHead(base: CalibrationProfileVersion, head: CalibrationProfileVersion): boolean {
  return isSameProfileVersion(base, head) || base.parentVersionId === head.id;
}

function timeless(version: CalibrationProfileVersion) {
  return { ...version, createdAt: undefined, fingerprint: undefined };
}
