import { createStore } from 'zustand/vanilla';
import {
  type DevelopmentSession,
  ESTABLISHING,
} from '../../../../account/development-session/development-session';
import type { LoadDevelopmentRequest } from '../../../../account/development-session/request';
import type { Files } from '../../../../platform/files';
import type { Platform } from '../../../../platform/platform';
import { errorText } from '../../../../shared/error-text';
import type { Timers } from '../../../../shared/timers';
import type { LoadDevelopmentSnapshot } from '../../../model/records/snapshot';
import { fetchCanonicalAndroidRestore } from '../../../restore/owner-workspace';
import { restoreCanonicalLoadDevelopmentAttachments } from '../../../sync/fetch-attachments';
import { canonicalLoadDevelopmentMediaCandidates } from '../../../sync/named-files';
import type { Workbench } from '../../workbench';

export interface RestorePorts {
  workbench: Workbench;
  files: Files;
  sha256: Platform['sha256'];
  timers: Timers;
  connection: Pick<DevelopmentSession, 'getState' | 'subscribe' | 'reconnect'>;
}

export interface OwnerRestoreState {
  /** First come the records, and then their photos and files. */
  phase: 'waiting' | 'records' | 'files' | 'failed' | 'ended';
  /** What is being done, and how much of it is done; null while nothing is. */
  doing: string | null;
  /** What came of it. */
  outcome: string;
  /** What stays on the server, and why. */
  leftOut: readonly string[];
}

const WAITING: OwnerRestoreState = { phase: 'waiting', doing: null, outcome: '', leftOut: [] };

const NOT_FETCHED = 'Your load development could not be brought from the server.';
const NOT_REACHED = 'The server could not be reached.';

const restoredText = ({ plans, runs }: Pick<LoadDevelopmentSnapshot, 'plans' | 'runs'>): string =>
  `Your load development is here again · plans: ${plans.length} · runs: ${runs.length}`;

/** Whether the records may still arrive: until then no workspace is begun. */
export const areRecordsToCome = ({ phase, doing }: OwnerRestoreState): boolean =>
  phase === 'records' || (phase === 'waiting' && doing !== null);

/** Gives a phone without any workspace all that its owner has ever developed. */
export function createOwnerRestore({ workbench, connection, timers, ...ports }: RestorePorts) {
  const { ownerUserId } = workbench;
  const { setState, ...store } = createStore<OwnerRestoreState>(() => WAITING);
  let isOwnerHere = true;

  function tell(doing: string | null): void {
    if (!isOwnerHere) throw new Error('The signed-in account changed.');
    if (doing !== store.getState().doing) setState({ doing });
  }

  const isEmpty = () => workbench.getState().snapshot.profiles.length === 0;

  async function restoreRecords(api: LoadDevelopmentRequest): Promise<void> {
    // What an earlier try saved may not have been shown.
    await workbench.refresh();
    if (!isEmpty()) return;
    tell('Fetching your load development');
    const { snapshot, receipts, warnings } = await fetchCanonicalAndroidRestore({
      api,
      ownerUserId,
      timers,
      onRead: (read, all) => tell(`Reading your records · ${Math.floor((read / all) * 100)} %`),
    });
    const { profiles, templates } = snapshot;
    // Whoever has begun a workspace meanwhile gets the others by synchronising.
    if (!isEmpty()) return;
    if (profiles.length + templates.length > 0) {
      tell('Saving your records');
      await workbench.repository().restoreCanonicalOwnerSnapshotAtomic(snapshot, receipts, timers);
      await workbench.refresh();
      setState({ outcome: restoredText(snapshot) });
    }
    setState({ leftOut: warnings });
  }

  async function restoreFiles(api: LoadDevelopmentRequest): Promise<void> {
    const { snapshot } = workbench.getState();
    const all = canonicalLoadDevelopmentMediaCandidates(snapshot).length;
    let asked = 0;
    const counted: LoadDevelopmentRequest = (path, options) => {
      asked += 1;
      tell(`Photos and files · ${asked} of ${all}`);
      return api(path, options);
    };
    await restoreCanonicalLoadDevelopmentAttachments({
      ...ports,
      repository: workbench.repository(),
      api: counted,
      accountId: ownerUserId,
      snapshot,
      // What the owner enters meanwhile goes to the server first, and the other files come with that.
      isInterrupted: () => workbench.getState().snapshot !== snapshot,
    });
  }

  async function restore(api: LoadDevelopmentRequest): Promise<void> {
    setState({ ...WAITING, phase: 'records' });
    try {
      await restoreRecords(api);
      setState({ phase: 'files' });
      // Synchronisation goes on with what is missing, and says so.
      await restoreFiles(api).catch(() => {});
      setState({ phase: 'ended', doing: null });
    } catch (error) {
      const reason = errorText(error, NOT_REACHED);
      setState({ phase: 'failed', doing: null, outcome: `${NOT_FETCHED} ${reason}` });
    }
  }

  /** Begins once there is a connection, if the phone has no workspace. */
  function consider(): void {
    const { loadDevelopmentRequest: api, connectedDevelopmentReason } = connection.getState();
    if (store.getState().phase !== 'waiting' || workbench.getState().phase !== 'open') return;
    const isConnecting = isEmpty() && connectedDevelopmentReason === ESTABLISHING;
    if (api && isEmpty()) void restore(api);
    else tell(isConnecting ? 'Connecting to the server' : null);
  }

  function again(): void {
    const isConnected = connection.getState().loadDevelopmentRequest !== null;
    if (isConnected && store.getState().phase === 'failed') setState(WAITING);
    consider();
  }

  /** It tells how much there is: once there is more, or less, it is no news any more. */
  function forgetOldNews(): void {
    const { phase, outcome } = store.getState();
    const isOld =
      phase !== 'failed' && outcome !== '' && outcome !== restoredText(workbench.getState().snapshot);
    if (isOld) setState({ outcome: '' });
  }

  const stops = [
    workbench.subscribe(consider),
    workbench.subscribe(forgetOldNews),
    connection.subscribe(({ loadDevelopmentRequest }, before) => {
      if (loadDevelopmentRequest !== before.loadDevelopmentRequest) again();
      else consider();
    }),
  ];

  return {
    ...store,

    /** Records or files are still to come: nothing is synchronised meanwhile. */
    isRestoring: (): boolean => ['records', 'files'].includes(store.getState().phase),

    /** The owner asks for it, also where there is no connection yet. */
    retry(): void {
      if (!connection.getState().loadDevelopmentRequest) connection.reconnect();
      again();
    },

    /** All that the server keeps, for a look at it. */
    async fetchServerSnapshot(): Promise<LoadDevelopmentSnapshot> {
      const { loadDevelopmentRequest: api } = connection.getState();
      if (!api) throw new Error('Authenticated server lookup is unavailable.');
      return (await fetchCanonicalAndroidRestore({ api, ownerUserId, timers })).snapshot;
    },

    close(): void {
      isOwnerHere = false;
      for (const stop of stops) stop();
    },
  };
}

export type OwnerRestore = ReturnType<typeof createOwnerRestore>;
