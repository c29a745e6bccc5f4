/*
 * Runs Range Mode: a first press starts a recording, a second one ends it, and the result is
 * stored as a job until the app acknowledges it. `wish` says whether somebody wants it armed,
 * `held` is the open audio and `recording` the command being said; the calls answer at once from
 * these, while opening and closing the microphone run one after the other behind them. Samples and
 * presses arrive through callbacks that count for the current wish alone. Each way a command can
 * fail leads through `lose`, so that its reason is told.
 */
import { errorText } from '../../shared/error-text';
import { sha256Text } from '../../shared/sha256';
import { storageReason } from '../../shared/storage-reason';
import { systemTimers } from '../../shared/timers';
import { wavFile } from '../../shared/wav';
import type { RangeMediaModule, RangeMediaState } from '../range-media-control';
import type { HeldAudio, HoldAudio } from './held-audio';
import { mediaState } from './media-state';
import { createRecording, type Recording } from './recording';
import { createWaitingRecordings, type RecordingsPorts } from './waiting-recordings';

export interface RangeCapturePorts extends RecordingsPorts {
  hold: HoldAudio;
}

/** Neither phones nor browsers tell which of the button's actions it was. */
const ACTION = 'PLAY_PAUSE';
const SOURCE = 'media session';
const LEAST_MS = 500;
/** By then the second press was lost, and what is said is meant for nobody. */
const MOST_MS = 60_000;

const TOO_SHORT = 'The command was too short to send. Press, speak, and press again.';
const NO_SOUND = 'The microphone gave no sound. Another app or a call may be using it.';
const NO_SECOND_PRESS = 'No second press came within a minute, so nothing was sent.';
const CUT_SHORT = 'Another app’s sound or a call cut the command short. Press and say it again.';
const CLOSED = 'Range Mode has ended: its microphone was closed. Arm it again.';

