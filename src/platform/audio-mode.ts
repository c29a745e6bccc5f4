import { type AudioMode, setAudioModeAsync } from 'expo-audio';

const IN_FRONT: Partial<AudioMode> = { playsInSilentMode: true };

let kept = IN_FRONT;

/** The package knows one mode for the whole app; null gives back the usual one. */
export function keepAudioMode(mode: Partial<AudioMode> | null): Promise<void> {
  kept = mode ?? IN_FRONT;
  return setAudioModeAsync(kept);
}

/**
 * Starts a recording that belongs to the screen. It must not become one of the background service's: of several, the Stop
 * in its notification ends the app.
 */
export async function startInFront(start: () => Promise<void>): Promise<void> {
  await setAudioModeAsync({ ...kept, allowsBackgroundRecording: false });
  try {
    await start();
  } finally {
    await setAudioModeAsync(kept);
  }
}
