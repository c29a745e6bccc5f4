import { createStore } from 'zustand/vanilla';
import type { Speech, SpeechOptions, SpeechVoice } from '../platform/speech';
import { errorText } from '../shared/error-text';
import { latestRun } from '../shared/latest-run';
import type { Timers } from '../shared/timers';

const PLAYBACK_LIMIT_MS = 20_000;
/** Twice what a slow voice takes: all that a command can set is read back in more than 20 seconds. */
const LIMIT_PER_CHARACTER_MS = 200;
const VOICE_LIST_LIMIT_MS = 2000;

export type SpeechResult =
  | { status: 'completed' | 'stopped'; detail?: undefined }
  | { status: 'failed' | 'timed_out'; detail: string };
export type SpeechStatus = 'idle' | 'starting' | 'speaking' | SpeechResult['status'];

interface PlaybackPorts {
  speech: Speech;
  timers: Timers;
}

interface PlaybackOptions extends Omit<SpeechOptions, 'onDone' | 'onStopped' | 'onError'> {
  timeLimitMs?: number;
  /** Asked once the previous speech has stopped: false when a newer text has taken this one's place. */
  isStillWanted?(): boolean;
}

/** Stops what is being said and speaks the text. Always ends, whatever the device's speech service does. */
export async function playSpeech(
  { speech, timers }: PlaybackPorts,
  text: string,
  { timeLimitMs = PLAYBACK_LIMIT_MS, isStillWanted = () => true, onStart, ...voice }: PlaybackOptions,
): Promise<SpeechResult> {
  const spoken = text.trim();
  if (!spoken) return { status: 'failed', detail: 'There is no text to announce.' };
  return new Promise((resolve) => {
    let hasEnded = false;
    const end = (result: SpeechResult) => {
      hasEnded = true;
      stopTimer();
      resolve(result);
    };
    const fail = (error: unknown) =>
      end({ status: 'failed', detail: errorText(error, 'The device speech service failed.') });
    const stopTimer = timers.after(Math.max(1, timeLimitMs), () =>
      end({
        status: 'timed_out',
        detail: 'The device speech service did not finish the announcement.',
      }),
    );

    async function speak() {
      await speech.stop();
      if (hasEnded) return;
      if (!isStillWanted()) {
        end({ status: 'stopped' });
        return;
      }
      speech.speak(spoken, {
        ...voice,
        onStart: () => {
          if (!hasEnded) onStart?.();
        },
        onDone: () => end({ status: 'completed' }),
        onStopped: () => end({ status: 'stopped' }),
        onError: fail,
      });
    }
    speak().catch(fail);
  });
}

const ENGLISH = {
  locale: 'en-ZA',
  rate: 0.88,
  failure: 'The device could not announce the solution.',
};

const AFRIKAANS: typeof ENGLISH = {
  locale: 'af-ZA',
  rate: 0.82,
  failure: 'Die toestel kon nie die oplossing hardop lees nie.',
};

interface SpeakerPorts extends PlaybackPorts {
  /** The language setting, read at each announcement. */
  language(): string;
  report(statusLine: string): void;
}

/** The app's voice: one announcement at a time, and the status of the latest. */
export function createSpeaker({ speech, timers, language, report }: SpeakerPorts) {
  const status = createStore<SpeechStatus>(() => 'idle');
  const announcements = latestRun();

  return {
    status,

    /** Silences what is spoken, and what is still looking for its voice. */
    async stop(): Promise<void> {
      announcements.cancel();
      await speech.stop();
    },

    async speakText(text: string): Promise<SpeechResult> {
      const { isLatest } = announcements.begin();
      const show = (next: SpeechStatus) => {
        if (isLatest()) status.setState(next);
      };
      const { locale, rate, failure } = language() === 'af' ? AFRIKAANS : ENGLISH;
      const voice = await installedVoice(speech, timers, locale);
      if (!isLatest()) return { status: 'stopped' };
      show('starting');
      const result = await playSpeech({ speech, timers }, text, {
        language: locale,
        voice,
        rate,
        pitch: 1,
        timeLimitMs: Math.max(PLAYBACK_LIMIT_MS, text.length * LIMIT_PER_CHARACTER_MS),
        onStart: () => show('speaking'),
        isStillWanted: isLatest,
      });
      show(result.status);
      if (result.detail) report(`${failure} ${result.detail}`);
      return result;
    },
  };
}

/** The best voice for the locale. Undefined: the device chooses by language alone. */
async function installedVoice(speech: Speech, timers: Timers, locale: string): Promise<string | undefined> {
  const voices = await listVoices(speech, timers);
  const tagOf = (voice: SpeechVoice) => voice.language.replace('_', '-').toLowerCase();
  const wanted = locale.toLowerCase();
  const voice =
    voices.find((candidate) => tagOf(candidate) === wanted) ??
    voices.find((candidate) => tagOf(candidate).startsWith(wanted.slice(0, 2)));
  return voice?.identifier;
}

async function listVoices(speech: Speech, timers: Timers): Promise<SpeechVoice[]> {
  const tooLate = new Promise<SpeechVoice[]>((resolve) => {
    timers.after(VOICE_LIST_LIMIT_MS, () => resolve([]));
  });
  try {
    return await Promise.race([speech.voices(), tooLate]);
  } catch {
    return [];
  }
}
