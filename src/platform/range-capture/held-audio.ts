import {
  AudioModule,
  type AudioRecorder,
  createAudioPlayer,
  createAudioPlaylist,
  RecordingPresets,
} from 'expo-audio';
import { appState } from '../app-state';
import { keepAudioMode } from '../audio-mode';
import { files } from '../files';
import type { RangeMediaState } from '../range-media-control';
import { SOUNDS } from './sounds';

export interface RangeAudioEvents {
  /** Somebody pressed play or pause: on the earbud, or on the lock screen. */
  pressed(): void;
  /** Another app has taken the button or given it back, or the earbud has come or gone. */
  changed(): void;
  heard(samples: Int16Array, sampleRate: number): void;
  /** The microphone was closed from outside. */
  ended(): void;
}

/** The media button and the microphone, held for as long as Range Mode is armed. */
export interface HeldAudio {
  /** False while another app's sound has the button. */
  ownsButton(): boolean;
  /** Takes the button back from another app's sound. */
  takeButton(): void;
  beep(times: 1 | 2): void;
  /** What this platform knows for certain. */
  facts(): Partial<RangeMediaState>;
  /** No event comes afterwards. */
  release(): Promise<void>;
}

/** Works only while the app is in front. */
export type HoldAudio = (events: RangeAudioEvents) => Promise<HeldAudio>;

const SAMPLE_RATE = 16_000;
/** How often the silence tells that it plays, and with it whether the earbud is there. */
const LOOK_EVERY_MS = 2000;
const BUILT_IN = 'MicrophoneBuiltIn';

/** Keeps what ends each thing that was begun. */
type WhenOver = (end: () => unknown) => void;

/** A recorder brings the service that keeps the microphone open in the background; paused, it records nothing. */
async function startService({ ended }: RangeAudioEvents, whenOver: WhenOver): Promise<AudioRecorder> {
  const recorder: AudioRecorder = new AudioModule.AudioRecorder({ extension: '.m4a' });
  whenOver(() => recorder.release());
  await recorder.prepareToRecordAsync(RecordingPresets.LOW_QUALITY);
  whenOver(async () => {
    const { uri } = recorder;
    await recorder.stop().catch(() => {});
    if (uri) await files.delete(uri);
  });
  recorder.record();
  recorder.pause();
  const listening = recorder.addListener('recordingStatusUpdate', ({ isFinished }) => {
    if (isFinished) ended();
  });
  whenOver(() => listening.remove());
  return recorder;
}

async function openMicrophone({ heard }: RangeAudioEvents, whenOver: WhenOver): Promise<void> {
  const microphone = new AudioModule.AudioStream({ sampleRate: SAMPLE_RATE, channels: 1, encoding: 'int16' });
  whenOver(() => microphone.release());
  const listening = microphone.addListener('audioStreamBuffer', ({ data, sampleRate }) =>
    heard(new Int16Array(data), sampleRate),
  );
  whenOver(() => listening.remove());
  await microphone.start();
  whenOver(() => microphone.stop());
}

async function soundFile(name: keyof typeof SOUNDS) {
  const uri = `${files.cache}range-mode-${name}.wav`;
  // Not within the address: the phone tells that to every app that shows what is playing.
  await files.writeBytes(uri, SOUNDS[name]());
  return { uri };
}

/** Unlike a single player, one of a list doesn't take the media button. */
function listPlayer(source: { uri: string }, loop: 'none' | 'single', whenOver: WhenOver) {
  const player = createAudioPlaylist({ sources: [source], loop, updateInterval: LOOK_EVERY_MS });
  whenOver(() => {
    // Only a player that stops gives other apps their sound back.
    player.pause();
    player.destroy();
    player.release();
  });
  return player;
}

/** A press stops and starts the button's player alone; a call or another app's music also stops its witness. */
async function holdButton(
  { pressed, changed }: RangeAudioEvents,
  headset: () => string | undefined,
  whenOver: WhenOver,
) {
  const silence = await soundFile('silence');
  const witness = listPlayer(silence, 'single', whenOver);
  const button = createAudioPlayer(silence, { updateInterval: LOOK_EVERY_MS });
  whenOver(() => {
    button.clearLockScreenControls();
    button.pause();
    button.remove();
    button.release();
  });
  button.loop = true;
  button.setActiveForLockScreen(true, {
    title: 'Range Mode',
    artist: 'Press to speak, press again to send',
  });

  /** Both begin when they are loaded, one after the other: until then no difference is a press. */
  let isTaking = true;
  let hasSeenEarbud = false;
  function now() {
    const isPlaying = button.currentStatus.playing;
    const isAudible = witness.currentStatus.playing;
    if (isPlaying && isAudible) isTaking = false;
    const earbud = headset();
    hasSeenEarbud ||= earbud !== undefined;
    return { isPlaying, isOwned: isAudible && !isTaking, earbud, isEarbudGone: hasSeenEarbud && !earbud };
  }
  let seen = now();
  function look(): void {
    const before = seen;
    seen = now();
    if (before.isOwned && seen.isOwned && before.isPlaying !== seen.isPlaying) pressed();
    if (before.isOwned !== seen.isOwned || before.earbud !== seen.earbud) changed();
  }
  const listening = [
    button.addListener('playbackStatusUpdate', look),
    witness.addListener('playlistStatusUpdate', look),
  ];
  whenOver(() => {
    for (const each of listening) each.remove();
  });
  function take(): void {
    isTaking = true;
    witness.play();
    button.play();
  }
  take();
  return { seen: () => seen, take };
}

export const holdAudio: HoldAudio = async (events) => {
  const ends: (() => unknown)[] = [];
  const whenOver: WhenOver = (end) => ends.unshift(end);
  async function release(): Promise<void> {
    for (const end of ends.splice(0)) {
      try {
        await end();
      } catch {
        // Closed from outside already: the rest still has to end.
      }
    }
  }

  try {
    whenOver(() => keepAudioMode(null));
    await keepAudioMode({
      shouldPlayInBackground: true,
      allowsBackgroundRecording: true,
      interruptionMode: 'doNotMix',
      playsInSilentMode: true,
    });
    const service = await startService(events, whenOver);
    await openMicrophone(events, whenOver);
    const beeps = {
      1: listPlayer(await soundFile('one'), 'none', whenOver),
      2: listPlayer(await soundFile('two'), 'none', whenOver),
    };
    const headset = () => service.getAvailableInputs().find(({ type }) => type !== BUILT_IN)?.name;
    const button = await holdButton(events, headset, whenOver);

    return {
      ownsButton: () => button.seen().isOwned,
      takeButton() {
        // Whoever plays music with the phone in the pocket is left alone.
        if (appState.current() === 'active') button.take();
      },
      beep(times) {
        beeps[times].skipTo(0);
        beeps[times].play();
      },
      facts() {
        const { earbud, isEarbudGone } = button.seen();
        return {
          backgroundServiceUsed: true,
          postNotificationsPermissionGranted: true,
          // Headsets by USB or Bluetooth LE are never listed: only one that was can be missed.
          externalAudioRouteConnected: isEarbudGone ? false : earbud !== undefined || null,
          audioRoute: earbud ?? 'no headset listed',
          audioFocusRequestMode: 'GAIN_TRANSIENT',
        };
      },
      release,
    };
  } catch (error) {
    await release();
    throw error;
  }
};
