/*
 * Starts the parts of the app that work by themselves and bundles their stopping into one
 * function. Each creator in `WATCHING` is passed to `core.subject`, and the `watch` of the result
 * gives back its own stop function. A new subject joins by being added to that list.
 */
import { createAccount } from '../account/account';
import { createDevelopmentSession } from '../account/development-session/development-session';
import { createInvitations } from '../account/invitations/invitations';
import { createUpdates } from '../account/updates/updates';
import { createDevices } from '../chronograph/devices/devices';
import type { Core, CreateSubject } from '../core/core';
import { createRememberedTime } from '../core/remembered-time';
import { createLoadDevelopmentStart } from '../load-development/load-development';
import { createEndedWarnings } from '../records/charges/watch-warnings';
import { createReloading } from '../reloading/reloading';
import { createTargets } from '../targets/targets';
import { createAppVoice } from '../voice/voice';
import { createPhotoRecovery } from './photo-recovery';

/** The subjects that follow something for as long as the app runs. */
const WATCHING: readonly CreateSubject<{ watch(): () => void }>[] = [
  createRememberedTime,
  createAccount,
  createDevelopmentSession,
  createInvitations,
  createUpdates,
  createAppVoice,
  createDevices,
  createTargets,
  createReloading,
  createEndedWarnings,
  createPhotoRecovery,
  createLoadDevelopmentStart,
];

/** Starts what runs by itself; gives the function that stops it. */
export function watchSubjects(core: Core): () => void {
  const stops = [
    core.platform.appState.add((state) => {
      // Saves on every state but `active`, because the app may be ended while it is in the
      // background.
      if (state !== 'active') core.documents.saveNow();
    }),
    ...WATCHING.map((create) => core.subject(create).watch()),
  ];
  // Stops in the order of starting: the saving listener first, then the subjects as listed.
  return () => {
    for (const stop of stops) stop();
  };
}
