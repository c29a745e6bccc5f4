/*
 * Turns what is wished, held, noted and waiting into one full state, without keeping or changing
 * anything. The service state is worked out first, and most other fields follow from two
 * questions: is the audio held, and does it own the button now?
 */
import { type RangeMediaState, SAFE_STATE } from '../range-media-control';
import type { HeldAudio } from './held-audio';

interface Known {
  isWished: boolean;
  held: HeldAudio | null;
  /** What was configured, and what happened so far. */
  noted: Partial<RangeMediaState>;
  waiting: number;
}

function serviceState({ isWished, held }: Known): string {
  // The order counts: without held audio there is no button to ask about, and the earbud matters
  // once the button is owned. A route that isn't reported is undefined, not false, and so gives
  // ARMED.
  if (!held) return isWished ? 'STARTING' : 'DISARMED';
  if (!held.ownsButton()) return 'WAITING_FOR_MEDIA_BUTTON';
  return held.facts().externalAudioRouteConnected === false ? 'WAITING_FOR_EARBUD' : 'ARMED';
}

/** All that can be said of Range Mode, and nothing that is only likely. */
export function mediaState(known: Known): RangeMediaState {
  const { isWished, held, noted, waiting } = known;
  const isHeld = held !== null;
  const isReady = held?.ownsButton() ?? false;
  const rangeServiceState = serviceState(known);
  // Later entries win. What was noted replaces the defaults but can't replace `armed` or the other
  // fields worked out here, and the facts of the held audio have the last word.
  return {
    ...SAFE_STATE,
    supported: true,
    notificationVisible: null,
    recordAudioPermissionGranted: isHeld || null,
    postNotificationsPermissionGranted: null,
    notificationsEnabled: null,
    externalAudioRouteConnected: null,
    musicActive: null,
    ...noted,
    armed: isHeld,
    desiredArmed: isWished,
    rangeServiceState,
    diagnosticReason: rangeServiceState.toLowerCase(),
    sessionCreated: isHeld,
    sessionActive: isReady,
    captureReady: isReady,
    pendingCaptureJobCount: waiting,
    ownershipMode: isHeld ? 'SILENT_PLAYBACK' : 'NONE',
    silentPlaybackUsed: isHeld,
    silentPlaybackActive: isReady,
    silentPlaybackVolume: isHeld ? 1 : 0,
    playerPlayWhenReady: isReady,
    ...(isHeld && {
      playerPlaybackState: isReady ? 'PLAYING' : 'INTERRUPTED',
      audioFocusRequested: true,
      audioFocusRequestActive: true,
      // Nobody tells that it was granted; it only shows when another app has it.
      audioFocusGranted: isReady ? null : false,
      audioFocusState: isReady ? 'REQUESTED' : 'WAITING',
      audioFocusRequestResult: 'not reported',
    }),
    ...held?.facts(),
  };
}
