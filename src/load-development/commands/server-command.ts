import type { Stored } from '../../shared/stored-values';
import { stableDevelopmentUuid } from '../model/values/ids';
import type { CabinetBootstrapReply, SyncCommand } from './envelope';
import type { ReplayedCabinet } from './replayed-cabinet';
import type { RevisionIdentities } from './revision-identities';
import { firstTime } from './times';

/** Where the command of a record goes: to one workspace, from one phone. */
export interface CommandPlace {
  deviceId: string;
  receipt: CabinetBootstrapReply;
  identities: RevisionIdentities;
}

/**
 * What a command does to a workspace that is rebuilt from the server's history. Fails with a sentence when the command
 * makes no sense; what it changed until then stays, so it looks first.
 */
export type Replay = (payload: Stored, cabinet: ReplayedCabinet, occurredAt: string) => void;

/** A type of command that only others send. */
export interface ReadCommand {
  type: string;
  replay: Replay;
}

/** All that the house knows of a type of command: how it tells of a record, and how it is read back. */
export interface ServerCommand<Source> extends ReadCommand {
  /** What the command's id is made of. The same thing always gives the same command, on every phone. */
  key(source: Source, place: CommandPlace): string;
  /** Of the times that it gives, the first that can be read counts. None may ever change. */
  occurredAt(source: Source): string | readonly (string | null)[];
  payload(source: Source, place: CommandPlace): object;
  /**
   * What the server's copy may say otherwise than the record does by now: some members of the payload, or all. Any
   * other difference would change history.
   */
  mayDiffer: readonly string[] | 'all';
  /** Belongs to the whole account: phones may file it under different workspaces. */
  isShared?: true;
}

export function writeCommand<Source>(
  { type, key, occurredAt, payload }: ServerCommand<Source>,
  source: Source,
  place: CommandPlace,
): SyncCommand {
  const commandId = stableDevelopmentUuid(`${type}|${key(source, place)}`);
  const { scope } = place.receipt;
  return {
    commandId,
    idempotencyKey: commandId,
    actorUserId: scope.ownerUserId,
    deviceId: place.deviceId,
    occurredAt: firstTime(...[occurredAt(source)].flat()),
    baseVersion: null,
    scope,
    type,
    payload: payload(source, place) as Stored,
  };
}
