import { expect, test, vi } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import { atTheRange, newPhone, type Range, settled } from '../testing/voice-range';

/** Starts the app, signed in, and arms Range Mode; the server hears what was `said` before. */
async function armed({ said, ...range }: Range & { said?: string[] } = {}) {
  const shooter = atTheRange(range);
  const hear = (...texts: string[]) => {
    shooter.answers['/beta/ai/transcribe'] = async () => ({ text: texts.shift() });
  };
  if (said) hear(...said);
  const stop = shooter.voice.watch();
  if (!shooter.state().rangeModeArmed) {
    void shooter.voice.toggleRangeMode();
    await waiting(shooter);
  }
  const commands = () => shooter.asked.filter(({ path }) => path === '/beta/ai/transcribe');
  return { ...shooter, commands, hear, stop };
}

/** The module needs a moment, and the app asks it again and again. */
async function waiting({ time }: Pick<ReturnType<typeof atTheRange>, 'time'>) {
  for (let poll = 0; poll < 31; poll += 1) {
    await new Promise((resolve) => setTimeout(resolve));
    time.pass(100);
  }
  await settled();
}

test('two presses of the earbud make a command, sent once under its own key and carried out', async () => {
  const { media, hear, state, latest, commands, spoken, phone } = await armed();
  expect(state()).toMatchObject({ rangeModeArmed: true, voicePhase: 'armedIdle' });
  hear('shoot 700 metres');
  media.press();
  expect(state()).toMatchObject({ voicePhase: 'listening', voiceStage: 'listening' });
  media.press();
  await settled();

  expect(commands()).toMatchObject([
    {
      headers: { 'Idempotency-Key': expect.stringMatching(/^range-voice-[\da-f]{64}$/) },
      body: { mimeType: 'audio/wav', byteLength: 11, silenceSeconds: 0 },
    },
  ]);
  expect(latest().lastSolution?.distanceM).toBe(700);
  expect(spoken).toHaveLength(2);
  expect(media.waiting()).toEqual([]);
  expect(state()).toMatchObject({ voicePhase: 'armedIdle', voiceProcessing: false });
  expect(phone.files.size).toBe(1);
});

test('armed where there is no reception, it finds out that what is said has to wait', async () => {
  const shooter = await armed();
  const { core, answers, voice, stop } = shooter;
  void voice.toggleRangeMode();
  await settled();
  expect(core.session.getState().transportOnline).toBe(true);
  answers['/auth/status'] = new Error('Network request failed');
  void voice.toggleRangeMode();
  await waiting(shooter);
  expect(core.session.getState().transportOnline).toBe(false);
  stop();
});

test('a command whose values were used is never carried out again, only acknowledged, also after a restart', async () => {
  const phone = newPhone();
  const first = await armed({ phone });
  first.media.broken.add('acknowledgeCaptureJob');
  first.hear('shoot 700 metres');
  first.media.record();
  first.setAppState('active');
  await settled();
  expect(first.latest().lastSolution?.distanceM).toBe(700);
  expect(phone.media.waiting()).toHaveLength(1);
  first.media.broken.add('listPendingCaptureJobs');
  first.setAppState('active');
  await settled();
  first.stop();

  first.media.broken.delete('listPendingCaptureJobs');
  const second = await armed({ phone });
  await settled();
  expect(phone.media.waiting()).toHaveLength(1);
  phone.media.broken.clear();
  second.setAppState('active');
  await settled();
  expect(phone.media.waiting()).toEqual([]);
  expect([...first.commands(), ...second.commands()]).toHaveLength(1);
  expect(second.latest().lastSolution).toBeNull();
});

test('what a command changed is stored before its recording goes', async () => {
  const { media, hear, core } = await armed();
  const save = vi.spyOn(core.documents, 'saveNow');
  const waitingAtSave: number[] = [];
  save.mockImplementation(() => waitingAtSave.push(media.waiting().length) > 0);
  hear('impact 5 cm high');
  media.press();
  media.press();
  await settled();
  expect([waitingAtSave, media.waiting()]).toEqual([[1], []]);
});

test('hopeless recordings are told and passed over, and an edit of the conditions does not send them again', async () => {
  const { media, phone, hear, latest, core, commands, spoken, setAppState } = await armed();
  hear('lovely weather', '', 'shoot 700 metres');
  media.record({ accountScopeHash: 'another account' });
  media.record({ byteLength: 5 });
  media.record({ audioSha256: 'f'.repeat(64) });
  phone.files.delete(media.record().audioUri);
  media.record();
  media.record();
  media.record();
  setAppState('active');
  await settled();
  await settled();
  expect(latest().lastSolution?.distanceM).toBe(700);
  expect(media.reported.map((report) => report.split('. ')[0])).toEqual([
    'Range capture byte length changed before upload',
    'Range capture hash verification failed',
    'The queued Range Mode audio file is missing',
  ]);
  expect(spoken).toEqual(
    expect.arrayContaining([
      expect.stringContaining('I cannot calculate safely'),
      'No clear speech was detected in the Range Mode command.',
    ]),
  );
  expect(media.waiting()).toHaveLength(4);

  core.documents.update((current) => ({
    ...current,
    environment: { ...current.environment, temperatureC: 5 },
  }));
  setAppState('active');
  await settled();
  expect(commands()).toHaveLength(3);
});

