import {
  AudioModule,
  type AudioRecorder,
  RecordingPresets,
  requestRecordingPermissionsAsync,
} from 'expo-audio';
import { startInFront } from './audio-mode';

export interface RecorderStatus {
  isRecording: boolean;
  durationMs: number;
  /** The microphone's level, 0 at its loudest; null when unknown. */
  levelDb: number | null;
}

/** The microphone: one recording at a time. */
export interface Recorder {
  requestPermission(): Promise<boolean>;
  start(): Promise<void>;
  status(): RecorderStatus;
  /** Ends the recording and gives the address of its file; null when there is none. */
  stop(): Promise<string | null>;
}

const { HIGH_QUALITY } = RecordingPresets;

/** Enough for speech, and small enough for a weak signal. */
const SPEECH = {
  ...HIGH_QUALITY,
  sampleRate: 16_000,
  numberOfChannels: 1,
  bitRate: 64_000,
  isMeteringEnabled: true,
  android: { ...HIGH_QUALITY.android, audioSource: 'voice_recognition' as const },
};

let current: AudioRecorder | null = null;

async function end(): Promise<string | null> {
  const ended = current;
  current = null;
  try {
    await ended?.stop();
    return ended?.uri ?? null;
  } finally {
    ended?.release();
  }
}

export const recorder: Recorder = {
  requestPermission: async () => (await requestRecordingPermissionsAsync()).granted,
  async start() {
    const started: AudioRecorder = new AudioModule.AudioRecorder({ extension: SPEECH.extension });
    current = started;
    try {
      await startInFront(async () => {
        await started.prepareToRecordAsync(SPEECH);
        started.record();
      });
    } catch (error) {
      await end().catch(() => {});
      throw error;
    }
  },
  status() {
    const state = current?.getStatus();
    return {
      isRecording: state?.isRecording ?? false,
      durationMs: state?.durationMillis ?? 0,
      levelDb: state?.metering ?? null,
    };
  },
  stop: end,
};
