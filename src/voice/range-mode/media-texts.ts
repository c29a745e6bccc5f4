import type { RangeMediaRawEvent, RangeMediaState } from '../../platform/range-media-control';
import { spaced } from '../../shared/words';
import type { VoiceState } from '../voice-state';

/**
 * What must be so before an earbud press can arrive, in the order in which the shooter would mend it. What a platform
 * can't tell keeps nobody from trying.
 */
const REQUIREMENTS: [
  isMet: (state: RangeMediaState) => boolean,
  otherwise: (state: RangeMediaState) => string,
][] = [
  [({ supported }) => supported, () => 'Native media control is unavailable.'],
  [({ desiredArmed }) => desiredArmed, () => 'Range Mode is not armed.'],
  [
    ({ backgroundServiceUsed, foregroundOnly }) => backgroundServiceUsed || foregroundOnly,
    () => 'The persistent Android Range Mode service is not active.',
  ],
  [({ sessionCreated }) => sessionCreated, () => 'Android media session is not active.'],
  [
    ({ externalAudioRouteConnected }) => externalAudioRouteConnected !== false,
    () => 'Range Mode stays armed but is waiting for a connected earbud or headset.',
  ],
  [
    ({ audioFocusRequested }) => audioFocusRequested,
    () => 'TallowVane has not requested Range Mode audio focus.',
  ],
  [
    ({ audioFocusGranted }) => audioFocusGranted !== false,
    ({ audioFocusState }) => `Android did not grant TallowVane audio focus (${audioFocusState}).`,
  ],
  [
    ({ silentPlaybackUsed, playerPlayWhenReady }) => silentPlaybackUsed && playerPlayWhenReady,
    () => 'TallowVane media-key ownership playback is not active.',
  ],
  [
    ({ silentPlaybackActive }) => silentPlaybackActive,
    ({ playerPlaybackState }) =>
      `TallowVane ownership playback is still recovering (${playerPlaybackState}).`,
  ],
  [({ captureReady, sessionActive }) => captureReady && sessionActive, () => 'Range Mode is not ready.'],
];

export function rangeMediaReadiness(state: RangeMediaState): { ready: boolean; message: string } {
  const unmet = REQUIREMENTS.find(([isMet]) => !isMet(state));
  if (unmet) return { ready: false, message: unmet[1](state) };
  return {
    ready: true,
    message:
      'Range Mode service owns audio focus and is ready for an Android media event in the background or foreground.',
  };
}

export const rangeMediaRawEventSummary = (event: RangeMediaRawEvent | null): string =>
  event ? `${event.keyName} ${event.keyAction} · ${event.disposition} · ${event.source}` : 'none';

/** What to tell when the learning window ends without a press of a button that can be learned. */
export function rangeMediaLearningTimeout(state: RangeMediaState, baselineRawEventAt: unknown): string {
  const { ready, message } = rangeMediaReadiness(state);
  if (!ready) {
    return `TALLOWVANE CAPTURE WAS NOT READY — ${message} No earbud compatibility conclusion was made.`;
  }
  if (state.lastRawEvent && state.lastRawEventAt !== baselineRawEventAt) {
    return `ANDROID EVENT RECEIVED: ${rangeMediaRawEventSummary(state.lastRawEvent)}. It was not accepted as a learnable media action.`;
  }
  return 'NO ANDROID MEDIA EVENT RECEIVED — Android delivered no standard media event during the 15-second learning window.';
}

const timeOfDay = (at: string | number | null) => (at === null ? 'none' : new Date(at).toLocaleTimeString());

/** Whether the module's own service stands behind the armed flag, and why it no longer does. */
export function rangeModeStatus({ rangeModeArmed, rangeModeEnd, rangeMediaState }: VoiceState): string {
  if (!rangeModeArmed) return rangeModeEnd || 'Range Mode is explicitly disarmed.';
  const { rangeServiceState, foregroundOnly } = rangeMediaState;
  const service = `Range Mode ${spaced(rangeServiceState)}`;
  return foregroundOnly
    ? `${service} — it ends when this page is closed.`
    : `${service} — the persistent Android service remains armed and reports ownership loss instead of silently switching off.`;
}

const reported = (flag: boolean | null, yes: string, no: string): string =>
  flag === null ? 'NOT REPORTED' : flag ? yes : no;

/** The module's state, line by line, for whoever has to find out why a press doesn't arrive. */
export function rangeModeDiagnostics(isAvailable: boolean, state: RangeMediaState): string[] {
  return [
    `Native control: ${isAvailable ? 'READY' : 'NOT REGISTERED'}`,
    `Capture: ${spaced(state.capturePhase)} · Desired armed: ${state.desiredArmed ? 'YES' : 'NO'} · Pending sends: ${state.pendingCaptureJobCount}`,
    `Session: ${state.sessionActive ? 'ACTIVE' : 'OFF'}`,
    `Media ownership: ${state.captureReady ? 'TALLOWVANE READY' : 'RECOVERING'} · Mode: ${state.ownershipMode} · Persistent notification: ${state.notificationVisible ? 'VISIBLE' : 'NOT REPORTED'}`,
    `Audio focus: ${reported(state.audioFocusGranted, 'GRANTED', 'NOT GRANTED')} · ${state.audioFocusState} · Result ${state.audioFocusRequestResult}`,
    `Silent ownership playback: ${state.silentPlaybackActive ? 'PLAYING' : 'NOT PLAYING'} · Player ${state.playerPlaybackState} · Volume ${state.silentPlaybackVolume}`,
    `Diagnostic: ${state.diagnosticReason}${state.lastError ? ` · Error: ${state.lastError}` : ''}`,
    `Audio route: ${state.audioRoute || 'unknown'}`,
    `Outputs: ${state.audioOutputs.join(' · ') || 'none reported'}`,
    `Android music-active signal: ${reported(state.musicActive, 'YES', 'no')}`,
    `Last accepted action: ${state.lastAcceptedAction || 'none'} · ${timeOfDay(state.lastEventAt)}`,
    `Last raw event: ${rangeMediaRawEventSummary(state.lastRawEvent)}`,
  ];
}

/** The same in short, beside the button that learns an earbud. */
export const earbudDiagnostics = (state: RangeMediaState): string[] => [
  `Service ${spaced(state.rangeServiceState)} · Capture ${spaced(state.capturePhase)} · Route ${state.audioRoute}`,
  `Focus ${reported(state.audioFocusGranted, 'GRANTED', 'NOT GRANTED')} · Ownership ${state.captureReady ? 'READY' : 'RECOVERING'} · Pending sends ${state.pendingCaptureJobCount}`,
  `Last raw: ${rangeMediaRawEventSummary(state.lastRawEvent)}`,
];
