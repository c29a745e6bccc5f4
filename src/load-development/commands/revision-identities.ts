import type { DevelopmentPlan, DevelopmentRevision } from '../model/records/plan-types';
import { stableDevelopmentUuid } from '../model/values/ids';

/** The parts of a revision that the server keeps one by one. */
export type RevisionPart = 'workflow-node' | 'definition' | 'factor' | 'point';

/**
 * A revised plan copies the steps of the one before it, ids and all, while the server keeps each revision's parts as
 * records of their own. The first revision that has a part keeps its id; in each later one the part gets another, always
 * the same.
 */
export interface RevisionIdentities {
  resolve(part: RevisionPart, revisionId: string, localId: string): string;
  /** Whether one revision stands before the other: every revision follows the one that it was made of. */
  compareRevisionIds(a: string, b: string): number;
}

export type RevisionHistory = {
  plans: readonly Pick<DevelopmentPlan, 'id' | 'createdAt'>[];
  revisions: readonly DevelopmentRevision[];
};

/** The id that a part gets in a revision that isn't the first to have it. */
export const derivedIdentity = (part: RevisionPart, revisionId: string, localId: string): string =>
  stableDevelopmentUuid(`canonical-revision-entity|${part}|${revisionId}|${localId}`);

/** What is left without the plans that lack a revision, which this phone can't read or hasn't taken over. */
export function withWholePlans({ plans, revisions }: RevisionHistory): RevisionHistory {
  const known = new Set([...plans, ...revisions].map(({ id }) => id));
  const isMissing = (id: string | null) => id !== null && !known.has(id);
  const incomplete = new Set(
    revisions
      .filter(({ planId, parentRevisionId }) => isMissing(planId) || isMissing(parentRevisionId))
      .map(({ planId }) => planId),
  );
  return { plans, revisions: revisions.filter(({ planId }) => !incomplete.has(planId)) };
}

const byText = (a: string, b: string): number => (a < b ? -1 : Number(a > b));

function revisionsByPlan({ plans, revisions }: RevisionHistory): DevelopmentRevision[][] {
  const byPlan = new Map(
    [...plans]
      .sort((a, b) => byText(a.createdAt, b.createdAt) || byText(a.id, b.id))
      .map(({ id }) => [id, [] as DevelopmentRevision[]]),
  );
  const ids = new Set<string>();
  for (const revision of revisions) {
    if (ids.has(revision.id)) throw new Error(`Canonical revision history repeats revision ${revision.id}.`);
    ids.add(revision.id);
    const own = byPlan.get(revision.planId);
    if (!own) throw new Error(`Canonical revision ${revision.id} belongs to a missing plan.`);
    own.push(revision);
  }
  return [...byPlan.values()];
}

/** Each revision behind the one that it was made of, whatever the clocks said. */
function inAncestry(history: RevisionHistory): Set<DevelopmentRevision> {
  const byId = new Map(history.revisions.map((revision) => [revision.id, revision]));
  const ordered = new Set<DevelopmentRevision>();
  const parentOf = ({ id, planId, parentRevisionId }: DevelopmentRevision) => {
    if (!parentRevisionId) return undefined;
    const parent = byId.get(parentRevisionId);
    if (!parent) throw new Error(`Canonical revision ${id} is missing parent ${parentRevisionId}.`);
    if (parent.planId !== planId) throw new Error(`Canonical revision ${id} crosses plan ancestry.`);
    return parent;
  };
  for (const revisions of revisionsByPlan(history)) {
    revisions.sort(
      (a, b) => byText(a.createdAt, b.createdAt) || a.revisionNumber - b.revisionNumber || byText(a.id, b.id),
    );
    for (const revision of revisions) {
      const line = new Set<DevelopmentRevision>();
      for (
        let next: DevelopmentRevision | undefined = revision;
        next && !ordered.has(next);
        next = parentOf(next)
      ) {
        if (line.has(next)) throw new Error(`Canonical revision ancestry contains a cycle at ${next.id}.`);
        line.add(next);
      }
      for (const each of [...line].reverse()) ordered.add(each);
    }
  }
  return ordered;
}

function* partsOf({ steps }: DevelopmentRevision): Generator<[part: RevisionPart, id: string]> {
  for (const { id, testDefinitionVersionId, factorDefinitionId, testPoints } of steps) {
    yield ['workflow-node', id];
    yield ['definition', testDefinitionVersionId];
    yield ['factor', factorDefinitionId];
    for (const point of testPoints) yield ['point', point.id];
  }
}

/** Knows who was first with each part. Another id is only worked out when somebody asks for it: that takes a phone long. */
export function createCanonicalRevisionIdentityResolver(history: RevisionHistory): RevisionIdentities {
  const places = new Map<string, number>();
  /** By part and id: the first revision that has it, and the latest. */
  const owners = new Map<string, { first: string; latest: string }>();
  for (const revision of inAncestry(history)) {
    places.set(revision.id, places.size);
    for (const [part, id] of partsOf(revision)) {
      const key = `${part}|${id}`;
      const owner = owners.get(key);
      if (owner?.latest === revision.id) {
        throw new Error(`Canonical revision ${revision.id} repeats ${part} identity ${id}.`);
      }
      if (owner) owner.latest = revision.id;
      else owners.set(key, { first: revision.id, latest: revision.id });
    }
  }

  const derived = new Map<string, string>();
  const placeOf = (revisionId: string): number => {
    const place = places.get(revisionId);
    if (place !== undefined) return place;
    throw new Error('Canonical revision emission referenced history outside the complete snapshot.');
  };

  return {
    resolve(part, revisionId, localId) {
      placeOf(revisionId);
      const owner = owners.get(`${part}|${localId}`);
      if (!owner || owner.first === revisionId) return localId;
      const key = `${part}|${revisionId}|${localId}`;
      const known = derived.get(key);
      if (known) return known;
      const identity = derivedIdentity(part, revisionId, localId);
      if (owners.has(`${part}|${identity}`)) {
        throw new Error(`Canonical revision identity alias collision for ${part} ${identity}.`);
      }
      derived.set(key, identity);
      return identity;
    },
    compareRevisionIds: (a, b) => placeOf(a) - placeOf(b),
  };
}

/** The way back, while the server's history is read: a revised plan gets the ids of its steps that it had on the phone. */
export interface LocalIds {
  /** What the phone calls a step, test, factor or point that a command names. */
  of(serverId: string): string;
  /**
   * Meets a part that a revision may have taken over. Its family is what it can only have come from: the plan of a step,
   * the step of all else.
   */
  meet(part: RevisionPart, revisionId: string, serverId: string, family: string): string;
}

export function createLocalIds(): LocalIds {
  const localIds = new Map<string, string>();
  const families = new Map<string, Set<string>>();
  /** The revisions for which a family's earlier ids are worked out already. */
  const known = new Set<string>();

  const familyOf = (key: string): Set<string> => {
    const family = families.get(key) ?? new Set();
    families.set(key, family);
    return family;
  };

  return {
    of: (serverId) => localIds.get(serverId) ?? serverId,
    meet(part, revisionId, serverId, family) {
      const earlier = familyOf(`${part}|${family}`);
      const key = `${part}|${family}|${revisionId}`;
      if (!known.has(key)) {
        known.add(key);
        for (const id of earlier) localIds.set(derivedIdentity(part, revisionId, id), id);
      }
      const localId = localIds.get(serverId) ?? serverId;
      earlier.add(localId);
      return localId;
    },
  };
}
