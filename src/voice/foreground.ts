/*
 * Takes one spoken command from the press of the button to the handler of its transcript. A press
 * is turned into an action from the shared voice state: start, stop and send, or restart over a
 * playback. Starting checks the server before it opens the microphone, and stopping saves the
 * recording, has it transcribed and hands the text on. Both wait often, and a newer press or a
 * cancel may come in between, so the steps ask their run whether it is still the latest before
 * they touch the state. Sending does nothing unless a start got as far as listening.
 */
import type { Session } from '../core/session';
import type { Clock } from '../platform/clock';
import type { Files } from '../platform/files';
import type { Recorder } from '../platform/recorder';
import { errorText } from '../shared/error-text';
import type { latestRun, Run } from '../shared/latest-run';
import { isUnreachable } from '../shared/server-reply';
import { type CommandPorts, handleVoiceTranscript } from './command';
import { base64ByteLength, hasUsableVoiceDuration, recordingUploadMetadata } from './recording-file';
import { CANNOT_LISTEN, describeVoiceServerError, isServerListening, transcribe } from './server-voice';
import { canInterruptVoicePlayback, foregroundVoicePressAction } from './voice-state';

const STATUS_INTERVAL_MS = 250;
/** Longer, nobody waits for the microphone. */
const SERVER_LOOK_MS = 4000;
const OUT_OF_REACH = 'The server, which turns speech into text, cannot be reached.';

export interface ForegroundPorts extends CommandPorts {
  runs: ReturnType<typeof latestRun>;
  recorder: Recorder;
  files: Pick<Files, 'info' | 'readBase64' | 'delete'>;
  clock: Clock;
  session: CommandPorts['session'] & Pick<Session, 'getState'>;
}

