import { createStore } from 'zustand/vanilla';
import { createBusy } from '../../../../core/busy';
import type { Core } from '../../../../core/core';
import { errorText } from '../../../../shared/error-text';
import type { LoadDevelopmentSnapshot } from '../../../model/records/snapshot';
import type { Workbench } from '../../workbench';
import { withLoadDevelopmentTimeout } from '../../writes/time-limit';
import {
  lookupLinkedTargetQr,
  resolveLinkedTargetQrNavigation,
  type ServerTargetRecord,
} from './linked-target-lookup';
import { nextLinkedTargetQrScanRequest, shouldConsumeLinkedTargetQrScanRequest } from './scan-requests';

interface ScanState {
  request: number;
  lastConsumed: number;
  isScanning: boolean;
  /** What the server alone holds of the target that was scanned. */
  serverRecord: ServerTargetRecord | null;
}

interface ScanPorts {
  workbench: Workbench;
  /** Whether what lies open holds something that isn't saved. */
  isPending(): boolean;
  isOnline(): boolean;
  /** All that the server holds of the owner's load development; nothing while it can't be asked. */
  fetchServerSnapshot?: () => Promise<LoadDevelopmentSnapshot>;
  alert: Core['alert'];
}

/** Leads from a printed target to the very plan that it was printed for. */
export function createTargetScans(ports: ScanPorts) {
  const { workbench, isPending, isOnline, fetchServerSnapshot, alert } = ports;
  const { setState, ...store } = createStore<ScanState>(() => ({
    request: 0,
    lastConsumed: 0,
    isScanning: false,
    serverRecord: null,
  }));
  const lookup = createBusy();
  let isOwnerHere = true;

  /** Opens the scanner that was asked for, as soon as there are records to look in. */
  function follow(): void {
    const { request, lastConsumed } = store.getState();
    const ready = workbench.getState().phase === 'open';
    if (shouldConsumeLinkedTargetQrScanRequest(request, lastConsumed, ready)) {
      setState({ lastConsumed: request, isScanning: true });
    }
  }

  const fetchInTime =
    fetchServerSnapshot &&
    (() =>
      withLoadDevelopmentTimeout(fetchServerSnapshot(), {
        operationName: 'Finding the original target record on the server',
      }));

  function assertCurrent(): void {
    if (!isOwnerHere) throw new Error('The signed-in account changed during lookup.');
  }

  async function lookUp(payload: string): Promise<void> {
    const { snapshot } = workbench.getState();
    try {
      const found = await lookup.run('Looking up the original target record', () =>
        lookupLinkedTargetQr(
          snapshot,
          workbench.ownerUserId,
          payload,
          isOnline(),
          fetchInTime,
          assertCurrent,
        ),
      );
      if (found?.source === 'server') setState({ serverRecord: found });
      if (found?.source === 'none') alert('Linked target not opened', found.message);
    } catch (error) {
      alert(
        'Server target lookup failed',
        errorText(error, 'The server could not be reached. Your local records were not changed.'),
      );
    }
  }

  return {
    ...store,
    lookup,
    follow,

    ask(): void {
      setState(({ request }) => ({ request: nextLinkedTargetQrScanRequest(request) }));
      follow();
    },

    closeScanner: () => setState({ isScanning: false }),

    closeServerRecord: () => setState({ serverRecord: null }),

    /** What the scanner read. */
    async openLinkedTargetQr(payload: string): Promise<void> {
      setState({ isScanning: false });
      if (lookup.getState() !== null) return;
      if (isPending()) {
        alert(
          'Keep your changes',
          'Save or confirm the current Load Development inputs before opening the original retained plan. Nothing was changed.',
        );
        return;
      }
      const { snapshot } = workbench.getState();
      const resolution = resolveLinkedTargetQrNavigation(snapshot, workbench.ownerUserId, payload);
      if (resolution.status !== 'resolved') return lookUp(payload);
      workbench.goTo(resolution.route);
      alert(
        'Linked target opened',
        `Opened the original retained plan revision for target ${resolution.binding.printInstance.id}. No plan, run, result, or evidence was changed.`,
      );
    },

    /** The owner has gone: what the server still answers is nobody's business any more. */
    close(): void {
      isOwnerHere = false;
      lookup.drop();
    },
  };
}
