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

type Reader = Pick<UnifiedSyncOptions, 'api' | 'onPulledChanges' | 'onCursor'>;

/** Reads all that is new on the server, and gives how far that is. */
export async function pullAll({ api, onPulledChanges, onCursor }: Reader, from: number): Promise<number> {
  let cursor = from;
  for (let page = 0; page < MOST_PAGES; page += 1) {
    const { nextCursor, hasMore } = await pullLoadDevelopmentChanges({
      api,
      cursor,
      onChanges: onPulledChanges,
    });
    if (nextCursor < cursor) throw new ServerSetBackError('Server sync cursor did not advance safely.');
    if (hasMore && nextCursor === cursor) throw new Error('Server sync cursor did not advance safely.');
    cursor = nextCursor;
    await onCursor?.(cursor);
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
