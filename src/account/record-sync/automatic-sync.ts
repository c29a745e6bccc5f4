import type { Session } from '../../core/session';
import type { DocumentStore } from '../../document/document-store';
import type { Timers } from '../../shared/timers';
import type { RecordSync } from './record-sync';

const DELAY_MS = 1200;
/** While the server doesn't answer, or the last upload failed. */
const DELAY_IN_TROUBLE_MS = 15_000;

export interface AutomaticSyncPorts {
  documents: Pick<DocumentStore, 'latest' | 'subscribe'>;
  session: Pick<Session, 'getState' | 'subscribe' | 'token'>;
  timers: Timers;
  sync: Pick<RecordSync, 'restore' | 'upload' | 'isRefused' | 'serverRevision'>;
}

/**
 * Brings the server's record when somebody is signed in, and from then on uploads what was changed a little later.
 * Gives the function that stops it.
 */
export function startAutomaticSync({ documents, session, timers, sync }: AutomaticSyncPorts): () => void {
  let cancelTimer = () => {};
  let isUploading = false;
  let hasFailed = false;
  let isStopped = false;

  function arm(): void {
    cancelTimer();
    cancelTimer = () => {};
    if (isStopped) return;
    const { pendingSync, settings } = documents.latest();
    const { authPhase, transportOnline } = session.getState();
    if (authPhase !== 'signedIn' || !settings.autoSync || !pendingSync) return;
    if (!session.token() || sync.isRefused()) return;
    cancelTimer = timers.after(transportOnline && !hasFailed ? DELAY_MS : DELAY_IN_TROUBLE_MS, upload);
  }

  async function upload(): Promise<void> {
    if (isUploading) return;
    isUploading = true;
    try {
      await sync.upload();
      hasFailed = false;
    } catch {
      hasFailed = true;
    } finally {
      isUploading = false;
      arm();
    }
  }

  const stops = [
    documents.subscribe(arm),
    session.subscribe((state, before) => {
      const hasSignedIn = state.authPhase === 'signedIn' && before.authPhase !== 'signedIn';
      if (state.transportOnline && !before.transportOnline) hasFailed = false;
      // Signing in has brought the record already; a session kept from the last time has not.
      if (hasSignedIn && state.transportOnline && sync.serverRevision() === 0) sync.restore();
      arm();
    }),
  ];
  arm();
  return () => {
    isStopped = true;
    arm();
    for (const stop of stops) stop();
  };
}
