import { createStore } from 'zustand/vanilla';
import type { DevelopmentSession } from '../../../account/development-session/development-session';
import type { LoadDevelopmentRequest } from '../../../account/development-session/request';
import type { DevelopmentSyncState } from '../../../account/development-session/sync-state';
import type { AppState } from '../../../platform/app-state';
import type { Files } from '../../../platform/files';
import type { Platform } from '../../../platform/platform';
import type { SecureStore } from '../../../platform/secure-store';
import { errorText } from '../../../shared/error-text';
import type { Timers } from '../../../shared/timers';
import { storageTrace } from '../../../shared/trace';
import {
  type ConflictingVersions,
  isLoadDevelopmentSyncConflictError,
} from '../../store/sync/conflict-error';
import type { LoadDevelopmentConflictResolutionRequest } from '../../store/sync/conflict-resolution';
import {
  type AttachmentSyncCounts,
  restoreCanonicalLoadDevelopmentAttachments,
  synchronizePendingLoadDevelopmentAttachments,
} from '../../sync/attachments';
import { createOwnerDeviceCursorStore } from '../../sync/cursor';
import {
  type LoadDevelopmentDeviceRegistration,
  loadOrCreateDevelopmentDeviceRegistration,
} from '../../sync/device';
import { createLandmarkStore } from '../../sync/landmark';
import {
  createProjectionSyncLifecycle,
  nextSuccessfulSyncFollowUpKey,
  type SyncAttempt,
} from '../../sync/lifecycle';
import type { UnifiedSyncResult } from '../../sync/pass/options';
import { synchronizeUnifiedLoadDevelopmentWorkspace } from '../../sync/pass/synchronize';
import { type AppliedChanges, applyPulledLoadDevelopmentChanges, type PulledChange } from '../../sync/pull';
import { createRecountMark } from '../../sync/recount-mark';
import { loadDevelopmentProjectionSyncToken } from '../../sync/token';
import type { Workbench } from '../workbench';
import type { OwnerRestore } from './owner-restore';
import { CHECKING, CONFLICT, DISCONNECTED, NOTHING_YET, OFFLINE, passResult } from './sync-words';

export interface SyncPorts {
  workbench: Workbench;
  restore: Pick<OwnerRestore, 'getState' | 'subscribe' | 'isRestoring'>;
  secureStore: SecureStore;
  files: Files;
  sha256: Platform['sha256'];
  timers: Timers;
  appState: AppState;
  connection: Pick<DevelopmentSession, 'getState' | 'subscribe' | 'reconnect'>;
  isOnline(): boolean;
  /** What the cabinet says of a rifle by now; nothing when it has left. */
  chamberingOf(rifleId: string): string | null | undefined;
  /** Where the rest of the app reads how it stands. */
  told: Pick<DevelopmentSyncState, 'report' | 'reportAfter'>;
}

export interface SyncDeskState {
  /** Somebody waits for the attempt that is under way: it isn't a mere look. */
  isBusy: boolean;
  /** Two versions of one record that the owner has to choose between. */
  conflict: ConflictingVersions | null;
  /** Why a workspace can't go to the server yet, by its id. */
  workspaceProblems: Readonly<Record<string, string>>;
  /** What stays on this phone or on the server, and why. */
  notices: readonly string[];
}

/** Somebody who can go on only after a pass. */
interface Awaited {
  since: number;
  end(failure: string | null): void;
}

const AT_REST: SyncDeskState = { isBusy: false, conflict: null, workspaceProblems: {}, notices: [] };

/** How often a phone that is merely left on asks what others have entered. */
const LOOK_EVERY_MS = 60_000;
/** Each failure doubles the wait for the next try. */
const FIRST_RETRY_MS = 15_000;
const LONGEST_RETRY_MS = 300_000;
/** An attempt that is over sooner is nothing to read about; least of all one that was merely due. */
const WORTH_SAYING_MS = 500;
const LOOK_WORTH_SAYING_MS = 5000;

