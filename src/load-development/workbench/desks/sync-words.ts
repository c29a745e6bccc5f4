import type { AttachmentSyncCounts } from '../../sync/attachments';

// What the app's mark and the settings say of the synchronisation.

export const CHECKING = 'Checking records and retained attachments.';
export const OFFLINE = 'Changes are retained on this device.';
export const DISCONNECTED = 'Local changes are waiting for verification.';
export const CONFLICT = 'Choose the phone or server copy for the conflicted record.';
export const NOTHING_YET = 'There are no load-development records yet.';

const KEPT_BACK = 'Your workspace in Load Development says what is kept back, and why.';

const counted = (count: number, thing: string) => `${count} ${thing}${count === 1 ? '' : 's'}`;

/** What a pass has done, and whether phone and server are in step now. */
export function passResult(
  commands: number,
  { uploaded, downloaded, missing, tooLarge, pending }: AttachmentSyncCounts,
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
  if (isKeptBack) left.push(KEPT_BACK);
  const summary = `${uploaded} uploaded · ${downloaded} downloaded · ${missing} missing · ${tooLarge} over 8 MiB`;
  return { isInStep: left.length === 0, detail: [...left, summary].join(' ') };
}
