/*
 * Stands between the app and the recording module, and turns a missing module or a throwing call
 * into a plain answer. The module is looked for once, when the control is made; after that its
 * methods are reached through `call`, which gives the module's answer or a fallback and remembers
 * the last failure. States fall back to `SAFE_STATE` with that failure in it, lists to an empty
 * one, and yes-or-no questions to false. The types describe what passes between the two sides.
 */
import { errorText } from '../shared/error-text';
import { listOf } from '../shared/stored-values';

/**
 * One press as the module saw it, told for diagnosis whether or not a recording follows from it.
 */
export interface RangeMediaRawEvent {
  keyName: string;
  keyAction: string;
  disposition: string;
  source: string;
}

export interface RangeMediaButtonEvent {
  /** The Android media action, such as "PLAY_PAUSE". */
  action: string;
  keyName: string;
  source: string;
  /** The phone's own recording took the press. */
  handledByNativeCapture: boolean;
}

/**
 * A phase and, when a command came to nothing, the reason; otherwise the reason is null.
 */
export interface RangeCaptureStateEvent {
  capturePhase: string;
  captureLastError: string | null;
}

/** What is known of Range Mode where its module is missing or doesn't answer. Null is what a platform can't tell. */
export const SAFE_STATE = {
  supported: false,
  armed: false,
  desiredArmed: false,
  sessionActive: false,
  captureReady: false,
  sessionCreated: false,
  activityAvailable: false,
  activityControllerAttached: false,
  activityControllerOwned: false,
  activityFallbackAttached: false,
  activityHasWindowFocus: false,
  foregroundOnly: false,
  backgroundServiceUsed: false,
  rangeServiceState: 'DISARMED',
  notificationVisible: false as boolean | null,
  recordAudioPermissionGranted: false as boolean | null,
  postNotificationsPermissionGranted: false as boolean | null,
  notificationsEnabled: false as boolean | null,
  externalAudioRouteConnected: false as boolean | null,
  capturePhase: 'IDLE',
  captureConfigured: false,
  configuredAction: null as string | null,
  /** Of the account that recordings are made for. */
  accountScopeHash: null as string | null,
  pendingCaptureJobCount: 0,
  captureLastError: null as string | null,
  sendTransportState: 'WAITING_FOR_JS_AUTH_UPLOAD',
  ownershipMode: 'NONE',
  audioFocusRequested: false,
  audioFocusRequestActive: false,
  audioFocusGranted: false as boolean | null,
  audioFocusRequestMode: 'GAIN',
  audioFocusState: 'NOT_REQUESTED',
  audioFocusRequestResult: 'NOT_REQUESTED',
  silentPlaybackUsed: false,
  silentPlaybackActive: false,
  silentPlaybackVolume: 0,
  playerPlayWhenReady: false,
  playerPlaybackState: 'UNAVAILABLE',
  playerSuppressionReason: 'NONE',
  audioRoute: 'unavailable',
  audioOutputs: [] as string[],
  musicActive: false as boolean | null,
  sessionPlaybackState: 'UNAVAILABLE',
  sessionPlaybackActions: null as unknown,
  diagnosticReason: 'module_unavailable',
  lastError: null as string | null,
  lastControllerPackage: null as string | null,
  lastAcceptedAction: null as string | null,
  lastEventAt: null as string | number | null,
  lastRawEventAt: null as unknown,
  lastRawEvent: null as RangeMediaRawEvent | null,
  rawEventCount: 0,
  acceptedEventCount: 0,
  duplicateEventCount: 0,
};

/**
 * Taken from the value above, so a new field needs a default there. The casts widen the fields
 * that may hold null or a list, which would otherwise be typed by their default alone.
 */
export type RangeMediaState = typeof SAFE_STATE;

/** A recording that the phone made by itself and that waits for the app to send it. */
export interface RangeCaptureJob {
  jobId: string;
  status: string;
  accountScopeHash: string;
  /**
   * Made from the job's id, so it is the same after a restart, and sending again can be recognised
   * as a repeat.
   */
  idempotencyKey: string;
  mimeType: string;
  durationMs: number;
  /**
   * Of the whole WAV file with its header, not of the samples alone.
   */
  byteLength: number;
  audioSha256: string;
  audioUri: string;
}

/**
 * Ties each event's name to what it carries, so that `addListener` can check a handler against the
 * name it is given for.
 */
interface RangeMediaEvents {
  onMediaButton: RangeMediaButtonEvent;
  onMediaDiagnostic: RangeMediaRawEvent;
  onSessionState: RangeMediaState;
  onCaptureState: RangeCaptureStateEvent;
  onCaptureJob: unknown;
}

