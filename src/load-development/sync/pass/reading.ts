import type { UnifiedSyncOptions } from './options';
import type { AtomicSyncReceipt } from './protocol';
import { pullAll, readHeard, ServerSetBackError } from './pull-all';

/** Another phone was faster: what it sent has to be read before anything is added to it. */
export class OvertakenError extends Error {}

/** How far the phone knows the server's history. */
export function createReading(options: UnifiedSyncOptions) {
  const { api, repository, recount } = options;
  let { cursor } = options;

  /**
   * Reads the server's whole history, and queues what it lacks: an archive brought it, or the server has lost it. What may
   * have changed comes first, so that it isn't taken for older than what others have made since.
   */
  async function readEverything(): Promise<void> {
    const heard = await readHeard({ api });
    await repository.queueUnheardRecords(heard, { onlyChangeable: true });
    cursor = await pullAll(options, 0);
    await repository.queueUnheardRecords(heard);
    await recount.clear();
  }

  /** Reads what others have entered, and gives whether there was anything. */
  async function readNews(): Promise<boolean> {
    const before = cursor;
    try {
      if (!(await recount.isSet())) {
        cursor = await pullAll(options, cursor);
        return cursor !== before;
      }
    } catch (error) {
      if (!(error instanceof ServerSetBackError)) throw error;
      await recount.set();
    }
    await readEverything();
    return true;
  }

  return {
    cursor: () => cursor,
    readNews,

    /** Fails after there was anything new: what goes to the server must build on all that stands there. */
    async assertUpToDate(): Promise<void> {
      if (await readNews()) throw new OvertakenError('Another phone was faster. Synchronise again.');
    },

    /** A commit of this phone needs no reading when it stands right behind all that is known. */
    async notePassed({ receipts }: AtomicSyncReceipt): Promise<void> {
      const places = receipts.map((receipt) => receipt.cursor).sort((a, b) => a - b);
      // The server was put back a moment ago.
      if (places[0]! <= cursor) await recount.set();
      if (!places.every((place, i) => place === cursor + 1 + i)) return;
      await repository.noteShownCommands(receipts.map(({ commandId }) => commandId));
      cursor += places.length;
    },
  };
}

export type Reading = ReturnType<typeof createReading>;
