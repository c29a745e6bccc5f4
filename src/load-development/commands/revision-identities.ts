import { grouped } from '../../shared/grouped';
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

type RevisionHistory = {
  plans: readonly Pick<DevelopmentPlan, 'id' | 'createdAt'>[];
  revisions: readonly DevelopmentRevision[];
};

/** The id that a part gets in a revision that isn't the first to have it. */
export const derivedIdentity = (part: RevisionPart, revisionId: string, localId: string): string =>
  stableDevelopmentUuid(`canonical-revision-entity|${part}|${revisionId}|${localId}`);

const byText = (a: string, b: string): number => (a < b ? -1 : Number(a > b));

/** The revisions of each plan, the oldest plan first. */
function revisionsByPlan({ plans, revisions }: RevisionHistory) {
  const times = new Map(plans.map(({ id, createdAt }) => [id, createdAt]));
  return [...grouped(revisions, ({ planId }) => planId)]
    .map(([id, own]) => ({ id, own, createdAt: times.get(id) }))
    .sort((a, b) => byText(a.createdAt ?? '', b.createdAt ?? '') || byText(a.id, b.id));
}

/** A plan's revisions, each behind the one that it was made of, whatever the clocks said. */
function inAncestry(
  own: readonly DevelopmentRevision[],
  byId: ReadonlyMap<string, DevelopmentRevision>,
): Iterable<DevelopmentRevision> {
  const ordered = new Set<DevelopmentRevision>();
  const parentOf = ({ id, planId, parentRevisionId }: DevelopmentRevision) => {
    if (!parentRevisionId) return undefined;
    const parent = byId.get(parentRevisionId);
    if (!parent) throw new Error(`Canonical revision ${id} is missing parent ${parentRevisionId}.`);
    if (parent.planId !== planId) throw new Error(`Canonical revision ${id} crosses plan ancestry.`);
    return parent;
  };
  const byAge = [...own].sort(
    (a, b) => byText(a.createdAt, b.createdAt) || a.revisionNumber - b.revisionNumber || byText(a.id, b.id),
  );
  for (const revision of byAge) {
    if (byId.get(revision.id) !== revision) {
      throw new Error(`Canonical revision history repeats revision ${revision.id}.`);
    }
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
  return ordered;
}

const partKey = (part: RevisionPart, id: string): string => `${part}|${id}`;

function partsOf({ id: revisionId, steps }: DevelopmentRevision): ReadonlySet<string> {
  const parts = new Set<string>();
  const add = (part: RevisionPart, id: string) => {
    const key = partKey(part, id);
    if (parts.has(key)) throw new Error(`Canonical revision ${revisionId} repeats ${part} identity ${id}.`);
    parts.add(key);
  };
  for (const { id, testDefinitionVersionId, factorDefinitionId, testPoints } of steps) {
    add('workflow-node', id);
    add('definition', testDefinitionVersionId);
    add('factor', factorDefinitionId);
    for (const point of testPoints) add('point', point.id);
  }
  return parts;
}

/**
 * Knows who was first with each part. Another id is only worked out when somebody asks for it: that takes a phone long. A
 * plan that lacks a revision or contradicts itself counts as not there, and whoever asks about it hears why.
 */
export function createCanonicalRevisionIdentityResolver(history: RevisionHistory): RevisionIdentities {
  const byId = new Map(history.revisions.map((revision) => [revision.id, revision]));
  const places = new Map<string, number>();
  /** The first revision that has a part. */
  const owners = new Map<string, string>();
  /** Why a revision counts as not there. */
  const problems = new Map<string, unknown>();
  for (const { own, createdAt } of revisionsByPlan(history)) {
    try {
      if (createdAt === undefined) {
        throw new Error(`Canonical revision ${own[0]!.id} belongs to a missing plan.`);
      }
      const line = Array.from(inAncestry(own, byId), (revision) => [revision.id, partsOf(revision)] as const);
      for (const [id, parts] of line) {
        places.set(id, places.size);
        for (const part of parts) if (!owners.has(part)) owners.set(part, id);
      }
    } catch (error) {
      for (const { id } of own) problems.set(id, error);
    }
  }

  const derived = new Map<string, string>();
  const placeOf = (revisionId: string): number => {
    const place = places.get(revisionId);
    if (place !== undefined) return place;
    throw (
      problems.get(revisionId) ??
      new Error('Canonical revision emission referenced history outside the complete snapshot.')
    );
  };

  return {
    resolve(part, revisionId, localId) {
      placeOf(revisionId);
      const owner = owners.get(partKey(part, localId));
      if (!owner || owner === revisionId) return localId;
      const key = `${part}|${revisionId}|${localId}`;
      const known = derived.get(key);
      if (known) return known;
      const identity = derivedIdentity(part, revisionId, localId);
      if (owners.has(partKey(part, identity))) {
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
