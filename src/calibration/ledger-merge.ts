import { isSameContent } from '../shared/same-content';
import { compareEvents, instantOf } from './event-order';
import { normalizeCalibrationLedger } from './ledger';
import type {
  CalibrationLedger,
  CalibrationProfileVersion,
  CalibrationRangeDay,
  LegacyEvidenceRecord,
} from './ledger-types';
import { isSameProfileVersion } from './profile-versions';

/** The records of both phones in one ledger; refused when the two contradict each other. */
export function mergeCalibrationLedgerStates(
  local: CalibrationLedger,
  server: CalibrationLedger,
): CalibrationLedger {
  const workflowEvents = unite(
    'Calibration workflow event',
    local.calibrationWorkflowEvents,
    server.calibrationWorkflowEvents,
    sameRecord,
  );
  return normalizeCalibrationLedger({
    calibrationWorkflowEvents: workflowEvents.sort(compareEvents),
    shotEvents: unite('Shot event', local.shotEvents, server.shotEvents, sameRecord),
    dopeObservations: unite('DOPE observation', local.dopeObservations, server.dopeObservations, sameRecord),
    rangeDays: unite('Range Day', local.rangeDays, server.rangeDays, joinRangeDay),
    calibrationProposals: unite(
      'Calibration proposal',
      local.calibrationProposals,
      server.calibrationProposals,
      sameRecord,
    ),
    profileVersions: unite(
      'Calibration profile version',
      local.profileVersions,
      server.profileVersions,
      joinProfileVersion(baseProfileFingerprints(local, server)),
    ),
    legacyEvidence: unite('Legacy evidence', local.legacyEvidence, server.legacyEvidence, laterCaptured),
  });
}

interface Identified {
  id: string;
}

/** The one record that stands for two copies with the same id. */
type Join<Item> = (name: string, kept: Item, other: Item) => Item;

/** The first list in its order, then what only the second one has. */
function unite<Item extends Identified>(
  name: string,
  first: readonly Item[],
  second: readonly Item[],
  join: Join<Item>,
): Item[] {
  const united = new Map<string, Item>();
  for (const item of [...first, ...second]) {
    if (!item.id.trim()) throw new Error(`${name} contains a missing ID.`);
    const kept = united.get(item.id);
    united.set(item.id, kept ? join(name, kept, item) : item);
  }
  return [...united.values()];
}

function sameRecord<Item extends Identified>(name: string, kept: Item, other: Item): Item {
  if (isSameContent(kept, other)) return kept;
  throw new Error(`${name} ${kept.id} has conflicting immutable content.`);
}

function joinRangeDay(
  name: string,
  kept: CalibrationRangeDay,
  other: CalibrationRangeDay,
): CalibrationRangeDay {
  if (!isSameContent({ ...kept, events: undefined }, { ...other, events: undefined })) {
    throw new Error(`${name} ${kept.id} has conflicting immutable plan content.`);
  }
  const events = unite('Range Day event', kept.events, other.events, sameRecord);
  return { ...kept, events: events.sort(compareEvents) };
}

/** Two phones may each have made the same version: the copy that a proposal stands on stays, else the older. */
function joinProfileVersion(usedByProposals: ReadonlySet<string>): Join<CalibrationProfileVersion> {
  return (name, kept, other) => {
    if (!isSameProfileVersion(kept, other)) return sameRecord(name, kept, other);
    const isUsed = usedByProposals.has(kept.fingerprint);
    if (isUsed !== usedByProposals.has(other.fingerprint)) return isUsed ? kept : other;
    return kept.createdAt <= other.createdAt ? kept : other;
  };
}

function baseProfileFingerprints(...ledgers: CalibrationLedger[]): Set<string> {
  const proposals = ledgers.flatMap(({ calibrationProposals }) => calibrationProposals);
  return new Set(proposals.map(({ baseProfile }) => baseProfile.fingerprint));
}

function laterCaptured(
  _name: string,
  kept: LegacyEvidenceRecord,
  other: LegacyEvidenceRecord,
): LegacyEvidenceRecord {
  return instantOf(other.capturedAt) > instantOf(kept.capturedAt) ? other : kept;
}
