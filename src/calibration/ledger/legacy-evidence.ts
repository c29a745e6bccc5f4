import { preferStored } from '../../shared/prefer-stored';
import { isReadLater } from '../../shared/read-later';
import {
  immutableRecord,
  immutableSnapshot,
  isoTimeOrNull,
  recordFingerprint,
} from '../../shared/record-integrity';
import { isRecord, listOf, type Stored, textOf } from '../../shared/stored-values';
import type { LegacyEvidenceRecord } from './ledger-types';

/** The document's older evidence, of which the register keeps a copy. */
export interface LegacySources {
  dopeRecords?: readonly unknown[];
  chronographSessions?: readonly unknown[];
  /** Sessions that can't stay in the document: what they say lasts in the register alone. */
  droppedSessions?: readonly unknown[];
  /** Stands in for a record without any time of its own. */
  fallbackCapturedAt?: string;
}

type SourceKind = LegacyEvidenceRecord['sourceKind'];

interface Source {
  kind: SourceKind;
  recordId: string;
  record: Stored;
  isInDocument?: boolean;
}

/** What is written of an entry whose source is written beside it: the rest is made out of that again. */
type Mention = Pick<LegacyEvidenceRecord, 'id' | 'sourceKind' | 'sourceRecordId' | 'capturedAt'>;
type Entry = LegacyEvidenceRecord | Mention;

const EMPTY_RECORD: Stored = immutableSnapshot({});
const UNKNOWN_TIME = '1970-01-01T00:00:00.000Z';

/** The lists that a finished register was made from: the same ones again change nothing. */
const listsOfRegister = new WeakMap<object, [dopeRecords: unknown, chronographSessions: unknown]>();
/** The entry last made from a source record. */
const entryOfRecord = new WeakMap<Stored, LegacyEvidenceRecord>();

/**
 * Brings the stored register up to date with the document's sources; an entry whose source is gone stays as it is.
 * Without sources, the register is still on its way to a document.
 */
export function normalizeLegacyEvidenceRecords(
  stored: unknown,
  sources?: LegacySources,
): readonly LegacyEvidenceRecord[] {
  const storedList = listOf(stored) as LegacyEvidenceRecord[];
  const lists = sources && ([sources.dopeRecords, sources.chronographSessions] as const);
  const known = listsOfRegister.get(storedList);
  if (lists && known && lists[0] === known[0] && lists[1] === known[1]) return storedList;

  const entries = new Map<string, Entry>();
  const keyOfId = new Map<string, string>();
  const put = (key: string, entry: Entry) => {
    entries.set(key, entry);
    keyOfId.set(entry.id, key);
  };
  for (const entry of storedList) {
    const key = keyOfStoredEntry(entry);
    if (key) put(key, entry);
  }
  const sourceOfKey = indexSources(sources);
  for (const [key, source] of sourceOfKey) {
    const earlier = entries.get(key);
    if (earlier && earlier === entryOfRecord.get(source.record)) continue;
    const id = entryId(source, (wanted) => (keyOfId.get(wanted) ?? key) === key);
    // The document's own time moves with every change, so an entry keeps the time that it first got.
    const times = [...ownTimes(source.record), earlier?.capturedAt, sources?.fallbackCapturedAt];
    const entry = createEntry(source, id, firstTime(times) ?? UNKNOWN_TIME);
    put(key, entry);
    entryOfRecord.set(source.record, entry);
  }
  for (const [key, entry] of entries) {
    if (sourceOfKey.has(key)) continue;
    if (entry.sourceKind === 'chronograph' && isReadLater(sources?.chronographSessions)) {
      if (isMention(entry)) put(key, entryReadLater(entry, sources!.chronographSessions!));
      continue;
    }
    if (sources && followsSource(entry)) entries.set(key, { ...entry });
    else if (isMention(entry)) entries.delete(key);
  }

  const all = [...entries.values()] as LegacyEvidenceRecord[];
  const register = immutableSnapshot(preferStored(stored, all), 'Legacy evidence register');
  if (lists) listsOfRegister.set(register, [...lists]);
  return register;
}

/** A record that another phone's contradicted, as the register keeps it. */
export function contradictedEvidence(record: object & { id: string }): LegacyEvidenceRecord {
  const recordId = `${record.id}-${recordFingerprint(record).slice(-8)}`;
  const source: Source = { kind: 'dope', recordId, record: record as unknown as Stored };
  const { usedAt, at } = source.record;
  const capturedAt = firstTime([usedAt, at, ...ownTimes(source.record)]) ?? UNKNOWN_TIME;
  return { ...createEntry(source, `legacy-contradicted-${recordId}`, capturedAt), ...CONTRADICTED };
}

/** Whether the entry is a calibration record that another phone's contradicted. */
export const isContradicted = (entry: LegacyEvidenceRecord): boolean =>
  !followsSource(entry) && entry.exclusionReason === CONTRADICTED.exclusionReason;

