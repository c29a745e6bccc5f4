import type { Core } from '../core/core';

/** The camera needs much memory, and Android may end the app behind it. The photo is there when the app opens again. */
export function createPhotoRecovery({ platform, session, alert }: Core) {
  async function recover(): Promise<void> {
    if (!(await platform.photos.recover())) return;
    alert(
      'Your photo is kept',
      'Android closed TallowVane while you took it. Go back to where you took it and press the same button: the photo is used at once.',
    );
  }
  return {
    watch: () =>
      session.subscribe((now, before) => {
        if (now.authPhase !== 'signedIn' || before.authPhase === 'signedIn') return;
        recover().catch((error) => platform.log.warn('The photo of before could not be read', error));
      }),
  };
}
