import { canonicalDevelopmentJson } from '../../model/fingerprint';
import type { Collection } from '../record-kinds';
import { valueAt } from '../record-rows';

// What the server says of the records that may change in both places: workspaces, plans and runs.

/** By the server's word for each kind. */
export const MUTABLE_PROJECTIONS = {
  rifle_projectile_profile: 'profiles',
  development_plan: 'plans',
  test_run: 'runs',
} as const satisfies Record<string, Collection>;

export type MutableProjectionType = keyof typeof MUTABLE_PROJECTIONS;

/** Says that a command of the server's history is part of what was restored, so it need not be applied again. */
export interface CanonicalProjectionReceipt {
  accountId: string;
  commandId: string;
  entityType: MutableProjectionType;
  entityId: string;
  snapshotFingerprint: string;
}

export const CANONICAL_UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-8][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;
const FINGERPRINT = /^[0-9a-f]{64}$/;

export function validateCanonicalProjectionReceipt(
  receipt: CanonicalProjectionReceipt,
  accountId: string,
): void {
  if (receipt.accountId !== accountId) {
    throw new Error('Canonical projection receipt crossed the authenticated account boundary.');
  }
  const members: [isValid: boolean, name: string][] = [
    [CANONICAL_UUID.test(receipt.commandId), 'command ID'],
    [Object.hasOwn(MUTABLE_PROJECTIONS, receipt.entityType), 'entity type'],
    [CANONICAL_UUID.test(receipt.entityId), 'entity ID'],
    [FINGERPRINT.test(receipt.snapshotFingerprint), 'snapshot fingerprint'],
  ];
  const invalid = members.find(([isValid]) => !isValid);
  if (invalid) throw new Error(`Canonical projection receipt ${invalid[1]} is invalid.`);
}

export type Payload = Readonly<Record<string, unknown>>;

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
