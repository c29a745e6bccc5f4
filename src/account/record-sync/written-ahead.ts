import { findShot } from '../../calibration/ledger/ledger-lookup';
import { entriesIn, timeOfNextEntry, withEntered } from '../../calibration/ledger/ledger-time';
import type { CalibrationLedger } from '../../calibration/ledger/ledger-types';
import { shotOfRecord } from '../../calibration/shots/entry/save-result';
import { withReplacedMarks } from '../../document/join/lineage';
import type { LocalData, StoredRecord } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';
import { PART_NAMES, type PartName, partOf } from '../../document/parts';
import { isAsSaved } from '../../records/join/settle-result';
import { firedOn } from '../../records/shot-time';
import { madeAt } from '../../shared/ids';
import { preferStored } from '../../shared/prefer-stored';
import { type Stored, textOf } from '../../shared/stored-values';

const MINUTE_MS = 60_000;
const TIME = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/;

/** How far the phone's time was ahead of what the server says it is, as far as the phone has seen it put right. */
export interface PutRight {
  nowMs: number;
  aheadMs: number;
}

/** Whether the phone's last change is of a time that has yet to come. */
export const isWrittenAhead = ({ pendingSync, updatedAt }: LocalData, nowMs: number): boolean =>
  pendingSync && Date.parse(updatedAt) > nowMs + MINUTE_MS;

/**
 * The document as other phones get it once a clock that was ahead is put right: what was edited by it beats nothing that was written
 * later, and its shots tell their true day. What is sealed never changes. Whoever shot or measured by that clock keeps the times of all
 * edits as well, because the app goes by which of them came first.
 */
export function withTimesPutRight(
  document: LocalData,
  server: LocalData,
  { nowMs, aheadMs }: PutRight,
  accountId: string,
): LocalData {
  const { updatedAt: last, settings, calibration, chronographSessions, proposals } = document;
  const leastMs = Date.parse(last) - nowMs;
  // What the server has says how far another phone's clock was ahead.
  if (!(leastMs > 0) || server.updatedAt === last) return document;

  const since = settings.lastSyncAt ?? '';
  const known = timesIn([editedParts(server), server.dopeRecords], since);
  const isUnsent = (time: string) => time <= last && !known.has(time);
  const sent = new Set(entriesIn(server.calibration).map(({ id }) => id));
  const sealed = entriesIn(calibration).filter(({ id }) => !sent.has(id));
  const spoken = document.dopeRecords.filter(({ id }) => shotOfRecord(document, id) === undefined);
  const unsent = [last, ...timesIn([editedParts(document), spoken], since), ...sealed.map(madeAt)]
    .filter(isUnsent)
    .sort();
  // Where the clock was put right while the app was closed, nobody knows by how much: then the last change is of now.
  const wrong = [Math.max(aheadMs, leastMs), leastMs]
    .map((ms) => ({ ms, first: firstAhead(unsent, nowMs, ms) }))
    .find(({ ms, first }) => !since || Date.parse(first) - ms > Date.parse(since) - MINUTE_MS);
  const changed = { ...document, updatedAt: new Date(nowMs).toISOString() };
  if (!wrong) return changed;

  const { ms, first } = wrong;
  const putRight = (time: string) =>
    time >= first && isUnsent(time) ? new Date(Date.parse(time) - ms).toISOString() : time;
  const isShotSince =
    timeOfNextEntry(document, first) !== first ||
    [...timesIn([chronographSessions, proposals], since)].some((time) => time >= first);
  const withTimesOf = isShotSince ? withEditTimes : withTimes<Partial<LocalData>>;
  const edited = withTimesOf(editedParts(document), since, putRight);
  const entered = sealed.flatMap((entry): [string, string][] => {
    const at = madeAt(entry);
    return putRight(at) === at ? [] : [[entry.id, putRight(at)]];
  });
  const ledger = withEntered(calibration, new Map(entered));
  const { dopeRecords = [] } = withTimesOf({ dopeRecords: document.dopeRecords }, since, putRight);
  const next = {
    ...changed,
    ...edited,
    calibration: ledger,
    dopeRecords: dopeRecords.map((record, i) => {
      const before = document.dopeRecords[i]!;
      const observedAt = dayOfResult(before, ledger, putRight);
      // Both times are one until somebody edits it.
      const updatedAt = isAsSaved(before) ? record.createdAt : record.updatedAt;
      return preferStored(before, { ...record, observedAt, updatedAt });
    }),
  };
  return withReplacedMarks(normalizePersonalItemData(next, { accountId }), document);
}