test.each([
  ['lost connection', new TypeError('Network request failed')],
  ['lost session', { status: 401, detail: 'Sign in again.' }],
])('a %s stops the queue; it goes on when the server is back', async (_, failure) => {
  const shooter = await armed();
  const { media, commands, state, core } = shooter;
  shooter.answers['/beta/ai/transcribe'] = failure;
  media.record();
  media.record();
  shooter.setAppState('active');
  await settled();
  expect(commands()).toHaveLength(1);
  expect(media.waiting()).toHaveLength(2);
  expect(state()).toMatchObject({ voiceStage: 'error', voicePhase: 'armedIdle', voiceProcessing: false });

  shooter.hear('shoot 700 metres', 'shoot 800 metres');
  core.session.happened({ type: 'serverLost' });
  core.session.happened({ type: 'serverHeard' });
  await settled();
  await settled();
  expect(media.waiting()).toEqual([]);
});

test('with the screen off, too, a recording is answered once there is reception', async () => {
  const { media, answers, hear, latest, time, commands, spoken } = await armed();
  const lost = new TypeError('Network request failed');
  answers['/beta/ai/transcribe'] = lost;
  answers['/auth/status'] = lost;
  media.press();
  media.press();
  await settled();
  time.pass(60_000);
  await settled();
  expect(commands()).toHaveLength(1);
  expect(spoken).toEqual([expect.stringMatching(/could not be reached.* Your command is kept/)]);

  hear('shoot 700 metres');
  answers['/auth/status'] = {};
  time.pass(60_000);
  await settled();
  expect(latest().lastSolution?.distanceM).toBe(700);
});

test('an old recording does not overwrite what the shooter asked since, but its notes are kept', async () => {
  const { media, hear, voice, latest, core, time, answers, setAppState } = await armed();
  answers['/beta/ai/transcribe'] = new TypeError('Network request failed');
  media.record();
  media.record();
  setAppState('active');
  await settled();

  time.pass(30_000);
  hear('shoot 800 metres');
  await voice.pressVoice();
  time.pass(2000);
  await voice.pressVoice();
  expect(latest().lastSolution?.distanceM).toBe(800);

  hear('shoot 300 metres', 'impact 5 cm high');
  setAppState('active');
  await settled();
  await settled();
  expect(latest().lastSolution?.distanceM).toBe(800);
  expect(latest().proposals).toMatchObject([{ summary: 'impact 5 cm high' }]);
  expect(media.waiting()).toEqual([]);
  expect(core.session.getState().statusLine).toContain('older Range Mode command');
});

test('a result that waited for reception belongs to the load that was shot, whichever is in use by then', async () => {
  const { media, hear, latest, core, answers, setAppState } = await armed();
  const { activeRifleId: rifleId, activeLoadId: loadId } = latest();
  answers['/beta/ai/transcribe'] = new TypeError('Network request failed');
  media.record();
  setAppState('active');
  await settled();
  core.documents.update((document) => ({
    ...document,
    loads: [...document.loads, { ...document.loads[0]!, id: 'next', name: 'Next' }],
    activeLoadId: 'next',
  }));
  hear('impact 5 cm high');
  setAppState('active');
  await settled();
  await settled();
  expect(latest().activeLoadId).toBe('next');
  expect(latest().proposals).toMatchObject([{ payload: { rifleId, loadId } }]);
});

test('recordings that waited together are carried out in their order, also across a restart', async () => {
  const phone = newPhone();
  const first = await armed({ phone });
  first.hear('shoot 300 metres');
  phone.media.record();
  phone.media.record();
  first.speech.isSlow = true;
  first.setAppState('active');
  await settled();
  expect(first.latest().lastSolution?.distanceM).toBe(300);
  first.stop();

  const second = await armed({ phone, document: first.latest(), said: ['shoot 400 metres'] });
  expect(second.latest().lastSolution?.distanceM).toBe(400);
});

