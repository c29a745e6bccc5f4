/*
 * Drives spoken commands from a press of VOICE to what the shooter gets: clicks, a proposal, or a
 * sentence that says why there are none. A test builds its shooter with atTheRange, plants server
 * replies by request path, and speaks through pressVoice or the helper say. It then compares the
 * voice state, the spoken sentences, the alerts, the requests and the latest document. Time is
 * moved by hand with time.pass, and settled has to be awaited before reading the results of work
 * that was started without waiting. Tests about signing out, hand calculation or decided proposals
 * also call watch, since the reactions to those events are subscribed there.
 */
import { expect, onTestFinished, test } from 'vitest';
import { applyManualEnvironmentEdit } from '../ballistics/environment/provenance';
import { exampleLoad, exampleRifle } from '../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../document/defaults';
import { createSolution } from '../solution/solution';
import { atTheRange, settled } from './testing/voice-range';

/**
 * The conditions before anything is said. Tests spread this environment and override just the
 * spoken fields, so toEqual also proves that no other condition moved.
 */
const { settings, environment } = createDefaultData();
/**
 * With spoken feedback off the clicks are still spoken, as the first test shows, while the
 * refusals of a server that cannot listen are looked for among the alerts.
 */
const SILENT = { settings: { ...settings, audibleFeedback: false } };

type Shooter = ReturnType<typeof atTheRange>;

/** Press, speak, press: what the server hears is up to the test. */
async function say(shooter: Shooter, transcript?: string, durationMs = 3000) {
  // Compared with undefined, not by truthiness, so that a blank transcript still counts as a
  // reply. Without a transcript, whatever reply is already planted stays in place.
  if (transcript !== undefined) shooter.answers['/beta/ai/transcribe'] = { text: transcript };
  await shooter.voice.pressVoice();
  // A refused first press leaves nothing to stop. A second press would then be a new attempt to
  // start and not the end of a recording.
  if (!shooter.state().listening) return;
  shooter.time.pass(durationMs);
  // Not awaited, because this press can last until the last word is spoken or, with a reply that
  // never comes, for good. Waiting for settled lets the work get as far as it can and then hands
  // control back to the test.
  void shooter.voice.pressVoice();
  await settled();
}

test('a spoken command is sent, read back, solved and announced, also with spoken feedback off', async () => {
  const shooter = atTheRange({ document: SILENT });
  await shooter.voice.pressVoice();
  expect(shooter.state()).toMatchObject({ listening: true, voiceStage: 'listening' });
  // The same 2500 ms must show up twice: in the panel while recording, and below as durationMs of
  // the upload.
  shooter.time.pass(2500);
  expect(shooter.state()).toMatchObject({ voiceElapsedMs: 2500, voiceMeterDb: -30 });
  // An empty text beside a filled transcript: the command still goes through, so the words come
  // from the second field when the first has none. The blanks around them do no harm either.
  shooter.answers['/beta/ai/transcribe'] = {
    text: '',
    transcript: " shoot 700 m, wind 10 km/h from 3 o'clock ",
  };
  await shooter.voice.pressVoice();

  // Four base64 characters without padding carry three bytes, which is the byteLength sent along
  // with them.
  expect(shooter.asked[0]).toMatchObject({
    path: '/beta/ai/transcribe',
    body: { base64: 'AQID', mimeType: 'audio/mp4', fileName: 'command.m4a', durationMs: 2500, byteLength: 3 },
  });
  // Comparing the whole list fixes the order and the number of sentences: first the readback, then
  // the clicks, and nothing after. The click counts stay open as digits, so this test does not pin
  // the ballistics.
  expect(shooter.spoken).toEqual([
    "I heard: target 700 metres; wind 10 kilometres per hour; from 3 o'clock. Calculating now.",
    expect.stringMatching(
      /^700 metres\. Elevation adjustment: \d+ clicks up\. Wind adjustment: \d+ clicks? right, spin drift included/,
    ),
  ]);
  const { lastSolution, environment: now, environmentProvenance, pendingSync } = shooter.latest();
  expect(now).toEqual({ ...environment, targetDistanceM: 700, windSpeedKmh: 10, windFromClock: 3 });
  expect(lastSolution?.distanceM).toBe(700);
  // A spoken value is recorded like a typed one, as a manual override. Humidity was not mentioned,
  // so its source must remain the default.
  expect(environmentProvenance.fields.windSpeedKmh).toMatchObject({ source: 'manual', manualOverride: true });
  expect(environmentProvenance.fields.humidityPct.source).toBe('default');
  expect(pendingSync).toBe(false);
  expect(shooter.state()).toMatchObject({
    voicePhase: 'disarmed',
    voiceStage: 'idle',
    voiceProcessing: false,
  });
  // The recording must not stay behind on the phone once its command is done.
  expect(shooter.phone.files.size).toBe(0);
});

