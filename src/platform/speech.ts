import { getAvailableVoicesAsync, speak, stop } from 'expo-speech';

export interface SpeechVoice {
  identifier: string;
  language: string;
  name: string;
}

export interface SpeechOptions {
  language: string;
  /** The identifier of one of the voices; left out, the language's own. */
  voice?: string;
  rate: number;
  pitch: number;
  onStart?(): void;
  onDone?(): void;
  onStopped?(): void;
  onError?(error: Error): void;
}

export interface Speech {
  voices(): Promise<SpeechVoice[]>;
  /** Queues the text. A device without speech may call none of the callbacks: guard with a time limit. */
  speak(text: string, options: SpeechOptions): void;
  stop(): Promise<void>;
}

export const speech: Speech = {
  voices: getAvailableVoicesAsync,
  speak(text, options) {
    // The library knows languages only: with a country behind it, it would speak the phone's own.
    const [language] = options.language.split('-');
    speak(text, { ...options, language });
  },
  stop,
};