/** The day of a DOPE record: that of its shot, or the one on which somebody had it written down. */
function dayOfResult(
  { id, observedAt, createdAt }: StoredRecord,
  calibration: CalibrationLedger,
  putRight: (time: string) => string,
): unknown {
  const shotId = shotOfRecord({ calibration }, id);
  const shot = shotId === undefined ? undefined : findShot(calibration, shotId);
  if (shot) return shot.enteredAt ? firedOn(shot) : observedAt;
  const isOfThatDay = observedAt === textOf(createdAt).slice(0, 10);
  return isOfThatDay ? putRight(textOf(createdAt)).slice(0, 10) : observedAt;
}

/** What others have sealed, or nobody edits. DOPE records have the times of sealed results, which may only tell the order. */
const LEFT_AS_IT_IS: readonly PartName[] = [
  'calibration',
  'chatMessages',
  'chronographSessions',
  'deviceCaptures',
  'dopeRecords',
  'lastSolution',
  'proposals',
  'targetPhotoWorkspace',
  'unreadable',
];
const EDITED = PART_NAMES.filter((name) => !LEFT_AS_IT_IS.includes(name));

const editedParts = (document: LocalData): Partial<LocalData> =>
  Object.fromEntries(EDITED.map((name) => [name, document[name]]));

/** What tells whose change of a record was the later one, or on which day, and nothing of what came before what. */
const OF_EDITS: ReadonlySet<string> = new Set([
  'updatedAt',
  'changedAt',
  'fieldTimes',
  'lifecycle',
  'logged',
  'archivedAt',
  'trashedAt',
  'saidAt',
]);

/** Other times only where these stand, and in what other phones get. */
const withEditTimes = (
  parts: Partial<LocalData>,
  since: string,
  change: (time: string) => string,
): Partial<LocalData> =>
  Object.fromEntries(
    Object.entries(parts).map(([name, part]) => [
      name,
      partOf(name as PartName).belongsTo === 'account' ? withTimes(part, since, change, OF_EDITS) : part,
    ]),
  );

/** A clock that is set ahead leaves a gap of that size behind the last entry with a right time. */
function firstAhead(times: readonly string[], nowMs: number, aheadMs: number): string {
  let i = times.findIndex((time) => Date.parse(time) > nowMs);
  while (i > 0 && Date.parse(times[i]!) - Date.parse(times[i - 1]!) < aheadMs) i -= 1;
  return times[i] ?? '';
}

function timesIn(value: unknown, since: string): ReadonlySet<string> {
  const found = new Set<string>();
  withTimes(value, since, (time) => {
    found.add(time);
    return time;
  });
  return found;
}

/**
 * The value with other times in it, or only in its members of these names. Records that weren't edited since then hold no later ones: years
 * of them are passed over.
 */
function withTimes<Value>(
  value: Value,
  since: string,
  change: (time: string) => string,
  only?: ReadonlySet<string>,
): Value;
function withTimes(
  value: unknown,
  since: string,
  change: (time: string) => string,
  only?: ReadonlySet<string>,
): unknown {
  if (typeof value === 'string') return !only && TIME.test(value) ? change(value) : value;
  if (typeof value !== 'object' || value === null) return value;
  const next = (member: unknown, name = '') =>
    withTimes(member, since, change, only?.has(name) ? undefined : only);
  if (Array.isArray(value))
    return preferStored(
      value,
      value.map((item) => next(item)),
    );
  const { updatedAt } = value as Stored;
  if (typeof updatedAt === 'string' && updatedAt <= since) return value;
  return preferStored(
    value,
    Object.fromEntries(Object.entries(value).map(([name, member]) => [name, next(member, name)])),
  );
}
