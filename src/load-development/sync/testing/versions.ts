import { isSameContent } from '../../../shared/same-content';
import { keyOf } from '../../kinds/record-members';
import { withAllObservations } from '../../model/evidence/run-versions';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import type { ConflictingVersions } from '../../store/sync/conflict-error';
import { type ContestedKind, contestedKind } from '../../store/sync/server-versions';

/** What a version says that only somebody's edit can change: all else is joined, or each phone's own affair. */
function wordsOf(name: ContestedKind, record: object): string {
  const said: Record<string, unknown> = { ...record, createdAt: null, updatedAt: null, canonicalScope: null };
  if (name === 'runs') {
    // What was measured at a point is kept among its captures.
    said.results = (record as DevelopmentRun).results.map(({ id }) => id);
  }
  return canonicalDevelopmentJson(said);
}

/** Whether each phone measured the same test point anew: what only one of them did counts on both. */
const haveBothMeasured = (local: DevelopmentRun, remote: DevelopmentRun): boolean =>
  !isSameContent(withAllObservations(local, remote).results, withAllObservations(remote, local).results);

/** Nobody edits a workspace. */
const EDITED = ['plans', 'runs'] as const;

function versionsIn(records: LoadDevelopmentSnapshot): { id: string; words: string }[] {
  return EDITED.flatMap((name) =>
    (records[name] as readonly never[]).map((record) => ({
      id: keyOf(name, record),
      words: wordsOf(name, record),
    })),
  );
}

const LONGEST_TOLD = 600;

/** Knows who made which version of a record with which others before their eyes. */
export function createVersions() {
  /** By a version, what its author knew. */
  const origins = new Map<string, Set<string>>();
  /** By a phone and a record, the versions that the phone has held. */
  const known = new Map<string, Set<string>>();
  /** What gave way when the owner chose, or went back to something earlier. */
  const settled = new Set<string>();
  /** Said again after something else: nothing follows from who knew them. */
  const repeated = new Set<string>();
  let edits = new Map<string, string>();

  const knownAt = (phone: string, id: string) => {
    const key = `${phone} ${id}`;
    const versions = known.get(key) ?? new Set();
    known.set(key, versions);
    return versions;
  };
  const learn = (phone: string, id: string, words: string) => {
    const versions = knownAt(phone, id);
    if (!versions.has(words)) for (const each of [words, ...(origins.get(words) ?? [])]) versions.add(each);
  };

  function saw(phone: string, records: LoadDevelopmentSnapshot): void {
    for (const { id, words } of versionsIn(records)) learn(phone, id, words);
  }

  return {
    saw,

    /** The phone holds older data now. */
    forget(phone: string): void {
      for (const key of known.keys()) if (key.startsWith(`${phone} `)) known.delete(key);
    },

    edited(phone: string, before: LoadDevelopmentSnapshot, after: LoadDevelopmentSnapshot): void {
      saw(phone, before);
      const earlier = new Map(versionsIn(before).map(({ id, words }) => [id, words]));
      for (const { id, words } of versionsIn(after)) {
        if (earlier.get(id) === words) continue;
        const versions = knownAt(phone, id);
        if (versions.has(words) || origins.has(words)) {
          repeated.add(words);
          for (const undone of versions) settled.add(undone);
        } else {
          edits.set(words, id);
        }
        origins.set(words, new Set([...(origins.get(words) ?? []), ...versions]));
        learn(phone, id, words);
      }
    },

    /**
     * Why nobody should have been asked to choose between these versions; null when two people made them. A server that has
     * lost something can't tell any more which was made of which. Nor can one that was never told of a version: a phone that
     * was set up with another's data has it, too, and doesn't hear that the other one went on from there.
     */
    faultOf(
      phone: string,
      conflict: ConflictingVersions,
      { isOrderLost, told }: { isOrderLost: boolean; told: LoadDevelopmentSnapshot },
    ): string | null {
      const { entityType, entityId, localPayload, remotePayload } = conflict;
      const name = contestedKind(entityType)!;
      if (name === 'runs' && haveBothMeasured(localPayload as never, remotePayload as never)) return null;
      const [local, remote] = [wordsOf(name, localPayload), wordsOf(name, remotePayload)];
      if (repeated.has(local) || repeated.has(remote)) return null;
      if (isOrderLost && local !== remote) return null;
      const reasons: [applies: boolean | undefined, reason: string][] = [
        [local === remote, 'both versions say the same'],
        [knownAt(phone, entityId).has(remote), 'this phone had the server’s version before'],
        [
          origins.get(remote)?.has(local) && versionsIn(told).some(({ words }) => words === local),
          'the server’s version was made of this phone’s',
        ],
        [!origins.has(remote) || !origins.has(local), 'nobody has written one of the versions'],
      ];
      const reason = reasons.find(([applies]) => applies)?.[1];
      if (!reason) return null;
      const shown = conflict.differences.map((each) => `${each.path}: ${each.local} | ${each.remote}`);
      return `${phone} was asked about ${entityType} ${entityId}, though ${reason}: ${shown.join(', ')}`;
    },

    chosen(phone: string, conflict: ConflictingVersions, isOwnKept: boolean): void {
      const { entityType, entityId, localPayload, remotePayload } = conflict;
      const name = contestedKind(entityType)!;
      const [local, remote] = [wordsOf(name, localPayload), wordsOf(name, remotePayload)];
      const [kept, other] = isOwnKept ? [local, remote] : [remote, local];
      for (const words of [local, remote]) learn(phone, entityId, words);
      for (const words of [other, ...(origins.get(other) ?? [])]) settled.add(words);
      repeated.add(kept);
    },

    /** What was only where it was lost can't be expected any more. */
    startAgainFrom(all: readonly LoadDevelopmentSnapshot[]): void {
      const left = new Set(all.flatMap(versionsIn).map(({ words }) => words));
      edits = new Map([...edits].filter(([words]) => left.has(words)));
    },

    /** The edits that gave way to others without a question. */
    undoneIn(records: LoadDevelopmentSnapshot): string[] {
      const standing = new Map(versionsIn(records).map(({ id, words }) => [id, words]));
      const isUndone = ([words, id]: [string, string]) => {
        const last = standing.get(id);
        const isFollowed = last !== undefined && (last === words || origins.get(last)?.has(words));
        return !(isFollowed || settled.has(words) || repeated.has(words) || repeated.has(last ?? ''));
      };
      return [...edits]
        .filter(isUndone)
        .map(
          ([words, id]) =>
            `An edit was undone without a question:\n${words.slice(0, LONGEST_TOLD)}\n${standing.get(id)?.slice(0, LONGEST_TOLD)}`,
        );
    },
  };
}
