import { expect, test, vi } from 'vitest';
import type { Speech, SpeechOptions, SpeechVoice } from '../platform/speech';
import { manualTimers } from '../testing/manual-timers';
import { createSpeaker, playSpeech } from './speech-playback';

const VOICE = { language: 'en-ZA', rate: 1, pitch: 1 };
const never = () => new Promise<never>(() => {});
/** Lets everything that waits for a promise go on. */
const settle = () => new Promise((resolve) => setTimeout(resolve));

/** A device whose speech ends only when the test says so; stopping ends what is being said. */
function device(changes: Partial<Speech> = {}) {
  const time = manualTimers();
  const said: (SpeechOptions & { text: string })[] = [];
  const speech: Speech = {
    voices: async () => [],
    speak: (text, options) => void said.push({ text, ...options }),
    stop: async () => said.at(-1)?.onStopped?.(),
    ...changes,
  };
  return { speech, timers: time.timers, time, said };
}

const failing = (message: string) => () => {
  throw new Error(message);
};

test.each<[what: string, phone: Partial<Speech>, result: object]>([
  [
    'fails to stop',
    { stop: async () => failing('Speech is busy.')() },
    { status: 'failed', detail: 'Speech is busy.' },
  ],
  ['cannot speak', { speak: failing('') }, { status: 'failed', detail: 'The device speech service failed.' }],
  [
    'reports an error',
    { speak: (_, { onError }) => onError?.(new Error('No voice is installed.')) },
    { status: 'failed', detail: 'No voice is installed.' },
  ],
  ['is stopped by another app', { speak: (_, { onStopped }) => onStopped?.() }, { status: 'stopped' }],
])('ends when the device %s', async (_, phone, result) => {
  const ports = device(phone);
  expect(await playSpeech(ports, 'Hold centre.', VOICE)).toEqual(result);
  expect(ports.time.waiting()).toBe(0);
});

test.each<[what: string, phone: Partial<Speech>]>([
  ['never tells that it finished', {}],
  ['never finishes stopping', { stop: never }],
])('gives up after 20 seconds on a device that %s', async (_, phone) => {
  const ports = device(phone);
  const playback = playSpeech(ports, 'Hold centre.', VOICE);
  await settle();
  ports.time.pass(20_000);
  ports.said[0]?.onDone?.();
  expect(await playback).toMatchObject({ status: 'timed_out' });
});

test('says nothing after the time is up, however late the device has stopped', async () => {
  let stopped = () => {};
  const ports = device({ stop: () => new Promise((resolve) => (stopped = resolve)) });
  const playback = playSpeech(ports, 'Hold centre.', VOICE);
  ports.time.pass(20_000);
  await playback;
  stopped();
  await settle();
  expect(ports.said).toEqual([]);
});

test('a blank text leaves the current speech alone', async () => {
  const ports = device({ stop: vi.fn() });
  expect(await playSpeech(ports, ' \n', VOICE)).toMatchObject({ status: 'failed' });
  expect(ports.speech.stop).not.toHaveBeenCalled();
});

function speaker(changes: Partial<Speech> = {}, language = 'en') {
  const ports = device(changes);
  const report = vi.fn();
  return { ...ports, report, ...createSpeaker({ ...ports, language: () => language, report }) };
}

const voice = (language: string): SpeechVoice => ({ identifier: `voice ${language}`, language, name: '' });

test.each<[language: string, voices: Speech['voices'], chosen: string | undefined]>([
  ['en', async () => ['af-ZA', 'en-US', 'en_za'].map(voice), 'voice en_za'],
  ['en', async () => ['af-ZA', 'en-US', 'en-GB'].map(voice), 'voice en-US'],
  ['af', async () => ['en-ZA', 'af_ZA'].map(voice), 'voice af_ZA'],
  ['af', async () => ['en-ZA'].map(voice), undefined],
  ['en', failing('No list.'), undefined],
  ['en', never, undefined],
])('speaks %s with the best installed voice', async (language, voices, chosen) => {
  const phone = speaker({ voices }, language);
  phone.speakText('Hold centre.');
  await settle();
  phone.time.pass(2000);
  await settle();
  expect(phone.said).toMatchObject([{ language: language === 'af' ? 'af-ZA' : 'en-ZA', voice: chosen }]);
});

test('a long text may take longer than 20 seconds', async () => {
  const phone = speaker();
  const readback = phone.speakText('Temperature minus 5 degrees Celsius. '.repeat(6));
  await settle();
  phone.time.pass(30_000);
  phone.said[0]?.onDone?.();
  expect(await readback).toEqual({ status: 'completed' });
});

test('shows how the announcement is going', async () => {
  const phone = speaker();
  const announcement = phone.speakText('Hold centre.');
  await settle();
  expect(phone.status.getState()).toBe('starting');
  phone.said[0]?.onStart?.();
  expect(phone.status.getState()).toBe('speaking');
  phone.said[0]?.onDone?.();
  await announcement;
  expect(phone.status.getState()).toBe('completed');
  expect(phone.report).not.toHaveBeenCalled();
});

test.each([
  ['en', 'The device could not announce the solution. No voice is installed.'],
  ['af', 'Die toestel kon nie die oplossing hardop lees nie. No voice is installed.'],
])('tells in the status line that it could not speak: %s', async (language, line) => {
  const phone = speaker({ speak: failing('No voice is installed.') }, language);
  await phone.speakText('Hold centre.');
  expect(phone.report).toHaveBeenCalledWith(line);
});

/** Answers the first call last. */
function slowAtFirst<Answer>(answer: Answer): () => Promise<Answer> {
  const delaysMs = [20, 10];
  return () => new Promise((resolve) => setTimeout(resolve, delaysMs.shift() ?? 0, answer));
}

test.each<[what: string, phone: Partial<Speech>]>([
  ['find a voice', { voices: slowAtFirst([]) }],
  ['stop', { stop: slowAtFirst(undefined) }],
])('only the newest of several quick announcements is heard on a device slow to %s', async (_, changes) => {
  const phone = speaker(changes);
  const playbacks: ReturnType<typeof phone.speakText>[] = [];
  for (const text of ['43 clicks', '44 clicks', '45 clicks']) {
    playbacks.push(phone.speakText(text));
    await settle();
  }
  await new Promise((resolve) => setTimeout(resolve, 40));
  phone.said[0]?.onDone?.();
  expect((await Promise.all(playbacks)).map(({ status }) => status)).toEqual([
    'stopped',
    'stopped',
    'completed',
  ]);
  expect(phone.said.map(({ text }) => text)).toEqual(['45 clicks']);
  expect(phone.status.getState()).toBe('completed');
});

test('a new announcement ends the one before', async () => {
  const phone = speaker();
  const first = phone.speakText('43 clicks');
  await settle();
  phone.speakText('45 clicks');
  expect(await first).toEqual({ status: 'stopped' });
  await settle();
  expect(phone.said.map(({ text }) => text)).toEqual(['43 clicks', '45 clicks']);
});
