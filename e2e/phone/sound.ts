import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Engine } from './engine';
import { SharedObject } from './expo-core';
import type { Manifest } from './manifest';

const BUFFER_MS = 100;
const SAMPLES_A_MS = 16;
const EARBUD = { name: 'Earbud', type: 'BluetoothSCO', uid: '7' };

interface AudioMode {
  allowsBackgroundRecording?: boolean;
  shouldPlayInBackground?: boolean;
}

const granted = async () => ({ granted: true, canAskAgain: true, status: 'granted', expires: 'never' });

/** expo-audio with the phone behind it: who plays, who may listen, and where a press of the earbud goes. */
export function phoneSound(cache: string, { error }: Engine, manifest: Manifest, apiLevel: number) {
  let mode: AudioMode = {};
  let isInFront = true;
  let beeps = 0;
  let earbuds = [EARBUD];
  const players = new Set<Player>();
  /** Whoever played last gets the presses. */
  let buttonOwner: SinglePlayer | null = null;
  /** Recorders that the background service knows. While it has one, the microphone works with the screen off. */
  const service = new Set<Recorder>();

  class Player extends SharedObject {
    statusEvent = 'playlistStatusUpdate';
    loadingMs = 10;
    playing = false;
    constructor(
      _sources: unknown,
      _updateInterval: number,
      readonly loop: unknown,
    ) {
      super();
      players.add(this);
    }
    get currentStatus() {
      return { playing: this.playing };
    }
    /** The app hears of it a moment later. */
    set(playing: boolean) {
      if (playing === this.playing) return;
      this.playing = playing;
      setImmediate(() => this.emit(this.statusEvent, this.currentStatus));
    }
    /** Each sound is loaded in its own time before it plays for the first time. */
    private isLoaded = false;
    play() {
      if (this.loop === 'none') beeps += 1;
      else if (this.isLoaded) this.set(true);
      else setTimeout(() => this.set(true), this.loadingMs);
      this.isLoaded = true;
    }
    pause() {
      this.set(false);
    }
    skipTo() {}
    destroy() {
      players.delete(this);
    }
  }

  class SinglePlayer extends Player {
    override statusEvent = 'playbackStatusUpdate';
    override loadingMs = 50;
    isShown = false;
    override play() {
      buttonOwner = this;
      super.play();
    }
    replace() {}
    setPlaybackRate() {}
    setActiveForLockScreen(isActive: boolean) {
      this.isShown = isActive && manifest.mayAskFor('FOREGROUND_SERVICE_MEDIA_PLAYBACK', apiLevel);
    }
    clearLockScreenControls() {
      this.isShown = false;
    }
    remove() {
      players.delete(this);
    }
  }

  class Recorder extends SharedObject {
    uri = `file://${join(cache, 'recording.m4a')}`;
    private isRecording = false;
    async prepareToRecordAsync() {
      if (mode.allowsBackgroundRecording && !manifest.mayAskFor('FOREGROUND_SERVICE_MICROPHONE', apiLevel)) {
        throw error('ERR_AUDIO_RECORDING_SERVICE', 'Failed to start the recording service');
      }
      writeFileSync(join(cache, 'recording.m4a'), 'a recording');
    }
    record() {
      if (!isInFront)
        throw error('ERR_BACKGROUND', 'Android starts no microphone service from the background.');
      if (mode.allowsBackgroundRecording) service.add(this);
      this.isRecording = true;
    }
    pause() {
      this.isRecording = false;
    }
    async stop() {
      service.delete(this);
      this.isRecording = false;
      setImmediate(() => this.emit('recordingStatusUpdate', { isFinished: true }));
    }
    getStatus = () => ({ isRecording: this.isRecording, durationMillis: 0, metering: -30 });
    getAvailableInputs = () => [{ name: 'Phone', type: 'MicrophoneBuiltIn', uid: '1' }, ...earbuds];
  }

  class Microphone extends SharedObject {
    private timer?: NodeJS.Timeout;
    async start() {
      this.timer = setInterval(() => {
        const isHeard = isInFront || service.size > 0;
        const { buffer } = new Int16Array(BUFFER_MS * SAMPLES_A_MS).fill(isHeard ? 500 : 0);
        this.emit('audioStreamBuffer', { data: buffer, sampleRate: SAMPLES_A_MS * 1000 });
      }, BUFFER_MS);
    }
    stop() {
      clearInterval(this.timer);
    }
    override release() {
      this.stop();
    }
  }

  return {
    module: {
      AudioPlayer: SinglePlayer,
      AudioPlaylist: Player,
      AudioStream: Microphone,
      AudioRecorder: Recorder,
      setAudioModeAsync: async (next: AudioMode) => {
        mode = next;
      },
      requestRecordingPermissionsAsync: granted,
      requestNotificationPermissionsAsync: granted,
    },
    beeps: () => beeps,
    isMicrophoneServiceOn: () => service.size > 0,
    leave() {
      isInFront = false;
      if (!mode.shouldPlayInBackground) for (const player of players) player.pause();
    },
    pressEarbud() {
      if (buttonOwner?.isShown) buttonOwner.set(!buttonOwner.playing);
    },
    loseEarbud() {
      earbuds = [];
      for (const player of players) player.emit(player.statusEvent, player.currentStatus);
    },
    /** Another app begins to play. */
    playOtherMusic() {
      for (const player of players) player.pause();
    },
    /** In the notification. Of several recorders, the package would end the app. */
    pressStop() {
      if (service.size > 1) throw new Error('The app has crashed.');
      for (const recorder of service) void recorder.stop();
    },
  };
}