/** The VOICE button: one press records, the next one stops and sends. */
export function createForegroundVoice(ports: ForegroundPorts) {
  const { state, runs, recorder, files, clock, timers, dialogs, session, speaker, documents } = ports;
  // Set only once the microphone records, and null again as soon as the recording is stopped or
  // abandoned.
  let current: { run: Run; startedMs: number } | null = null;
  // Covers the waits before `listening` becomes true, when a second press would otherwise start
  // again.
  let isStarting = false;

  // The longer of the two counts: a recorder that still reports 0 after 1200 ms by the clock gives
  // 1200. Without the `|| 0` a missing duration would make the result NaN.
  const elapsedMs = (startedMs: number) =>
    Math.max(recorder.status().durationMs || 0, clock.monotonicMs() - startedMs);

  async function startVoice(): Promise<void> {
    if (isStarting) return;
    isStarting = true;
    const run = runs.begin();
    state.set({ voiceProcessing: false, voicePhase: 'listening' });
    // News is about the command before.
    session.report('');
    // Read before the new request goes out, so it tells what was known until this press.
    const wasInReach = session.getState().transportOnline;
    // Not awaited here, so the look runs while the speaker stops. It turns a failed request into
    // true or false, so leaving early leaves no rejection behind.
    const looked = isServerInReach();
    try {
      await speaker.stop();
      // `true` goes on at once; only `false` leaves the promise to be waited for.
      const unheard = await whyUnheard(wasInReach || looked);
      if (unheard) {
        // The refusal may be read aloud, and a press during that time must not be turned away as a
        // second start.
        isStarting = false;
        await refuse(run, unheard);
        return;
      }
      if (!(await recorder.requestPermission())) throw new Error('Microphone permission was not granted.');
      if (!run.isLatest()) return;
      await recorder.start();
      // A cancel during the start saw `listening` still false and left the recorder alone, so it
      // has to be stopped here.
      if (!run.isLatest()) {
        await recorder.stop();
        return;
      }
      if (!recorder.status().isRecording) {
        await recorder.stop();
        throw new Error(
          'The microphone did not start recording. Close other apps using the microphone and try again.',
        );
      }
      // Goes before `listening`, since stopping and following the recording need both.
      current = { run, startedMs: clock.monotonicMs() };
      state.set({ listening: true, voiceElapsedMs: 0, voiceMeterDb: null });
      state.show(
        'listening',
        'Listening now. Speak naturally, including any pauses, then press STOP + SEND when you are finished.',
      );
      followRecording(run);
      // Matters where the start relied on the earlier contact: if the look then fails, the
      // recording ends in the middle. After STOP it is ignored, as sending reports its own
      // failure.
      void looked.then((isInReach) => {
        if (!isInReach && state.getState().listening) void refuse(run, OUT_OF_REACH);
      });
    } catch (error) {
      // An abandoned start fails in silence; the screen belongs to whatever came after it.
      if (!run.isLatest()) return;
      const message = describeVoiceServerError(error);
      state.show('error', message);
      state.rest();
      dialogs.show({ title: 'Unable to listen', message });
    } finally {
      isStarting = false;
    }
  }

  /** Tells that the server wouldn't understand the command, before it is said to its end. */
  async function refuse(run: Run, unheard: string): Promise<void> {
    if (!run.isLatest()) return;
    // The cancel runs as far as its first wait before `begin` is called. The other way round it
    // would cancel the run that has just begun.
    const ended = cancelVoiceCapture();
    const told = runs.begin();
    await ended;
    // Whoever pressed again while the recorder was stopping hears no refusal of the old command.
    if (!told.isLatest()) return;
    await reportFailure(new Error(unheard));
    if (told.isLatest()) state.rest();
  }

  /** Empty where the server would understand whoever speaks. */
  async function whyUnheard(isInReach: boolean | Promise<boolean>): Promise<string> {
    // Reach comes first: without it there is no use in asking whether the server can listen.
    if (!(await isInReach)) return OUT_OF_REACH;
    return (await isServerListening(ports)) ? '' : CANNOT_LISTEN;
  }

  /**
   * Asked at each press: reception may have gone since the last answer. Only who had none waits for it before the microphone
   * opens.
   */
  async function isServerInReach(): Promise<boolean> {
    try {
      await ports.request('/auth/status', { timeoutMs: SERVER_LOOK_MS });
      return true;
    } catch (error) {
      // An error that the server itself answered with still proves that it is in reach.
      return !isUnreachable(error);
    }
  }

  // Each tick sets the next one, so the chain ends with the first tick that returns early. Nothing
  // else stops the timer.
  function followRecording(run: Run): void {
    timers.after(STATUS_INTERVAL_MS, () => {
      if (!current || !run.isLatest() || !state.getState().listening) return;
      const { isRecording, levelDb } = recorder.status();
      if (!isRecording) {
        // A call or another app took the microphone: half a command would be another command.
        void cancelVoiceCapture().then(() =>
          state.show('error', 'The recording was cut short. Press VOICE and say the command again.'),
        );
        return;
      }
      state.set({ voiceElapsedMs: elapsedMs(current.startedMs), voiceMeterDb: levelDb });
      followRecording(run);
    });
  }

  async function stopAndSendVoice(): Promise<void> {
    if (!current || !state.getState().listening) return;
    const { run, startedMs } = current;
    // Taken before the recorder is stopped, so the time that saving takes doesn't count as speech.
    const durationMs = elapsedMs(startedMs);
    current = null;
    state.set({
      listening: false,
      voiceProcessing: true,
      voicePhase: 'processing',
      voiceElapsedMs: durationMs,
    });
    state.show('uploading', 'Stop received. Saving the recording before it is sent for transcription.');
    try {
      const uri = await recorder.stop();
      const transcript = await transcriptOf(uri, durationMs, run);
      // Must come before the check for an empty transcript: an abandoned run also returns '' and
      // is no failure to report.
      if (!run.isLatest()) return;
      if (!transcript) throw new Error('No clear speech was detected.');
      await handleVoiceTranscript(ports, transcript, run);
    } catch (error) {
      if (run.isLatest()) await reportFailure(error);
    } finally {
      // Asked again because the report may have been read aloud meanwhile. A newer command would
      // lose its processing state here.
      if (run.isLatest()) {
        state.set({ voiceProcessing: false });
        state.rest();
      }
    }
  }

  async function transcriptOf(uri: string | null, durationMs: number, run: Run): Promise<string> {
    if (!hasUsableVoiceDuration(durationMs)) {
      throw new Error(
        'Record for at least one second before pressing STOP so the microphone can save your command.',
      );
    }
    if (!uri) throw new Error('The recording could not be saved.');
    if (!(await files.info(uri)).size) {
      throw new Error('The saved recording was empty. Check microphone permission and try again.');
    }
    const { fileName, mimeType } = recordingUploadMetadata(uri);
    const base64 = await files.readBase64(uri);
    // Reading may take a while; a command abandoned by now isn't uploaded.
    if (!run.isLatest()) return '';
    const byteLength = base64ByteLength(base64);
    if (byteLength === 0) throw new Error('The saved recording was empty.');
    // 2340 ms is told as 2.3 s. The least values keep a short recording from showing as nothing:
    // 300 bytes round to 0 KB and are told as 1.
    const seconds = Math.max(0.1, durationMs / 1000).toFixed(1);
    const kilobytes = Math.max(1, Math.round(byteLength / 1024));
    state.show('transcribing', `Transcribing ${seconds} s / ${kilobytes} KB of ${mimeType} audio.`);
    const transcript = await transcribe(
      ports,
      { base64, audioBase64: base64, mimeType, fileName, durationMs, byteLength, silenceSeconds: 3 },
      { overdue: 'Voice transcription timed out. Check the server connection and try again.' },
    );
    // A recording that can't be deleted doesn't cost the transcript.
    await files.delete(uri).catch(() => {});
    return transcript;
  }

  // Ends only when the message has been spoken, if feedback is on, so callers ask afterwards
  // whether their run is still the latest.
  async function reportFailure(error: unknown): Promise<void> {
    const described = describeVoiceServerError(error);
    // It is read aloud between two other sentences. The server's code is for whoever has to help, and stays on the panel.
    const reason = errorText(error, described);
    const text = /[.!?]$/.test(reason) ? reason : `${reason}.`;
    const { language, audibleFeedback } = documents.latest().settings;
    const [title, message] =
      language === 'af'
        ? [
            'Stemopdrag nie beskikbaar nie',
            `Stemopdrag is nie beskikbaar nie. ${text} Handmatige berekening bly beskikbaar.`,
          ]
        : [
            'Voice command unavailable',
            `Voice command is unavailable. ${text} Manual calculation remains available.`,
          ];
    state.set({ voicePhase: 'errorPrompt', voiceProcessing: false });
    state.show('error', described);
    dialogs.show({ title, message });
    if (audibleFeedback) await speaker.speakText(message);
  }

  /** Abandons the command under way, whatever it was doing. */
  async function cancelVoiceCapture(): Promise<void> {
    // First of all, so that steps still waiting find their run outdated when they go on.
    runs.cancel();
    // Read before the state is reset below; afterwards it would be false and the recorder would go
    // on.
    const wasListening = state.getState().listening;
    current = null;
    state.set({ listening: false, voiceProcessing: false });
    state.show('idle');
    state.rest();
    // A stop that fails neither holds up the other one nor reaches the caller.
    await Promise.allSettled([speaker.stop(), wasListening ? recorder.stop() : undefined]);
  }

  return {
    startVoice,
    stopAndSendVoice,
    cancelVoiceCapture,

    // The action is chosen once, from the state before the press, so a press that stops never goes
    // on to start. A restart waits for the cancel to finish before it begins anew.
    async pressVoice(): Promise<void> {
      const { listening, voiceProcessing, voicePhase } = state.getState();
      const action = foregroundVoicePressAction({
        listening,
        processing: voiceProcessing,
        playbackCanBeInterrupted: canInterruptVoicePlayback(voicePhase),
      });
      if (action === 'stop_and_send') await stopAndSendVoice();
      if (action === 'restart_after_playback') await cancelVoiceCapture();
      if (action === 'start' || action === 'restart_after_playback') await startVoice();
    },
  };
}

export type ForegroundVoice = ReturnType<typeof createForegroundVoice>;
