/*
 * Runs the recorder against a fake phone: files in memory, and a `hold` that keeps the callbacks
 * it is given, so that a test can press, speak, lose the button or close the microphone by calling
 * them. Arming and saving finish later, so the tests wait for a state, a job or an event before
 * they check. A restart is played by starting a second phone on the files of the first.
 */
import { expect, test, vi } from 'vitest';
import { sha256Bytes } from '../../shared/sha256';
import { memoryFiles } from '../../testing/memory-files';
import type { HoldAudio, RangeAudioEvents } from './held-audio';
import { createRangeCapture } from './range-capture';

const RATE = 16_000;

/** A phone whose microphone and media button are in the test's hands. */
function startPhone(files = memoryFiles()) {
  // One entry for each time the audio was opened; the last one belongs to the microphone in use.
  const held: RangeAudioEvents[] = [];
  const phone = { ownsButton: true, released: 0, beeps: [] as number[] };
  const hold = vi.fn<HoldAudio>(async (events) => {
    held.push(events);
    return {
      ownsButton: () => phone.ownsButton,
      takeButton() {},
      beep: (times) => void phone.beeps.push(times),
      facts: () => ({}),
      async release() {
        phone.released += 1;
      },
    };
  });
  // The recorder starts reading its folder as soon as it is made, so files that a test wants found
  // must be there before this.
  const module = createRangeCapture({
    hold,
    files,
    sha256: async (bytes) => sha256Bytes(bytes),
    randomId: () => crypto.randomUUID(),
  });
  const told: (string | null)[] = [];
  module.addListener('onCaptureState', ({ captureLastError }) => told.push(captureLastError));
  const announced = vi.fn();
  module.addListener('onCaptureJob', announced);
  // Without an account and this very action, a press would be announced but nothing recorded.
  module.configureCapture('account', 'PLAY_PAUSE');

  const audio = () => held.at(-1)!;
  return {
    module,
    phone,
    hold,
    files,
    told,
    announced,
    press: () => audio().pressed(),
    loseButton() {
      phone.ownsButton = false;
      audio().changed();
    },
    closeMicrophone: () => audio().ended(),
    // The whole stretch comes as one block: 2 seconds at 16,000 Hz are 32,000 equal samples.
    say: (seconds: number, loudness = 500, rate = RATE) =>
      audio().heard(new Int16Array(seconds * rate).fill(loudness), rate),
    async arm() {
      module.arm();
      // Arming answers before the microphone is open. Presses and samples that come before
      // `captureReady` would be dropped.
      await vi.waitUntil(() => module.getState().captureReady);
    },
  };
}

type Phone = ReturnType<typeof startPhone>;

async function armed(files?: Phone['files']) {
  const phone = startPhone(files);
  await phone.arm();
  return phone;
}

async function command({ press, say, module }: Phone, seconds = 2) {
  // Counted first, because earlier recordings may still be waiting; the command is saved once the
  // list has grown.
  const before = module.listPendingCaptureJobs().length;
  press();
  say(seconds);
  press();
  await vi.waitUntil(() => module.listPendingCaptureJobs().length > before);
}

test('what was said between two presses waits for the app, in its order, also after a restart', async () => {
  const first = await armed();
  // Said before the first press, so it must not show up in the 2000 ms below.
  first.say(5);
  await command(first);
  await command(first, 3);
  expect(first.phone.beeps).toEqual([1, 2, 1, 2]);
  expect(first.module.getState()).toMatchObject({ capturePhase: 'IDLE', pendingCaptureJobCount: 2 });
  const jobs = first.module.listPendingCaptureJobs();
  // 2 seconds are 32,000 samples of 2 bytes each, and 44 bytes of WAV header make it 64,044.
  expect(jobs).toMatchObject([
    { durationMs: 2000, byteLength: 44 + 2 * 2 * RATE },
    { durationMs: 3000, idempotencyKey: expect.stringMatching(/^range-voice-[\da-f]{64}$/) },
  ]);
  expect(sha256Bytes(await first.files.readBytes(jobs[0]!.audioUri))).toBe(jobs[0]!.audioSha256);

  const second = startPhone(first.files);
  await vi.waitUntil(() => second.announced.mock.calls.length > 0);
  expect(second.module.listPendingCaptureJobs()).toEqual(jobs);
  // With the first recording gone, the next phone finds number 2 as the highest, so the new
  // command becomes number 3 and stands behind the one of 3000 ms.
  expect(second.module.acknowledgeCaptureJob(jobs[0]!.jobId)).toBe(true);
  await command(await armed(second.files));
  const third = startPhone(second.files);
  await vi.waitUntil(() => third.announced.mock.calls.length > 0);
  expect(third.module.listPendingCaptureJobs().map(({ durationMs }) => durationMs)).toEqual([3000, 2000]);
});

/**
 * This doesn't fit the pattern of a finished recording's name, so it is cleared away and never
 * listed as a job.
 */
const HALF = 'file:///documents/range-captures/1.half.wav.new';

