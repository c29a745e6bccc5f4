/*
 * Opens the microphone and loops a silent sound, so that the page holds the media button while it
 * listens. Samples go from the microphone through a script processor to `heard`, presses go from
 * the media session to `pressed`, and whether the silence is paused tells who has the button. The
 * microphone comes first and the silence last, so a refused start has to close what is already
 * open.
 */
import { openMicrophone } from '../recorder.web';
import type { HeldAudio, HoldAudio, RangeAudioEvents } from './held-audio';
import { SOUNDS } from './sounds';

/** Earbuds send either, by what they believe to be playing. */
const ACTIONS = ['play', 'pause'] as const;
const HEARD_AT_ONCE = 4096;
const LOUDEST = 0x7fff;

const soundOf = (wav: Uint8Array) =>
  new Audio(URL.createObjectURL(new Blob([wav as Uint8Array<ArrayBuffer>], { type: 'audio/wav' })));

function letGo(sound: HTMLAudioElement): void {
  sound.pause();
  URL.revokeObjectURL(sound.src);
}

/** Gives the function that closes the microphone. */
async function listen({ heard, ended }: RangeAudioEvents): Promise<() => Promise<void>> {
  const stream = await openMicrophone();
  const context = new AudioContext();
  // Its successor needs a script of its own, which the page's rules allow from nowhere.
  const tap = context.createScriptProcessor(HEARD_AT_ONCE, 1, 1);
  tap.onaudioprocess = ({ inputBuffer }) => {
    // Samples come as fractions and leave as 16-bit integers, with the rest cut off: 0.5 * 32767
    // is 16383.5 and becomes 16383.
    const samples = Int16Array.from(inputBuffer.getChannelData(0), (sample) => sample * LOUDEST);
    heard(samples, context.sampleRate);
  };
  // The tap leads on to the speakers because browsers may not run a script processor that leads
  // nowhere. It writes no output, so nothing is heard.
  context.createMediaStreamSource(stream).connect(tap).connect(context.destination);
  const tracks = stream.getTracks();
  // Stopping a track by `stop()` fires no `ended`, so closing the microphone below isn't reported
  // as a loss.
  for (const track of tracks) track.onended = ended;
  return async () => {
    tap.onaudioprocess = null;
    for (const track of tracks) track.stop();
    await context.close();
  };
}

export const holdAudio: HoldAudio = async (events): Promise<HeldAudio> => {
  const closeMicrophone = await listen(events);
  const button = soundOf(SOUNDS.silence());
  const beeps = { 1: soundOf(SOUNDS.one()), 2: soundOf(SOUNDS.two()) };
  const { mediaSession } = navigator;
  const answerPresses = (answer: (() => void) | null) => {
    for (const action of ACTIONS) mediaSession.setActionHandler(action, answer);
  };

  async function release(): Promise<void> {
    // The handlers go before the sound is paused, or letting go would itself be told as a change.
    button.onplay = null;
    button.onpause = null;
    answerPresses(null);
    mediaSession.metadata = null;
    for (const sound of [button, beeps[1], beeps[2]]) letGo(sound);
    await closeMicrophone();
  }

  button.loop = true;
  mediaSession.metadata = new MediaMetadata({
    title: 'Range Mode',
    artist: 'Press to speak, press again to send',
  });
  // The silence plays on: without it, the next press would go elsewhere.
  answerPresses(events.pressed);
  try {
    await button.play();
  } catch (error) {
    await release();
    throw error;
  }
  button.onplay = events.changed;
  button.onpause = events.changed;

  return {
    ownsButton: () => !button.paused,
    takeButton: () => void button.play().catch(() => {}),
    beep: (times) => void beeps[times].play().catch(() => {}),
    facts: () => ({
      foregroundOnly: true,
      audioRoute: 'not reported',
      audioFocusRequestMode: 'not reported',
    }),
    release,
  };
};
