import { preferStored } from '../shared/prefer-stored';
import { immutableSnapshot, isoTimeOrNull, recordFingerprint } from '../shared/record-integrity';
import { isRecord, listOf, textOf } from '../shared/stored-values';
import type { LegacyEvidenceRecord } from './ledger-types';

/** The document's older evidence, of which the register keeps a copy. */
export interface LegacySources {
  dopeRecords?: readonly unknown[];
  chronographSessions?: readonly unknown[];
  /** Stands in for a record without any time of its own. */
  fallbackCapturedAt?: string;
}

type StoredRecord = Readonly<Record<string, unknown>>;
type SourceKind = LegacyEvidenceRecord['sourceKind'];

interface Source {
  kind: SourceKind;
  recordId: string;
  record: StoredRecord;
}

const NO_RECORDS: readonly unknown[] = [];
const EMPTY_RECORD: StoredRecord = immutableSnapshot({});
const UNKNOWN_TIME = '1970-01-01T00:00:00.000Z';

/** The lists that a finished register was made from: the same ones again change nothing. */
const listsOfRegister = new WeakMap<object, [dopeRecords: unknown, chronographSessions: unknown]>();
/** The entry last made from a source record, so that only new and changed records cost a fingerprint. */
const entryOfRecord = new WeakMap<StoredRecord, LegacyEvidenceRecord>();

/** Brings the stored register up to date with its sources; an entry whose source is gone stays as it is. */
export function normalizeLegacyEvidenceRecords(
  stored: unknown,
  { dopeRecords = NO_RECORDS, chronographSessions = NO_RECORDS, fallbackCapturedAt }: LegacySources = {},
): readonly LegacyEvidenceRecord[] {
  const storedList = listOf(stored) as LegacyEvidenceRecord[];
  const [knownDope, knownChronograph] = listsOfRegister.get(storedList) ?? [];
  if (knownDope === dopeRecords && knownChronograph === chronographSessions) return storedList;

  const entries = new Map<string, LegacyEvidenceRecord>();
  const keyOfId = new Map<string, string>();
  for (const entry of storedList) {
    const key = keyOfStoredEntry(entry);
    if (!key) continue;
    entries.set(key, entry);
    keyOfId.set(entry.id, key);
  }
  for (const [key, source] of indexSources(dopeRecords, chronographSessions)) {
    const earlier = entries.get(key);
    if (earlier && earlier === entryOfRecord.get(source.record)) continue;
    const id = entryId(source, (wanted) => (keyOfId.get(wanted) ?? key) === key);
    // The document's own time moves with every change, so an entry keeps the time that it first got.
    const times = [...ownTimes(source.record), earlier?.capturedAt, fallbackCapturedAt];
    const entry = createEntry(source, id, firstTime(times) ?? UNKNOWN_TIME);
    entries.set(key, entry);
    keyOfId.set(id, key);
    entryOfRecord.set(source.record, entry);
  }

  const register = immutableSnapshot(preferStored(stored, [...entries.values()]), 'Legacy evidence register');
  listsOfRegister.set(register, [dopeRecords, chronographSessions]);
  return register;
}

/** A record that another phone's contradicted, as the register keeps it. */
export function contradictedEvidence(record: object & { id: string }): LegacyEvidenceRecord {
  const recordId = `${record.id}-${recordFingerprint(record).slice(-8)}`;
  const source: Source = { kind: 'dope', recordId, record: record as unknown as StoredRecord };
  const { usedAt, at } = source.record;
  const capturedAt = firstTime([usedAt, at, ...ownTimes(source.record)]) ?? UNKNOWN_TIME;
  return { ...createEntry(source, `legacy-contradicted-${recordId}`, capturedAt), ...CONTRADICTED };
}

/** Whether the entry is a calibration record that another phone's contradicted. */
export const isContradicted = ({ exclusionReason }: LegacyEvidenceRecord): boolean =>
  exclusionReason === CONTRADICTED.exclusionReason;

/** Nothing in the register was shot under a locked plan, so none of it may ever enter a fit. */
export function legacyEvidenceFitEligible(_record: LegacyEvidenceRecord): false {
  return false;
}