test('half a recording of an app that was ended goes, and holds up nothing when it stays', async () => {
  const files = memoryFiles();
  await files.writeBytes(HALF, new Uint8Array(9));
  startPhone(files);
  await vi.waitUntil(() => files.contents.size === 0);

  await files.writeBytes(HALF, new Uint8Array(9));
  // From here on the leftover can't be removed, and a new command must still be saved.
  files.delete = () => Promise.reject(new Error('In use.'));
  await command(await armed(files));
});

test.each<[string, (phone: Phone) => void]>([
  ['too short', ({ say, press }) => [say(0.3), press()]],
  ['gave no sound', ({ say, press }) => [say(2, 0), press()]],
  ['No second press came', ({ say }) => say(61)],
  ['cut the command short', ({ say, loseButton }) => [say(2), loseButton()]],
  [
    'could not be saved. This phone’s storage is full.',
    ({ files, say, press }) => {
      files.writeBytes = () => Promise.reject(new Error('write failed: ENOSPC (No space left on device)'));
      say(2);
      press();
    },
  ],
])('nothing is sent, and the reason is told: %s', async (reason, happen) => {
  // Each case starts with the first press done and has to bring about the loss itself. 0.3 seconds
  // are below the least of 500 ms, and 61 seconds are above the most of 60,000 ms.
  const phone = await armed();
  phone.press();
  happen(phone);
  await vi.waitUntil(() => phone.module.getState().capturePhase === 'NEEDS_ATTENTION');
  expect(phone.module.getState().captureLastError).toContain(reason);
  expect(phone.module.listPendingCaptureJobs()).toEqual([]);
});

test('what was lost while the next command is said is told after it', async () => {
  const phone = await armed();
  // Two presses with nothing between them make a recording of 0 ms; the next two enclose a good
  // one.
  phone.press();
  phone.press();
  phone.press();
  phone.say(2);
  phone.press();
  await vi.waitUntil(() => phone.announced.mock.calls.length > 0);
  // Phases without a failure tell null. Once those are left out, a single entry shows that the
  // reason was told once.
  expect(phone.told.filter(Boolean)).toEqual([expect.stringContaining('too short')]);
});

test('a microphone that is denied or closed ends Range Mode, says why, and can be opened again', async () => {
  const phone = startPhone();
  const changes = vi.fn();
  phone.module.addListener('onSessionState', changes);
  // Just the next opening fails, so the second `arm` in this test gets the usual fake audio.
  phone.hold.mockRejectedValueOnce(new Error('Microphone permission was not granted.'));
  phone.module.arm();
  await vi.waitUntil(() => changes.mock.calls.length > 0);
  expect(phone.module.getState()).toMatchObject({
    desiredArmed: false,
    lastError: 'Microphone permission was not granted.',
  });

  await phone.arm();
  expect(phone.module.getState().lastError).toBeNull();
  // The microphone closes in the middle of a command, so there is a recording to give up as well.
  phone.press();
  phone.closeMicrophone();
  expect(changes.mock.lastCall).toMatchObject([
    { desiredArmed: false, rangeServiceState: 'DISARMED', lastError: expect.stringContaining('has ended') },
  ]);
  // A leftover of the lost session, such as a recording still open, would turn the first press of
  // this command into a second one.
  await phone.arm();
  await command(phone);
});

test('nothing is recorded after disarming, however soon it follows', async () => {
  const phone = startPhone();
  // All three calls come before the first turn has run. The first wish is outdated by then, so the
  // microphone is opened once, for the last.
  phone.module.arm();
  phone.module.disarm();
  phone.module.arm();
  await vi.waitUntil(() => phone.module.getState().captureReady);
  expect(phone.hold).toHaveBeenCalledOnce();

  phone.press();
  phone.say(2);
  phone.module.disarm();
  // These samples and the press after them reach callbacks of a session that is over. One beep and
  // no job show that they were ignored.
  phone.say(2);
  phone.press();
  await vi.waitUntil(() => phone.phone.released === 1);
  expect(phone.phone.beeps).toEqual([1]);
  expect(phone.module.getState()).toMatchObject({ capturePhase: 'IDLE', captureReady: false });
  expect(phone.module.listPendingCaptureJobs()).toEqual([]);
});

test('a recording belongs to whoever was signed in when it began', async () => {
  const phone = await armed();
  await command(phone);
  phone.module.configureCapture('another account', 'PLAY_PAUSE');
  // The count is for the account signed in now, while the list below still holds the recordings of
  // both.
  expect(phone.module.getState().pendingCaptureJobCount).toBe(0);
  await command(phone);
  const [first, second] = phone.module.listPendingCaptureJobs();
  expect(second?.accountScopeHash).toBe(phone.module.getState().accountScopeHash);
  expect(first?.accountScopeHash).not.toBe(second?.accountScopeHash);
});

test('a microphone that gives more than speech needs is thinned out', async () => {
  const phone = await armed();
  phone.press();
  // 48,000 Hz is three times what is kept: 96,000 samples become 32,000 means, so length and size
  // equal those of 2 seconds at 16,000 Hz.
  phone.say(2, 500, 48_000);
  phone.press();
  await vi.waitUntil(() => phone.announced.mock.calls.length > 0);
  expect(phone.module.listPendingCaptureJobs()).toMatchObject([
    { durationMs: 2000, byteLength: 44 + 2 * 2 * RATE },
  ]);
});
