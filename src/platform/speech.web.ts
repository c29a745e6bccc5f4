import type { Speech, SpeechVoice } from './speech';

const VOICES_WAIT_MS = 1000;

/** Browsers load their voices after the page, and some have none. */
function voicesLoaded(): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, VOICES_WAIT_MS);
    speechSynthesis.addEventListener(
      'voiceschanged',
      () => {
        clearTimeout(timer);
        resolve();
      },
      { once: true },
    );
  });
}

/** Held here because a browser may drop an utterance nobody refers to, and its events with it. */
const speaking = new Set<SpeechSynthesisUtterance>();

const STOPPED = ['interrupted', 'canceled'];

const isAvailable = () => 'speechSynthesis' in globalThis;

export const speech: Speech = {
  async voices() {
    if (!isAvailable()) return [];
    if (speechSynthesis.getVoices().length === 0) await voicesLoaded();
    return speechSynthesis
      .getVoices()
      .map(({ voiceURI, lang, name }): SpeechVoice => ({ identifier: voiceURI, language: lang, name }));
  },
  speak(text, { language, voice, rate, pitch, onStart, onDone, onStopped, onError }) {
    if (!isAvailable()) {
      onError?.(new Error('This browser has no voice.'));
      return;
    }
    const utterance = Object.assign(new SpeechSynthesisUtterance(text), { lang: language, rate, pitch });
    utterance.voice = speechSynthesis.getVoices().find(({ voiceURI }) => voiceURI === voice) ?? null;
    const end = (tell?: () => void) => {
      speaking.delete(utterance);
      tell?.();
    };
    utterance.onstart = () => onStart?.();
    utterance.onend = () => end(onDone);
    utterance.onerror = ({ error }) =>
      end(() =>
        STOPPED.includes(error)
          ? onStopped?.()
          : onError?.(new Error(`The browser's voice failed: ${error}.`)),
      );
    speaking.add(utterance);
    speechSynthesis.speak(utterance);
  },
  async stop() {
    if (isAvailable()) speechSynthesis.cancel();
  },
};
