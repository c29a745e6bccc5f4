import type { DevelopmentSyncState } from '../../../../account/development-session/sync-state';
import { counted } from '../../../../shared/words';
import type { ExchangedFiles } from '../../../sync/exchange';

// What the app's mark and the settings say of the synchronisation.

export const CONFLICT = 'Choose the phone or server copy for the conflicted record.';
const WHERE_TO_CHOOSE =
  'Open LOAD DEVELOPMENT in the menu: until you have chosen there, none of its other records are sent or received.';
const CHECKING = 'Checking records and retained attachments.';
const OFFLINE = 'Changes are retained on this device.';
const DISCONNECTED = 'Local changes are waiting for verification.';
const lastAttempt = (reason: string) => `It tries again by itself. Last attempt: ${reason}`;
const NOTHING_YET = 'There are no load-development records yet.';
const KEPT_BACK = 'Your workspace in Load Development says what is kept back, and why.';

/** An attempt that is over sooner is nothing to read about; least of all one that was merely due. */
const WORTH_SAYING_MS = 500;
const LOOK_WORTH_SAYING_MS = 5000;

const FEW = 3;

/** Files that this phone can only wait for are worth a word, but no care. */
function elsewhereInWords(names: readonly string[]): string[] {
  if (names.length === 0) return [];
  const more = names.length > FEW ? ` and ${names.length - FEW} more` : '';
  const list = names.slice(0, FEW).join(', ');
  const [was, it] = names.length === 1 ? ['it was', 'it'] : ['they were', 'them'];
  return [
    `Neither here nor on the server: ${list}${more}. Only the phone where ${was} added can send ${it}.`,
  ];
}

/** What a pass has done, and whether phone and server are in step now. */
export function passResult(
  commands: number,
  { uploaded, downloaded, missing, tooLarge, pending, elsewhere, toCome, problem }: ExchangedFiles,
  isKeptBack: boolean,
): { isInStep: boolean; detail: string } {
  // Files that the server doesn't take stay on the phone, as their owner was told when they were kept.
  const attachments = pending - tooLarge;
  const left =
    commands + attachments > 0
      ? [
          `${counted(commands, 'record command')} and ${counted(attachments, 'attachment')} still need attention.`,
        ]
      : [];
  if (toCome > 0) left.push(`${toCome} attachment(s) are not yet available on this device.`);
  if (isKeptBack) left.push(KEPT_BACK);
  const counts = `${uploaded} uploaded · ${downloaded} downloaded · ${missing} missing · ${tooLarge} over 8 MiB`;
  const summary = problem ? `${counts}. ${lastAttempt(problem)}` : counts;
  return {
    isInStep: left.length === 0,
    detail: [...left, ...elsewhereInWords(elsewhere), summary].join(' '),
  };
}

interface Ended {
  /** How many queued changes are left. */
  commands: number;
  moved: ExchangedFiles;
  isKeptBack: boolean;
  hasRecords: boolean;
}

/** Tells the rest of the app how it stands. */
export const syncReports = ({
  report,
  reportAfter,
}: Pick<DevelopmentSyncState, 'report' | 'reportAfter'>) => ({
  checking: (isLook = false) =>
    reportAfter(isLook ? LOOK_WORTH_SAYING_MS : WORTH_SAYING_MS, 'checking', CHECKING),
  offline: () => report('offline', OFFLINE),
  disconnected: () => reportAfter(LOOK_WORTH_SAYING_MS, 'queued', DISCONNECTED),
  heldBack: (reason: string) => report('queued', reason),
  failed: (reason: string) => report('error', reason),
  /** The server may well be heard again while this is read. */
  interrupted: (reason: string) => report('error', lastAttempt(reason)),
  conflict: () => report('conflict', `${CONFLICT} ${WHERE_TO_CHOOSE}`),
  ended({ commands, moved, isKeptBack, hasRecords }: Ended): void {
    const { isInStep, detail } = passResult(commands, moved, isKeptBack);
    if (isInStep) report('synchronized', hasRecords ? detail : NOTHING_YET);
    // What was saved while the pass ran goes with the next one, which follows at once.
    else reportAfter(WORTH_SAYING_MS, 'queued', detail);
  },
});
