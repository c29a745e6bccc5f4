import { textOf } from '../../../shared/stored-values';
import type { ConflictingVersions } from '../../store/sync/conflict-error';
import type { LoadDevelopmentConflictResolutionRequest } from '../../store/sync/conflict-resolution';

/** What the panel has to know of a conflict, however long it has been kept. */
export type ShownConflict = Omit<ConflictingVersions, 'differences'>;

const KINDS: Readonly<Record<string, string>> = {
  rifle_projectile_profile: 'rifle and projectile workspace',
  development_plan: 'development plan',
};

export const conflictKind = ({ entityType }: ShownConflict): string => KINDS[entityType] ?? 'test run';

/** What the owner calls the record. */
export const conflictName = ({ localPayload: { label, title, name } }: ShownConflict): string =>
  textOf(label ?? title ?? name);

/** The owner's choice, good for exactly the two versions that were shown. */
export function createLoadDevelopmentConflictResolutionRequest(
  { conflictId, accountId, entityType, entityId, localFingerprint, remoteFingerprint }: ShownConflict,
  choice: LoadDevelopmentConflictResolutionRequest['choice'],
): LoadDevelopmentConflictResolutionRequest {
  return Object.freeze({
    conflictId,
    accountId,
    entityType,
    entityId,
    expectedLocalFingerprint: localFingerprint,
    expectedRemoteFingerprint: remoteFingerprint,
    choice,
  });
}
