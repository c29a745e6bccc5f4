/*
 * Turns snapshots into lines of text that a test can compare. A set of entry names grows with each
 * snapshot seen and later shows which names a snapshot lacks; this notices lost entries, but not
 * changed contents. Contents are compared by a second path, which pairs the records of two
 * snapshots by key and then goes through their members. A third function builds a snapshot out of
 * a command history, so that it can go through the same checks.
 */
import type { SyncCommand } from '../../commands/envelope';
import { PROJECTION } from '../../commands/projections';
import { COLLECTIONS, kindOf } from '../../kinds/kinds';
import { portableRecordJson } from '../../kinds/portable-content';
import { keyOf } from '../../kinds/record-members';
import { MATERIALIZED_NOTES } from '../../model/evidence/hydration';
import type { Collection, LoadDevelopmentSnapshot, RecordIn } from '../../model/records/snapshot';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import { EMPTY_LOAD_DEVELOPMENT_SNAPSHOT } from '../../store/tables/snapshots';

/** What is only ever added, by names of its own: records, and what was observed or imported inside them. */
function entriesOf(records: LoadDevelopmentSnapshot): string[] {
  const { runs, developmentBatches, evidenceProjections } = records;
  // Shots with the materialized notes are left out, so a snapshot that lacks them isn't reported
  // as having lost anything.
  const observed = runs.flatMap(({ results }) =>
    results.flatMap(({ shots, captures, functionObservations }) => [
      ...shots.filter(({ notes }) => notes !== MATERIALIZED_NOTES).map(({ id }) => `shot ${id}`),
      ...captures.map(({ id }) => `capture ${id}`),
      ...functionObservations.map(({ id }) => `function check ${id}`),
    ]),
  );
  // The word in front keeps equal ids of different kinds apart: `shot 1` and `capture 1` are two
  // entries.
  return [
    ...COLLECTIONS.flatMap((name) =>
      records[name].map((record) => `${kindOf(name).label} ${keyOf(name, record)}`),
    ),
    ...observed,
    ...developmentBatches.flatMap(({ confirmations }) => confirmations.map(({ id }) => `confirmation ${id}`)),
    ...evidenceProjections.flatMap(({ events }) => events.map(({ id }) => `imported observation ${id}`)),
  ];
}

/** The records that the server's history holds, in all their versions. */
export function toldIn(history: readonly SyncCommand[]): LoadDevelopmentSnapshot {
  // Only the outer object is copied here. `add` therefore puts a new array in place instead of
  // pushing, or the shared empty snapshot would fill up.
  const records = { ...EMPTY_LOAD_DEVELOPMENT_SNAPSHOT } as Record<Collection, unknown[]>;
  const add = (name: Collection, record: unknown) => {
    records[name] = [...records[name], record];
  };
  for (const { type, payload } of history) {
    const { entityType, snapshot, recipe } = payload as Record<string, { recordSnapshot?: unknown }>;
    if (type === 'accept_load_from_decision') add('acceptedLoads', recipe!.recordSnapshot);
    if (type !== PROJECTION) continue;
    // Several collections may be pulled under one entity type; then `isPulled` decides by the
    // content, and the first match wins.
    const name = COLLECTIONS.find((kind) => {
      const { pulledAs, isPulled } = kindOf(kind);
      return pulledAs === (entityType as unknown) && (!isPulled || isPulled(snapshot!));
    });
    // A second version of a record is added beside the first, not in its place. An entity type
    // that no collection claims makes this throw.
    add(name!, snapshot);
  }
  return records as unknown as LoadDevelopmentSnapshot;
}

/** Remembers what was entered anywhere, and tells what of it is missing in the end. */
export function createExpectations() {
  let entries = new Set<string>();
  const see = (records: LoadDevelopmentSnapshot) => {
    for (const entry of entriesOf(records)) entries.add(entry);
  };
  return {
    see,
    /** What was only where it was lost can't be expected any more. */
    startAgainFrom(all: readonly LoadDevelopmentSnapshot[]): void {
      // The set is emptied first, so a name stays expected only if one of the given snapshots
      // still holds it.
      entries = new Set();
      all.forEach(see);
    },
    missingFrom(records: LoadDevelopmentSnapshot): string[] {
      const found = new Set(entriesOf(records));
      return [...entries].filter((entry) => !found.has(entry)).map((entry) => `${entry} has vanished`);
    },
  };
}

/** What each phone has in its own way, such as when a plan was saved last or where a photo lies, is no difference. */
function comparable<Name extends Collection>(name: Name, record: RecordIn<Name>): object {
  // Where the owner chooses between versions, only what `said` gives is compared; other kinds go
  // through their portable JSON, parsed again so that members can be looked up by name.
  const { versions } = kindOf(name);
  return versions && 'ownerChooses' in versions.meeting
    ? versions.meeting.ownerChooses.said(record)
    : JSON.parse(portableRecordJson(name, record));
}

/** Where two phones' records differ, in a line for each. */
export function differencesOf(here: LoadDevelopmentSnapshot, there: LoadDevelopmentSnapshot): string[] {
  return COLLECTIONS.flatMap((name) => differencesIn(name, here[name], there[name]));
}

function differencesIn<Name extends Collection>(
  name: Name,
  here: readonly RecordIn<Name>[],
  there: readonly RecordIn<Name>[],
): string[] {
  // Each match is taken out of the map, so what remains at the end is known to the other phone
  // only.
  const others = new Map(there.map((record) => [keyOf(name, record), record]));
  const { label } = kindOf(name);
  const faults = here.flatMap((record) => {
    const id = keyOf(name, record);
    const other = others.get(id);
    others.delete(id);
    if (!other) return [`${label} ${id} is on one phone only`];
    const [ours, theirs] = [comparable(name, record), comparable(name, other)];
    // Members of both sides are joined, so one that only the other phone has is compared too.
    const members = Object.keys({ ...ours, ...theirs }).filter(
      (member) => textOf(ours, member) !== textOf(theirs, member),
    );
    const shown = members.map((member) => `${member}: ${textOf(ours, member)} | ${textOf(theirs, member)}`);
    return members.length > 0 ? [`${label} ${id} differs: ${shown.join('; ').slice(0, LONGEST_TOLD)}`] : [];
  });
  return [...faults, ...[...others.keys()].map((id) => `${label} ${id} is on the other phone only`)];
}

const LONGEST_TOLD = 2000;

/**
 * Values are compared as text, so nested objects count by content. A missing member reads as null
 * and equals one that is null.
 */
const textOf = (record: object, member: string): string =>
  canonicalDevelopmentJson((record as Record<string, unknown>)[member] ?? null);
