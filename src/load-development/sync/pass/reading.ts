import type { SyncCommand } from '../../commands/envelope';
import type { UnifiedSyncOptions } from './options';
import type { AtomicSyncReceipt } from './protocol';
import { assertNotSetBack, landmarkOf, pullAll, readHeard, ServerSetBackError } from './pull-all';

/** Another phone was faster: what it sent has to be read before anything is added to it. */
export class OvertakenError extends Error {}

const lastPlace = ({ receipts }: AtomicSyncReceipt) =>
  receipts.reduce((a, b) => (b.cursor > a.cursor ? b : a));

/** How far the phone knows the server's history. */
export function createReading(options: UnifiedSyncOptions) {
  const { api, repository, recount, landmark, untimed = (work) => work() } = options;
  let { cursor } = options;

  /** Reads the server's whole history, once what it lacks is queued: an archive brought that, or the server has lost it. */
  async function readEverything(): Promise<void> {
    await repository.queueUnheardRecords(await readHeard({ api }));
    await landmark.forget();
    cursor = await pullAll(options, 0);
  }

  const isNext = ({ receipts }: AtomicSyncReceipt): boolean =>
    receipts
      .map((receipt) => receipt.cursor)
      .sort((a, b) => a - b)
      .every((place, i) => place === cursor + 1 + i);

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
    // It can't be done by halves, and all else waits for it.
    await untimed(() => recount.settle(readEverything));
    return true;
  }

  return {
    cursor: () => cursor,
    readNews,

    /** Whether the server has lost anything that the phone knows of it. Then its history is compared with the phone's records. */
    async isSetBack(): Promise<boolean> {
      const known = await landmark.load();
      try {
        if (known) await assertNotSetBack(options, known);
        return false;
      } catch (error) {
        if (!(error instanceof ServerSetBackError)) throw error;
        await recount.set();
        return true;
      }
    },

    /** Fails after there was anything new: what goes to the server must build on all that stands there. */
    async assertUpToDate(): Promise<void> {
      if (await readNews()) throw new OvertakenError('Another phone was faster. Synchronise again.');
    },

    /** Hears of a commit before it counts as sent: the phone knows the server by it from now on. */
    async noteAccepted(receipt: AtomicSyncReceipt, sent: readonly SyncCommand[]): Promise<void> {
      const { cursor: place, commandId } = lastPlace(receipt);
      const last = sent.find((command) => command.commandId === commandId)!;
      // The server was put back a moment ago.
      if (receipt.receipts.some((each) => each.cursor <= cursor)) await recount.set();
      else await landmark.keep({ place, command: landmarkOf(last) });
    },

    /** One that stands right behind all that is known needs no reading. */
    async notePassed(receipt: AtomicSyncReceipt): Promise<void> {
      if (!isNext(receipt)) return;
      await repository.noteShownCommands(receipt.receipts.map(({ commandId }) => commandId));
      cursor = lastPlace(receipt).cursor;
    },
  };
}

export type Reading = ReturnType<typeof createReading>;
