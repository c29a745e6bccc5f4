import { onTestFinished, vi } from 'vitest';
import { createDevelopmentSyncState } from '../../../account/development-session/sync-state';
import { connectedApp } from '../../../account/testing/connected-app';
import { printingPhone } from '../../../paper/testing/printing-phone';
import { openedBench } from '../../workbench/testing/opened-bench';

const LOGO = 'file:///logo.png';

/** A phone of the server's owner with LOAD DEVELOPMENT open: it prints and shares, and picks what the test gives it. */
export async function ownerPhone(server?: Parameters<typeof connectedApp>[2]) {
  const { files, sent, printing, sharing } = printingPhone();
  await files.writeText(LOGO, 'TallowVane');
  let picked = '';
  const photo = { width: 1, height: 1, mediaType: null };
  const app = await connectedApp(
    {},
    () => ({
      files,
      printing,
      sharing,
      logoFile: async () => LOGO,
      photos: {
        pick: async () => ({ ...photo, uri: files.cache + picked, fileName: picked }),
        recover: async () => false,
        show: async () => null,
      },
      documentPicker: {
        pick: async () => [{ uri: files.cache + picked, name: picked, mediaType: null, size: null }],
      },
    }),
    server,
  );
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const bench = await openedBench(app.core);
  const { sync } = bench;
  const isAtRest = () => vi.waitUntil(() => !sync.getState().isBusy);
  onTestFinished(async () => {
    app.connection.isLost = true;
    await isAtRest();
  });
  return {
    ...app,
    ...bench,
    files,
    /** What went to the printer or to another app. */
    sent,

    /** The next file that the owner picks. */
    async give(name: string, content: string | Uint8Array): Promise<void> {
      picked = name;
      const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content;
      await files.writeBytes(files.cache + name, bytes);
    },

    /** Synchronises, files and all; gives how that ended. */
    async synchronise() {
      await sync.passNow();
      await isAtRest();
      return { ...sync.getState(), ...app.core.subject(createDevelopmentSyncState).getState() };
    },
  };
}

export type OwnerPhone = Awaited<ReturnType<typeof ownerPhone>>;
