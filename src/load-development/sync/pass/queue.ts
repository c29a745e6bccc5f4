import { errorText } from '../../../shared/error-text';
import type { Steps } from '../../../shared/in-turns';
import { membersOf, textOf } from '../../../shared/stored-values';
import { nowIso } from '../../../shared/times';
import type { SyncCommand } from '../../commands/envelope';
import { tellRecord, UnknownWorkspaceError } from '../../commands/graph';
import { adaptLoadDevelopmentOutboxRecord, objectPayload } from '../../commands/projections';
import type { CommandWorld } from '../../commands/telling';
import { COLLECTIONS, RECORD_KINDS } from '../../kinds/kinds';
import { isWhole, ownName } from '../../kinds/record-members';
import type { Collection } from '../../model/records/snapshot';
import type { LoadDevelopmentOutboxRecord } from '../../store/queue/outbox';
import { byteLength, MOST_COMMIT_BYTES } from './protocol';

/** A command on its way. */
export interface QueuedCommand {
  command: SyncCommand;
  /** The queued change that it tells of. */
  change: string;
  /** Whether the server's receipt for it settles that change. */
  settles: boolean;
  bytes: number;
}

const COLLECTION_OF: ReadonlyMap<string, Collection> = new Map(
  COLLECTIONS.map((name) => [RECORD_KINDS[name].command.entityType, name]),
);

/** The workspace that a queued record belongs to. */
function profileIdOf(record: LoadDevelopmentOutboxRecord, world: CommandWorld): string {
  const { snapshot, find } = world;
  const { entityType, entityId } = record;
  if (entityType === 'profile') return entityId;
  if (entityType === 'template') return world.templateWorkspaceId();
  const payload = membersOf(objectPayload(record));
  if (typeof payload.rifleProjectileProfileId === 'string') return payload.rifleProjectileProfileId;
  const plan = find('plans', entityType === 'plan' ? entityId : textOf(payload.planId));
  if (plan) return plan.rifleProjectileProfileId;
  const [only, ...others] = snapshot.profiles;
  if (only && others.length === 0) return only.id;
  throw new Error(
    `Cannot determine the exact cabinet for retained ${entityType} ${entityId}; the record is not sent.`,
  );
}

/** Room for what a commit says beside its commands. */
const ENVELOPE_BYTES = 10_000;

export const TOO_LARGE = 'This metadata change exceeds the atomic sync size limit; local data is retained.';
const SHORTEN = 'Shorten its notes or other long texts and save it again: then it goes.';

function queued(
  command: SyncCommand,
  { id: change, entityType }: LoadDevelopmentOutboxRecord,
  settles = false,
): QueuedCommand {
  const bytes = byteLength(JSON.stringify(command));
  if (bytes <= MOST_COMMIT_BYTES - ENVELOPE_BYTES) return { command, change, settles, bytes };
  const kind = COLLECTION_OF.get(entityType);
  const mayChange = kind && RECORD_KINDS[kind].versions;
  throw new Error(mayChange ? `${TOO_LARGE} ${SHORTEN}` : TOO_LARGE);
}

const ACCEPTED_LOAD = 'accepted_load';

/** One queued change as the server hears of it: first what it means, then the record itself as it was saved. */
function* commandsOf(
  record: LoadDevelopmentOutboxRecord,
  world: CommandWorld,
  isTold: boolean,
): Steps<QueuedCommand[]> {
  const place = world.placeOf(profileIdOf(record, world));
  const { entityType, entityId } = record;
  const isAcceptedLoad = entityType === ACCEPTED_LOAD;
  const projection = isAcceptedLoad
    ? null
    : queued(
        adaptLoadDevelopmentOutboxRecord(record, {
          deviceId: place.deviceId,
          resolveScope: () => place.receipt.scope,
        }),
        record,
        true,
      );
  yield;
  const name = COLLECTION_OF.get(entityType);
  const stored = name && !isTold ? world.find(name, entityId) : undefined;
  if (name && stored && !isWhole(name, stored)) throw new Error('It is damaged.');
  const meaning = name && stored ? yield* tellRecord(name, stored, world) : [];
  const told = meaning.map((command) => queued(command, record));
  if (projection) return [...told, projection];
  // An accepted load has no record of its own on the server: its command carries it.
  const last = told.at(-1);
  if (!last) throw new Error('An accepted-load save is missing its dependency command.');
  return [...told.slice(0, -1), { ...last, settles: true }];
}

/** The record as its owner knows it. */
function nameOf({ entityType, entityId }: LoadDevelopmentOutboxRecord, { find }: CommandWorld): string {
  const kind = COLLECTION_OF.get(entityType);
  if (!kind) return entityType;
  const own = ownName(find(kind, entityId));
  return own ? `${RECORD_KINDS[kind].label} “${own}”` : RECORD_KINDS[kind].label;
}

export interface BuiltQueue {
  commands: QueuedCommand[];
  /** Why changes stay on the phone, by their ids. */
  waiting: Map<string, string>;
}

/** Everything that the queued changes tell the server, each thing once. One that can't go holds up no other. */
export function* buildQueue(
  outbox: readonly LoadDevelopmentOutboxRecord[],
  world: CommandWorld,
): Steps<BuiltQueue> {
  const now = nowIso();
  const told = new Set<string>();
  const sent = new Set<string>();
  const built: BuiltQueue = { commands: [], waiting: new Map() };
  for (const record of outbox) {
    const thing = `${record.entityType}:${record.entityId}`;
    try {
      if (record.nextAttemptAt && record.nextAttemptAt > now) throw new Error(record.lastError ?? '');
      const commands = yield* commandsOf(record, world, told.has(thing));
      told.add(thing);
      for (const queuedCommand of commands) {
        const { commandId } = queuedCommand.command;
        if (sent.has(commandId) && !queuedCommand.settles) continue;
        sent.add(commandId);
        built.commands.push(queuedCommand);
      }
    } catch (error) {
      // What keeps the workspace from the server is told of the workspace.
      if (!(error instanceof UnknownWorkspaceError)) {
        const reason = errorText(error, 'It could not be sent.');
        built.waiting.set(record.id, `${nameOf(record, world)}: ${reason}`);
      }
    }
    yield;
  }
  return built;
}

const MOST_COMMANDS = 500;

/** Cuts the queue into commits: each for one workspace, none larger than the server takes. */
export function commitsOf(commands: readonly QueuedCommand[]): QueuedCommand[][] {
  const workspaces = new Map<string, { commits: QueuedCommand[][]; room: number }>();
  for (const queuedCommand of commands) {
    const { workspaceId } = queuedCommand.command.scope;
    const workspace = workspaces.get(workspaceId) ?? { commits: [], room: 0 };
    workspaces.set(workspaceId, workspace);
    const last = workspace.commits.at(-1);
    if (last && last.length < MOST_COMMANDS && queuedCommand.bytes <= workspace.room) {
      last.push(queuedCommand);
    } else {
      workspace.commits.push([queuedCommand]);
      workspace.room = MOST_COMMIT_BYTES - ENVELOPE_BYTES;
    }
    workspace.room -= queuedCommand.bytes;
  }
  return [...workspaces.keys()].sort().flatMap((id) => workspaces.get(id)!.commits);
}
