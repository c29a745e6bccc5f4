import { membersOf } from '../../../shared/stored-values';
import type { ConflictDifference } from './conflict-differences';
import type { Payload } from './server-versions';

export const LOAD_DEVELOPMENT_SYNC_CONFLICT_CODE = 'LOAD_DEVELOPMENT_SAME_ID_CONFLICT';

/** Two versions of one record, of which the owner has to choose. */
export interface ConflictingVersions {
  /** The same for the same two versions, on every phone. */
  conflictId: string;
  accountId: string;
  /** The server's word for the kind. */
  entityType: string;
  entityId: string;
  localFingerprint: string;
  remoteFingerprint: string;
  localPayload: Payload;
  remotePayload: Payload;
  differences: readonly ConflictDifference[];
  /** The commands about the record that the server may not have heard yet, the first queued first. */
  pendingCommandIds: readonly string[];
}

const OUTCOME = Object.freeze({
  localRetained: true,
  remoteApplied: false,
  cursorAdvanced: false,
  retry: Object.freeze({ safe: true, requiresExplicitResolution: true, deterministicUntilResolved: true }),
});

/** Ends a sync at a record that was changed here and elsewhere. Both versions are kept. */
export class LoadDevelopmentSyncConflictError extends Error {
  override readonly name = 'LoadDevelopmentSyncConflictError';
  readonly code = LOAD_DEVELOPMENT_SYNC_CONFLICT_CODE;
  readonly conflict;

  constructor(versions: ConflictingVersions) {
    const { entityType, entityId, localPayload, remotePayload, pendingCommandIds } = versions;
    super(
      `Reconnect conflict for ${entityType} ${entityId}: the local and server versions share an ID but differ. Local data was retained and the server version was not applied.${retained(pendingCommandIds.length)} Review and resolve the two versions explicitly, then retry sync; retries stop at this same conflict until it is resolved.`,
    );
    this.conflict = Object.freeze({
      code: LOAD_DEVELOPMENT_SYNC_CONFLICT_CODE,
      ...versions,
      localPayload: Object.freeze({ ...localPayload }),
      remotePayload: Object.freeze({ ...remotePayload }),
      pendingCommandIds: Object.freeze([...pendingCommandIds]),
      ...OUTCOME,
    });
  }
}

const retained = (commands: number): string =>
  commands === 0
    ? ''
    : ` ${commands} local sync ${commands === 1 ? 'command is' : 'commands are'} still retained.`;

/** Also when the failure has lost its class on the way. */
export function isLoadDevelopmentSyncConflictError(
  value: unknown,
): value is Pick<LoadDevelopmentSyncConflictError, 'message' | 'conflict'> {
  const { code, conflict } = membersOf(value);
  const isNamed = [code, membersOf(conflict).code].every(
    (name) => name === LOAD_DEVELOPMENT_SYNC_CONFLICT_CODE,
  );
  return value instanceof LoadDevelopmentSyncConflictError || isNamed;
}
