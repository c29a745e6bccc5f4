import { membersOf, textOf } from '../../../shared/stored-values';
import { PROJECTION } from '../../commands/projections';
import { type PulledChange, pullLoadDevelopmentChanges } from '../pull';
import type { UnifiedSyncOptions } from './options';

const MOST_PAGES = 10_000;

/** The server knows less than this phone has read of it: it was put back from a backup, or set up anew. */
export class ServerSetBackError extends Error {}

/** A command of the server's history by its id, and the record that it holds, as its type and id. */
function heardOf({ payload }: PulledChange): string[] {
  const { commandId, type, payload: content } = membersOf(membersOf(payload).command);
  const { entityType, entityId, loadVersionId } = membersOf(content);
  if (type === PROJECTION) return [textOf(commandId), `${textOf(entityType)}:${textOf(entityId)}`];
  return type === 'accept_load_from_decision' ? [`accepted_load:${textOf(loadVersionId)}`] : [];
}

const commandIdOf = (change: PulledChange | undefined): string =>
  textOf(membersOf(membersOf(change?.payload).command).commandId);

type Reader = Pick<UnifiedSyncOptions, 'api' | 'onPulledChanges'> &
  Partial<Pick<UnifiedSyncOptions, 'onCursor' | 'landmark'>>;

/** Reads all that is new on the server, and gives how far that is. */
export async function pullAll(
  { api, onPulledChanges, onCursor, landmark }: Reader,
  from: number,
): Promise<number> {
  let cursor = from;
  for (let page = 0; page < MOST_PAGES; page += 1) {
    let commandId = '';
    const { nextCursor, hasMore } = await pullLoadDevelopmentChanges({
      api,
      cursor,
      async onChanges(changes) {
        await onPulledChanges(changes);
        commandId = commandIdOf(changes.at(-1));
      },
    });
    if (nextCursor < cursor) throw new ServerSetBackError('Server sync cursor did not advance safely.');
    if (hasMore && nextCursor === cursor) throw new Error('Server sync cursor did not advance safely.');
    cursor = nextCursor;
    await onCursor?.(cursor);
    if (commandId) await landmark?.keep({ place: cursor, commandId });
    if (!hasMore) return cursor;
  }
  throw new Error('Server restore exceeded the bounded sync page limit; synchronization is not complete.');
}

/** Whether the server's history still is the one that the phone has read. */
export async function isHistoryKnown({
  api,
  landmark,
}: Pick<UnifiedSyncOptions, 'api' | 'landmark'>): Promise<boolean> {
  const known = await landmark.load();
  if (!known) return true;
  let found = '';
  await pullLoadDevelopmentChanges({
    api,
    cursor: known.place - 1,
    limit: 1,
    async onChanges([change]) {
      found = commandIdOf(change);
    },
  });
  return found === known.commandId;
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