test('of two recordings that waited together the later one stands, in whatever order they get through', async () => {
  const { media, hear, answers, latest, setAppState } = await armed();
  answers['/beta/ai/transcribe'] = new TypeError('Network request failed');
  media.record();
  media.record();
  setAppState('active');
  await settled();
  hear('shoot 800 metres', 'shoot 300 metres');
  setAppState('active');
  await settled();
  await settled();
  expect(latest().lastSolution?.distanceM).toBe(800);
  expect(media.waiting()).toEqual([]);
});

test('a command that was refused is not heard again after the one that corrects it', async () => {
  const { media, hear, speech, latest, commands } = await armed();
  hear('shoot', 'shoot 800 metres');
  speech.isSlow = true;
  media.press();
  media.press();
  await settled();
  speech.isSlow = false;
  media.press();
  media.press();
  await settled();
  await settled();
  expect(latest().lastSolution?.distanceM).toBe(800);
  expect(commands()).toHaveLength(2);
  expect(media.waiting()).toEqual([]);
});

test('a press during the readback cuts it short, and the next command follows', async () => {
  const { media, hear, speech, spoken, latest, state } = await armed();
  hear('shoot 700 metres', 'shoot 800 metres');
  speech.isSlow = true;
  media.press();
  media.press();
  await settled();
  expect(spoken).toHaveLength(1);
  media.press();
  await settled();
  expect(state()).toMatchObject({ voicePhase: 'listening' });
  expect(spoken).toHaveLength(1);
  speech.isSlow = false;
  media.press();
  await settled();
  await settled();
  expect(latest().lastSolution?.distanceM).toBe(800);
  expect(media.waiting()).toEqual([]);
});

test('a button is learned from the press that arrives', async () => {
  const shooter = await armed();
  shooter.media.record();
  void shooter.voice.learnEarbudButton();
  await waiting(shooter);
  expect(shooter.state()).toMatchObject({ earbudLearning: true, rangeModeArmed: true });
  shooter.media.press('MEDIA_NEXT');
  const { pendingSync, settings } = shooter.latest();
  expect([settings.earbudButtonAction, pendingSync]).toEqual(['MEDIA_NEXT', false]);
  expect(shooter.state()).toMatchObject({
    earbudLearning: false,
    earbudLearningMessage: 'ANDROID ACTION CAPTURED: MEDIA_NEXT · HEADSETHOOK · session',
    rangeMediaState: { configuredAction: 'MEDIA_NEXT' },
  });
  await settled();
  expect(shooter.media.waiting()).toEqual([]);
  shooter.time.pass(15_000);
  expect(shooter.shown).toEqual([]);
});

test.each<[string, (shooter: Awaited<ReturnType<typeof armed>>) => void, string]>([
  ['no press', () => {}, 'NO ANDROID MEDIA EVENT RECEIVED'],
  ['the earbud lost', ({ media }) => media.loseEarbud(), 'TALLOWVANE CAPTURE WAS NOT READY'],
  ['the audio focus lost', ({ media }) => media.loseFocus(), 'did not grant TallowVane audio focus (LOST)'],
])('learning with %s ends after 15 seconds and says so', async (_, happen, result) => {
  const shooter = await armed();
  void shooter.voice.learnEarbudButton();
  await settled();
  happen(shooter);
  shooter.time.pass(15_000);
  expect(shooter.shown).toMatchObject([
    { title: 'Earbud learning result', message: expect.stringContaining(result) },
  ]);
  expect(shooter.state()).toMatchObject({
    earbudLearning: false,
    rangeMediaState: { captureConfigured: true },
  });
});

test('without an earbud there is nothing to learn, and Range Mode stays armed', async () => {
  const shooter = await armed();
  shooter.media.loseEarbud();
  void shooter.voice.learnEarbudButton();
  await waiting(shooter);
  expect(shooter.shown).toMatchObject([
    {
      title: 'Earbud setup unavailable',
      message: 'Range Mode stays armed but is waiting for a connected earbud or headset.',
    },
  ]);
  expect(shooter.state()).toMatchObject({ rangeModeArmed: true, earbudLearning: false });
  shooter.media.findEarbud();
  expect(shooter.state().rangeMediaState.captureReady).toBe(true);
});

test('learning with a microphone that is denied says so', async () => {
  const shooter = atTheRange();
  shooter.voice.watch();
  void shooter.voice.learnEarbudButton();
  await settled();
  shooter.media.end('Microphone permission was not granted.');
  await waiting(shooter);
  expect(shooter.shown).toMatchObject([{ message: 'Microphone permission was not granted.' }]);
});

test('a failed capture is shown and said aloud, and the voice comes to rest', async () => {
  const { media, state, spoken } = await armed();
  media.press();
  media.failCapture('No second press came.');
  expect(state()).toMatchObject({
    voicePhase: 'armedIdle',
    voiceStage: 'error',
    voiceMessage: 'No second press came.',
  });
  expect(spoken).toEqual(['No second press came.']);

  media.loseFocus();
  media.failCapture('A call cut the command short.');
  expect(state().voiceMessage).toBe('A call cut the command short.');
  expect(spoken).toHaveLength(1);
});