test("the server's reading improves the phone's", async () => {
  const shooter = atTheRange();
  // The words "seven something" give no number by themselves, so 705 can come from this reply
  // alone. A confidence of 0.9 is enough for it to be used; 0.2, in the table of failures below,
  // is not.
  shooter.answers['/beta/ai/voice-intent'] = { draft: { targetDistanceM: { value: 705, confidence: 0.9 } } };
  await say(shooter, 'shoot seven something metres');
  expect(shooter.latest().lastSolution?.distanceM).toBe(705);
  // The second request, after the transcription: it sends the transcript on together with the ids
  // of the rifle and load in use.
  expect(shooter.asked[1]?.body).toEqual({
    schemaVersion: 1,
    transcript: 'shoot seven something metres',
    locale: 'en-ZA',
    activeRifleId: 'rifle-1',
    activeLoadId: 'load-1',
  });
});

test('what was said but not understood is shown and read out, and the old value is named', async () => {
  const shooter = atTheRange();
  // Slow speech keeps the readback going, so the panel can be examined while the sentence is still
  // being spoken.
  shooter.speech.isSlow = true;
  await say(shooter, 'six hundred and fifty metres, light wind from nine');
  const unclear =
    'Wind speed needs an explicit unit such as km/h. Still in use: wind 14 kilometres per hour.';
  // Distance and direction are taken over as 650 and 9. "Light wind" holds no speed, so the 14
  // km/h that stood there goes on being used and must be named, or the shooter would take the
  // clicks for those of the wind just described.
  expect(shooter.spoken[0]).toBe(`I heard: target 650 metres; from 9 o'clock. Calculating now. ${unclear}`);
  expect(shooter.state().voiceMessage).toContain(unclear);
  expect(shooter.latest().environment).toMatchObject({
    targetDistanceM: 650,
    windFromClock: 9,
    windSpeedKmh: 14,
  });
});

test('a change of the wind alone keeps the distance, and says which', async () => {
  const shooter = atTheRange();
  await say(shooter, 'wind 20 km/h from 4');
  const { targetDistanceM } = environment;
  expect(shooter.latest().lastSolution?.distanceM).toBe(targetDistanceM);
  expect(shooter.latest().environment).toEqual({ ...environment, windSpeedKmh: 20, windFromClock: 4 });
  // The distance was not part of the command, so the readback has to say which one the clicks are
  // for.
  expect(shooter.spoken[0]).toContain(`Still in use: target ${targetDistanceM} metres.`);
  expect(shooter.state().voiceStage).toBe('idle');
});

test('what was said in vain stays beside the clicks after the last word', async () => {
  const shooter = atTheRange();
  await say(shooter, 'seven hundred metres, light wind from nine');
  expect(shooter.latest().lastSolution?.distanceM).toBe(700);
  // The stage "error" does not mean that there is no solution: 700 metres was solved. The message
  // outlasts the announcement so that the shooter can still read which part was not used.
  expect(shooter.state()).toMatchObject({
    voiceStage: 'error',
    voicePhase: 'disarmed',
    voiceMessage:
      'Wind speed needs an explicit unit such as km/h. Still in use: wind 14 kilometres per hour.',
  });
});

