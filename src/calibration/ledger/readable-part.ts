import { idIn, type UnreadableRecord, unreadableRecord } from '../../document/join/unreadable';
import type { Steps } from '../../shared/in-turns';
import { immutableSnapshot, isSealed } from '../../shared/record-integrity';
import { remembered } from '../../shared/remembered';
import { isRecord, listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import { testLedger } from './ledger-rules';
import type { CalibrationLedger } from './ledger-types';
import { isMention } from './legacy-evidence';

type Lists = Record<keyof Omit<CalibrationLedger, 'schemaVersion'>, readonly Stored[]>;

const LIST_NAMES: readonly (keyof Lists)[] = [
  'profileVersions',
  'rangeDays',
  'shotEvents',
  'dopeObservations',
  'calibrationProposals',
  'calibrationWorkflowEvents',
  'legacyEvidence',
];

const DAY_STEPS = 'rangeDays.events';

/** Records lean on others in a few steps. Who has made up a longer chain loses the whole lists. */
const MOST_PASSES = 20;

/**
 * What of a damaged ledger keeps every rule, and the records that don't: those that were changed, and those that can't
 * stand without them.
 */
export function* readablePart(stored: unknown): Steps<{ value: Stored; unreadable: UnreadableRecord[] }> {
  const unreadable: UnreadableRecord[] = [];
  let lists = withProfilesFromCopies(identified(membersOf(stored), unreadable));
  for (let pass = 1; ; pass += 1) {
    const broken = new Set<object>();
    const blame = (records: readonly object[]) => records.forEach((record) => void broken.add(record));
    const ledger = immutableSnapshot({ schemaVersion: 1, ...lists }) as unknown as CalibrationLedger;
    yield* testLedger(ledger, { blame });
    if (broken.size === 0) {
      const whole = new Set(lists.legacyEvidence);
      const legacyEvidence = listOf(membersOf(stored).legacyEvidence)
        .filter(isRecord)
        .filter((entry) => isMention(entry) || whole.has(entry));
      return { value: { ...membersOf(stored), ...lists, legacyEvidence }, unreadable };
    }
    lists = eachList((name) => {
      const isLost = pass > MOST_PASSES && lists[name].some((record) => broken.has(record));
      return lists[name].flatMap((record) =>
        isLost || broken.has(record) ? whatStandsOf(name, record, unreadable) : [record],
      );
    });
  }
}

const eachList = (listOfName: (name: keyof Lists) => readonly Stored[]): Lists =>
  Object.fromEntries(LIST_NAMES.map((name) => [name, listOfName(name)])) as Lists;

/** Without what could never be named: entries that are no records, have no id or one that is taken. */
function identified(stored: Stored, unreadable: UnreadableRecord[]): Lists {
  return eachList((name) => {
    const ids = new Set<unknown>();
    const list = stored[name] ?? [];
    return [list].flat().filter((entry): entry is Stored => {
      if (name === 'legacyEvidence' && isRecord(entry) && isMention(entry)) return false;
      const id = isRecord(entry) && typeof entry.id === 'string' && entry.id.trim() ? entry.id : null;
      const isFirst = id !== null && !ids.has(id);
      if (isFirst) ids.add(id);
      else unreadable.push(unreadableRecord(name, entry));
      return isFirst;
    });
  });
}

/** Proposals and the steps that put a profile in force hold copies of it: a sound one takes a damaged one's place. */
function withProfilesFromCopies(lists: Lists): Lists {
  const copies = [
    ...lists.calibrationProposals.map(({ baseProfile }) => baseProfile),
    ...lists.calibrationWorkflowEvents.map(({ profileVersion }) => profileVersion),
  ].filter((copy) => isRecord(copy) && isSealed(copy, 'fingerprint'));
  const copyById = new Map((copies as Stored[]).map((copy) => [copy.id, copy]));
  const profileVersions = lists.profileVersions.map((profile) =>
    isSealed(profile, 'fingerprint') ? profile : (copyById.get(profile.id) ?? profile),
  );
  return { ...lists, profileVersions };
}

/** A range day outlives its damaged steps: what was shot on it needs no more than its plan and its start. */
function whatStandsOf(name: keyof Lists, record: Stored, unreadable: UnreadableRecord[]): Stored[] {
  const events = name === 'rangeDays' ? [record.events ?? []].flat() : [];
  const start = events.find((event) => isRecord(event) && event.type === 'started');
  const later = events.filter((event) => event !== start);
  if (later.length === 0) {
    unreadable.push(unreadableRecord(name, record));
    return [];
  }
  for (const event of later) {
    unreadable.push(unreadableRecord(DAY_STEPS, { ...membersOf(event), rangeDayId: textOf(record.id) }));
  }
  return [{ ...record, events: start ? [start] : [] }];
}

export const ledgerRecordIds = remembered(
  (ledger: CalibrationLedger): ReadonlySet<string> =>
    new Set([
      ...LIST_NAMES.flatMap((name) => ledger[name].map(({ id }) => idIn(name, id))),
      ...ledger.rangeDays.flatMap(({ events }) => events.map(({ id }) => idIn(DAY_STEPS, id))),
    ]),
);
