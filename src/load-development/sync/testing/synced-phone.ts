/*
 * Opens the service for the server's owner and builds a repository, a device registration, a
 * cursor store and a recount mark around one database and one secure store. A call of sync() loads
 * the cursor, runs one pass from there, hands pulled changes to the take-over and moves the cursor
 * on as the pass reports it. Cursor and device come out of the secure store, so whoever hands in
 * the same stores again goes on from what they hold.
 */
import { openDevelopmentService } from '../../../../local-server/load-development/testing';
import type { startServerWithOwner } from '../../../../local-server/testing';
import type { DatabaseConnection } from '../../../platform/database-connection';
import { systemTimers } from '../../../shared/timers';
import { memorySecureStore } from '../../../testing/test-platform';
import { createLoadDevelopmentRepository } from '../../store/repository';
import { emptyDatabase } from '../../store/testing/open-store';
import { createOwnerDeviceCursorStore } from '../cursor';
import { loadOrCreateDevelopmentDeviceRegistration } from '../device';
import { createLandmarkStore } from '../landmark';
import { noIntroductions } from '../pass/introduce';
import { synchronizeUnifiedLoadDevelopmentWorkspace } from '../pass/synchronize';
import { createRecountMark } from '../recount-mark';
import { createTakeOver } from '../take-over';

type Server = Awaited<ReturnType<typeof startServerWithOwner>>;

/** A phone of the server's owner with its own store, that synchronises when it is told to. */
export async function syncedPhone(
  server: Server,
  database: DatabaseConnection = emptyDatabase(),
  secureStore = memorySecureStore(),
) {
  const { api, ownerUserId } = await openDevelopmentService(server, server.owner);
  const repository = await createLoadDevelopmentRepository(database, ownerUserId);
  const device = await loadOrCreateDevelopmentDeviceRegistration(secureStore);
  const cursors = createOwnerDeviceCursorStore(secureStore);
  const mark = createRecountMark(secureStore, ownerUserId);
  const pages = createTakeOver({ repository: () => repository, isReadAnew: async () => false });
  const introductions = noIntroductions();
  const putAside: string[] = [];
  const forgetCursor = () => cursors.clear(ownerUserId, device.id);
  return {
    api,
    ownerUserId,
    repository,
    database,
    secureStore,
    putAside,
    forgetCursor,
    recount: {
      ...mark,
      // The mark goes first: should clearing the cursor fail, the recount is still noted. The
      // cursor goes too, so the next pass doesn't start from the old position.
      async set() {
        await mark.set();
        await forgetCursor();
      },
    },
    // Reads this.recount, so it has to be called on the phone itself; taken out of the object, it
    // would lose it.
    async sync() {
      const { cursor } = await cursors.load(ownerUserId, device.id);
      return synchronizeUnifiedLoadDevelopmentWorkspace({
        repository,
        api,
        device,
        cursor,
        recount: this.recount,
        landmark: createLandmarkStore(secureStore, ownerUserId),
        introductions,
        timers: systemTimers,
        async onPulledChanges(changes, end) {
          await pages.takeOver(changes, end);
          // Adds to the array that the caller already holds, and leaves out reasons noted by an
          // earlier call.
          putAside.push(...pages.left().putAside.filter((reason) => !putAside.includes(reason)));
        },
        async onCursor(reached) {
          await cursors.advance(ownerUserId, device.id, reached);
        },
      });
    },
  };
}

export type SyncedPhone = Awaited<ReturnType<typeof syncedPhone>>;