// Unlike "light wind", which lets the calculation go on with the old speed, these commands contain
// a value that was meant to count but cannot be used, such as "wind ten" without a unit. Clicks
// would then rest on a value that the shooter believes to have replaced.
test.each([
  ["He's at three eighty seven, wind ten mph from three o'clock", /not a usable target distance/],
  ['seven hundred metres, wind ten from nine', /Wind speed needs an explicit unit/],
  ['seven hundred metres, wind ten mph from the front left', /Wind direction needs a clock hour/],
  ['thirty degrees, three hundred metres', /Say whether the degrees are the shot angle/],
  ['uphill, three hundred metres', /Shot angle needs to be said in degrees/],
])('%j: what was said in vain gives no clicks for what stood there before', async (transcript, refusal) => {
  const shooter = atTheRange();
  await say(shooter, transcript);
  // One sentence in all: neither a readback nor clicks may accompany the refusal.
  expect(shooter.spoken).toEqual([expect.stringMatching(refusal)]);
  expect(shooter.latest()).toMatchObject({ environment, lastSolution: null });
});

test('a load that can hardly be right gives no clicks by voice either', async () => {
  // A G7 coefficient this high makes the calculator ask whether it is a G1 value. The question
  // cannot be answered by voice, so the sentence sends the shooter to CALCULATE.
  const shooter = atTheRange({ document: { loads: [{ ...exampleLoad, bcG7: 0.7 }] } });
  await say(shooter, '700 metres');
  expect(shooter.spoken).toEqual([expect.stringMatching(/Is it a G1 value\? Press CALCULATE and answer\./)]);
  expect(shooter.latest().lastSolution).toBeNull();
});

test('a load that is named but not in use gives no clicks of the other one, and gets its own result', async () => {
  const spare = { ...exampleLoad, id: 'load-2', name: 'Spare ammo' };
  const hunter = { ...exampleRifle, id: 'rifle-2', name: 'Hunter' };
  // Two loads for the second rifle, so that naming the rifle alone leaves open which load is
  // meant. The spare load keeps the rifleId of the example load.
  const ofHunter = ['A', 'B'].map((name) => ({ ...exampleLoad, id: name, name, rifleId: hunter.id }));
  const shooter = atTheRange({
    document: { rifles: [exampleRifle, hunter], loads: [exampleLoad, spare, ...ofHunter] },
  });
  // Naming a load does not switch to it. The calculation is refused, since its clicks would be
  // those of the load in use.
  await say(shooter, '700 metres with the spare ammo');
  expect(shooter.spoken).toEqual([
    expect.stringMatching(/You named Spare ammo, but Range rifle \/ Match load is in use\./),
  ]);
  expect(shooter.latest().lastSolution).toBeNull();
  await say(shooter, 'impact 5 cm high with the spare ammo');
  await say(shooter, 'impact 5 cm high with the Hunter');
  expect(shooter.spoken.at(-1)).toMatch(/Say which load of Hunter you mean\./);
  // The impact with the spare ammo is filed under load-2 although another load is in use. The one
  // for the Hunter adds no proposal, because the list must have exactly this one entry.
  expect(shooter.latest().proposals).toMatchObject([{ payload: { loadId: 'load-2' } }]);
});