/** Records between two presses of a media button, and keeps what was said until the app has sent it. */
export function createRangeCapture({ hold, ...ports }: RangeCapturePorts): RangeMediaModule {
  const listeners = new Map<string, Set<(event: never) => void>>();
  const emit = (name: string, event: unknown) => {
    // Goes over a copy, so a listener that removes itself or adds another while it is called
    // doesn't change this round.
    for (const listener of [...(listeners.get(name) ?? [])]) listener(event as never);
  };
  // Called when recordings of an earlier run are found, so the app learns of them without a new
  // press.
  const waiting = createWaitingRecordings(ports, () => emit('onCaptureJob', {}));

  let noted: Partial<RangeMediaState> = {};
  /** The latest wish to be armed; null once it has ended. */
  let wish: symbol | null = null;
  let held: HeldAudio | null = null;
  let recording: Recording | null = null;
  /** What was lost while the next command was being said already. */
  let untold: string | null = null;
  /** Arming and letting go wait for one another: the phone has one microphone. */
  let lastTurn: Promise<unknown> = Promise.resolve();

  const inTurn = (work: () => Promise<unknown>) => {
    // A failed turn is swallowed before the next one starts, or a single failure would block
    // arming from then on.
    lastTurn = lastTurn.catch(() => {}).then(work);
  };

  function state(): RangeMediaState {
    const { accountScopeHash: own } = noted;
    // While no account is configured, the recordings of all accounts are counted.
    const jobs = waiting.waiting().filter(({ accountScopeHash }) => !own || accountScopeHash === own);
    return mediaState({ isWished: wish !== null, held, noted, waiting: jobs.length });
  }

  function note(change: Partial<RangeMediaState>): RangeMediaState {
    noted = { ...noted, ...change };
    return state();
  }

  function enter(capturePhase: string, captureLastError: string | null = null): void {
    note({ capturePhase, captureLastError });
    emit('onCaptureState', { capturePhase, captureLastError });
  }

  /** What was said has come to nothing, and why is told as soon as nobody speaks. */
  function lose(reason: string): void {
    untold = reason;
    rest();
  }

  function rest(): void {
    // A command is being said, so its LISTENING phase stays. The reason is kept in `untold` until
    // that recording ends.
    if (recording) return;
    const reason = untold;
    untold = null;
    enter(reason ? 'NEEDS_ATTENTION' : 'IDLE', reason);
  }

  function drop(reason: string): void {
    recording = null;
    lose(reason);
  }

  /** The shooter has turned to something else. */
  function abandon(): void {
    if (!recording) return;
    recording = null;
    rest();
  }

  async function arm(mine: symbol): Promise<void> {
    // Disarmed, or armed anew, while this turn was waiting: the microphone needn't be opened.
    if (wish !== mine) return;
    const whileMine =
      <Given extends unknown[]>(react: (...given: Given) => void) =>
      (...given: Given) => {
        // Late callbacks of a session that is over do nothing, and neither do those that come
        // before `hold` has answered.
        if (wish === mine && held) react(...given);
      };
    try {
      const taken = await hold({
        pressed: whileMine(pressed),
        changed: whileMine(changed),
        heard: whileMine(heard),
        ended: whileMine(() => emit('onSessionState', letGo(CLOSED))),
      });
      // The wish went while the microphone was opening. `letGo` had nothing to release then, so it
      // is done here, within the same turn, before the next arming may start.
      if (wish !== mine) return await taken.release();
      held = taken;
    } catch (error) {
      // The failure belongs to a wish that was given up, and must not end a newer one or show as
      // its error.
      if (wish !== mine) return;
      wish = null;
      note({ lastError: errorText(error, 'The microphone could not be opened.') });
    }
    // Reached after success and after failure, so whoever listens hears how arming went.
    emit('onSessionState', state());
  }

  function letGo(lastError: string | null): RangeMediaState {
    const left = held;
    // Wish and audio are cleared at once, and that alone makes the callbacks deaf. Closing the
    // microphone takes its turn later.
    wish = null;
    held = null;
    if (left) inTurn(left.release);
    abandon();
    return note({ lastError });
  }

  function changed(): void {
    // Half a command would be another command.
    if (recording && !held?.ownsButton()) drop(CUT_SHORT);
    emit('onSessionState', state());
  }

  function pressed(): void {
    const raw = { keyName: ACTION, keyAction: 'PRESS', disposition: 'ACCEPTED', source: SOURCE };
    // The count has no value before the first press, so it starts from 0 and becomes 1.
    const { captureConfigured, configuredAction, accountScopeHash, rawEventCount = 0 } = noted;
    const handledByNativeCapture = captureConfigured === true && configuredAction === ACTION;
    const now = Date.now();
    note({
      lastRawEvent: raw,
      lastRawEventAt: now,
      lastEventAt: now,
      lastAcceptedAction: ACTION,
      rawEventCount: rawEventCount + 1,
      acceptedEventCount: rawEventCount + 1,
    });
    emit('onMediaDiagnostic', raw);
    emit('onMediaButton', { action: ACTION, keyName: ACTION, source: SOURCE, handledByNativeCapture });
    // The press has been announced by now, so the app can still act on it when the recorder isn't
    // set up to.
    if (!handledByNativeCapture || !accountScopeHash) return;
    if (recording) {
      void keep(recording);
      return;
    }
    // The account is fixed here. A change of account before the second press doesn't move the
    // recording to the new one.
    recording = createRecording(accountScopeHash);
    held?.beep(1);
    enter('LISTENING');
  }

  function heard(samples: Int16Array, sampleRate: number): void {
    // Nothing else is awake while the screen is off, or another page in front.
    systemTimers.wake();
    recording?.add(samples, sampleRate);
    // Exactly 60,000 ms still pass; the block of samples that goes beyond drops the recording
    // without a second press.
    if (recording && recording.durationMs() > MOST_MS) drop(NO_SECOND_PRESS);
  }

  async function keep(said: Recording): Promise<void> {
    // Cleared before anything is awaited, so a third press starts the next command while this one
    // is still being saved.
    recording = null;
    held?.beep(2);
    enter('SENDING');
    const durationMs = said.durationMs();
    // The length is rounded to whole milliseconds: at 16,000 Hz, 7,999 samples count as 500 ms and
    // are kept, while 4,800 are 300 ms and too short.
    if (durationMs < LEAST_MS) return lose(TOO_SHORT);
    const { samples, sampleRate } = said.whole();
    // So the phone answers whom it denies the microphone.
    if (samples.every((sample) => sample === 0)) return lose(NO_SOUND);
    try {
      await waiting.add(wavFile(samples, sampleRate), durationMs, said.accountScopeHash);
    } catch (error) {
      return lose(`The command could not be saved. ${storageReason(error, 'Say it again.')}`);
    }
    // The job is in the list before it is announced. If the next command is being said already,
    // the phase stays as it is.
    rest();
    emit('onCaptureJob', {});
  }

  return {
    getState: state,
    arm() {
      // Arming twice changes nothing: a wish that stands keeps its turn, its microphone and its
      // last error.
      if (!wish) {
        const mine = Symbol('armed');
        wish = mine;
        note({ lastError: null });
        inTurn(() => arm(mine));
      }
      return state();
    },
    refresh() {
      // Takes the button back after another app had it. There is nothing to do while it is owned
      // or no audio is held.
      if (held && !held.ownsButton()) held.takeButton();
      return state();
    },
    disarm: () => letGo(null),
    configureCapture: (accountId, configuredAction) =>
      note({ captureConfigured: true, configuredAction, accountScopeHash: sha256Text(accountId) }),
    clearCaptureConfiguration() {
      // What is being said belongs to the account that goes, so it is dropped rather than stored.
      abandon();
      return note({ captureConfigured: false, configuredAction: null, accountScopeHash: null });
    },
    listPendingCaptureJobs: waiting.waiting,
    acknowledgeCaptureJob: waiting.remove,
    reportCaptureJobFailure(jobId, captureLastError) {
      // The job itself stays in the list, to be sent again. The answer tells whether it still
      // waits.
      note({ captureLastError });
      return waiting.waiting().some((job) => job.jobId === jobId);
    },
    addListener(name, handler) {
      // Handlers are kept in a set: the same one added twice is called once, and removing it once
      // is enough.
      const own = listeners.get(name) ?? new Set();
      listeners.set(name, own.add(handler));
      return { remove: () => void own.delete(handler) };
    },
  };
}
