import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import type { ConflictingVersions } from '../../store/sync/conflict-error';
import { createReader } from './reader';

const LONGEST_TOLD = 600;

const NOTES = /^(.* notes: \[")(.+)("\])$/;

/** Notes that two phones have written stand beneath each other: each line as if it stood alone. */
function linesOf(words: string): string[] {
  const [, before = '', lines = '', after = ''] = NOTES.exec(words) ?? [];
  return lines.includes('\\n') ? lines.split('\\n').map((line) => before + line + after) : [];
}

/** Knows who wrote what into a field with what else before their eyes. */
export function createVersions() {
  const { saidIn, differencesIn } = createReader();
  /** By what was written, what its author knew. */
  const origins = new Map<string, Set<string>>();
  /** By a phone and a field, what the phone has held. */
  const known = new Map<string, Set<string>>();
  /** What gave way when the owner chose, or went back to something earlier. */
  const settled = new Set<string>();
  /** Said again after something else: nothing follows from who knew them. */
  const repeated = new Set<string>();
  /** What somebody knew who said the same as somebody else: nobody can tell which of them. */
  const blurred = new Set<string>();
  let edits = new Map<string, string>();
  const authors = new Map<string, string>();
  /** By a field, the phones that it was ever changed on. */
  const writers = new Map<string, Set<string>>();

  /** What somebody has read who has read these. */
  const heldIn = (words: string): string[] =>
    [words, ...linesOf(words)].flatMap((each) => [each, ...(origins.get(each) ?? [])]);

  const knownAt = (phone: string, id: string) => {
    const key = `${phone} ${id}`;
    const versions = known.get(key) ?? new Set();
    known.set(key, versions);
    return versions;
  };
  const learn = (phone: string, id: string, words: string) => {
    const versions = knownAt(phone, id);
    if (!versions.has(words)) for (const each of heldIn(words)) versions.add(each);
  };

  function saw(phone: string, records: LoadDevelopmentSnapshot): void {
    for (const { id, words } of saidIn(records)) learn(phone, id, words);
  }

  /** The other phone has all that waits on this one. */
  function copied(phone: string, twin: string): void {
    for (const phones of writers.values()) if (phones.has(phone)) phones.add(twin);
  }

  return {
    saw,
    copied,

    /** The phone holds older data now: what it said since is as another one's. */
    forget(phone: string): void {
      copied(phone, `${phone} before`);
      for (const key of known.keys()) if (key.startsWith(`${phone} `)) known.delete(key);
    },

    edited(phone: string, before: LoadDevelopmentSnapshot, after: LoadDevelopmentSnapshot): void {
      saw(phone, before);
      const earlier = new Map(saidIn(before).map(({ id, words }) => [id, words]));
      for (const { id, words } of saidIn(after)) {
        if (earlier.get(id) === words) continue;
        writers.set(id, new Set(writers.get(id)).add(phone));
        const versions = knownAt(phone, id);
        if (versions.has(words) || origins.has(words)) {
          repeated.add(words);
          for (const undone of versions) settled.add(undone);
          for (const known of origins.get(words) ?? []) blurred.add(known);
        } else {
          edits.set(words, id);
          authors.set(words, phone);
        }
        origins.set(words, new Set([...(origins.get(words) ?? []), ...versions]));
        learn(phone, id, words);
      }
    },

    /**
     * Why nobody should have been asked to choose between these versions; null when two people wrote into one field. A server
     * that has lost something can't tell any more who knew what. Nor can one that was never told of a version: a phone that was
     * set up with another's data has it, too, and doesn't hear that the other one went on from there.
     */
    faultOf(
      phone: string,
      conflict: ConflictingVersions,
      { isOrderLost, told }: { isOrderLost: boolean; told: LoadDevelopmentSnapshot },
    ): string | null {
      const { entityType, entityId } = conflict;
      const wasTold = (words: string) => saidIn(told).some((said) => said.words === words);
      const differences = differencesIn(conflict);
      const reasons = differences.map(({ id, local, remote }) => {
        if ([local, remote].some((words) => repeated.has(words) || blurred.has(words))) return null;
        if (knownAt(phone, id).has(remote)) return 'this phone had the server’s words before';
        if (origins.get(remote)?.has(local) && wasTold(local))
          return 'the server’s words followed this phone’s';
        return origins.has(remote) && origins.has(local) ? null : 'nobody wrote what one of them says';
      });
      const areBothWriters = differences.some(({ id }) => (writers.get(id)?.size ?? 0) > 1);
      if (differences.length > 0 && (isOrderLost || (areBothWriters && reasons.includes(null)))) return null;
      const shown = conflict.differences.map((each) => `${each.path}: ${each.local} | ${each.remote}`);
      const reason = areBothWriters ? reasons[0] : 'no two phones have changed the same';
      return `${phone} was asked about ${entityType} ${entityId}, though ${reason}: ${shown.join(', ')}`;
    },

    chosen(phone: string, conflict: ConflictingVersions, isOwnKept: boolean): void {
      for (const { id, local, remote } of differencesIn(conflict)) {
        const [kept, other] = isOwnKept ? [local, remote] : [remote, local];
        for (const words of [local, remote]) learn(phone, id, words);
        for (const words of [other, ...(origins.get(other) ?? [])]) settled.add(words);
        repeated.add(kept);
      }
    },

    /** What was only where it was lost can't be expected any more. */
    startAgainFrom(all: readonly LoadDevelopmentSnapshot[]): void {
      const left = new Set(all.flatMap(saidIn).map(({ words }) => words));
      edits = new Map([...edits].filter(([words]) => left.has(words)));
    },

    /** The edits that gave way to others without a question, but for those that nobody can stand up for any more. */
    undoneIn(records: LoadDevelopmentSnapshot, silenced: ReadonlySet<string>): string[] {
      const standing = new Map(saidIn(records).map(({ id, words }) => [id, words]));
      const isUndone = ([words, id]: [string, string]) => {
        const last = standing.get(id);
        const held = heldIn(last ?? '');
        const lines = linesOf(words);
        const isFollowed = (lines.length > 0 ? lines : [words]).every((each) => held.includes(each));
        const isSettled = settled.has(words) || silenced.has(authors.get(words)!);
        return !(isFollowed || isSettled || repeated.has(words) || repeated.has(last ?? ''));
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