test('what is calculated with unsaid is said: an angle, the air of another day, another zero', async () => {
  const { environmentProvenance: provenance } = createDefaultData();
  const earlier = { temperatureC: 8, pressureHpa: 880, windSpeedKmh: 20, shotAngleDeg: 25 };
  // Stamped with an earlier day, so that the conditions count as old when the command is spoken.
  // The typed wind of 20 is replaced by the spoken 10 and is therefore missing from what is "still
  // in use".
  const typed = applyManualEnvironmentEdit(environment, provenance, earlier, '2026-01-10T12:00:00.000Z');
  const document = { environment: typed.environment, environmentProvenance: typed.provenance };
  const shooter = atTheRange({ document });
  await say(shooter, "700 metres, wind 10 km/h from 3 o'clock");
  expect(shooter.spoken[0]).toMatch(
    /Still in use: temperature 8 degrees Celsius; pressure 880 hectopascal; shot angle 25 degrees\.$/,
  );
  // Changes the zero behind the back of the last solution, which must be mentioned with the next
  // clicks.
  shooter.core.documents.update((current) => ({
    ...current,
    rifles: current.rifles.map((rifle) => ({ ...rifle, zeroDistanceM: 200 })),
  }));
  // A command speaks two sentences, readback and clicks, so the clicks of these two runs are at
  // index 3 and 5. The changed zero is told at index 3 and no longer at 5, since the solution in
  // between already used it; the old weather and angle are told both times.
  for (const _ of [1, 2]) await say(shooter, '700 metres');
  const old = 'The weather is of another day. The shot angle is of an earlier shot. Elevation';
  const changed =
    /^700 metres, 25 degrees up\. Changed since your last clicks: zero distance is now 200.m\. (.*) adj/;
  expect(shooter.spoken[3]).toMatch(changed);
  expect(changed.exec(shooter.spoken[3] ?? '')?.[1]).toContain(old);
  expect(shooter.spoken[5]).toContain(`700 metres, 25 degrees up. ${old}`);
});

test('a spoken angle belongs to the distance that it was spoken with', async () => {
  const shooter = atTheRange();
  await say(shooter, '400 metres, shot angle 25 degrees');
  await say(shooter, '700 metres');
  // Two commands give four sentences. The angle was spoken with 400 metres, so only the last one,
  // the clicks for 700 metres, may call it old.
  const isOld = shooter.spoken.map((text) => text.includes('The shot angle is of an earlier shot.'));
  expect(isOld).toEqual([false, false, false, true]);
});

test('a failed command is told until the shooter has calculated by hand', async () => {
  const shooter = atTheRange();
  // Registered with the test runner so that the subscriptions end even when an expectation fails
  // halfway.
  onTestFinished(shooter.voice.watch());
  await say(shooter, ' ');
  expect(shooter.state().voiceStage).toBe('error');
  // The calculation by hand replaces lastSolution in the document. The subscription made by watch
  // sees that while the stage is "error" and clears the panel.
  void shooter.core.subject(createSolution).calculate();
  await settled();
  expect(shooter.state().voiceStage).toBe('idle');
});

test('a proposal is told until it is decided', async () => {
  const shooter = atTheRange();
  onTestFinished(shooter.voice.watch());
  // Another one that was spoken earlier goes on waiting on its own page.
  await say(shooter, 'update the load to 2750 fps');
  // The panel now follows this newer proposal through proposalId; the profile change before it
  // stays pending throughout.
  await say(shooter, 'impact 5 cm high');
  const decide = (status: 'pending' | 'approved') =>
    shooter.core.documents.update((current) => ({
      ...current,
      proposals: current.proposals.map((proposal) =>
        proposal.kind === 'dope' ? { ...proposal, status } : proposal,
      ),
    }));
  // Writes the document anew with the same status. A mere change of the document must not clear
  // the panel; only the end of the pending status of the followed proposal does, as the next step
  // shows.
  decide('pending');
  expect(shooter.state().voiceStage).toBe('review');
  decide('approved');
  expect(shooter.state().voiceStage).toBe('idle');
});

test.each([
  ['reload batch 7 with 42 grains', 'reload', 'Reloading entry from voice'],
  ['impact 5 cm high', 'dope', 'DOPE observation from voice'],
  ['update the load to 2750 fps', 'profile', 'Profile change from voice'],
])('%j becomes a proposal, and the voice comes to rest', async (transcript, kind, title) => {
  const shooter = atTheRange();
  await say(shooter, transcript);
  expect(shooter.latest().proposals).toMatchObject([
    {
      kind,
      title,
      summary: transcript,
      source: 'voice',
      status: 'pending',
      payload: { rifleId: 'rifle-1', loadId: 'load-1', notes: transcript, voiceDraft: { transcript } },
    },
  ]);
  // A proposal is confirmed in a single sentence, as there are no clicks to announce.
  expect(shooter.spoken).toHaveLength(1);
  expect(shooter.state()).toMatchObject({
    voicePhase: 'disarmed',
    voiceStage: 'review',
    voiceProcessing: false,
  });
});

