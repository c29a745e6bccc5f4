/*
 * Builds a whole signed-in app for voice tests, with a real core and voice over scripted edges.
 * The server, microphone, speaker and earbud are plain objects in the result, and a test changes
 * them between steps to decide what happens next. What the app asks and speaks is collected in
 * lists for checking. The phone stands apart from the app, so handing it to a second call plays a
 * restart with the same notes and recordings.
 */
import { applyManualEnvironmentEdit } from '../../ballistics/environment/provenance';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { createCore } from '../../core/core';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { nodeDatabases } from '../../platform/database.node';
import type { Http } from '../../platform/http';
import type { Recorder } from '../../platform/recorder';
import { createSolution } from '../../solution/solution';
import type { SpeechResult } from '../../solution/speech-playback';
import { memoryFiles } from '../../testing/memory-files';
import { testPlatform } from '../../testing/test-platform';
import { createVoice } from '../voice';
import { type ScriptedRangeMedia, scriptedRangeMedia } from './scripted-range-media';

const ACCOUNT = 'account-1';
const RECORDING = 'file:///cache/command.m4a';

/**
 * An object is the reply, an Error is thrown like a broken connection, and a function is run for
 * each request, so a test can hold its answer back.
 */
type Answer = object | Error | (() => Promise<object>);

export interface Range {
  document?: Partial<LocalData>;
  /** What outlasts the app: its notes, the module's service, its files. */
  phone?: { notes: Map<string, string>; files: Map<string, Uint8Array>; media: ScriptedRangeMedia };
}

export function newPhone(): Required<Range>['phone'] {
  const files = new Map<string, Uint8Array>();
  // The app's files and the media module are given the same map, which is how a recording made by
  // the module comes to be read by the app.
  return { notes: new Map(), files, media: scriptedRangeMedia(files) };
}

/** A signed-in shooter with a rifle and a load, a microphone, an earbud, and a server that says what it is told to. */
export function atTheRange({ document = {}, phone = newPhone() }: Range = {}) {
  // Looked up at each request, so a test can replace an answer midway. Until then words are heard,
  // but their interpretation fails.
  const answers: Record<string, Answer> = {
    '/beta/ai/transcribe': { text: 'shoot 700 metres' },
    '/beta/ai/voice-intent': new Error('Network request failed'),
  };
  const asked: { path: string; headers: Record<string, string>; body: Record<string, unknown> }[] = [];
  const http: Http = async (address, { headers, body } = {}) => {
    // Answers and asked both use the path without its prefix.
    const path = new URL(address).pathname.replace('/api/v1', '');
    // Each press of VOICE asks whether the server is there.
    if (path !== '/auth/status') {
      // A request without a body is noted with null, because the text 'null' parses to it.
      asked.push({
        path,
        headers: headers as Record<string, string>,
        body: JSON.parse(String(body ?? null)),
      });
    }
    // A path without an answer gets an empty reply with status 200. In a scripted reply status
    // becomes the HTTP status and is left out of the body: { status: 503, code: 'busy' } arrives
    // as a 503 with just the code.
    const answer = answers[path] ?? {};
    if (answer instanceof Error) throw answer;
    const { status = 200, ...reply } = (typeof answer === 'function' ? await answer() : answer) as {
      status?: number;
    };
    return Response.json(reply, { status });
  };
  const device = testPlatform({ databases: nodeDatabases(''), http });
  const core = createCore(device.platform);
  const files = memoryFiles(phone.files);

  const microphone = {
    isAllowed: true,
    isRecording: false,
    /** As the recorder tells it; the clock tells it too. */
    durationMs: 0,
    saved: new Uint8Array([1, 2, 3]),
  };
  const recorder: Recorder = {
    requestPermission: async () => microphone.isAllowed,
    async start() {
      microphone.isRecording = true;
    },
    // Read from the microphone object at each call. Neither start nor stop resets durationMs, so a
    // test sets it for each recording.
    status: () => ({ isRecording: microphone.isRecording, durationMs: microphone.durationMs, levelDb: -30 }),
    async stop() {
      microphone.isRecording = false;
      // The address is the same each time, so a later recording replaces the earlier one.
      await files.writeBytes(RECORDING, microphone.saved);
      return RECORDING;
    },
  };

  const spoken: string[] = [];
  // Both do nothing until slow speech begins, so finishing or stopping in silence does no harm.
  let finishSpeaking = () => {};
  let cutShort = () => {};
  const speech = {
    /** Keeps speaking until it is stopped or `finish` is called. */
    isSlow: false,
    finish: () => finishSpeaking(),
  };
  const speaker = {
    async speakText(text: string) {
      // Noted before the speaking ends, so a sentence that is cut short is in the list too.
      spoken.push(text);
      let status: SpeechResult['status'] = 'completed';
      if (!speech.isSlow) return { status };
      await new Promise<void>((finished) => {
        finishSpeaking = finished;
        // The status has to change before the promise resolves, since it is read right after the
        // wait.
        cutShort = () => {
          status = 'stopped';
          finished();
        };
      });
      return { status };
    },
    stop: async () => cutShort(),
  };

  const { environment, environmentProvenance } = createDefaultData();
  const { temperatureC, pressureHpa } = environment;
  // Enters the default temperature and pressure once more as a manual edit. The document takes
  // just the provenance from it and keeps the default numbers.
  const measured = applyManualEnvironmentEdit(environment, environmentProvenance, {
    temperatureC,
    pressureHpa,
  });
  // The settings are merged on their own after the rest: a test that gives one setting would
  // otherwise lose the defaults and the server address.
  core.documents.open({
    document: {
      ...createDefaultData(),
      environmentProvenance: measured.provenance,
      rifles: [exampleRifle],
      loads: [exampleLoad],
      activeRifleId: exampleRifle.id,
      activeLoadId: exampleLoad.id,
      ...document,
      settings: {
        ...createDefaultData().settings,
        serverAddress: 'https://range.example',
        ...document.settings,
      },
    },
    recordKey: null,
    accountId: ACCOUNT,
  });
  // The token is held for the same address as in the settings, and the sign-in names the account
  // under which the document was opened.
  core.session.holdToken('token', 'https://range.example');
  core.session.happened({ type: 'signedIn', accountId: ACCOUNT, news: '' });
  core.session.happened({ type: 'serverHeard' });

  // The order of the spreads matters: what follows core and device.platform replaces their own
  // entries.
  const voice = createVoice({
    ...core,
    speaker,
    developedOf: () => ({}),
    cautionsNow: () => [],
    otherBoxNow: () => undefined,
    unreadable: core.subject(createSolution).unreadable,
    notes: {
      read: (key) => phone.notes.get(key) ?? null,
      write: (key, text) => void phone.notes.set(key, text),
    },
    platform: {
      ...device.platform,
      files,
      recorder,
      rangeMedia: { control: phone.media.control(), requestNotificationPermission: async () => true },
    },
  });

  return {
    ...device,
    core,
    voice,
    phone,
    media: phone.media,
    answers,
    asked,
    microphone,
    speech,
    spoken,
    latest: core.documents.latest,
    state: voice.state.getState,
  };
}

/** Lets everything run that needs no time to pass. */
export async function settled(): Promise<void> {
  // Each turn lets waiting promises run and yields to timers that are due, so 20 turns carry
  // chains of several steps. It needs real timers, as faked ones would leave it waiting.
  for (let turn = 0; turn < 20; turn += 1) await new Promise((resolve) => setTimeout(resolve));
}
