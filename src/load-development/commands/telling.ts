import type { Steps } from '../../shared/in-turns';
import type { Find } from '../kinds/kind';
import type { DevelopmentRun } from '../model/records/run-types';
import type { Collection, LoadDevelopmentSnapshot, RecordIn } from '../model/records/snapshot';
import type { SyncCommand } from './envelope';
import type { CommandPlace } from './server-command';

/** The account around a record, for what its commands say of other records. */
export interface CommandWorld {
  snapshot: LoadDevelopmentSnapshot;
  find: Find;
  /** Fails for a workspace that the server doesn't know yet. */
  placeOf(profileId: string): CommandPlace;
  /** A template belongs to the whole account, and goes with this workspace. Fails while the server knows none. */
  templateWorkspaceId(): string;
  /** The run as the server has heard of it already: what was measured until then needs no telling again. */
  heardRun(runId: string): DevelopmentRun | null;
}

export const TEMPLATE_WITHOUT_WORKSPACE =
  'Personal workflow templates need one reconciled owner scope before normalized sync.';

/** All that the server is told of a record beside the record itself, what comes first standing first. */
export type Telling<Name extends Collection> = (
  record: RecordIn<Name>,
  world: CommandWorld,
) => Steps<SyncCommand[]>;

/** Stops after each command, so that the screen can move. */
export const telling = <Name extends Collection>(
  commandsOf: (record: RecordIn<Name>, world: CommandWorld) => Iterable<SyncCommand>,
): Telling<Name> =>
  function* tell(record, world) {
    const commands: SyncCommand[] = [];
    for (const command of commandsOf(record, world)) {
      commands.push(command);
      yield;
    }
    return commands;
  };
