import { withReplacedMarks } from '../../document/join/lineage';
import type { LocalData } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';
import { EVER, enteredAt } from '../../records/shot-time';
import { preferStored } from '../../shared/prefer-stored';
import { recordFingerprint } from '../../shared/record-integrity';
import { isRecord, type Stored } from '../../shared/stored-values';
import { isDay, localDateOnly } from '../../shared/times';

const MINUTE_MS = 60_000;
const TIMES = /\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z/g;

/** How far the phone's time was ahead of what the server says it is, as far as the phone has seen it put right. */
export interface PutRight {
  nowMs: number;
  aheadMs: number;
}

/** Whether the phone's last change is of a time that has yet to come. */
export const isWrittenAhead = ({ pendingSync, updatedAt }: LocalData, nowMs: number): boolean =>
  pendingSync && Date.parse(updatedAt) > nowMs + MINUTE_MS;

/**
 * The document with the true times of what was entered while the phone's clock was ahead. Only what the server hasn't got can still be
 * put right: other phones hold the rest as it is, and a ledger's entries never change.
 */
export function withTimesPutRight(
  document: LocalData,
  server: LocalData,
  { nowMs, aheadMs }: PutRight,
  accountId: string,
): LocalData {
  const known = timesIn(server);
  const unsent = [...timesIn(document)].filter((time) => !known.has(time)).sort();
  const last = unsent.at(-1) ?? '';
  const leastMs = Date.parse(last) - nowMs;
  if (!(leastMs > 0)) return document;
  const { lastSyncAt } = document.settings;
  const wrongBy = (ms: number) => {
    const first = firstAhead(unsent, nowMs, ms);
    return { ms, first, fits: !lastSyncAt || Date.parse(first) - ms > Date.parse(lastSyncAt) - MINUTE_MS };
  };
  // Where the clock was put right while the app was closed, nobody knows by how much: then the last change is of now.
  const seen = wrongBy(Math.max(aheadMs, leastMs));
  const { ms, first } = seen.fits ? seen : wrongBy(leastMs);
  const putRight = (time: string) =>
    time >= first && !known.has(time) ? new Date(Date.parse(time) - ms).toISOString() : time;
  const moved = withTexts(document, (text) => text.replace(TIMES, putRight)) as LocalData;
  const { calibration } = moved;
  const shotEvents = calibration.shotEvents.map((shot, i) => {
    if (shot === document.calibration.shotEvents[i]) return shot;
    const entered = enteredAt(shot);
    return entered === EVER ? shot : { ...shot, enteredAt: putRight(entered) };
  });
  const next = { ...moved, calibration: { ...calibration, shotEvents } };
  return withReplacedMarks(normalizePersonalItemData(next, { accountId }), document);
}

/** A clock that is set ahead leaves a gap of that size behind the last entry with a right time. */
function firstAhead(times: readonly string[], nowMs: number, aheadMs: number): string {
  let i = times.findIndex((time) => Date.parse(time) > nowMs);
  while (i > 0 && Date.parse(times[i]!) - Date.parse(times[i - 1]!) < aheadMs) i -= 1;
  return times[i] ?? '';
}

function timesIn(value: unknown, found = new Set<string>()): ReadonlySet<string> {
  if (typeof value === 'string') for (const time of value.match(TIMES) ?? []) found.add(time);
  if (isWalked(value)) for (const member of Object.values(value)) timesIn(member, found);
  return found;
}

/** What is written as a mention of another record follows that by itself. */
const isWalked = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && !('toJSON' in value);

type ChangeText = (text: string) => string;

/** The value with its texts changed, and with the seals that its records have then, wherever these are named. */
function withTexts(value: unknown, change: ChangeText): unknown {
  const seals = new Map<string, string>();
  const changed = changedTexts(value, change, seals);
  return seals.size > 0 ? withTexts(changed, (text) => seals.get(text) ?? text) : changed;
}

function changedTexts(value: unknown, change: ChangeText, seals: Map<string, string>): unknown {
  if (typeof value === 'string') return change(value);
  if (!isWalked(value)) return value;
  if (!isRecord(value)) {
    return preferStored(
      value,
      (value as unknown[]).map((entry) => changedTexts(entry, change, seals)),
    );
  }
  const members = Object.entries(value).map(([name, member]) => [name, changedTexts(member, change, seals)]);
  const changed = preferStored(value, Object.fromEntries(members) as Stored);
  return changed === value ? value : sealedAnew(value, withItsDays(value, changed), seals);
}

/** A day that stands beside a time of that day goes along with it. */
function withItsDays(before: Stored, after: Stored): Stored {
  const days = new Map(
    Object.entries(before).flatMap(([name, time]) => {
      const isMoved = typeof time === 'string' && time !== after[name] && time.replace(TIMES, '') === '';
      return isMoved ? [[dayOf(time), dayOf(after[name])] as const] : [];
    }),
  );
  if (days.size === 0) return after;
  const members = Object.entries(after).map(([name, day]) => [
    name,
    typeof day === 'string' && isDay(day) ? (days.get(day) ?? day) : day,
  ]);
  return Object.fromEntries(members);
}

const dayOf = (time: unknown): string => localDateOnly(new Date(String(time)));

const allBut =
  (...names: readonly string[]) =>
  (record: Stored): unknown =>
    Object.fromEntries(Object.entries(record).filter(([name]) => !names.includes(name)));

/** What each kind of seal is the fingerprint of. */
const SEALED: Readonly<Record<string, (record: Stored) => unknown>> = {
  fingerprint: allBut('fingerprint'),
  recordFingerprint: allBut('recordFingerprint'),
  reviewFingerprint: allBut('reviewFingerprint'),
  planFingerprint: allBut('planFingerprint', 'schemaVersion', 'events'),
  snapshotFingerprint: ({ snapshot }) => snapshot,
  sourceFingerprint: ({ snapshot }) => snapshot,
};

function sealedAnew(before: Stored, after: Stored, seals: Map<string, string>): Stored {
  for (const [name, contentOf] of Object.entries(SEALED)) {
    const seal = before[name];
    // Elsewhere the same member only names another record's.
    if (typeof seal !== 'string' || recordFingerprint(contentOf(before)) !== seal) continue;
    const sealed = recordFingerprint(contentOf(after));
    if (sealed === seal) continue;
    seals.set(seal, sealed);
    return { ...after, [name]: sealed };
  }
  return after;
}