/** Keeps the workbench and the server in step for as long as there is a connection. */
export function createSyncDesk(ports: SyncPorts) {
  const { workbench, restore, secureStore, files, timers, appState, connection, told } = ports;
  const { ownerUserId } = workbench;
  const store = createStore<SyncDeskState>(() => AT_REST);
  const cursors = createOwnerDeviceCursorStore(secureStore);
  const recountMark = createRecountMark(secureStore, ownerUserId);
  const landmark = createLandmarkStore(secureStore, ownerUserId);
  let cursor: number | null = null;
  /** Grows with every reason to try again that neither the records nor the cursor show. */
  let occasion = 0;
  /** The one that the last attempt was made for. */
  let attempted = 0;
  let awaited: Awaited[] = [];
  let failures = 0;
  let lastFollowUp: string | null = null;
  let isShowingPulled = false;
  let cancelNext = () => {};
  /** What the last pages held that this phone couldn't take over. */
  let aside: Pick<AppliedChanges, 'putAside' | 'refused'> = { putAside: [], refused: [] };

  /** A mere look has no reason but the time that has passed. */
  const again = (isLook = false) => {
    occasion += 1;
    consider(isLook);
  };

  /** The same where the way to the server may have been given up. */
  const anew = (isLook = false) => {
    if (!connection.getState().loadDevelopmentRequest) connection.reconnect();
    again(isLook);
  };

  function next(ms: number): void {
    cancelNext();
    cancelNext = timers.after(ms, () => {
      if (appState.current() === 'active') anew(true);
      else next(ms);
    });
  }

  /** Tells those who wait for a pass that began after they had asked. */
  function settle(failure: string | null): void {
    const isDue = ({ since }: Awaited) => since <= attempted;
    const due = awaited.filter(isDue);
    awaited = awaited.filter((each) => !isDue(each));
    for (const { end } of due) end(failure);
  }

  function fail(error: unknown): void {
    store.setState({ isBusy: false });
    failures += 1;
    const isConflict = isLoadDevelopmentSyncConflictError(error);
    const reason = isConflict ? CONFLICT : errorText(error, 'Connected synchronization failed.');
    if (isConflict) {
      store.setState({ conflict: error.conflict });
      told.report('conflict', reason);
    } else if (connection.getState().loadDevelopmentRequest) {
      told.report('error', reason);
      next(Math.min(FIRST_RETRY_MS * 2 ** (failures - 1), LONGEST_RETRY_MS));
    } else {
      tellDisconnected();
    }
    settle(reason);
  }

  const lifecycle = createProjectionSyncLifecycle({
    timers,
    onStart: () => cancelNext(),
    onFailure: fail,
  });

  /** Reads on from there after the app's next start; what was put aside is looked at again then. */
  async function keepCursor(deviceId: string, reached: number): Promise<void> {
    cursor = reached;
    if (aside.refused.length === 0) await cursors.advance(ownerUserId, deviceId, reached);
  }

  const recount = (deviceId: string) => ({
    ...recountMark,
    async set() {
      await recountMark.set();
      await cursors.clear(ownerUserId, deviceId);
    },
  });

  async function takeOver(changes: readonly PulledChange[], attempt: SyncAttempt): Promise<void> {
    attempt.assertCurrent();
    const repository = workbench.repository();
    if (changes.length > 0) {
      aside = await applyPulledLoadDevelopmentChanges({
        repository,
        changes: [...aside.refused, ...changes],
      });
    }
    attempt.assertCurrent();
  }

  async function pass(
    api: LoadDevelopmentRequest,
    device: LoadDevelopmentDeviceRegistration,
    attempt: SyncAttempt,
  ): Promise<UnifiedSyncResult> {
    cursor ??= (await cursors.load(ownerUserId, device.id)).cursor;
    return synchronizeUnifiedLoadDevelopmentWorkspace({
      repository: workbench.repository(),
      api,
      device,
      cursor,
      recount: recount(device.id),
      landmark,
      chamberingOf: ports.chamberingOf,
      timers,
      onPulledChanges: (changes) => takeOver(changes, attempt),
      onCursor: (reached) => keepCursor(device.id, reached),
    });
  }

  async function moveAttachments(
    api: LoadDevelopmentRequest,
    { scopes }: UnifiedSyncResult,
    attempt: SyncAttempt,
  ): Promise<AttachmentSyncCounts> {
    const { attemptId } = attempt;
    const repository = workbench.repository();
    const attachments = { repository, api, files, sha256: ports.sha256, isInterrupted: attempt.isFollowed };
    storageTrace('sync.attachments.start', { attemptId });
    const canonicalProfileIdByLocalId = new Map(
      [...scopes].map(([id, { scope }]) => [id, scope.rifleProjectileProfileId]),
    );
    const sent = await synchronizePendingLoadDevelopmentAttachments({
      ...attachments,
      canonicalProfileIdByLocalId,
    });
    attempt.assertCurrent();
    const skipRecordKeys = new Set<string>();
    for (const { recordType, recordId, localUri } of await repository.listPendingMediaTransfers()) {
      if ((await files.info(localUri)).exists) skipRecordKeys.add(`${recordType}:${recordId}`);
    }
    const got = await restoreCanonicalLoadDevelopmentAttachments({
      ...attachments,
      accountId: ownerUserId,
      snapshot: await repository.loadSnapshot(),
      skipRecordKeys,
    });
    attempt.assertCurrent();
    storageTrace('sync.attachments.complete', { attemptId });
    return {
      uploaded: sent.uploaded,
      downloaded: got.downloaded,
      missing: sent.missing + got.missing,
      tooLarge: sent.tooLarge,
      pending: sent.pending + got.pending,
    };
  }

  function tellResult(commands: number, moved: AttachmentSyncCounts): void {
    const { notices, workspaceProblems } = store.getState();
    const isKeptBack = notices.length + Object.keys(workspaceProblems).length > 0;
    const { isInStep, detail } = passResult(commands, moved, isKeptBack);
    // What was saved while the pass ran goes with the next one, which follows at once.
    const isEmpty = workbench.getState().snapshot.profiles.length === 0;
    if (isInStep) told.report('synchronized', isEmpty ? NOTHING_YET : detail);
    else told.reportAfter(WORTH_SAYING_MS, 'queued', detail);
  }

  /** What was pulled is no news for the server. */
  async function showPulled(): Promise<void> {
    isShowingPulled = true;
    await workbench.refresh().finally(() => {
      isShowingPulled = false;
    });
  }

  /** What was saved while the attempt ran may have come too late for it. */
  function followUp(deviceId: string, projectionToken: string, remainingCommandCount: number): void {
    const accountId = ownerUserId;
    const lastScheduledKey = lastFollowUp;
    const key = nextSuccessfulSyncFollowUpKey({
      accountId,
      deviceId,
      projectionToken,
      remainingCommandCount,
      lastScheduledKey,
    });
    if (!key) return;
    lastFollowUp = key;
    again();
  }

  async function work(api: LoadDevelopmentRequest, token: string, attempt: SyncAttempt): Promise<void> {
    const device = await loadOrCreateDevelopmentDeviceRegistration(secureStore);
    const result = await pass(api, device, attempt);
    storageTrace('sync.effect.result', { attemptId: attempt.attemptId });
    await showPulled();
    const { workspaceProblems, waiting } = result;
    store.setState({
      workspaceProblems,
      notices: [...new Set([...waiting, ...aside.putAside])],
      conflict: null,
    });
    settle(null);
    const moved = await attempt.untimed(() => moveAttachments(api, result, attempt));
    // What was entered meanwhile goes at once. The next attempt also moves the files that are left, and says how it stands.
    if (attempt.isFollowed()) return;
    const left = await workbench.repository().listOutstandingOutbox(500);
    failures = 0;
    store.setState({ isBusy: false });
    tellResult(left.length, moved);
    next(LOOK_EVERY_MS);
    followUp(device.id, token, left.length);
  }

  function tellDisconnected(): void {
    cancelNext();
    lastFollowUp = null;
    if (!ports.isOnline()) {
      told.report('offline', OFFLINE);
      return;
    }
    told.reportAfter(LOOK_WORTH_SAYING_MS, 'queued', DISCONNECTED);
    next(LONGEST_RETRY_MS);
  }

  /** Until there is something to keep in step, it counts what the server has for this phone. */
  function tellRestore(): void {
    const { phase, outcome } = restore.getState();
    if (!ports.isOnline()) told.report('offline', OFFLINE);
    else if (phase === 'failed') told.report('error', outcome);
    else told.reportAfter(WORTH_SAYING_MS, 'checking', CHECKING);
  }

  /** Starts an attempt if there may be anything to send or to read. */
  function consider(isLook = false): void {
    const { snapshot, phase, openFailure } = workbench.getState();
    const { loadDevelopmentRequest: api } = connection.getState();
    if (phase === 'failed') told.report('error', openFailure);
    if (phase !== 'open') return;
    // Where the server had nothing to restore, another phone may begin at any time.
    const isToRestore = snapshot.profiles.length === 0 && restore.getState().phase !== 'ended';
    if (restore.isRestoring() || isToRestore) {
      tellRestore();
      return;
    }
    if (!api) {
      tellDisconnected();
      return;
    }
    const token = loadDevelopmentProjectionSyncToken(snapshot);
    const own = occasion;
    lifecycle.request(JSON.stringify([token, own]), (attempt) => {
      attempted = own;
      store.setState({ isBusy: !isLook });
      const ms = isLook ? LOOK_WORTH_SAYING_MS : WORTH_SAYING_MS;
      told.reportAfter(ms, 'checking', CHECKING);
      return work(api, token, attempt);
    });
  }

  const stops = [
    workbench.subscribe(({ snapshot, phase }, before) => {
      const isNews = snapshot !== before.snapshot && !isShowingPulled;
      if (isNews || phase !== before.phase) consider();
    }),
    restore.subscribe(({ phase }, before) => {
      if (phase !== before.phase) consider();
    }),
    connection.subscribe(({ loadDevelopmentRequest }, before) => {
      if (loadDevelopmentRequest !== before.loadDevelopmentRequest) again();
    }),
    appState.add((state) => {
      if (state === 'active') again(true);
    }),
    lifecycle.dispose,
    () => cancelNext(),
  ];

  return {
    ...store,

    /** The owner asks for it, also where there is no connection yet. */
    retry: () => anew(),

    /** Ends with the next pass that begins, and fails with a sentence when that does. */
    async passNow(): Promise<void> {
      if (!connection.getState().loadDevelopmentRequest) {
        throw new Error('Connected workspace is not ready; local data remains stored.');
      }
      again();
      const failure = await new Promise<string | null>((end) => awaited.push({ since: occasion, end }));
      if (failure !== null) throw new Error(failure);
    },

    /** Does what the owner chose, and shows it at once: the next touch would save the other version over it. */
    async resolve(request: LoadDevelopmentConflictResolutionRequest): Promise<void> {
      await workbench.repository().resolveSyncConflict(request);
      store.setState({ conflict: null });
      await workbench.refresh();
      again();
    },

    /** Records came from elsewhere than this phone and the server: the server's history is compared with them. */
    recount: recountMark.set,

    close(): void {
      for (const stop of stops) stop();
    },
  };
}

export type SyncDesk = ReturnType<typeof createSyncDesk>;