function keyOfStoredEntry(entry: unknown): string | null {
  if (!isRecord(entry) || !entry.sourceFingerprint) return null;
  const recordId = textOf(entry.sourceRecordId).trim();
  return recordId && sourceKey(entry.sourceKind === 'chronograph' ? 'chronograph' : 'dope', recordId);
}

function sourceKey(kind: SourceKind, recordId: string): string {
  return `${kind} ${recordId}`;
}

/** The sources by key, DOPE records first; of two records with one id, the first counts. */
function indexSources(
  dopeRecords: readonly unknown[],
  chronographSessions: readonly unknown[],
): Map<string, Source> {
  const sources = new Map<string, Source>();
  const add = (kind: SourceKind, element: unknown) => {
    const record = isRecord(element) ? element : EMPTY_RECORD;
    const recordId = textOf(record.id).trim() || recordFingerprint(immutableSnapshot(record));
    const key = sourceKey(kind, recordId);
    if (!sources.has(key)) sources.set(key, { kind, recordId, record });
  };
  for (const record of dopeRecords) add('dope', record);
  for (const session of chronographSessions) add('chronograph', session);
  return sources;
}

function createEntry(
  { kind, recordId, record }: Source,
  id: string,
  capturedAt: string,
): LegacyEvidenceRecord {
  const snapshot = immutableSnapshot(record);
  const { status, exclusionReason } = kind === 'dope' ? BASIC_DOPE : chronographExclusion(record);
  return {
    schemaVersion: 1,
    id,
    sourceKind: kind,
    sourceRecordId: recordId,
    capturedAt,
    status,
    eligibleForCalibrationFit: false,
    exclusionReason,
    sourceFingerprint: recordFingerprint(snapshot),
    snapshot,
  };
}

/** Two source ids can read the same once cleaned; the later one is then told apart by its digest. */
function entryId({ kind, recordId }: Source, isFree: (id: string) => boolean): string {
  const id = `legacy-${kind}-${recordId.replace(/[^A-Za-z0-9_-]/g, '-').slice(0, 80)}`;
  return isFree(id) ? id : `${id}-${recordFingerprint(recordId).slice(-8)}`;
}

function ownTimes({ observedAt, capturedAt, updatedAt, createdAt }: StoredRecord): unknown[] {
  return [observedAt, capturedAt, updatedAt, createdAt];
}

function firstTime(values: readonly unknown[]): string | null {
  for (const value of values) {
    const time = isoTimeOrNull(value);
    if (time) return time;
  }
  return null;
}

type Exclusion = Pick<LegacyEvidenceRecord, 'status' | 'exclusionReason'>;

const BASIC_DOPE: Exclusion = {
  status: 'record_only_legacy',
  exclusionReason:
    'Legacy/basic DOPE is preserved without a reproducible used-solution snapshot and cannot enter the current fitter.',
};
const CONTRADICTED: Exclusion = {
  status: 'record_only_legacy',
  exclusionReason:
    'Two phones recorded this at the same time, each in its own way. The other record stands; this one is kept and cannot enter a fit.',
};
const CHRONOGRAPH_SUMMARY: Exclusion = {
  status: 'record_only_legacy',
  exclusionReason:
    'Legacy chronograph summary retained as record-only evidence; it has no locked calibration role or immutable shot linkage.',
};
const STRUCTURED_LABRADAR: Exclusion = {
  status: 'structured_record_only',
  exclusionReason:
    'Structured LabRadar rounds/traces are preserved, but remain record-only until explicitly linked and reviewed in a current calibration workflow.',
};
const FLAT_LABRADAR: Exclusion = {
  status: 'requires_reimport',
  exclusionReason:
    'Legacy LabRadar values do not contain the structured one-Report-row-per-round plus Track trace model. Re-import the original files before any fitting use.',
};

function chronographExclusion({ source, labradarImport }: StoredRecord): Exclusion {
  if (source !== 'labradar') return CHRONOGRAPH_SUMMARY;
  const shots = isRecord(labradarImport) ? listOf(labradarImport.shots) : [];
  const isStructured = shots.length > 0 && shots.every(isStructuredShot);
  return isStructured ? STRUCTURED_LABRADAR : FLAT_LABRADAR;
}

function isStructuredShot(shot: unknown): boolean {
  return isRecord(shot) && typeof shot.shotId === 'string' && Array.isArray(shot.trace);
}