test('Range Mode that ended by itself says why, also when the app was closed', async () => {
  const phone = newPhone();
  const first = await armed({ phone });
  first.media.end('Its microphone was closed.');
  const closed = { rangeModeArmed: false, rangeModeEnd: 'Its microphone was closed.', voiceStage: 'error' };
  expect(first.state()).toMatchObject(closed);
  expect(first.spoken).toEqual(['Its microphone was closed.']);
  void first.voice.toggleRangeMode();
  await waiting(first);
  first.stop();
  expect(phone.media.module.getState().desiredArmed).toBe(false);

  const second = atTheRange({ phone });
  second.voice.watch();
  expect(second.state().rangeModeEnd).toContain('TallowVane was closed');
  void second.voice.toggleRangeMode();
  await waiting(second);
  const well = { rangeModeEnd: '', voiceStage: 'idle' };
  expect(second.state()).toMatchObject({ ...well, rangeModeArmed: true });
  await second.voice.toggleRangeMode();
  const third = atTheRange({ phone });
  third.voice.watch();
  expect(third.state()).toMatchObject(well);
});

test('a press that the service did not take acts as VOICE, if it is the learned one', async () => {
  const settings = { ...createDefaultData().settings, earbudButtonAction: 'MEDIA_NEXT' };
  const shooter = atTheRange({ document: { settings } });
  shooter.voice.watch();
  shooter.media.press('PLAY_PAUSE');
  await settled();
  expect(shooter.state().listening).toBe(false);
  shooter.media.press('MEDIA_NEXT');
  await settled();
  expect(shooter.state().listening).toBe(true);
});

test('VOICE takes over from an earbud that listens, so nothing is said twice', async () => {
  const { media, voice, state, time, commands } = await armed();
  media.press();
  await voice.pressVoice();
  expect(state()).toMatchObject({ listening: true, rangeMediaState: { capturePhase: 'IDLE' } });
  time.pass(2000);
  await voice.pressVoice();
  expect(commands()).toHaveLength(1);
  media.press();
  expect(state().rangeMediaState.capturePhase).toBe('LISTENING');
});

test('disarming closes the microphone, and the panel says so', async () => {
  const { media, voice, state } = await armed();
  media.press();
  await voice.toggleRangeMode();
  expect(state()).toMatchObject({ voicePhase: 'disarmed', voiceStage: 'idle' });
});

test('VOICE cuts in when the phone says that it heard nothing', async () => {
  const { media, voice, speech, state, hear } = await armed();
  hear('');
  speech.isSlow = true;
  media.press();
  media.press();
  await settled();
  await voice.pressVoice();
  expect(state().listening).toBe(true);
});

test('VOICE cuts a readback short also when Range Mode was disarmed meanwhile', async () => {
  const { media, voice, speech, state } = await armed();
  speech.isSlow = true;
  media.press();
  media.press();
  await settled();
  await voice.toggleRangeMode();
  await voice.pressVoice();
  expect(state()).toMatchObject({ listening: true, rangeModeArmed: false });
});

test('what one account recorded waits for it, and the next one neither sends nor hears of it', async () => {
  const { core, media, voice, commands, state, spoken } = await armed();
  await voice.toggleRangeMode();
  media.record();
  core.session.happened({ type: 'signedOut' });
  core.session.happened({ type: 'signedIn', accountId: 'account-2', news: '' });
  await settled();
  expect(commands()).toEqual([]);
  expect([state().voiceStage, spoken]).toEqual(['idle', []]);

  core.session.happened({ type: 'signedOut' });
  core.session.happened({ type: 'signedIn', accountId: 'account-1', news: '' });
  await settled();
  expect(commands()).toHaveLength(1);
  expect(media.waiting()).toEqual([]);
});

test('signing out disarms, and records for nobody', async () => {
  const { core, media, state } = await armed();
  core.session.happened({ type: 'signedOut' });
  expect(state()).toMatchObject({ rangeModeArmed: false, voicePhase: 'disarmed' });
  expect(media.module.getState()).toMatchObject({ desiredArmed: false, captureConfigured: false });
});

test('arming that the phone refuses says why', async () => {
  const shooter = atTheRange();
  shooter.media.broken.add('arm');
  await shooter.voice.toggleRangeMode();
  expect(shooter.shown).toMatchObject([{ title: 'Range Mode unavailable', message: 'arm failed.' }]);
  expect(shooter.state()).toMatchObject({
    rangeModeArmed: false,
    rangeMediaState: { diagnosticReason: 'native_call_failed' },
  });
});