// The fourth cell is the title of the expected alert; rows without it expect none. The function
// prepare spoils one thing before the command is spoken.
test.each<[what: string, prepare: (shooter: Shooter) => void, sentence: string, alert?: string]>([
  [
    'a refused microphone',
    ({ microphone }) => {
      microphone.isAllowed = false;
    },
    'Microphone permission was not granted.',
    'Unable to listen',
  ],
  [
    'an empty recording',
    ({ microphone }) => {
      microphone.saved = new Uint8Array();
    },
    'The saved recording was empty. Check microphone permission and try again.',
    'Voice command unavailable',
  ],
  [
    'silence',
    ({ answers }) => {
      answers['/beta/ai/transcribe'] = { text: ' ' };
    },
    'No clear speech was detected.',
    'Voice command unavailable',
  ],
  [
    'a reply of another kind',
    ({ answers }) => {
      // The field text holds an object instead of a string. It has to end like silence, not as an
      // exception.
      answers['/beta/ai/transcribe'] = { text: { words: 5 }, ok: true };
    },
    'No clear speech was detected.',
    'Voice command unavailable',
  ],
  [
    'a server that refuses',
    ({ answers }) => {
      answers['/beta/ai/transcribe'] = {
        status: 503,
        detail: 'No speech recognition here.',
        code: 'no_speech',
      };
    },
    '[no_speech] No speech recognition here.',
    'Voice command unavailable',
  ],
  [
    'no connection',
    ({ answers }) => {
      answers['/beta/ai/transcribe'] = new TypeError('Network request failed');
    },
    'The server could not be reached. Check your connection.',
    'Voice command unavailable',
  ],
  [
    'small talk',
    ({ answers }) => {
      // The words arrive but hold no command. The message also tells that the server's reading was
      // not available and that the phone parsed them itself.
      answers['/beta/ai/transcribe'] = { text: 'lovely weather' };
    },
    'The server could not be reached. Check your connection. Using the on-device command parser. I cannot calculate safely. A clear shooting distance was not heard. Please try again.',
  ],
  [
    'nothing but a wind without a unit',
    ({ answers }) => {
      answers['/beta/ai/transcribe'] = { text: 'wind twelve' };
    },
    'I cannot calculate safely. Wind speed needs an explicit unit such as km/h. Please try again.',
  ],
  [
    'a distance that is none',
    ({ answers }) => {
      // A span names two distances, and neither may be picked. The wind is clear, yet it is not
      // kept either, because the conditions must end up unchanged.
      answers['/beta/ai/transcribe'] = { text: 'shoot 600 to 700 metres, wind 30 km/h' };
    },
    'I heard the command, but not a usable target distance. Press VOICE again and say, for example: target 350 metres.',
  ],
  [
    'a distance that the server is not sure of',
    ({ answers }) => {
      answers['/beta/ai/voice-intent'] = { targetDistanceM: { value: 760, confidence: 0.2 } };
    },
    'I heard the command, but not a usable target distance. Press VOICE again and say, for example: target 350 metres.',
  ],
  [
    'no active load',
    ({ core }) => core.documents.update((current) => ({ ...current, activeLoadId: '' }), false),
    'The server could not be reached. Check your connection. Using the on-device command parser. Select the exact active rifle and load before calculating the voice command.',
    'Select active setup',
  ],
  [
    'a value that the calculator refuses',
    ({ answers }) => {
      // The humidity is heard well and refused later, by the calculator. The 700 metres of the
      // same command must not be left behind in the conditions.
      answers['/beta/ai/transcribe'] = { text: 'shoot 700 metres, humidity 140%' };
    },
    'Relative humidity (%) must be between 0 and 100.',
  ],
  [
    'a condition typed by half',
    ({ core }) => {
      const { unreadable } = core.subject(createSolution);
      // Both fields hold letters in place of zeros, but the refusal names just the pressure: a
      // distance given by voice makes the half-typed one irrelevant.
      unreadable.enter('targetDistanceM', 'Target distance', '7oo');
      unreadable.enter('pressureHpa', 'Pressure', '1o13');
    },
    'Pressure is not a number: "1o13". Correct it, then calculate.',
  ],
  [
    'an incomplete load',
    ({ core }) =>
      core.documents.update(
        (current) => ({ ...current, loads: [{ ...exampleLoad, muzzleVelocityFps: 0 }] }),
        false,
      ),
    'A firing solution needs: Measured muzzle velocity.',
  ],
])('%s: one sentence, and the conditions stay as they were', async (_, prepare, sentence, alert) => {
  const shooter = atTheRange();
  prepare(shooter);
  await say(shooter);
  expect(shooter.state()).toMatchObject({
    voiceStage: 'error',
    voiceMessage: sentence,
    voicePhase: 'disarmed',
    voiceProcessing: false,
    listening: false,
  });
  // An alert appears exactly when the row names one, so failures with just a panel message and
  // speech are checked for that too.
  expect(shooter.shown.map(({ title }) => title)).toEqual(alert ? [alert] : []);
  // Codes are for the panel.
  expect([...shooter.spoken, ...shooter.shown.map(({ message }) => message)].join()).not.toContain('[');
  expect(shooter.latest()).toMatchObject({ environment, lastSolution: null, proposals: [] });
});

