import { membersOf, textOf } from '../../../shared/stored-values';
import type { SyncCommand } from '../../commands/envelope';
import { PROJECTION } from '../../commands/projections';
import { type PulledChange, pullLoadDevelopmentChanges } from '../pull';
import type { Landmark, UnifiedSyncOptions } from './options';

const MOST_PAGES = 10_000;

/** The server knows less than this phone has read of it: it was put back from a backup, or set up anew. */
export class ServerSetBackError extends Error {}

/** A command of the server's history by its id, and the record that it holds: its type and id, and that version of it. */
function heardOf({ payload }: PulledChange): string[] {
  const { commandId, type, payload: content } = membersOf(membersOf(payload).command);
  const { entityType, entityId, snapshotHash, loadVersionId } = membersOf(content);
  const name = `${textOf(entityType)}:${textOf(entityId)}`;
  if (type === PROJECTION) return [textOf(commandId), name, `${name} ${textOf(snapshotHash)}`];
  return type === 'accept_load_from_decision' ? [`accepted_load:${textOf(loadVersionId)}`] : [];
}

/** How a landmark names a command. */
export const landmarkOf = ({ commandId, deviceId }: Pick<SyncCommand, 'commandId' | 'deviceId'>): string =>
  `${commandId} ${deviceId}`;

function commandIn(change: PulledChange | undefined): string {
  const { commandId, deviceId } = membersOf(membersOf(change?.payload).command);
  return commandId ? landmarkOf({ commandId: textOf(commandId), deviceId: textOf(deviceId) }) : '';
}

type Reader = Pick<UnifiedSyncOptions, 'api' | 'onPulledChanges'> &
  Partial<Pick<UnifiedSyncOptions, 'onCursor' | 'landmark'>>;

/** Fails unless the server still has this command in its place. A server that has lost something may have got ahead again. */
function assertThere(known: Landmark, change: PulledChange | undefined): void {
  if (commandIn(change) === known.command) return;
  throw new ServerSetBackError('The server has lost a part of its history.');
}

/** Fails unless the server still has all that this phone knows of it. */
export async function assertNotSetBack({ api }: Pick<Reader, 'api'>, known: Landmark): Promise<void> {
  await pullLoadDevelopmentChanges({
    api,
    cursor: known.place - 1,
    limit: 1,
    onChanges: async ([change]) => assertThere(known, change),
  });
}

/** Reads all that is new on the server, and gives how far that is. */
export async function pullAll(
  { api, onPulledChanges, onCursor, landmark }: Reader,
  from: number,
): Promise<number> {
  let cursor = from;
  const kept = landmark ? await landmark.load() : null;
  let known = kept?.place === from ? kept : null;
  // What this phone sent last may stand further on than it has read.
  let apart = known ? null : kept;
  for (let page = 0; page < MOST_PAGES; page += 1) {
    // Each page begins with the command that is known already: so it is sure to be of the same history.
    const overlap = known ? 1 : 0;
    let reached: Landmark | null = null;
    const { nextCursor, hasMore } = await pullLoadDevelopmentChanges({
      api,
      cursor: cursor - overlap,
      async onChanges(changes, end) {
        if (known) assertThere(known, changes[0]);
        // Only now: the server may have been set back just before it was read.
        if (apart) await assertNotSetBack({ api }, apart);
        apart = null;
        const command = commandIn(changes.at(-1));
        if (command && landmark) {
          reached = { place: end.nextCursor, command };
          // Whatever ends the pass now, a part of the page may have been taken over.
          await landmark.keep(reached);
        }
        await onPulledChanges(changes.slice(overlap), end);
      },
    });
    if (nextCursor < cursor) throw new ServerSetBackError('Server sync cursor did not advance safely.');
    if (hasMore && nextCursor === cursor) {
      if (!known) throw new Error('Server sync cursor did not advance safely.');
      // The known command has taken all the room of the page.
      known = null;
      continue;
    }
    cursor = nextCursor;
    await onCursor?.(cursor);
    known = reached;
    if (!hasMore) return cursor;
  }
  throw new Error('Server restore exceeded the bounded sync page limit; synchronization is not complete.');
}

/** What the server's whole history holds; nothing is taken over. */
export async function readHeard({ api }: Pick<Reader, 'api'>): Promise<ReadonlySet<string>> {
  const heard = new Set<string>();
  const onPulledChanges = async (changes: readonly PulledChange[]) => {
    for (const name of changes.flatMap(heardOf)) heard.add(name);
  };
  await pullAll({ api, onPulledChanges }, 0);
  return heard;
}