/** What listens to the earbud and records, also in the background. Its calls answer at once. */
export interface RangeMediaModule {
  getState(): RangeMediaState;
  /**
   * Answers before the microphone is open: `desiredArmed` is true at once, while `armed` follows
   * later and is told by `onSessionState`.
   */
  arm(): RangeMediaState;
  refresh(): RangeMediaState;
  disarm(): RangeMediaState;
  /**
   * Needed before presses are recorded. Recordings made from then on belong to this account.
   */
  configureCapture(accountId: string, mediaAction: string): RangeMediaState;
  clearCaptureConfiguration(): RangeMediaState;
  listPendingCaptureJobs(): RangeCaptureJob[];
  /**
   * Takes the job off the list, so it should follow a finished upload. False means that no such
   * job was waiting.
   */
  acknowledgeCaptureJob(jobId: string): boolean;
  /**
   * Leaves the job waiting and notes the message. False means that it no longer waits.
   */
  reportCaptureJobFailure(jobId: string, message: string): boolean;
  addListener<Name extends keyof RangeMediaEvents>(
    name: Name,
    handler: (event: RangeMediaEvents[Name]) => void,
  ): { remove(): void };
}

const CALL_FAILED = 'TallowVane Range Mode native call failed.';

/** The way to the module that never fails, so that the rest of the app goes on without it. */
export function createRangeMediaControl(findModule: () => RangeMediaModule) {
  // Stays null when the search fails, and isn't looked for again, so such a control gives
  // fallbacks for as long as it lives.
  let media: RangeMediaModule | null = null;
  let loadError: string | null = null;
  try {
    media = findModule();
  } catch (error) {
    loadError = errorText(error, 'TallowVane Range Mode could not be registered.');
  }
  // Without a module this keeps the load error, because `call` then returns before it could be
  // cleared.
  let lastError = loadError;

  // `otherwise` is a function because the safe state has to be built after the failure is noted,
  // or it would carry the error of an earlier call.
  function call<Result>(ask: (found: RangeMediaModule) => Result, otherwise: () => Result, failure: string) {
    if (!media) return otherwise();
    try {
      const answer = ask(media);
      // A good answer from one method clears the failure of another, so `lastError` speaks of the
      // latest call alone.
      lastError = null;
      return answer;
    } catch (error) {
      // `failure` is the text to fall back on when the error has none of its own.
      lastError = errorText(error, failure);
      return otherwise();
    }
  }

  const safeState = (): RangeMediaState => ({
    ...SAFE_STATE,
    diagnosticReason: media ? 'native_call_failed' : 'module_unavailable',
    lastError,
  });
  const stateAfter = (ask: (found: RangeMediaModule) => RangeMediaState) => call(ask, safeState, CALL_FAILED);
  const getState = () => stateAfter((found) => found.getState());

  // Given an event's name first and the handler later, so each listener method below keeps the
  // handler type of its own event.
  const listen =
    <Name extends keyof RangeMediaEvents>(name: Name) =>
    (handler: (event: RangeMediaEvents[Name]) => void): (() => void) => {
      const subscription = call(
        (found) => found.addListener(name, handler),
        () => null,
        CALL_FAILED,
      );
      // When subscribing failed there is no subscription, and stopping does nothing.
      return () => subscription?.remove();
    };

  return {
    getDiagnostic() {
      // Asked before the object is built, so `callError` tells how this very call went and not an
      // earlier one.
      const status = getState();
      return {
        platform: 'android',
        moduleName: 'QuenlarkRangeMedia',
        available: media !== null && status.supported,
        loadError,
        callError: lastError,
        status,
      };
    },
    // Asks the module anew each time, so the answer can change, and asking also sets or clears the
    // last error.
    isAvailable: () => media !== null && getState().supported,
    getState,
    arm: () => stateAfter((found) => found.arm()),
    refresh: () => stateAfter((found) => found.refresh()),
    disarm: () => stateAfter((found) => found.disarm()),
    configureCapture: (accountId: string, mediaAction: string) =>
      stateAfter((found) => found.configureCapture(accountId, mediaAction)),
    clearCaptureConfiguration: () => stateAfter((found) => found.clearCaptureConfiguration()),

    // What the module gives is checked before it is used: entries that are null or have another
    // status are left out, and an answer that is no list counts as empty.
    listPendingCaptureJobs: (): RangeCaptureJob[] =>
      call(
        (found) =>
          (listOf(found.listPendingCaptureJobs()) as RangeCaptureJob[]).filter(
            (job) => job?.status === 'PENDING_JS_UPLOAD',
          ),
        () => [],
        'Could not read pending Range Mode jobs.',
      ),
    // False can mean that the job wasn't waiting or that the call failed; the diagnostic would ask
    // anew and so clear the error.
    acknowledgeCaptureJob: (jobId: string): boolean =>
      call(
        (found) => found.acknowledgeCaptureJob(jobId),
        () => false,
        'Could not acknowledge the Range Mode job.',
      ),
    reportCaptureJobFailure: (jobId: string, message: string): boolean =>
      call(
        (found) => found.reportCaptureJobFailure(jobId, message),
        () => false,
        'Could not report the Range Mode job failure.',
      ),

    addMediaButtonListener: listen('onMediaButton'),
    addDiagnosticListener: listen('onMediaDiagnostic'),
    addStateListener: listen('onSessionState'),
    addCaptureStateListener: listen('onCaptureState'),
    addCaptureJobListener: listen('onCaptureJob'),
  };
}

export type RangeMediaControl = ReturnType<typeof createRangeMediaControl>;