test.each([
  [699, 'Record for at least one second before pressing STOP so the microphone can save your command.'],
  [700, ''],
])('a recording of %d ms: %j', async (durationMs, message) => {
  const shooter = atTheRange();
  // The limit lies between the two rows: 699 ms is refused, 700 ms is carried out and leaves no
  // message.
  await say(shooter, undefined, durationMs);
  expect(shooter.state().voiceMessage).toBe(message);
});

test('a recording that the phone cuts short is not half a command', async () => {
  const shooter = atTheRange();
  await shooter.voice.pressVoice();
  // The microphone stops without a press, and the time that passes next lets the voice notice it.
  // The part recorded so far is dropped, as the empty list of requests proves: half a sentence
  // could still read as a complete command.
  shooter.microphone.isRecording = false;
  shooter.time.pass(250);
  await settled();
  expect(shooter.state()).toMatchObject({
    listening: false,
    voiceMessage: 'The recording was cut short. Press VOICE and say the command again.',
  });
  expect(shooter.asked).toEqual([]);
});

test('without reception nobody speaks in vain, and with it again the next press listens', async () => {
  const shooter = atTheRange();
  shooter.core.session.happened({ type: 'serverLost' });
  // The press asks the server again before it gives up, so this reply has to fail as well. Once it
  // succeeds below, the next press listens without any other event.
  shooter.answers['/auth/status'] = new Error('Network request failed');
  await shooter.voice.pressVoice();
  expect(shooter.microphone.isRecording).toBe(false);
  expect(shooter.state()).toMatchObject({ listening: false, voiceStage: 'error', voicePhase: 'disarmed' });
  expect(shooter.spoken).toEqual([expect.stringMatching(/^Voice command is unavailable\. The server, /)]);

  shooter.answers['/auth/status'] = {};
  await shooter.voice.pressVoice();
  expect(shooter.state().listening).toBe(true);
});

test('who has lost reception since the last answer hears of it at the first press, and no recording goes on', async () => {
  const shooter = atTheRange();
  // Here the session has not yet been told of the loss, unlike in the test before, so the press
  // itself has to find out.
  shooter.answers['/auth/status'] = new Error('Network request failed');
  await shooter.voice.pressVoice();
  await settled();
  expect(shooter.microphone.isRecording).toBe(false);
  expect(shooter.state()).toMatchObject({ listening: false, voiceStage: 'error', voicePhase: 'disarmed' });
  expect(shooter.spoken).toEqual([expect.stringMatching(/^Voice command is unavailable\. The server, /)]);
});

