/*
 * Plays the Android range media module in memory, so tests can press the earbud, lose it or break
 * a call. The state and the job queue live in the closure, and the module, the presses and the
 * faults all work on them. Arming notes the wish, and refresh or a change of the earbud settles
 * whether capture is ready. A press then runs through listening and sending, queues a job and
 * tells the listeners.
 */
import {
  createRangeMediaControl,
  type RangeCaptureJob,
  type RangeMediaModule,
  type RangeMediaState,
  SAFE_STATE,
} from '../../platform/range-media-control';
import { sha256Bytes, sha256Text } from '../../shared/sha256';

/**
 * Laid over the state once capture is ready. When readiness goes, just captureReady and
 * sessionActive are taken back, and the other fields keep their last values.
 */
const READY: Partial<RangeMediaState> = {
  captureReady: true,
  sessionActive: true,
  audioFocusRequested: true,
  audioFocusGranted: true,
  audioFocusState: 'GRANTED',
  silentPlaybackUsed: true,
  silentPlaybackActive: true,
  playerPlayWhenReady: true,
};

/** The app's Android module in a test's hands. Like the real service it goes on when the app ends. */
export function scriptedRangeMedia(files: Map<string, Uint8Array>) {
  let state: RangeMediaState = { ...SAFE_STATE, supported: true, externalAudioRouteConnected: true };
  let jobs: RangeCaptureJob[] = [];
  let recordings = 0;
  let events = 0;
  const reported: string[] = [];
  // Names of module calls that shall throw; a test adds and deletes them while the app runs.
  const broken = new Set<string>();
  const listeners = new Map<string, Set<(event: unknown) => void>>();

  const emit = (name: string, event: unknown) => {
    // Loops over a copy, so a handler that adds or removes listeners doesn't alter who gets the
    // current event.
    for (const listener of [...(listeners.get(name) ?? [])]) listener(event);
  };
  const change = (next: Partial<RangeMediaState>): RangeMediaState => {
    // The job count is taken afresh with each change, so whoever alters the queue has to call this
    // afterwards.
    state = { ...state, ...next, pendingCaptureJobCount: jobs.length };
    return state;
  };
  /** Ownership comes and goes with the earbud and the audio focus, as long as the service is wanted. */
  const settle = (next: Partial<RangeMediaState>) => {
    change(next);
    // All three are needed. No function here takes the focus out of 'LOST', so after loseFocus
    // neither refresh nor a found earbud makes capture ready again.
    const isReady =
      state.desiredArmed && state.externalAudioRouteConnected && state.audioFocusState !== 'LOST';
    return change(isReady ? READY : { captureReady: false, sessionActive: false });
  };
  const unlessBroken = <Answer>(name: string, answer: () => Answer): Answer => {
    if (broken.has(name)) throw new Error(`${name} failed.`);
    return answer();
  };

  const module: RangeMediaModule = {
    getState: () => unlessBroken('getState', () => state),
    // Doesn't settle, so right after arming captureReady is what it was before; refresh brings it
    // up.
    arm: () => unlessBroken('arm', () => change({ desiredArmed: true, rangeServiceState: 'ARMED_IDLE' })),
    // The service comes up a moment after it was asked to.
    refresh: () => settle(state.desiredArmed ? { backgroundServiceUsed: true, sessionCreated: true } : {}),
    disarm: () =>
      settle({
        desiredArmed: false,
        backgroundServiceUsed: false,
        sessionCreated: false,
        rangeServiceState: 'DISARMED',
      }),
    configureCapture: (accountId, configuredAction) =>
      change({ captureConfigured: true, configuredAction, accountScopeHash: sha256Text(accountId) }),
    clearCaptureConfiguration() {
      // A recording under way is dropped: the phase falls back to IDLE with its event, and no job
      // is queued.
      if (state.capturePhase === 'LISTENING') {
        change({ capturePhase: 'IDLE' });
        emit('onCaptureState', { capturePhase: 'IDLE', captureLastError: null });
      }
      return change({ captureConfigured: false, configuredAction: null, accountScopeHash: null });
    },
    listPendingCaptureJobs: () => unlessBroken('listPendingCaptureJobs', () => jobs),
    acknowledgeCaptureJob: (jobId) =>
      unlessBroken('acknowledgeCaptureJob', () => {
        // Makes a new array instead of altering the old one, so a list handed out earlier stays as
        // it was. An unknown id changes nothing and is still answered with true.
        jobs = jobs.filter((job) => job.jobId !== jobId);
        change({});
        return true;
      }),
    reportCaptureJobFailure: (_, message) => reported.push(message) > 0,
    addListener(name, handler) {
      const own = listeners.get(name) ?? new Set();
      listeners.set(name, own.add(handler as (event: unknown) => void));
      return { remove: () => void own.delete(handler as (event: unknown) => void) };
    },
  };

  // The parameter hides the outer change function, so the state isn't touched: the pending count
  // follows with the next change, and no event is sent.
  function record(change: Partial<RangeCaptureJob> = {}): RangeCaptureJob {
    recordings += 1;
    // Real bytes, so that length and hash agree with the file: 'recording 1' has 11 bytes. A test
    // passes its own fields to make them disagree.
    const audio = new TextEncoder().encode(`recording ${recordings}`);
    // The counter is padded into the shape of a UUID, so the first id ends in 000000000001 and no
    // two are alike.
    const jobId = `00000000-0000-0000-0000-${String(recordings).padStart(12, '0')}`;
    const job: RangeCaptureJob = {
      jobId,
      status: 'PENDING_JS_UPLOAD',
      accountScopeHash: state.accountScopeHash ?? '',
      idempotencyKey: `range-voice-${sha256Text(jobId)}`,
      mimeType: 'audio/wav',
      durationMs: 2400,
      byteLength: audio.length,
      audioSha256: sha256Bytes(audio),
      audioUri: `file:///documents/range/${jobId}.wav`,
      ...change,
    };
    files.set(job.audioUri, audio);
    jobs = [...jobs, job];
    return job;
  }

  return {
    module,
    reported,
    broken,
    // Each call wraps the same module anew, as an app that starts again would find the service
    // with its jobs.
    control: () => createRangeMediaControl(() => module),
    waiting: () => jobs.map(({ jobId }) => jobId),
    /** Puts a recording into the queue without telling the app. */
    record,

    /** A press of a button of the earbud: the learned one records, stops and queues by itself. */
    press(action = 'PLAY_PAUSE'): void {
      // If one of the three fails, the press is still reported to the app with the flag false, but
      // records nothing.
      const handledByNativeCapture =
        state.captureReady && state.captureConfigured && action === state.configuredAction;
      const raw = { keyName: 'HEADSETHOOK', keyAction: 'DOWN', disposition: 'ACCEPTED', source: 'session' };
      // A counter serves as the time, so two presses in the same millisecond still differ.
      change({ lastRawEvent: raw, lastRawEventAt: ++events });
      emit('onMediaDiagnostic', raw);
      emit('onMediaButton', { action, keyName: raw.keyName, source: raw.source, handledByNativeCapture });
      if (!handledByNativeCapture) return;
      // The first press goes from IDLE to LISTENING and ends there. The second goes to SENDING,
      // queues the job, returns to IDLE and then announces it.
      const capturePhase = state.capturePhase === 'LISTENING' ? 'SENDING' : 'LISTENING';
      change({ capturePhase });
      emit('onCaptureState', { capturePhase, captureLastError: null });
      if (capturePhase === 'LISTENING') return;
      // Must come before onCaptureJob, so that an app that lists the jobs on that event finds this
      // one.
      record();
      change({ capturePhase: 'IDLE' });
      emit('onCaptureState', { capturePhase: 'IDLE', captureLastError: null });
      emit('onCaptureJob', {});
    },

    loseEarbud: () =>
      emit('onSessionState', settle({ externalAudioRouteConnected: false, audioRoute: 'speaker' })),
    findEarbud: () =>
      emit('onSessionState', settle({ externalAudioRouteConnected: true, audioRoute: 'earbud' })),
    loseFocus: () => emit('onSessionState', settle({ audioFocusGranted: false, audioFocusState: 'LOST' })),
    /** As when the microphone is closed from outside. */
    end: (lastError: string) => {
      // Disarms without an event, so the app learns of the end and its reason from the single one
      // below.
      module.disarm();
      emit('onSessionState', change({ lastError }));
    },
    // Only sends the event; the phase that getState tells stays the same.
    failCapture: (captureLastError: string) =>
      emit('onCaptureState', { capturePhase: 'NEEDS_ATTENTION', captureLastError }),
  };
}

export type ScriptedRangeMedia = ReturnType<typeof scriptedRangeMedia>;
