import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import type { Files } from '../../platform/files';
import type { Platform } from '../../platform/platform';
import type { SecureStore } from '../../platform/secure-store';
import type { Timers } from '../../shared/timers';
import { storageTrace } from '../../shared/trace';
import type { SQLiteLoadDevelopmentRepository } from '../store/repository';
import { createOwnerDeviceCursorStore } from './cursor';
import { loadOrCreateDevelopmentDeviceRegistration } from './device';
import { restoreCanonicalLoadDevelopmentAttachments } from './fetch-attachments';
import { createLandmarkStore } from './landmark';
import type { SyncAttempt } from './lifecycle';
import { noIntroductions } from './pass/introduce';
import type { UnifiedSyncResult } from './pass/options';
import { synchronizeUnifiedLoadDevelopmentWorkspace } from './pass/synchronize';
import { createPatience } from './patience';
import { createRecountMark } from './recount-mark';
import {
  type AttachmentSyncCounts,
  isOnPhone,
  synchronizePendingLoadDevelopmentAttachments,
} from './send-attachments';
import { createTakeOver } from './take-over';

export interface ExchangePorts {
  ownerUserId: string;
  repository(): SQLiteLoadDevelopmentRepository;
  secureStore: SecureStore;
  files: Files;
  sha256: Platform['sha256'];
  timers: Timers;
  /** What the cabinet says of a rifle by now; nothing when it has left. */
  chamberingOf(rifleId: string): string | null | undefined;
}

export interface ExchangedRecords extends Pick<UnifiedSyncResult, 'scopes' | 'workspaceProblems'> {
  deviceId: string;
  /** What stays on this phone or on the server, and why. */
  notices: readonly string[];
  /** What other phones have for themselves: nothing is to be done about it. */
  elsewhere: readonly string[];
}

export interface ExchangedFiles extends AttachmentSyncCounts {
  /** How many the server has, but this phone hasn't yet. */
  toCome: number;
}

/** What one attempt to bring phone and server in step does: first the records, then the files that they name. */
export function createExchange(ports: ExchangePorts) {
  const { ownerUserId, repository, secureStore, files, timers } = ports;
  const cursors = createOwnerDeviceCursorStore(secureStore);
  const recountMark = createRecountMark(secureStore, ownerUserId);
  const landmark = createLandmarkStore(secureStore, ownerUserId);
  const patience = createPatience();
  const introductions = noIntroductions();
  let cursor: number | null = null;
  const pages = createTakeOver({ repository, isReadAnew: recountMark.isSet });

  /** Reads on from there after the app's next start; what was put aside is looked at again then. */
  async function keepCursor(deviceId: string, reached: number): Promise<void> {
    cursor = reached;
    if (pages.left().refused.length === 0) await cursors.advance(ownerUserId, deviceId, reached);
  }

  const recount = (deviceId: string) => ({
    ...recountMark,
    async set() {
      await recountMark.set();
      await cursors.clear(ownerUserId, deviceId);
    },
  });

  return {
    async records(api: LoadDevelopmentRequest, attempt: SyncAttempt): Promise<ExchangedRecords> {
      const device = await loadOrCreateDevelopmentDeviceRegistration(secureStore);
      cursor ??= (await cursors.load(ownerUserId, device.id)).cursor;
      const { scopes, workspaceProblems, waiting } = await synchronizeUnifiedLoadDevelopmentWorkspace({
        repository: repository(),
        api,
        device,
        cursor,
        recount: recount(device.id),
        landmark,
        chamberingOf: ports.chamberingOf,
        introductions,
        timers,
        untimed: attempt.untimed,
        async onPulledChanges(changes, end) {
          attempt.assertCurrent();
          await pages.takeOver(changes, end);
          attempt.assertCurrent();
        },
        onCursor: (reached) => keepCursor(device.id, reached),
      });
      const { putAside, elsewhere } = pages.left();
      const notices = [...new Set([...waiting, ...putAside])];
      return { deviceId: device.id, scopes, workspaceProblems, notices, elsewhere };
    },

    async files(
      api: LoadDevelopmentRequest,
      { scopes }: ExchangedRecords,
      attempt: SyncAttempt,
    ): Promise<ExchangedFiles> {
      const { attemptId, isFollowed } = attempt;
      const store = repository();
      const way = {
        repository: store,
        api: patience.with(api),
        files,
        sha256: ports.sha256,
        isInterrupted: isFollowed,
      };
      storageTrace('sync.attachments.start', { attemptId });
      const canonicalProfileIdByLocalId = new Map(
        [...scopes].map(([id, { scope }]) => [id, scope.rifleProjectileProfileId]),
      );
      const sent = await synchronizePendingLoadDevelopmentAttachments({
        ...way,
        canonicalProfileIdByLocalId,
      });
      attempt.assertCurrent();
      const skipRecordKeys = new Set<string>();
      for (const { recordType, recordId, localUri } of await store.listPendingMediaTransfers()) {
        if (await isOnPhone(files, localUri)) skipRecordKeys.add(`${recordType}:${recordId}`);
      }
      const got = await restoreCanonicalLoadDevelopmentAttachments({
        ...way,
        accountId: ownerUserId,
        snapshot: await store.loadSnapshot(),
        skipRecordKeys,
      });
      attempt.assertCurrent();
      storageTrace('sync.attachments.complete', { attemptId });
      return {
        uploaded: sent.uploaded + got.uploaded,
        downloaded: got.downloaded,
        missing: sent.missing + got.missing,
        tooLarge: sent.tooLarge,
        pending: sent.pending + got.pending,
        elsewhere: got.elsewhere,
        toCome: got.missing,
        problem: sent.problem ?? got.problem,
      };
    },

    /** The server may take by now what it has refused. */
    async endWaits(): Promise<void> {
      patience.end();
      await repository().endWaits();
    },

    /**
     * Records come from elsewhere than this phone and the server: its history is compared with them. That is marked first,
     * as the app may end in between, and once they are there, as a pass may have compared what was there before.
     */
    async bringRecords(bring: () => Promise<void>): Promise<void> {
      await recountMark.set();
      await bring();
      await recountMark.set();
    },
  };
}