/** Nothing in the register was shot under a locked plan, so none of it may ever enter a fit. */
export function legacyEvidenceFitEligible(_record: LegacyEvidenceRecord): false {
  return false;
}

/** Whether the entry was made from a record that stands in the document, and so is written as a mention of it. */
export const followsSource = (entry: object): boolean => 'toJSON' in entry;

export const isMention = (entry: object): entry is Mention =>
  !('snapshot' in entry || 'sourceFingerprint' in entry);

function keyOfStoredEntry(entry: unknown): string | null {
  if (!isRecord(entry)) return null;
  if (!(followsSource(entry) || isMention(entry) || entry.sourceFingerprint)) return null;
  const recordId = textOf(entry.sourceRecordId).trim();
  return recordId && sourceKey(entry.sourceKind === 'chronograph' ? 'chronograph' : 'dope', recordId);
}

function sourceKey(kind: SourceKind, recordId: string): string {
  return `${kind} ${recordId}`;
}

/** The sources by key, DOPE records first; of two records with one id, the first counts. */
function indexSources({
  dopeRecords = [],
  chronographSessions = [],
  droppedSessions = [],
}: LegacySources = {}): Map<string, Source> {
  const sources = new Map<string, Source>();
  const add = (kind: SourceKind, element: unknown, isInDocument = true) => {
    const record = isRecord(element) ? element : EMPTY_RECORD;
    const recordId = textOf(record.id).trim() || recordFingerprint(immutableSnapshot(record));
    const key = sourceKey(kind, recordId);
    if (!sources.has(key)) sources.set(key, { kind, recordId, record, isInDocument });
  };
  for (const record of dopeRecords) add('dope', record);
  // What the register says of those that are read later was stored beside them.
  if (!isReadLater(chronographSessions)) {
    for (const session of chronographSessions) add('chronograph', session);
  }
  for (const session of droppedSessions) add('chronograph', session, false);
  return sources;
}

/** The entry of a session that is read once somebody asks what it says. */
function entryReadLater(mention: Mention, sessions: readonly unknown[]): LegacyEvidenceRecord {
  const { id, sourceKind: kind, sourceRecordId: recordId, capturedAt } = mention;
  const isMeant = (session: unknown): session is Stored =>
    isRecord(session) && textOf(session.id).trim() === recordId;
  const source = {
    kind,
    recordId,
    isInDocument: true,
    get record() {
      return sessions.find(isMeant) ?? EMPTY_RECORD;
    },
  };
  return createEntry(source, id, capturedAt);
}

function createEntry(source: Source, id: string, capturedAt: string): LegacyEvidenceRecord {
  const { kind, recordId, isInDocument } = source;
  const exclusion = () => (kind === 'dope' ? BASIC_DOPE : chronographExclusion(source.record));
  const entry: LegacyEvidenceRecord = {
    schemaVersion: 1,
    id,
    sourceKind: kind,
    sourceRecordId: recordId,
    capturedAt,
    get status() {
      return exclusion().status;
    },
    eligibleForCalibrationFit: false,
    get exclusionReason() {
      return exclusion().exclusionReason;
    },
    // To freeze and digest long sessions would hold up every start, and is seldom asked for while they stand.
    get sourceFingerprint() {
      return recordFingerprint(this.snapshot);
    },
    get snapshot() {
      return immutableSnapshot(source.record);
    },
  };
  if (isInDocument) {
    const mention: Mention = { id, sourceKind: kind, sourceRecordId: recordId, capturedAt };
    // Not enumerable, so a copy of the entry is written whole.
    Object.defineProperty(entry, 'toJSON', { value: () => mention });
  }
  return immutableRecord(entry);
}

/** Two source ids can read the same once cleaned; the later one is then told apart by its digest. */
function entryId({ kind, recordId }: Source, isFree: (id: string) => boolean): string {
  const id = `legacy-${kind}-${recordId.replace(/[^A-Za-z0-9_-]/g, '-').slice(0, 80)}`;
  return isFree(id) ? id : `${id}-${recordFingerprint(recordId).slice(-8)}`;
}

function ownTimes({ observedAt, capturedAt, updatedAt, createdAt }: Stored): unknown[] {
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

function chronographExclusion({ source, labradarImport }: Stored): Exclusion {
  if (source !== 'labradar') return CHRONOGRAPH_SUMMARY;
  const shots = isRecord(labradarImport) ? listOf(labradarImport.shots) : [];
  const isStructured = shots.length > 0 && shots.every(isStructuredShot);
  return isStructured ? STRUCTURED_LABRADAR : FLAT_LABRADAR;
}

function isStructuredShot(shot: unknown): boolean {
  return isRecord(shot) && typeof shot.shotId === 'string' && Array.isArray(shot.trace);
}
