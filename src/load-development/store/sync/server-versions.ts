import { hydrateDevelopmentRunFromEvidenceProjection } from '../../model/evidence/hydration';
import { canonicalDevelopmentJson } from '../../model/fingerprint';
import { isOfRun } from '../../model/run-scope';
import type { DevelopmentRun } from '../../model/run-types';
import type { StoreHandle } from '../handle';
import type { Collection } from '../record-kinds';
import { storedRecord, valueAt } from '../record-rows';

// What the server says of the records that may change in both places: workspaces, plans and runs.

/** By the server's word for each kind. */
export const MUTABLE_PROJECTIONS = {
  rifle_projectile_profile: 'profiles',
  development_plan: 'plans',
  test_run: 'runs',
} as const satisfies Record<string, Collection>;

export type MutableProjectionType = keyof typeof MUTABLE_PROJECTIONS;

export type Payload = Readonly<Record<string, unknown>>;

/** The server's version of a record as this phone would hold it: a run has the shots that only the projection here knows. */
export async function withOwnShots(
  handle: StoreHandle,
  entityType: MutableProjectionType,
  remote: Payload,
): Promise<Payload> {
  if (entityType !== 'test_run') return remote;
  const run = remote as unknown as DevelopmentRun;
  const projection = (await storedRecord(handle, 'evidenceProjections', run.id))?.record;
  if (!projection || !isOfRun(run, projection)) return remote;
  return { ...hydrateDevelopmentRunFromEvidenceProjection(run, projection) };
}

/** Whether the server merely hasn't heard yet of the ids that it gave the workspace itself. */
export function isCanonicalScopeEnrichmentEcho(
  entityType: MutableProjectionType,
  local: Payload,
  remote: Payload,
): boolean {
  const rest = ({ canonicalScope, updatedAt, ...members }: Payload) => canonicalDevelopmentJson(members);
  return (
    entityType === 'rifle_projectile_profile' &&
    Boolean(local.canonicalScope) &&
    !remote.canonicalScope &&
    rest(local) === rest(remote)
  );
}

/** Where each kind belongs. No version of a record may move it. */
const FIXED: Record<MutableProjectionType, { members: string[]; refusal: string }> = {
  rifle_projectile_profile: {
    members: ['rifle.id', 'projectile.key', 'scopeFingerprint'],
    refusal: 'A conflicted rifle/projectile workspace cannot be reassigned during resolution.',
  },
  development_plan: {
    members: ['rifleProjectileProfileId'],
    refusal: 'A conflicted plan cannot move to another workspace.',
  },
  test_run: {
    members: ['rifleProjectileProfileId', 'planId', 'revisionId', 'stepId'],
    refusal: 'A conflicted run cannot move to another plan, revision, step, or workspace.',
  },
};

/** Fails unless both versions are of this very record, in the same place. */
export function assertMutableConflictIdentity(
  entityType: MutableProjectionType,
  accountId: string,
  entityId: string,
  local: Payload,
  remote: Payload,
): void {
  if ([local, remote].some((payload) => payload.accountId !== accountId || payload.id !== entityId)) {
    throw new Error('Conflict resolution cannot cross an owner or record identity boundary.');
  }
  const { members, refusal } = FIXED[entityType];
  const isMoved = members.some((path) => {
    const place = valueAt(local, path);
    return place === null || place !== valueAt(remote, path);
  });
  if (isMoved) throw new Error(refusal);
}
