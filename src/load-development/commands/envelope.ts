import type { Stored } from '../../shared/stored-values';
import type { CanonicalScope } from '../model/records/plan-types';

type Versions = 'projectileDefinitionVersionId' | 'rifleSetupVersionId' | 'rifleConfigurationEpochId';

/** Where a workspace lies on the server: in every command that concerns it. */
export type CommandScope = Omit<CanonicalScope, Versions>;

/** What the server answers for one workspace. */
export interface CabinetBootstrapReply extends Pick<CanonicalScope, Versions> {
  scope: CommandScope;
  clientRifleKey: string;
  clientProjectileKey: string;
}

/** One change, as phones send it and as the server keeps and shows it for ever. */
export interface SyncCommand {
  commandId: string;
  /** Always the command's own id: sent again, it is the same change. */
  idempotencyKey: string;
  actorUserId: string;
  deviceId: string;
  occurredAt: string;
  /** Always null: versions are checked for a whole commit. */
  baseVersion: number | null;
  scope: CommandScope;
  type: string;
  payload: Stored;
}
