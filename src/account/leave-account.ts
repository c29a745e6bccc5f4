import type { Core } from '../core/core';
import { awaitsReader } from '../document/join/overruled-edits';
import { latestRun } from '../shared/latest-run';
import { createDevelopmentSyncState } from './development-session/sync-state';
import type { createFormerAccounts } from './former-accounts';
import { onlyHere } from './only-here';
import type { RecordSync } from './record-sync/record-sync';
import { askToSignOut, type SignOutDoubt } from './sign-out';

/** Nobody who signs out waits longer than this for an answer, nor for what is sent on the occasion. */
const ANSWER_WITHIN_MS = 3000;

/** Somebody else's, so nothing is said of what they are or whose. */
export const OTHERS_WAIT =
  'Another account’s changes still wait on this phone. Their owner has to sign in here before you give it away.';

/** The server lets nobody in with the one that this phone signed in with. */
const NEW_PASSWORD_NEEDED =
  'The server has ended this phone’s sign-in, as it does after a new password. Without that one, your record stays closed here once you sign out.';

interface LeavingPorts {
  sync: Pick<RecordSync, 'upload'>;
  formerAccounts: Pick<ReturnType<typeof createFormerAccounts>, 'doOthersWait'>;
  /** Shows that something is being done until it ends. */
  whileWorking(work: Promise<unknown>): void;
  signOut(): Promise<void>;
}

/** The way out of the account, past what its owner should know first. */
export function createLeaving(core: Core, ports: LeavingPorts) {
  const { documents, session, request, platform } = core;
  const { timers, dialogs } = platform;
  const developmentSync = core.subject(createDevelopmentSyncState);
  /** Pressed twice, the button asks or signs out once. */
  const signOuts = latestRun();

  /** Whether something that was changed here may be nowhere else. */
  const isUnsent = () =>
    documents.latest().pendingSync ||
    ['queued', 'error', 'conflict'].includes(developmentSync.getState().state);

  /** Nobody waits longer for a weak signal. */
  async function briefly(exchange: () => Promise<void>): Promise<void> {
    const tooLate = new Promise<void>((resolve) => timers.after(ANSWER_WITHIN_MS, resolve));
    await Promise.race([exchange().catch(() => {}), tooLate]);
  }

  async function doubtOfSigningOut(): Promise<SignOutDoubt | null> {
    // What was heard last may be minutes old, and reception ends on the way to the range.
    if (session.token() !== null) await request('/me', { timeoutMs: ANSWER_WITHIN_MS }).catch(() => {});
    if (session.token() !== null && !session.getState().transportOnline) return 'unreachable';
    const document = documents.latest();
    if (document.pendingSync && document.settings.autoSync && !awaitsReader(document))
      await briefly(ports.sync.upload);
    return isUnsent() ? 'unsent' : null;
  }

  const leftBehind = async () =>
    [
      session.getState().signInEnded ? NEW_PASSWORD_NEEDED : '',
      await onlyHere(core),
      ports.formerAccounts.doOthersWait() ? OTHERS_WAIT : '',
    ].filter(Boolean);

  return async function leaveAccount(): Promise<void> {
    const { isLatest } = signOuts.begin();
    // Before the notice is accepted the record is closed anyway: there is nothing to warn of.
    const isClosed = session.getState().authPhase === 'legalGate';
    const asking = isClosed ? Promise.resolve(null) : doubtOfSigningOut();
    const looking = asking.then(() => (isClosed ? [] : leftBehind()));
    // Shown like any other action, but no other one holds it up.
    ports.whileWorking(looking);
    const doubt = await asking;
    const left = await looking;
    if (!isLatest()) return;
    if (doubt || left.length > 0) askToSignOut(dialogs, doubt, left, ports.signOut);
    else await ports.signOut();
  };
}
