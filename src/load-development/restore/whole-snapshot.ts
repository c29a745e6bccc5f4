import type { Steps } from '../../shared/in-turns';
import { isSameContent } from '../../shared/same-content';
import { compareText } from '../../shared/text-order';
import { findIn, isReferenceMet } from '../kinds/find-records';
import { COLLECTIONS, kindOf } from '../kinds/kinds';
import { profiles } from '../kinds/plan-kinds';
import { keyOf, referencesOf } from '../kinds/record-members';
import { bulletName } from '../model/plans/workspace';
import type { Collection, LoadDevelopmentSnapshot, RecordIn } from '../model/records/snapshot';
import type { MaterializedCabinet } from './materialize-cabinet';
import { recordsIn } from './record-lists';

/**
 * When somebody last worked in the workspace. A phone may tell of it long after that, and dates the workspace itself anew
 * when it meets the server.
 */
function workedAt({ workspace: { commands } }: MaterializedCabinet): string {
  let latest = '';
  for (const { occurredAt, payload } of commands) {
    if (occurredAt > latest && payload.entityType !== profiles.pulledAs) latest = occurredAt;
  }
  return latest;
}

/**
 * Two phones could open the same rifle and projectile before they met, and a phone holds them only once. The workspace that
 * was worked in last is restored.
 */
export function workspacesToRestore(
  all: readonly MaterializedCabinet[],
  warnings: string[],
): MaterializedCabinet[] {
  const chosen = new Map<string, MaterializedCabinet>();
  const filledFirst = all
    .map((each) => ({ each, isFilled: each.cabinet.plans.size > 0, time: workedAt(each) }))
    .sort((a, b) => Number(b.isFilled) - Number(a.isFilled) || compareText(b.time, a.time));
  for (const { each } of filledFirst) {
    const { profile, plans } = each.cabinet;
    if (!chosen.has(profile.scopeFingerprint)) chosen.set(profile.scopeFingerprint, each);
    else if (plans.size > 0) {
      warnings.push(
        `The server has two workspaces for ${profile.rifle.name} with ${bulletName(profile.projectile)}. The one that was worked in last is here, the other stays on the server.`,
      );
    }
  }
  return all.filter((each) => chosen.get(each.cabinet.profile.scopeFingerprint) === each);
}

/** Each record once. Of a template both workspaces may have a version, as two phones may. */
function uniqueRecords<Name extends Collection>(
  name: Name,
  records: readonly RecordIn<Name>[],
  warnings: string[],
): RecordIn<Name>[] {
  const { versions, label } = kindOf(name);
  const unique = new Map<string, RecordIn<Name>>();
  for (const record of records) {
    const id = keyOf(name, record);
    const known = unique.get(id);
    if (!known) unique.set(id, record);
    else if (versions && 'join' in versions.meeting) unique.set(id, versions.meeting.join(record, known));
    else if (!isSameContent(record, known)) {
      warnings.push(`${label} ${id} is in two workspaces of the server, and the second one stays there.`);
    }
  }
  return [...unique.values()];
}

/** Leaves out what belongs to something that isn't there: it could neither be stored nor shown. */
function* withoutStrays(all: LoadDevelopmentSnapshot, warnings: string[]): Steps<LoadDevelopmentSnapshot> {
  let snapshot = all;
  for (const name of COLLECTIONS) {
    const { fits, label } = kindOf(name);
    const references = referencesOf(name).filter(({ askedBy }) => askedBy !== 'archive');
    const find = findIn(snapshot);
    const isAtHome = (record: RecordIn<Collection>) => {
      try {
        return (
          references.every((reference) => isReferenceMet(record, reference, find)) &&
          (!fits || fits(record as never, find))
        );
      } catch {
        return false;
      }
    };
    const kept: RecordIn<Collection>[] = [];
    for (const record of all[name]) {
      if (isAtHome(record)) kept.push(record);
      yield;
    }
    const strays = all[name].length - kept.length;
    if (strays === 0) continue;
    warnings.push(`Left on the server, because what they belong to is missing there: ${label} × ${strays}.`);
    snapshot = { ...snapshot, [name]: kept };
  }
  return snapshot;
}

/**
 * The records of the workspaces, in which everything refers to what is there too. Templates belong to the owner, whichever
 * workspace tells of them.
 */
export function* wholeSnapshot(
  restored: readonly MaterializedCabinet[],
  all: readonly MaterializedCabinet[],
  warnings: string[],
): Steps<LoadDevelopmentSnapshot> {
  const listOf = (name: Collection) => {
    if (name === 'profiles') return restored.map(({ cabinet }) => cabinet.profile);
    const from = kindOf(name).isShared ? all : restored;
    return uniqueRecords(
      name,
      from.flatMap(({ cabinet }) => [...recordsIn(cabinet, name).values()]),
      warnings,
    );
  };
  const lists = Object.fromEntries(COLLECTIONS.map((name) => [name, listOf(name)]));
  return yield* withoutStrays(lists as unknown as LoadDevelopmentSnapshot, warnings);
}