test('a server that has said that it cannot listen is spoken to only once it can', async () => {
  const shooter = atTheRange({ document: SILENT });
  const alerts = () => shooter.shown.map(({ title, message }) => `${title}: ${message}`);
  shooter.core.session.happened({ type: 'hearingLearned', serverListens: false });
  // What was learned earlier is not final: a press asks again, and this reply confirms the
  // refusal. When the reply changes below, the same press starts to listen.
  shooter.answers['/me'] = { speechRecognition: false };
  await shooter.voice.pressVoice();
  await shooter.voice.toggleRangeMode();
  expect(shooter.state()).toMatchObject({ listening: false, rangeModeArmed: false });
  expect(alerts()).toEqual([
    expect.stringMatching(/^Voice command unavailable: .*no speech recognition/),
    expect.stringMatching(/^Range Mode unavailable: .*no speech recognition/),
  ]);

  shooter.answers['/me'] = { speechRecognition: true };
  await shooter.voice.pressVoice();
  expect(shooter.state().listening).toBe(true);
});

test('a transcription may take 45 seconds, then the shooter hears of it', async () => {
  const shooter = atTheRange({ document: SILENT });
  shooter.answers['/beta/ai/transcribe'] = () => new Promise(() => {});
  await say(shooter);
  // One millisecond short of 45 seconds the transcription still runs; the single millisecond below
  // completes them. The three seconds of speaking do not count, as they passed before the
  // recording was sent.
  shooter.time.pass(44_999);
  await settled();
  expect(shooter.state().voiceStage).toBe('transcribing');
  shooter.time.pass(1);
  await settled();
  expect(shooter.state().voiceMessage).toBe(
    'Voice transcription timed out. Check the server connection and try again.',
  );
  // A timeout is also reported to the session as a lost connection.
  expect(shooter.core.session.getState().transportOnline).toBe(false);
});

test('a press during the readback starts the next command; the first one keeps its solution and says no more', async () => {
  const shooter = atTheRange();
  shooter.speech.isSlow = true;
  await say(shooter, 'shoot 700 metres');
  expect(shooter.state().voicePhase).toBe('readingBack');
  await shooter.voice.pressVoice();
  await settled();
  expect(shooter.state()).toMatchObject({
    listening: true,
    voicePhase: 'listening',
    voiceStage: 'listening',
  });
  // The clicks of the first command would have been the second sentence. The press silences them,
  // but the solution is already in the record and stays there.
  expect(shooter.spoken).toHaveLength(1);
  expect(shooter.latest().lastSolution?.distanceM).toBe(700);
});

test('the next try need not wait for the end of the sentence that asks for it', async () => {
  const shooter = atTheRange();
  shooter.speech.isSlow = true;
  await say(shooter, 'shoot 600 to 700 metres');
  // isBusy counts this phase as busy, but that must not hold back a press of VOICE.
  expect(shooter.state().voicePhase).toBe('errorPrompt');
  await shooter.voice.pressVoice();
  expect(shooter.state()).toMatchObject({ listening: true, voiceStage: 'listening' });
});

test('a press while the command is being sent does nothing', async () => {
  const shooter = atTheRange();
  shooter.answers['/beta/ai/transcribe'] = () => new Promise(() => {});
  await say(shooter);
  await shooter.voice.pressVoice();
  // The press neither starts a second recording nor gives up the first command, which goes on
  // waiting for its reply.
  expect(shooter.state()).toMatchObject({ listening: false, voiceStage: 'transcribing' });
});

test('a reply that comes after signing out reaches nobody', async () => {
  const shooter = atTheRange();
  // The cancelling on sign-out hangs on this subscription: it closes the account that was open,
  // and with it the running command.
  const stop = shooter.voice.watch();
  let answer = (_: object) => {};
  shooter.answers['/beta/ai/transcribe'] = () =>
    new Promise((resolve) => {
      // Keeps the resolver outside the request, so that the reply can be released after the
      // sign-out.
      answer = resolve;
    });
  await say(shooter);
  shooter.core.session.happened({ type: 'signedOut' });
  answer({ text: 'shoot 700 metres' });
  await settled();
  // The late reply holds a complete command. If the run were not cancelled, it would be solved
  // into the record after the account had gone.
  expect(shooter.latest().lastSolution).toBeNull();
  expect(shooter.state()).toMatchObject({ voiceStage: 'idle', voiceProcessing: false });
  stop();
});
